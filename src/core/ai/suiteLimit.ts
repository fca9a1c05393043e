import { type Json, type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { isObject, readBoolean, readNumber } from '#lib/read.ts'

export type Limit = Pick<
  Row<'ai_workspace_limits'>,
  'monthly_usd_cap' | 'hard_block' | 'soft_warn_pct'
>

export const usualLimit: Limit = { monthly_usd_cap: 20, hard_block: true, soft_warn_pct: 80 }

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
