import { useQuery } from '@tanstack/react-query'
import { type Json, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { useOfferly } from '../parts/useOfferly.ts'

type SettingKey = 'page.company' | 'page.accent' | 'page.footer'

const settingsOf = (workspaceId: string | undefined) =>
  tableQuery<Record<string, Json>>({
    key: ['offerly-settings', workspaceId ?? null],
    tables: ['offerly_settings'],
    enabled: Boolean(workspaceId),
    read: async () => {
      const rows = supabase.from('offerly_settings').select('key, value')
      const found = dataOf(await rows.eq('workspace_id', workspaceId ?? ''))
      return Object.fromEntries(found?.map(({ key, value }) => [key, value]) ?? [])
    },
  })

/** How the pages look to visitors. Each control writes its own as soon as it is changed. */
export function usePageSettings() {
  const { workspaceId, canEdit } = useOfferly()
  useLiveRows(['offerly_settings'], 'workspace_id', workspaceId)
  const query = useQuery(settingsOf(workspaceId))
  return {
    query,
    canChange: canEdit && Boolean(workspaceId),
    textOf: (key: SettingKey) => String(query.data?.[key] ?? ''),
    save: (key: SettingKey, value: string) =>
      write({
        run: async () => {
          const row = { workspace_id: workspaceId ?? '', key, value }
          const stored = supabase.from('offerly_settings').upsert(row, {
            onConflict: 'workspace_id,key',
          })
          dataOf(await stored.select('key').single())
        },
        changes: ['offerly_settings'],
        success: 'Settings saved',
        failure: 'The settings weren’t saved',
      }),
  }
}
