import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf, messageOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { type JsonObject, readList, readObject, readText } from '#lib/read.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'

export interface ModuleAuditEntry {
  id: string
  action: string
  changes: JsonObject
  created_at: string
  user_id: string | null
}

/** What was done, in words. */
export function describeModuleAudit(action: string, changes: unknown): string {
  const { module: named, cascaded, count } = readObject(changes)
  const module = readText(named, 'module')
  const further = readList(cascaded).join(', ')
  switch (action) {
    case 'module_enabled':
      return `Enabled ${module}${further && ` (cascaded: ${further})`}`
    case 'module_disabled':
      return `Disabled ${module}`
    case 'module_override_cleared':
      return `Reset ${module} to default visibility`
    case 'developer_mode_on':
      return 'Developer mode turned on'
    case 'developer_mode_off':
      return 'Developer mode turned off'
    case 'bulk_enable_ready':
      return 'Bulk: enabled all Ready modules'
    case 'bulk_enable_all':
      return 'Bulk: enabled everything (developer mode on)'
    case 'reset_to_defaults':
      return 'Reset preferences to defaults'
    case 'import_prefs':
      return `Imported preset (${count ?? '?'} modules)`
    default:
      return action
  }
}

const concerns = ({ changes }: ModuleAuditEntry, moduleId: string) =>
  changes.module === moduleId || readList(changes.cascaded).includes(moduleId)

const historyOf = (companyId: string | null, limit: number) =>
  tableQuery<ModuleAuditEntry[]>({
    key: ['fiscora-module-audit', companyId, limit],
    tables: ['ledgra_audit_log'],
    enabled: companyId !== null,
    read: async () => {
      const rows = dataOf(
        await supabase
          .from('ledgra_audit_log')
          .select('id, action, changes, created_at, user_id')
          .eq('company_id', companyId ?? '')
          .eq('entity_type', 'ledgra_module_prefs')
          .order('created_at', { ascending: false })
          .limit(limit * 4),
      )
      return (rows ?? []).map((row) => ({ ...row, changes: readObject(row.changes) }))
    },
  })

/** Who switched which modules in the active company, the latest first. */
export function useModuleAudit({
  limit = 25,
  moduleId,
}: {
  limit?: number
  moduleId?: string
} = {}) {
  const { companyId } = useCompanyContext()
  const { data = [], isLoading, error, refetch } = useQuery(historyOf(companyId, limit))
  return {
    entries: data.filter((entry) => !moduleId || concerns(entry, moduleId)).slice(0, limit),
    loading: isLoading,
    error: error && (messageOf(error) || 'Failed to load audit log'),
    refetch,
  }
}
