import { type Json, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { removeRow } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { readSkin, type Skin } from './skins.ts'

/** A look that somebody keeps, for themselves or for everyone in a workspace. */
export interface LibraryTheme {
  id: string
  name: string
  description: string | null
  /** Nothing for a person's own. */
  workspaceId: string | null
  /** The workspace's look for whoever has none of their own. */
  isApplied: boolean
  skin: Skin
}

/** One's own themes and those of a workspace, the latest first. */
export const themesOf = (workspaceId: string | undefined) =>
  tableQuery<LibraryTheme[]>({
    key: ['themes', workspaceId ?? null],
    tables: ['huewell_themes'],
    read: async (signal) => {
      const scope = workspaceId ? `workspace_id.is.null,workspace_id.eq.${workspaceId}` : ''
      const rows = supabase.from('huewell_themes').select('*')
      const found = dataOf(
        await (scope ? rows.or(scope) : rows.is('workspace_id', null))
          .order('created_at', { ascending: false })
          .order('id')
          .limit(500)
          .abortSignal(signal),
      )
      return (found ?? []).map((row) => ({
        id: row.id,
        name: row.name,
        description: row.description,
        workspaceId: row.workspace_id,
        isApplied: row.is_applied,
        skin: { ...readSkin(row.skin), name: row.name, description: row.description ?? undefined },
      }))
    },
  })

/** The look that a workspace gives to its people, or null. */
export const appliedTheme = (workspaceId: string | undefined) =>
  tableQuery<Skin | null>({
    key: ['applied-theme', workspaceId ?? null],
    tables: ['huewell_themes'],
    staleTime: 5 * 60_000,
    read: async (signal) => {
      if (!workspaceId) return null
      const row = dataOf(
        await supabase
          .from('huewell_themes')
          .select('skin')
          .eq('workspace_id', workspaceId)
          .eq('is_applied', true)
          .abortSignal(signal)
          .maybeSingle(),
      )
      return row && readSkin(row.skin)
    },
  })

interface NewTheme {
  name: string
  description?: string
  skin: Skin
  /** For everyone in it, which its admins decide; without one the theme is the person's own. */
  workspaceId?: string
}

export const saveTheme = ({ name, description, skin, workspaceId }: NewTheme) =>
  write({
    changes: ['huewell_themes'],
    failure: false,
    run: async () => {
      const { data } = await supabase.auth.getSession()
      const row = {
        workspace_id: workspaceId ?? null,
        user_id: workspaceId ? null : (data.session?.user.id ?? null),
        name: name.trim(),
        description: description?.trim() || null,
        skin: skin as unknown as Json,
      }
      return dataOf(await supabase.from('huewell_themes').insert(row).select('id, name').single())
    },
  })

export const removeTheme = (id: string) =>
  write({
    changes: ['huewell_themes'],
    success: 'Theme removed',
    run: () => removeRow('huewell_themes', id),
  })

/** Makes a theme the look of its workspace; null gives back the suite's. */
export const applyTheme = (workspaceId: string, themeId: string | null) =>
  write({
    changes: ['huewell_themes'],
    run: () =>
      callDatabase('apply_theme', {
        p_workspace_id: workspaceId,
        // The types of the database know no arguments that may be null.
        p_theme_id: themeId as string,
      }),
  })
