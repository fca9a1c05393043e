/*
 * Fetches the stored original through a signed link that holds for 300 seconds and is used at
 * once.
 */
import { s3Bucket } from '#core/files/s3Bucket.ts'
import type { SourceFile } from '../records/files.ts'

/** A file as it came. */
export async function originalOf(file: SourceFile): Promise<Blob> {
  const bucket = s3Bucket('versalo', file.workspace_id)
  const { data, error } = await bucket.createSignedUrl(file.storage_path, 300)
  if (error) throw error
  const answer = await fetch(data.signedUrl)
  // fetch also resolves for answers like 404, so the status is checked here.
  if (!answer.ok)
    throw new Error(`The original could not be read: the file store answered ${answer.status}.`)
  return answer.blob()
}
