import { useQuery } from '@tanstack/react-query'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { rowLimit } from '#core/data/readAll.ts'
import { auditActionsLike } from '#lib/signing/auditActions.ts'

/** One line of an agreement's history. Nobody changes it afterwards. */
export type SigningAuditEntry = Row<'inkseal_audit_trail'>

const columns =
  'id, document_id, signer_id, action, ip_address, user_agent, geolocation, metadata, created_at'

const none: SigningAuditEntry[] = []

/** One agreement's history, the newest first. */
export function useAgreementAudit(documentId: string | null | undefined) {
  const query = useQuery(
    tableQuery<SigningAuditEntry[]>({
      key: ['inkseal-audit', documentId ?? null],
      tables: ['inkseal_audit_trail'],
      enabled: Boolean(documentId),
      read: async (signal) =>
        dataOf(
          await supabase
            .from('inkseal_audit_trail')
            .select(columns)
            .eq('document_id', documentId ?? '')
            .order('created_at', { ascending: false })
            .order('id')
            .limit(1000)
            .abortSignal(signal),
        ) ?? [],
    }),
  )
  return { entries: query.data ?? none, isLoading: query.isLoading, query }
}

/** The latest of a whole workspace's history. */
export function useInksealAudit(workspaceId: string | null | undefined, limit = 50) {
  const query = useQuery({
    ...tableQuery<SigningAuditEntry[]>({
      key: ['inkseal-audit', 'all', workspaceId ?? null, limit],
      tables: ['inkseal_audit_trail'],
      enabled: Boolean(workspaceId),
      read: async (signal) => {
        const found: SigningAuditEntry[] = []
        // An answer holds so many rows at most, whatever is asked for.
        for (let isMore = true; isMore && found.length < limit; ) {
          const size = Math.min(rowLimit, limit - found.length)
          const page = dataOf(
            await supabase
              .from('inkseal_audit_trail')
              .select(`${columns}, inkseal_documents!inner (workspace_id)`)
              .eq('inkseal_documents.workspace_id', workspaceId ?? '')
              .order('created_at', { ascending: false })
              .order('id')
              .range(found.length, found.length + size - 1)
              .abortSignal(signal),
          )
          found.push(...(page ?? []).map(({ inkseal_documents: _, ...entry }) => entry))
          isMore = page?.length === size
        }
        return found
      },
    }),
    refetchOnWindowFocus: false,
  })
  return { entries: query.data ?? none, isLoading: query.isLoading, error: query.error }
}

interface AuditFilter {
  text: string
  /** "all", or one of them. */
  action: string
  limit: number
}

/** A workspace's events that fit, the newest first, with who did them. */
export const auditEvents = (workspaceId: string, { text, action, limit }: AuditFilter) =>
  tableQuery({
    key: ['inkseal-audit', 'events', workspaceId, text, action, limit],
    tables: ['inkseal_audit_trail'],
    read: () =>
      callDatabase('inkseal_audit_events', {
        p_workspace_id: workspaceId,
        p_text: text,
        // People search by the words that they read.
        p_actions: auditActionsLike(text),
        ...(action !== 'all' && { p_action: action }),
        p_most: limit,
      }),
  })
