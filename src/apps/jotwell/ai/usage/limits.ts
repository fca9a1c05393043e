import { type Json, type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { isObject, readBoolean, readNumber } from '#lib/read.ts'

export type Limit = Pick<
  Row<'ai_workspace_limits'>,
  'monthly_usd_cap' | 'hard_block' | 'soft_warn_pct'
>

export const usualLimit: Limit = { monthly_usd_cap: 20, hard_block: true, soft_warn_pct: 80 }

/** What each member may spend in a workspace; nothing while only the suite's limit holds. */
export const workspaceLimit = (workspaceId: string) =>
  tableQuery<Limit | null>({
    key: ['ai-workspace-limit', workspaceId],
    tables: ['ai_workspace_limits'],
    read: async () =>
      dataOf(
        await supabase
          .from('ai_workspace_limits')
          .select('monthly_usd_cap, hard_block, soft_warn_pct')
          .eq('workspace_id', workspaceId)
          .maybeSingle(),
      ),
  })

export const saveWorkspaceLimit = (workspace_id: string, limit: Limit) =>
  write<void>({
    run: async () => {
      const row = { workspace_id, ...limit }
      dataOf(await supabase.from('ai_workspace_limits').upsert(row).select('workspace_id').single())
    },
    changes: ['ai_workspace_limits'],
    success: 'Limit saved',
  })

/** What everyone may spend over all workspaces. */
export const suiteLimit = tableQuery<Limit>({
  key: ['app-settings', 'ai'],
  tables: ['app_settings'],
  read: async () => {
    const query = supabase.from('app_settings').select('value').eq('key', 'ai').maybeSingle()
    const value = dataOf(await query)?.value
    if (!isObject(value)) return usualLimit
    return {
      monthly_usd_cap: readNumber(value.monthly_usd_cap, usualLimit.monthly_usd_cap),
      hard_block: readBoolean(value.hard_block, usualLimit.hard_block),
      soft_warn_pct: readNumber(value.soft_warn_pct, usualLimit.soft_warn_pct),
    }
  },
})

export const saveSuiteLimit = (limit: Limit) =>
  write<void>({
    run: async () => {
      const row = { key: 'ai', value: limit as unknown as Json }
      dataOf(await supabase.from('app_settings').upsert(row).select('key').single())
    },
    // The meters read what follows from it.
    changes: ['app_settings', 'ai_workspace_limits'],
    success: 'Limit saved',
  })

/** What each member has spent this month. */
export const memberUsage = (workspaceId: string) =>
  tableQuery({
    key: ['ai-member-usage', workspaceId],
    tables: ['ai_workspace_limits'],
    read: () => callDatabase('get_workspace_ai_usage', { p_workspace_id: workspaceId }),
  })
