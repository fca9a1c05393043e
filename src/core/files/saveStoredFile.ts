import { s3Bucket } from './s3Bucket.ts'
import { saveFile } from './saveFile.ts'

/** Saves a stored file of an app on the reader's device, whatever it is: it never opens as a page. */
export async function saveStoredFile(
  app: string,
  workspaceId: string,
  key: string,
  name: string,
): Promise<void> {
  const { data, error } = await s3Bucket(app, workspaceId).createSignedUrl(key, 300)
  if (!data) throw error
  const answer = await fetch(data.signedUrl)
  if (!answer.ok) throw new Error(`The file store answered ${answer.status}.`)
  saveFile(name, await answer.blob())
}
