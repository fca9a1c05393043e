/*
 * Reads and saves one person's settings for one workspace, kept as a single row per pair of the
 * two. What is missing in the row is filled from DEFAULT_SETTINGS on reading, so the screens get a
 * complete object. Saving merges a partial change into the current settings and writes the whole
 * row, and the query's key links both ways.
 */
import { useQuery } from '@tanstack/react-query'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { readObject } from '#lib/read.ts'
import { useVersalo } from '../parts/useVersalo.ts'

interface Preferences {
  /** Asks before a segment with issues is confirmed. */
  checksOnConfirm: boolean
  /** Similar sentences of the memory are shown from here on, in percent. */
  leastMatch: number
  /** How long a translation may be, as a share of its source; 0 for any length. */
  maxRatio: number
  /**
   * Lets keys that aren't named here pass through reading and saving unchanged.
   */
  [key: string]: unknown
}

export interface UserSettings {
  default_source_language: string
  default_target_language: string
  editor_font_size: number
  auto_propagate: boolean
  preferences: Preferences
}

export const DEFAULT_SETTINGS: UserSettings = {
  default_source_language: 'en',
  default_target_language: 'de',
  editor_font_size: 13,
  auto_propagate: true,
  preferences: { checksOnConfirm: true, leastMatch: 50, maxRatio: 0 },
}

/** Settings as they are stored, with the usual ones for what is missing. */
export function readSettings(row: Partial<Row<'versalo_user_settings'>> | null): UserSettings {
  if (!row) return DEFAULT_SETTINGS
  // Only null and undefined give way to the usual value, so a stored auto_propagate of false stays
  // false. Preferences are filled key by key: a stored { maxRatio: 1.5 } still gets
  // checksOnConfirm true and leastMatch 50.
  return {
    default_source_language:
      row.default_source_language ?? DEFAULT_SETTINGS.default_source_language,
    default_target_language:
      row.default_target_language ?? DEFAULT_SETTINGS.default_target_language,
    editor_font_size: row.editor_font_size ?? 13,
    auto_propagate: row.auto_propagate ?? true,
    preferences: { ...DEFAULT_SETTINGS.preferences, ...readObject(row.preferences) },
  }
}

/**
 * Used for reading and, through its queryKey, for saving, so both mean the same entry. It stays
 * disabled until user and workspace are known.
 */
const ownSettings = (userId: string, workspaceId: string | undefined) =>
  tableQuery({
    key: ['versalo-user-settings', userId, workspaceId ?? null],
    tables: ['versalo_user_settings'],
    enabled: Boolean(userId && workspaceId),
    isKept: true,
    // Somebody who has never saved has no row: maybeSingle then gives null instead of an error,
    // and readSettings answers with the usual settings.
    read: async () =>
      readSettings(
        dataOf(
          await supabase
            .from('versalo_user_settings')
            .select()
            .match({ user_id: userId, workspace_id: workspaceId })
            .maybeSingle(),
        ),
      ),
  })

/** How one person works in this workspace. */
export function useUserSettings() {
  const { userId, workspaceId } = useVersalo()
  const query = useQuery(ownSettings(userId, workspaceId))
  const settings = query.data ?? DEFAULT_SETTINGS
  const save = (
    changed: Partial<Omit<UserSettings, 'preferences'>> & { preferences?: Partial<Preferences> },
  ) => {
    // The preferences are merged on their own and come last, since spreading changed alone would
    // replace them whole: { preferences: { leastMatch: 75 } } must not drop maxRatio.
    const next = {
      ...settings,
      ...changed,
      preferences: { ...settings.preferences, ...changed.preferences },
    }
    return write({
      run: async () => {
        // The upsert meets the existing row by user and workspace, so a first save inserts and
        // later ones update.
        const row = { user_id: userId, workspace_id: workspaceId!, ...next }
        dataOf(
          await supabase
            .from('versalo_user_settings')
            .upsert(row as never, { onConflict: 'user_id,workspace_id' })
            .select('id')
            .single(),
        )
      },
      changes: ['versalo_user_settings'],
      success: 'Settings saved',
      failure: 'Failed to save settings',
      expect: { key: ownSettings(userId, workspaceId).queryKey, update: () => next },
    })
  }
  // Resetting writes the usual values over the row and doesn't delete it. Preferences under other
  // keys survive, as save merges.
  return { query, settings, save, reset: () => save(DEFAULT_SETTINGS) }
}
