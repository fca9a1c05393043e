/*
 * Compares the original and the signed file of an agreement with the digests recorded for their
 * paths, and reports a state for each.
 */
import type { Database } from '#lib/database.generated.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'
import { pathOfFile, readUnchanged } from './agreementFile.ts'

type AgreementRow = Pick<
  Database['public']['Tables']['inkseal_documents']['Row'],
  'id' | 'file_url' | 'signed_file_url'
>

type FileState = 'unchanged' | 'file_changed' | 'file_missing' | 'unknown'

/** Whether the stored files of an agreement are still those that were sent and signed. */
export async function checkFiles(host: FunctionHost, document: AgreementRow) {
  const data = dataOf(
    await asService(host)
      .from('inkseal_file_digests')
      .select('path, sha256')
      .eq('document_id', document.id),
  )
  const check = async (address: string | null): Promise<FileState> => {
    // Digests are matched by path. A file without a recorded digest, or one that doesn't exist
    // yet, can't be compared, so it is 'unknown' and isn't read.
    const known = data.find(({ path }) => path === pathOfFile(address))
    if (!known) return 'unknown'
    try {
      await readUnchanged(host, known.path, known.sha256)
      return 'unchanged'
    } catch (failure) {
      // A refusal is an answer here, and its code becomes the state. The cast checks nothing, so
      // the codes that readUnchanged refuses with have to match FileState. Other failures go on to
      // the caller.
      if (failure instanceof Refusal) return failure.code as FileState
      throw failure
    }
  }
  const [original, signed] = await Promise.all([
    check(document.file_url),
    check(document.signed_file_url),
  ])
  return { original, signed }
}
