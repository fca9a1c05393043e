import { useQuery } from '@tanstack/react-query'
import type { Row } from '#core/data/client.ts'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readActors } from './actors.ts'

export interface EquityAuditEntry extends Row<'sharewick_audit_log'> {
  performer_name: string | null
  performer_email: string | null
}

const none: EquityAuditEntry[] = []

/** The latest changes of a company's records. The database writes them itself, and nobody can alter them. */
export function useAuditLog(companyId: string | null | undefined) {
  const query = useQuery(
    tableQuery<EquityAuditEntry[]>({
      key: ['sharewick-audit-log', companyId ?? null],
      tables: ['sharewick_audit_log'],
      enabled: Boolean(companyId),
      read: async (signal) => {
        const entries = dataOf(
          await supabase
            .from('sharewick_audit_log')
            .select()
            .eq('company_id', companyId ?? '')
            .order('created_at', { ascending: false })
            .order('id')
            .limit(500)
            .abortSignal(signal),
        )
        const actors = await readActors(
          (entries ?? []).map((entry) => entry.performed_by),
          signal,
        )
        const byId = new Map(actors.map((actor) => [actor.user_id, actor]))
        return (entries ?? []).map((entry) => {
          const actor = byId.get(entry.performed_by ?? '')
          return {
            ...entry,
            performer_name: actor?.display_name ?? null,
            performer_email: actor?.email ?? null,
          }
        })
      },
    }),
  )
  return { entries: query.data ?? none, isLoading: query.isLoading, query }
}
