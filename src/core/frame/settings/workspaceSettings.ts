import type { SupabaseClient } from '@supabase/supabase-js'
import { useQuery } from '@tanstack/react-query'
import { type AnnouncedTable, type Json, supabase, type TableName } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'

type Settings = Record<string, Json>

interface SettingsOptions {
  /** With a workspace, a key ("reminders.days") and its value in each row. */
  table: AnnouncedTable
  /** What holds until somebody chooses, by group and name. */
  usual?: Readonly<Record<string, Readonly<Record<string, Json>>>>
  /** Further tables whose rows follow the settings. */
  alsoChanges?: readonly TableName[]
  /** Told after each change; a switch that stays where it was put says enough. */
  success?: string
}

/** An app's settings for a whole workspace. Each control writes its own as soon as it is changed. */
export function workspaceSettings({
  table,
  usual = {},
  alsoChanges = [],
  success,
}: SettingsOptions) {
  const defaults: Settings = Object.fromEntries(
    Object.entries(usual).flatMap(([group, values]) =>
      Object.entries(values).map(([name, value]) => [`${group}.${name}`, value]),
    ),
  )
  // The library can't type a table that is itself a parameter.
  const rows = () => (supabase as unknown as SupabaseClient).from(table)
  const changes = [table, ...alsoChanges]
  const settingsOf = (workspaceId: string | undefined) =>
    tableQuery<Settings>({
      key: [table, workspaceId ?? null],
      tables: [table],
      enabled: Boolean(workspaceId),
      read: async (signal) => {
        const found = rows()
          .select('key, value')
          .eq('workspace_id', workspaceId ?? '')
        const chosen = (dataOf(await found.abortSignal(signal)) ?? []) as {
          key: string
          value: Json
        }[]
        return Object.fromEntries(chosen.map(({ key, value }) => [key, value]))
      },
    })
  return {
    useSettings(workspaceId: string | undefined) {
      useLiveRows([table], 'workspace_id', workspaceId)
      const query = useQuery(settingsOf(workspaceId))
      const { data = {} } = query
      return {
        query,
        getSetting: (key: string): Json =>
          Object.hasOwn(data, key) ? data[key]! : (defaults[key] ?? null),
        setSetting: (key: string, value: Json) =>
          write({
            run: async () => {
              if (!workspaceId) throw new Error('No workspace')
              const row = { workspace_id: workspaceId, key, value }
              const stored = rows().upsert(row, { onConflict: 'workspace_id,key' })
              dataOf(await stored.select('key').single())
            },
            changes,
            success,
            failure: 'Failed to save setting',
            expect: {
              key: settingsOf(workspaceId).queryKey,
              update: (held) => ({ ...(held as Settings | undefined), [key]: value }),
            },
          }),
        resetAll: () =>
          write({
            run: async () => {
              if (!workspaceId) return
              dataOf(await rows().delete().eq('workspace_id', workspaceId).select('key'))
            },
            changes,
            success: 'Settings reset to defaults',
            failure: 'Failed to reset settings',
          }),
      }
    },
  }
}
