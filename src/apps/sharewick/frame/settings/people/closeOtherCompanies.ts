import { type Json, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { refreshTables } from '#core/data/queries.ts'
import { readObject } from '#lib/read.ts'
import { accessKey, normalizeAccessConfig, resolveAccessRole, withLevel } from '../access.ts'

/**
 * An invitation opens the whole workspace, and whom no rule of a company names, sees everything in
 * it. A guest of one company therefore sees only what is their own in the others.
 */
export async function closeOtherCompanies(companyIds: string[], email: string): Promise<void> {
  if (companyIds.length === 0) return
  const rows = dataOf(
    await supabase
      .from('sharewick_settings')
      .select('company_id, settings')
      .in('company_id', companyIds),
  )
  for (const id of companyIds) {
    const stored = rows?.find((row) => row.company_id === id)?.settings
    const config = normalizeAccessConfig(readObject(stored)[accessKey])
    if (resolveAccessRole(config, email)) continue
    const access = withLevel(config, email, 'employee') as unknown as Json
    await callDatabase('sharewick_merge_settings', {
      p_company_id: id,
      p_patch: { [accessKey]: access },
    })
  }
  void refreshTables(['sharewick_settings'])
}
