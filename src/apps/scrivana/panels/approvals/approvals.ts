import { type Row, supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { callFunction } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'

export type Approval = Row<'scrivana_approvals'>

const changes = ['scrivana_approvals', 'scrivana_documents', 'scrivana_activity'] as const

/** The newest first. */
export const approvalList = (documentId: string) =>
  tableQuery<Approval[]>({
    key: ['scrivana-approvals', documentId],
    tables: ['scrivana_approvals'],
    read: async (signal) =>
      dataOf(
        await supabase
          .from('scrivana_approvals')
          .select()
          .eq('document_id', documentId)
          .order('created_at', { ascending: false })
          .order('id')
          .abortSignal(signal),
      ) ?? [],
  })

/** Asks a colleague, by mail too where that is set up. Answers whether a mail went out. */
export const askForApproval = (documentId: string, approver_id: string, message: string) =>
  write({
    run: async () => {
      const row = { document_id: documentId, approver_id, message: message.trim() || null }
      const { id } = dataOf(
        await supabase.from('scrivana_approvals').insert(row).select('id').single(),
      )!
      const mailed = await callFunction('scrivana-mail', {
        kind: 'approval',
        id,
      }).catch(() => ({ sent: false }))
      return mailed.sent
    },
    changes,
    failure: false,
  })

/** `revision` is that of the text which was read. */
export const decide = (
  { id }: Approval,
  status: 'approved' | 'rejected',
  comment: string,
  revision: number,
) =>
  write({
    run: async () => {
      const row = { status, comment: comment.trim() || null, content_revision: revision }
      const changed = dataOf(
        await supabase.from('scrivana_approvals').update(row).eq('id', id).select('id'),
      )
      if (!changed?.length) throw new BackendError('refused', 'This is not yours to decide.')
    },
    changes,
    success: status === 'approved' ? 'Document approved' : 'Changes requested',
    failure: 'Your decision was not saved',
  })

export const withdraw = ({ id }: Approval) =>
  write({
    run: async () => {
      const gone = dataOf(
        await supabase.from('scrivana_approvals').delete().eq('id', id).select('id'),
      )
      if (!gone?.length) throw new BackendError('refused', 'This was decided already.')
    },
    changes,
    success: 'Request withdrawn',
    failure: 'Failed to withdraw the request',
  })
