/*
 * Keeps the files that belong to a deal in two places: the content in a bucket of the workspace,
 * and a record with name, size and key in a table. Attaching writes both; opening needs the
 * record's key to ask the bucket for a signed link.
 */
import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { s3Bucket } from '#core/files/s3Bucket.ts'

export const attachments = defineRecords({
  table: 'dealwright_deal_attachments',
  key: 'dealwright-attachments',
  scope: 'deal_id',
  order: [['created_at', 'asc']],
})

interface Attached {
  workspaceId: string
  dealId: string
  file: File
}

/** Stores a file and names it with the deal. */
export const attachFile = ({ workspaceId, dealId, file }: Attached) =>
  write({
    run: async () => {
      // The name is kept with the record; the key only has to be one of its own.
      const ending = /\.[a-z0-9]{1,8}$/i.exec(file.name)?.[0] ?? ''
      // “Offer.PDF” gives a key ending in “.pdf”, “README” one with no ending. The random part
      // keeps two files of the same name in one deal apart.
      const key = `deals/${dealId}/${crypto.randomUUID()}${ending.toLowerCase()}`
      const { error } = await s3Bucket('dealwright', workspaceId).upload(key, file, {})
      if (error) throw error
      // Comes after the upload, so a failed upload throws first and leaves no record pointing at
      // nothing.
      await attachments.add({
        workspace_id: workspaceId,
        deal_id: dealId,
        file_name: file.name,
        file_size: file.size,
        file_key: key,
      })
    },
    changes: ['dealwright_deal_attachments'],
    failure: `“${file.name}” could not be attached`,
  })

export async function openAttachment(
  workspaceId: string,
  { file_key, file_name }: Pick<Row<'dealwright_deal_attachments'>, 'file_key' | 'file_name'>,
): Promise<void> {
  const bucket = s3Bucket('dealwright', workspaceId)
  const { data, error } = await bucket.createSignedUrl(file_key, 3600, file_name)
  if (!data) throw error
  window.open(data.signedUrl, '_blank', 'noopener')
}
