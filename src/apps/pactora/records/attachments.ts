/*
 * Keeps the files of contracts: the bytes lie in a bucket of the workspace, and a row per file
 * holds its name, size and key. attachFile writes both, and openAttachment uses the key of a row
 * to get a signed address for the browser.
 */
import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { s3Bucket } from '#core/files/s3Bucket.ts'
import { toast } from '#core/ui/toast.tsx'

export type ContractAttachment = Row<'pactora_attachments'>

export const attachments = defineRecords({
  table: 'pactora_attachments',
  key: 'pactora-attachments',
  scope: 'contract_id',
  order: [['created_at', 'desc']],
  messages: { removed: 'Document deleted', refused: 'Failed to delete' },
})

interface Attached {
  workspaceId: string
  contractId: string
  file: File
  /**
   * Counts as "file" when left out.
   */
  kind?: 'file' | 'contract' | 'signed'
}

/** Stores a file and names it with its contract. */
export const attachFile = ({ workspaceId, contractId, file, kind = 'file' }: Attached) =>
  write<ContractAttachment>({
    run: async () => {
      // "Scan.PDF" gives ".PDF", lowered in the key; a name without a short ending gives none.
      const ending = /\.[a-z0-9]{1,8}$/i.exec(file.name)?.[0] ?? ''
      // The random part keeps two files of the same name apart.
      const key = `${contractId}/${crypto.randomUUID()}${ending.toLowerCase()}`
      const { error } = await s3Bucket('pactora', workspaceId).upload(key, file, {})
      // Stops before the row is added, so that no row names a file that failed to upload.
      if (error) throw error
      return attachments.add({
        contract_id: contractId,
        file_name: file.name,
        file_type: file.type || null,
        file_size: file.size,
        file_key: key,
        kind,
      })
    },
    changes: ['pactora_attachments'],
    failure: `“${file.name}” could not be attached`,
  })

export async function openAttachment(
  workspaceId: string,
  { file_key, file_name }: Pick<ContractAttachment, 'file_key' | 'file_name'>,
): Promise<void> {
  const { data, error } = await s3Bucket('pactora', workspaceId).createSignedUrl(
    file_key,
    3600,
    file_name,
  )
  // With noopener the new tab gets no handle on this window.
  if (data) window.open(data.signedUrl, '_blank', 'noopener')
  else toast.error('The file could not be opened.', { description: error?.message })
}
