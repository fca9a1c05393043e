import { openFile } from '#core/files/openFile.ts'
import { s3Bucket } from '#core/files/s3Bucket.ts'
import { parseS3Url } from '#core/files/storageObjects.ts'
import type { EquityDocument } from '../../../records/documents.ts'
import { withCurrentFile } from './currentFile.ts'

/** Opens the file of a document as it stands. */
export async function openDocumentFile(
  document: Pick<EquityDocument, 'status' | 'tags' | 'file_url' | 'file_name'>,
): Promise<void> {
  const { file_url, file_name } = await withCurrentFile(document)
  await openFile(file_url ?? '', {
    name: file_name ?? undefined,
    failure: 'Could not open the file — try again from the preview.',
  })
}

/** An address from which a file can be read for the next ten minutes. */
export async function readableAddress(address: string, unsigned: string): Promise<string> {
  const file = parseS3Url(address)
  if (!file) return address
  const { data, error } = await s3Bucket(file.app, file.workspaceId).createSignedUrl(file.key, 600)
  if (error) throw error
  if (!data.signedUrl) throw new Error(unsigned)
  return data.signedUrl
}

export type StoredFile = Pick<EquityDocument, 'title' | 'file_name' | 'file_url' | 'mime_type'>

export async function downloadDocumentFile({
  title,
  file_name,
  file_url,
  mime_type,
}: StoredFile): Promise<File> {
  const response = await fetch(await readableAddress(file_url ?? '', 'Sign failed'))
  if (!response.ok) throw new Error(`Download failed (${response.status})`)
  const content = await response.blob()
  const type = mime_type || content.type || 'application/octet-stream'
  return new File([content], file_name || title, { type })
}

/** All files at once; those that don't arrive are left out. */
export async function downloadFiles<Document extends StoredFile>(documents: readonly Document[]) {
  const results = await Promise.allSettled(documents.map(downloadDocumentFile))
  return results.flatMap((result, position) =>
    result.status === 'fulfilled'
      ? [{ file: result.value, document: documents[position]!, position }]
      : [],
  )
}
