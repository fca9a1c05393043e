import { useMemo } from 'react'
import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'

export type DocumentRow = Row<'inkseal_documents'>

/** How an agreement is marked that colleagues shouldn't read. */
export const personalPaper = {
  label: 'About somebody’s work or pay',
  description:
    'Only its sender, those who sign or approve it, and whoever looks after pay read it.',
}

const shown = [
  'id',
  'workspace_id',
  'title',
  'description',
  'status',
  'document_type',
  'priority',
  'file_url',
  'signed_file_url',
  'file_name',
  'file_size',
  'page_count',
  'owner_id',
  'created_by',
  'template_id',
  'expires_at',
  'completed_at',
  'voided_at',
  'message',
  'tags',
  'custom_fields',
  'envelope_id',
  'envelope_title',
  'created_at',
  'updated_at',
] as const satisfies readonly (keyof DocumentRow)[]

/** An agreement as the app's screens show it. */
export type SigningDocument = Pick<DocumentRow, (typeof shown)[number]>

/** Carries over what screens show, each absent value as null and absent tags as an empty list. */
export function toSigningDocument(row: Partial<DocumentRow>): SigningDocument {
  const entries = shown.map((column) => [column, row[column] ?? null])
  return { ...Object.fromEntries(entries), tags: row.tags ?? [] } as SigningDocument
}

export const documentRecords = defineRecords({
  table: 'inkseal_documents',
  key: 'inkseal-documents',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
  // The database counts the uses of a template, and sending and voiding leave a trace.
  alsoChanges: ['inkseal_templates', 'inkseal_audit_trail'],
})

/** A workspace's agreements, the newest first. `rows` has the columns that the list doesn't show, too. */
export function useInksealDocuments(workspaceId: string | null | undefined) {
  const { rows, ...list } = documentRecords.useList(workspaceId)
  const documents = useMemo(() => rows.map(toSigningDocument), [rows])
  return {
    documents,
    rows,
    ...list,
    createDocument: documentRecords.add,
    updateDocument: documentRecords.update,
    deleteDocument: documentRecords.remove,
  }
}

/** Waiting for signatures, as badges, calendar and the overdue rule count it. */
export const isWaiting = (status: string): boolean =>
  status === 'pending' || status === 'in_progress'

/** Past the end of its signing window and still waiting. Both times are ISO texts. */
export const isOverdue = (
  { status, expires_at }: Pick<SigningDocument, 'status' | 'expires_at'>,
  now: string,
): boolean => isWaiting(status) && expires_at !== null && toIso(expires_at) < now

/** The backend writes "+00:00" where the page writes "Z". */
const toIso = (time: string) => new Date(time).toISOString()

/** The file that people get: the signed one once there is one. */
export const fileToHandOut = ({
  status,
  signed_file_url,
  file_url,
}: Pick<SigningDocument, 'status' | 'signed_file_url' | 'file_url'>): string | null =>
  (status === 'completed' && signed_file_url) || file_url

/** Nothing about such an agreement can change any more. */
export const hasEnded = (status: string): boolean =>
  ['completed', 'declined', 'voided', 'expired'].includes(status)
