import { supabase } from '#core/data/client.ts'
import { dataOf, messageOf } from '#core/data/errors.ts'
import { saveFile } from '#core/files/saveFile.ts'
import { toast } from '#core/ui/toast.tsx'
import { utcToday } from '#lib/day.ts'
import { readAgreementFile } from '../records/agreementFile.ts'
import { fileToHandOut } from '../records/documents.ts'

interface StoredAgreement {
  id: string
  title: string
  status: string
  file_url: string | null
  signed_file_url: string | null
}

/** In parts, since their ids travel in the address. In the order given. */
async function readAgreements(ids: readonly string[]): Promise<StoredAgreement[]> {
  const found = new Map<string, StoredAgreement>()
  for (let start = 0; start < ids.length; start += 100) {
    const rows = dataOf(
      await supabase
        .from('inkseal_documents')
        .select('id, title, status, file_url, signed_file_url')
        .in('id', ids.slice(start, start + 100)),
    )
    for (const row of rows ?? []) found.set(row.id, row)
  }
  return ids.flatMap((id) => found.get(id) ?? [])
}

/** Saves the files of agreements: one as it is, several in a ZIP. Tells how it went and never throws. */
export async function downloadAgreementFiles(ids: readonly string[]): Promise<void> {
  try {
    const stored = (await readAgreements(ids)).flatMap((agreement) => {
      const address = fileToHandOut(agreement) || agreement.signed_file_url
      return address ? [{ title: agreement.title || 'document', address }] : []
    })
    const [only] = stored
    if (!only) {
      toast.info('No downloadable files in selection')
    } else if (stored.length === 1) {
      saveFile(`${only.title}.pdf`, await readAgreementFile(only.address))
      toast.success('Document downloaded')
    } else await saveTogether(stored)
  } catch (error) {
    console.error('Download failed:', error)
    toast.error('Failed to download files', {
      description: messageOf(error),
    })
  }
}

async function saveTogether(stored: readonly { title: string; address: string }[]) {
  const entries: Record<string, Uint8Array> = Object.create(null)
  const missing: string[] = []
  for (const { title, address } of stored) {
    const file = await readAgreementFile(address).catch(() => undefined)
    if (file) entries[entryName(title, address, entries)] = new Uint8Array(await file.arrayBuffer())
    else missing.push(title)
  }
  const count = stored.length - missing.length
  if (count === 0) return void toast.error('Failed to fetch any files')
  const { zip } = await import('fflate')
  const archive = await new Promise<Uint8Array<ArrayBuffer>>((done, fail) => {
    // PDFs are packed already.
    zip(entries, { level: 0 }, (error, bytes) => (error ? fail(error) : done(bytes)))
  })
  const day = utcToday()
  saveFile(`Inkseal-Documents-${day}.zip`, new Blob([archive], { type: 'application/zip' }))
  toast.success(`Downloaded ${count} file${count > 1 ? 's' : ''} as ZIP`)
  if (missing.length > 0) toast.warning('Not in the ZIP', { description: missing.join(', ') })
}

/** A name that every system can unpack, in its own letters, and that no other entry has. */
function entryName(title: string, address: string, taken: object): string {
  const base = title.replace(/[\p{Cc}\\/:*?"<>|]/gu, '_')
  const extension = address.includes('.pdf') ? '.pdf' : ''
  let name = base + extension
  for (let n = 1; name in taken; n++) name = `${base} (${n})${extension}`
  return name
}
