import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { queryClient, tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { preferencesOf, setPreference } from '#core/session/preferences.ts'
import { readList, readObject } from '#lib/read.ts'

/** What everyone has in their sidebar to begin with. */
export const builtInIds = [
  'jotwell',
  'gridmere',
  'scrivana',
  'deckora',
  'meet',
  'calendar',
  'workstep',
  'write',
  'translate',
  'cubera',
  'suitery',
]

/** Apps that the lists know by what they do. */
const appIds: Record<string, string> = { write: 'proselo', translate: 'versalo', inbox: 'postara' }
const appIdOf = (id: string): string => appIds[id] ?? id

export const isBuiltIn = (id: string): boolean => builtInIds.some((each) => appIdOf(each) === id)

const textsIn = (value: unknown): string[] =>
  readList(value).filter((entry): entry is string => typeof entry === 'string')

interface Arranged {
  id: string
}

/** What the sidebar shows: first as it was arranged, then what came since. */
export function shownOrder<Item extends Arranged>(
  addIns: readonly Item[],
  order: readonly string[],
  disabled: readonly string[],
): Item[] {
  const shown = addIns.filter(({ id }) => !disabled.includes(id))
  const arranged = order.flatMap((id) => shown.find((item) => item.id === id) ?? [])
  return [...arranged, ...shown.filter(({ id }) => !order.includes(id))]
}

/** The order to keep after a drag: what is switched off comes back to the end. */
export const mergedOrder = (
  shown: readonly string[],
  order: readonly string[],
  disabled: readonly string[],
): string[] => [...shown, ...order.filter((id) => disabled.includes(id) && !shown.includes(id))]

const disabledForAll = tableQuery({
  key: ['disabled-plugins'],
  tables: ['app_settings'],
  staleTime: 60_000,
  read: async () => {
    const query = supabase.from('app_settings').select('value').eq('key', 'disabled_plugins')
    return textsIn(readObject(dataOf(await query.maybeSingle())?.value).ids)
  },
})

const none: string[] = []

/** The items that an administrator has taken out of the marketplace for everyone. */
export const useDisabledPlugins = (): string[] => useQuery(disabledForAll).data ?? none

/** Has somebody's sidebar begin with an app, as with the one that they were invited from. */
export async function showFirst(userId: string, id: string): Promise<void> {
  const { installedAddIns, addinOrder } = await queryClient.fetchQuery(preferencesOf(userId))
  const before = (ids: string[]) => [...new Set([id, ...ids.map(appIdOf)])]
  const installed = installedAddIns ? textsIn(installedAddIns) : builtInIds
  await setPreference(userId, 'installedAddIns', before(installed))
  await setPreference(userId, 'addinOrder', before(textsIn(addinOrder)))
}

/** What the signed-in person has in their sidebar, what of it is switched off, and in which order. */
export function useMarketplaceState() {
  const { user } = useAuth()
  const userId = user?.id
  const { data, isLoading } = useQuery(preferencesOf(userId))
  return useMemo(() => {
    const { installedAddIns, disabledAddIns, addinOrder } = data ?? {}
    const installed = (installedAddIns ? textsIn(installedAddIns) : builtInIds).map(appIdOf)
    const disabled = textsIn(disabledAddIns).map(appIdOf)
    const order = textsIn(addinOrder).map(appIdOf)
    const keep = (key: string, ids: string[]) =>
      write<void>({
        run: async () => {
          if (userId) await setPreference(userId, key, [...new Set(ids)])
        },
        changes: [],
      })
    return {
      isLoading,
      installed,
      disabled,
      order,
      install: (id: string) => keep('installedAddIns', [...installed, id]),
      uninstall: (id: string) =>
        keep(
          'installedAddIns',
          installed.filter((each) => each !== id),
        ),
      switchAddIn: (id: string, isOn: boolean) =>
        keep('disabledAddIns', isOn ? disabled.filter((each) => each !== id) : [...disabled, id]),
      replaceOrder: (ids: string[]) => keep('addinOrder', ids),
      resetOrder: () => keep('addinOrder', []),
    }
  }, [data, isLoading, userId])
}
