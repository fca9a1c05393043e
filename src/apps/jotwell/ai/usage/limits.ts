import type { Limit } from '#core/ai/suiteLimit.ts'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'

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

/** What each member has spent this month. */
export const memberUsage = (workspaceId: string) =>
  tableQuery({
    key: ['ai-member-usage', workspaceId],
    tables: ['ai_workspace_limits'],
    read: () => callDatabase('get_workspace_ai_usage', { p_workspace_id: workspaceId }),
  })
