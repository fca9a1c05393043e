import { objectStoreOf } from '../files/objectStoreOf.ts'
import { presign } from '../files/presign.ts'
import type { FunctionHost } from '../host.ts'
import { digestOf, type MailedFile, type ReadMail } from '../mail/readMail.ts'

/** Files what came with a mail where those read it who work with the app. */
export const keepFiles = (
  host: FunctionHost,
  workspaceId: string,
  { mail_id, files }: Pick<ReadMail, 'mail_id' | 'files'>,
  app = 'assistra',
) => Promise.all(files.map((file) => keep(host, `${workspaceId}/${app}/`, mail_id, file)))

/**
 * Files a customer's file under a name that the same mail gives it again, and no other: anybody can send the id of a
 * mail that they got, with another file. It never opens as a page.
 */
async function keep(
  host: FunctionHost,
  folder: string,
  mailId: string,
  { name, content, isCut, isWithinText }: MailedFile,
) {
  const file = { name, size: content.length, is_within_text: isWithinText }
  if (isCut) return { ...file, key: null }
  const key = `mail/${digestOf(mailId).slice(0, 32)}/${digestOf(content).slice(0, 32)}`
  const contentType = 'application/octet-stream'
  const stored = await (async () => {
    const store = objectStoreOf(host)
    const url = presign(store, { method: 'PUT', path: folder + key, expiresIn: 300, contentType })
    const headers = { 'content-type': contentType }
    return host.fetch(url, { method: 'PUT', body: content as BodyInit, headers })
  })().catch((error) => {
    console.error('A customer’s file could not be kept:', error)
    return undefined
  })
  return { ...file, key: stored?.ok ? key : null }
}
