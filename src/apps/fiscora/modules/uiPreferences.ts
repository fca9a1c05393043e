import { useQuery } from '@tanstack/react-query'
import { useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { refreshTables } from '#core/data/queries.ts'
import { readStored } from '#core/frame/useStoredValue.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import type { Json } from '#lib/database.generated.ts'
import { readObject } from '#lib/read.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { modulePrefsOf } from './modulePrefs.ts'

const changed = 'fiscora-ui-preference-changed'

/**
 * A preference of the user's in the active company. This device knows it at once, and the backend's
 * value, which follows the user everywhere, wins once it is read.
 */
function useUiPreference<T extends Json>(
  name: string,
  fallback: T,
  isKnown: (value: unknown) => value is T,
): [T, (next: T) => void] {
  const { user } = useAuth()
  const { companyId } = useCompanyContext()
  const key = `fiscora-${name}:${companyId ?? 'none'}`
  const [, setReadings] = useState(0)
  const here = readStored(key)
  const value = isKnown(here) ? here : fallback

  useEffect(() => {
    const readAgain = () => setReadings((count) => count + 1)
    window.addEventListener(changed, readAgain)
    window.addEventListener('storage', readAgain)
    return () => {
      window.removeEventListener(changed, readAgain)
      window.removeEventListener('storage', readAgain)
    }
  }, [])

  const keep = useCallback(
    (next: T) => {
      try {
        localStorage.setItem(key, JSON.stringify(next))
      } catch {
        // Without storage, the backend's value is the only one.
      }
      window.dispatchEvent(new Event(changed))
    },
    [key],
  )

  const { data } = useQuery(modulePrefsOf(user?.id, companyId))
  const stored = readObject(data?.ui_prefs)[name]
  useEffect(() => {
    if (isKnown(stored)) keep(stored)
  }, [stored, isKnown, keep])

  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const choose = useCallback(
    (next: T) => {
      if (!isKnown(next)) return
      keep(next)
      clearTimeout(timer.current)
      if (!user) return
      timer.current = setTimeout(
        () =>
          callDatabase('ledgra_merge_ui_prefs', {
            p_company_id: companyId as string,
            p_patch: { [name]: next },
          }).then(
            () => refreshTables(['ledgra_module_prefs']),
            (cause) => console.error(`[fiscora] ${name} upsert failed`, cause),
          ),
        200,
      )
    },
    [name, user, companyId, isKnown, keep],
  )
  return [value, choose]
}

const isBoolean = (value: unknown): value is boolean => typeof value === 'boolean'

/** Whether the button that creates anything from anywhere is shown. */
export const useQuickCreateVisible = () => useUiPreference('quickCreateVisible', true, isBoolean)

export const listDensities = ['comfortable', 'compact', 'minimal'] as const
export type ListDensity = (typeof listDensities)[number]

const isDensity = (value: unknown): value is ListDensity =>
  listDensities.includes(value as ListDensity)

/** How much room the summaries above lists take. The page's body carries it for the style sheet. */
export function useListDensity() {
  const preference = useUiPreference<ListDensity>('listDensity', 'comfortable', isDensity)
  const [density] = preference
  useLayoutEffect(() => {
    document.body.dataset.fiscoraDensity = density
    return () => {
      delete document.body.dataset.fiscoraDensity
    }
  }, [density])
  return preference
}
