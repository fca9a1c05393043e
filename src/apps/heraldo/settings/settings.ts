/*
 * Reads and writes the one settings row of a workspace, shared by several settings pages. A
 * workspace without a row yields an empty object, so forms can fill in their own defaults.
 */
import { type NewRow, type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'

export type MarketingSettings = Row<'heraldo_settings'>

export const settingsOf = (workspaceId: string | undefined) =>
  tableQuery<Partial<MarketingSettings>>({
    key: ['heraldo-settings', workspaceId ?? null],
    tables: ['heraldo_settings'],
    enabled: Boolean(workspaceId),
    // No row is a normal answer here, hence `maybeSingle`. The empty id only satisfies the types,
    // as the query is disabled without a workspace.
    read: async () =>
      dataOf(
        await supabase
          .from('heraldo_settings')
          .select()
          .eq('workspace_id', workspaceId ?? '')
          .maybeSingle(),
      ) ?? {},
  })

export const saveSettings = (row: NewRow<'heraldo_settings'>) =>
  write({
    // An upsert creates the row on the first save. Later ones update just the columns they were
    // given.
    run: async () => void dataOf(await supabase.from('heraldo_settings').upsert(row).select()),
    changes: ['heraldo_settings'],
    success: 'Settings saved',
  })
