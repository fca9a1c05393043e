import { callFunction } from '#core/data/functions.ts'
import { withPicture } from '#core/files/openPicture.ts'
import { s3Bucket } from '#core/files/s3Bucket.ts'
import { normaliseReceiptFields } from '#lib/expenses/receipts.ts'

export const receiptTypes = 'image/*,application/pdf'
const most = 25 * 1024 * 1024
/** As long as a model still reads small print. */
const longestSide = 2000

/** Why a file can't be a receipt, or nothing. */
export function faultOfReceipt({ name, type, size }: File): string | undefined {
  if (!/^(image\/(?!svg)|application\/pdf$)/.test(type)) {
    return `${name} is neither a picture nor a PDF.`
  }
  return size > most ? `${name} is larger than 25 MB.` : undefined
}

interface Owner {
  workspaceId: string
  companyId: string
  userId: string
}

/** Keeps a receipt where its owner and those who approve see it, and nobody else. */
export async function storeReceipt(
  file: File,
  { workspaceId, companyId, userId }: Owner,
): Promise<string> {
  const name = file.name.replace(/[^\p{L}\p{N}._-]+/gu, '-').slice(-80) || 'receipt'
  const key = `receipts/${companyId}/${userId}/${crypto.randomUUID()}-${name}` as const
  const { error } = await s3Bucket('fiscora', workspaceId).upload(key, file)
  if (error) throw error
  return key
}

/** A receipt that no expense names any more. That it stays behind would harm nobody. */
export async function removeReceipt(key: string, workspaceId: string): Promise<void> {
  const { error } = await s3Bucket('fiscora', workspaceId).remove([key])
  if (error) console.warn('[fiscora] A receipt stays behind', error)
}

/** A photo as a model needs it: a phone's own is ten times as large. */
const shrink = (file: File): Promise<Blob> =>
  withPicture(file, (picture) => {
    const { naturalWidth: width, naturalHeight: height } = picture
    const scale = Math.min(1, longestSide / Math.max(width, height))
    const canvas = document.createElement('canvas')
    canvas.width = Math.round(width * scale)
    canvas.height = Math.round(height * scale)
    canvas.getContext('2d')?.drawImage(picture, 0, 0, canvas.width, canvas.height)
    return new Promise((done, fail) =>
      canvas.toBlob(
        (blob) => (blob ? done(blob) : fail(new Error('The picture could not be read.'))),
        'image/jpeg',
        0.85,
      ),
    )
  })

const base64Of = async (file: Blob): Promise<string> =>
  new Promise((done, fail) => {
    const reader = new FileReader()
    reader.onload = () => done(String(reader.result).split(',')[1] ?? '')
    reader.onerror = () => fail(reader.error)
    reader.readAsDataURL(file)
  })

/** What a receipt says, as a model reads it. */
export async function readReceipt(file: File, companyId: string, signal: AbortSignal) {
  const sent = file.type.startsWith('image/') ? await shrink(file) : file
  const answer = await callFunction(
    'fiscora-read-receipt',
    { companyId, fileBase64: await base64Of(sent), mimeType: sent.type, fileName: file.name },
    signal,
  )
  return normaliseReceiptFields(answer)
}
