/*
 * Finds and sets the one logo that stands for the current workspace. The choice is kept as an id
 * in app_settings, under a key made from the workspace's id, and the logo itself is a row of
 * emblaro_logos. Reading therefore takes two queries in a row, the second of which waits for the
 * id from the first. Setting writes or removes the settings row and never touches the logo.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { readFilled, readObject } from '#lib/read.ts'
import type { EmblaroLogo } from './logos.ts'

/**
 * Part of the stored data: a different format would no longer find the choices already saved.
 */
const keyOf = (workspaceId: string) => `emblaro_active_brand_logo:${workspaceId}`

const activeIdOf = (workspaceId: string | undefined) =>
  tableQuery<string | null>({
    key: ['active-brand-logo-id', workspaceId ?? null],
    tables: ['app_settings'],
    enabled: Boolean(workspaceId),
    read: async (signal) => {
      const row = dataOf(
        await supabase
          .from('app_settings')
          .select('value')
          .eq('key', keyOf(workspaceId ?? ''))
          .abortSignal(signal)
          .maybeSingle(),
      )
      // Ends in null and not undefined, because a query function of TanStack Query must not
      // resolve to undefined. A missing row and a row without a logo_id look the same from here
      // on.
      return readFilled(readObject(row?.value).logo_id) ?? null
    },
  })

/**
 * Stays idle without an id, so the empty fallback in the filter only satisfies the types.
 */
const logoOf = (logoId: string | null) =>
  tableQuery<EmblaroLogo | null>({
    key: ['active-brand-logo', logoId],
    tables: ['emblaro_logos'],
    enabled: logoId !== null,
    read: async (signal) =>
      dataOf(
        await supabase
          .from('emblaro_logos')
          .select('*')
          .eq('id', logoId ?? '')
          .abortSignal(signal)
          .maybeSingle(),
      ),
  })

/** The logo that the workspace made its own. */
export function useActiveBrandLogo() {
  const workspaceId = useWorkspace().currentWorkspace?.id
  const { user } = useAuth()
  const [isSetting, setSetting] = useState(false)
  const id = useQuery(activeIdOf(workspaceId))
  // Is null while the id is still loading as well as when none was chosen. isLoading tells the two
  // apart.
  const activeLogoId = id.data ?? null
  const logo = useQuery(logoOf(activeLogoId))
  const setActiveLogo = async (logoId: string | null): Promise<void> => {
    setSetting(true)
    // Names both tables, as the two queries above depend on one each.
    await write({
      changes: ['app_settings', 'emblaro_logos'],
      success: logoId ? 'Brand logo set!' : 'Brand logo cleared',
      failure: 'Failed to update brand logo',
      run: async () => {
        // Thrown inside run, so it takes the same path as a refusal from the database.
        if (!workspaceId) throw new Error('No workspace')
        const settings = supabase.from('app_settings')
        const key = keyOf(workspaceId)
        if (logoId) {
          const row = { key, value: { logo_id: logoId }, updated_by: user?.id ?? null }
          // Replaces the row that has the same key, so a workspace never has two choices side by
          // side.
          dataOf(await settings.upsert(row, { onConflict: 'key' }).select('key').single())
          return
        }
        // Asks for the deleted rows back, since their number is the only sign of whether anything
        // was removed.
        const gone = dataOf(await settings.delete().eq('key', key).select('key'))
        // A refused removal leaves its row, and says nothing.
        if (gone?.length === 0 && activeLogoId) {
          // Zero rows are an error only if a logo was known to be active. Clearing when nothing
          // was set also removes zero rows, and passes quietly.
          throw new Error('Only editors of this workspace can do that.')
        }
      },
    }).finally(() => setSetting(false))
  }
  // Without an id the logo is null, whatever the second query holds. It is also null when the id
  // points to a logo that no longer exists.
  return {
    activeLogo: (activeLogoId && logo.data) || null,
    activeLogoId,
    isLoading: id.isLoading || logo.isLoading,
    setActiveLogo,
    isSetting,
  }
}
