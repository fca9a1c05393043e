import { supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { sha256 } from '#lib/sha256.ts'

const bucket = 'inkseal-documents'

/** Where a file lies; the table keeps its address, which opens nothing by itself. */
const pathOf = (address: string): string | undefined =>
  address.split(`/${bucket}/`)[1]?.split('?')[0]

/**
 * Reads a file of an agreement, to show or to save it. One that was sent or signed must still have the
 * digest from then; else this fails with the code "file_changed", and nobody should rely on the file.
 */
export async function readAgreementFile(address: string): Promise<Blob> {
  const path = pathOf(address)
  if (!path) throw new BackendError('invalid', 'This agreement has no stored file.')
  const [file, digests] = await Promise.all([
    supabase.storage.from(bucket).download(path),
    supabase.from('inkseal_file_digests').select('sha256').eq('path', path),
  ])
  const known = dataOf(digests) ?? []
  const blob = dataOf(file) as Blob
  if (known.length > 0) {
    const digest = await sha256(new Uint8Array(await blob.arrayBuffer()))
    if (known.every((one) => one.sha256 !== digest)) {
      throw new BackendError(
        'conflict',
        'The stored file is no longer the one that was sent or signed.',
        { code: 'file_changed' },
      )
    }
  }
  return blob
}

/** An address at which a file of an agreement can be read for the next hour. */
export async function agreementFileAddress(address: string): Promise<string> {
  const path = pathOf(address)
  if (!path) throw new BackendError('invalid', 'This agreement has no stored file.')
  const { signedUrl } = dataOf(await supabase.storage.from(bucket).createSignedUrl(path, 3600))!
  return signedUrl
}

/** Stores the file of a new agreement or template and gives what its row keeps of it. */
export async function storeAgreementFile(workspaceId: string, file: File) {
  const extension = /\.([^./\\]+)$/.exec(file.name)?.[1]?.toLowerCase() ?? 'pdf'
  const path = `${workspaceId}/${crypto.randomUUID()}.${extension}`
  const files = supabase.storage.from(bucket)
  dataOf(await files.upload(path, file, { contentType: file.type || 'application/pdf' }))
  return {
    file_url: files.getPublicUrl(path).data.publicUrl,
    file_name: file.name,
    file_size: file.size,
  }
}
