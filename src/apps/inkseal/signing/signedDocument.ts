import { whereLetterLies } from '#core/data/keptLetters.ts'
import { saveFile } from '#core/files/saveFile.ts'
import { toast } from '#core/ui/toast.tsx'
import { sha256 } from '#lib/sha256.ts'
import { resolveSafeDocumentUrl } from '../parts/resolveSafeDocumentUrl.ts'

/** Saves a signed file that still has its digest, and tells how that went. Never throws. */
export async function downloadSignedDocument(
  url: string | null | undefined,
  fileName = 'signed-document.pdf',
  digest?: string | null,
): Promise<void> {
  let description: string | undefined
  try {
    const safe = resolveSafeDocumentUrl(url, location.origin)
    if (!safe) throw new Error('Unsafe document URL')
    const response = await fetch(safe)
    if (!response.ok) throw new Error('Failed to fetch document')
    const file = await response.blob()
    if (digest && (await sha256(new Uint8Array(await file.arrayBuffer()))) !== digest) {
      description = 'The stored file is no longer the one that was signed. Tell the sender.'
      throw new Error(description)
    }
    saveFile(fileName, file)
    toast.success('Document downloaded successfully')
  } catch (error) {
    console.error('Download failed:', error)
    toast.error('Failed to download document', { description })
  }
}

/** Has the signed copy mailed by `send`, and tells how that went. True on success; never throws. */
export async function tellOfCopy(
  send: () => Promise<{ success?: boolean; error?: string }>,
): Promise<boolean> {
  try {
    const { success, error } = await send()
    if (success !== true) throw new Error(error || 'Failed to send email')
    toast.success('Signed document sent to your email')
    return true
  } catch (error) {
    console.error('Email send failed:', error)
    const isKept = error instanceof Error && /^No mail server/.test(error.message)
    toast.error('Failed to send email copy', {
      description: isKept ? await whereLetterLies() : undefined,
    })
    return false
  }
}
