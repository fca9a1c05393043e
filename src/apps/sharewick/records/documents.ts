import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'
import { s3Bucket } from '#core/files/s3Bucket.ts'
import { parseS3Url } from '#core/files/storageObjects.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'

export type EquityDocument = Row<'sharewick_documents'>

const documentRecords = defineRecords({
  table: 'sharewick_documents',
  key: 'sharewick-documents',
  scope: 'company_id',
  order: [['created_at', 'desc']],
  messages: {
    added: 'Document added',
    updated: 'Document updated',
    removed: 'Document deleted',
  },
  alsoChanges: ['sharewick_audit_log'],
})

/** The file of a record that is gone. One that can't be removed troubles nobody but the store. */
export async function removeStoredFile(address: string | null): Promise<void> {
  const file = address && parseS3Url(address)
  if (!file) return
  const { error } = await s3Bucket(file.app, file.workspaceId).remove([file.key])
  if (error) console.error('[sharewick] document file delete failed (non-blocking):', error)
}

/** The row goes first: when that is refused, the document still has its file. */
async function deleteDocument({ id, file_url }: Pick<EquityDocument, 'id' | 'file_url'>) {
  await documentRecords.remove(id)
  await removeStoredFile(file_url)
}

/** The selected ones of the room. Those that are refused stay there with their files. */
export async function deleteDocuments(chosen: readonly EquityDocument[]): Promise<void> {
  const gone = await documentRecords.removeMany(chosen, {
    noun: 'document',
    nameOf: ({ title }) => title,
  })
  for (const { file_url } of gone) await removeStoredFile(file_url)
}

/** Stores a file; the document with its address is added by the caller. */
async function uploadFile(workspaceId: string | undefined, file: File, companyId: string) {
  if (!workspaceId) throw new Error('No workspace selected — cannot upload the file.')
  const extension = file.name.slice(file.name.lastIndexOf('.') + 1)
  const path = `${companyId}/uploads/${Date.now()}-${crypto.randomUUID()}.${extension}`
  const { data, error } = await s3Bucket('sharewick', workspaceId).upload(path, file)
  if (error) throw error
  return { url: data.publicUrl, path }
}

export function useEquityDocuments(companyId: string | null | undefined) {
  const { currentWorkspace } = useWorkspace()
  const { rows: documents, ...list } = documentRecords.useList(companyId)
  return {
    documents,
    ...list,
    addDocument: documentRecords.add,
    updateDocument: documentRecords.update,
    deleteDocument,
    uploadFile: (file: File, ownerId: string) => uploadFile(currentWorkspace?.id, file, ownerId),
  }
}
