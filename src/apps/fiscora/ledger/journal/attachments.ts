import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { s3Bucket } from '#core/files/s3Bucket.ts'
import { isObject, readList, readNumber, readText } from '#lib/read.ts'
import { useActiveCompany } from '../../frame/useCompanies.ts'
import { financeToast } from '../../kit/financeToast.ts'
import type { JournalEntry } from './entries.ts'

export interface JournalAttachment {
  id: string
  key: string
  name: string
  size: number
  contentType: string
}

const most = 25 * 1024 * 1024
/** Receipts, contracts and sheets; nothing that runs when it is opened. */
export const attachmentTypes = [
  'application/pdf',
  'image/png',
  'image/jpeg',
  'image/webp',
  'image/heic',
  'text/csv',
  'text/plain',
  'application/xml',
  'text/xml',
  'application/msword',
  'application/vnd.ms-excel',
  'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
]

export const readAttachments = (stored: unknown): JournalAttachment[] =>
  readList(stored).flatMap((item) => {
    const key = isObject(item) && readText(item.key, '')
    if (!isObject(item) || !key) return []
    return {
      id: readText(item.id, key),
      key,
      name: readText(item.name, key),
      size: readNumber(item.size, 0),
      contentType: readText(item.contentType, ''),
    }
  })

/** The documents of an entry. They may be added and taken away after it was posted. */
export function useJournalAttachments(entry: JournalEntry, canMutate = true) {
  const workspaceId = useActiveCompany()?.workspace_id
  const change = (run: () => Promise<unknown>, success: string) =>
    write({ run, changes: ['ledgra_journal_entries'], success })

  const upload = (file: File) =>
    change(async () => {
      if (!canMutate) throw new Error("You don't have permission to add attachments")
      if (!workspaceId) throw new Error('Entry context unavailable')
      if (file.size > most) {
        throw new Error(`${file.name} is larger than the 25 MB attachment limit`)
      }
      if (!attachmentTypes.includes(file.type)) {
        throw new Error(`${file.name}: file type not allowed`)
      }
      const id = crypto.randomUUID()
      const key =
        `journals/${entry.id}/${id}-${file.name.replace(/[^\p{L}\p{N}._-]+/gu, '-').slice(-120)}` as const
      const { data, error } = await s3Bucket('fiscora', workspaceId).upload(key, file, {
        // Opened in a window, an electronic invoice could run what it holds. So it is only ever saved.
        ...(file.type.endsWith('/xml') && { contentType: 'application/octet-stream' }),
      })
      if (!data) throw error ?? new Error('Upload failed')
      await callDatabase('ledgra_attach_to_entry', {
        p_entry_id: entry.id,
        p_attachment: { id, key, name: file.name, size: file.size, contentType: file.type },
      })
    }, 'Attachment uploaded')

  const remove = (id: string) =>
    change(async () => {
      if (!canMutate) throw new Error("You don't have permission to delete attachments")
      if (!workspaceId) throw new Error('Entry context unavailable')
      const attachment = readAttachments(entry.attachments).find((each) => each.id === id)
      if (!attachment) throw new Error('Attachment not found')
      // The entry lets go first: a document that it still names must open.
      await callDatabase('ledgra_detach_from_entry', {
        p_entry_id: entry.id,
        p_attachment_id: id,
      })
      const { error } = await s3Bucket('fiscora', workspaceId).remove([attachment.key])
      if (error) console.warn('The file of an attachment stays behind', error)
    }, 'Attachment removed')

  const download = async ({ key, name }: JournalAttachment) => {
    if (!workspaceId) return financeToast.error('Workspace unavailable')
    try {
      const { data, error } = await s3Bucket('fiscora', workspaceId).createSignedUrl(key, 600, name)
      if (!data) throw error
      window.open(data.signedUrl, '_blank', 'noopener')
    } catch (error) {
      financeToast.error(error, 'Could not open attachment')
    }
  }

  return { attachments: readAttachments(entry.attachments), upload, remove, download }
}
