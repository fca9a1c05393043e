import { asService } from '../clients.ts'
import { databaseRefusal } from '../databaseRefusal.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'
import { digestOf, pathOfFile, readUnchanged, storeAgreementFile } from './agreementFile.ts'
import { paperFor, readCertificate, writeCertificate } from './certificate.ts'
import { seenPage } from './pageGeometry.ts'

/**
 * Writes the signed file of a completed agreement and gives its address. Each one is a file of its own,
 * and its digest is kept for good: whoever has an earlier one can still prove it.
 */
export async function sealAgreement(
  host: FunctionHost,
  documentId: string,
  userId?: string,
): Promise<string> {
  const db = asService(host)
  const signed = await db.rpc('inkseal_require_unchanged', { p_document_id: documentId })
  if (signed.error) throw databaseRefusal(signed.error)
  const { certificate, document } = await readCertificate(host, documentId)
  const path = pathOfFile(document.file_url)
  if (document.status !== 'completed' || !path || !certificate.originalSha256) {
    throw new Refusal(409, 'not_completed', 'Not everyone has signed this agreement yet.')
  }
  const [original, fields, watermarks] = await Promise.all([
    readUnchanged(host, path, certificate.originalSha256),
    db.from('inkseal_fields').select().eq('document_id', documentId).not('value', 'is', null),
    db
      .from('inkseal_watermarks')
      .select()
      .match({ document_id: documentId, enabled: true, auto_remove_on_complete: false }),
  ])
  if (fields.error ?? watermarks.error) throw fields.error ?? watermarks.error
  // What changes a PDF loads with the first agreement, not with every call that looks for work.
  const [{ openPdf, writeSignedPdf }, { addWatermarks }] = await Promise.all([
    import('./signedPdf.ts'),
    import('./addWatermarks.ts'),
  ])
  const { width } = seenPage((await openPdf(original)).getPage(0))
  const pages = await writeCertificate(certificate, paperFor(width))
  const names = certificate.signers.map(({ name }) => name).join(', ')
  const marked = await addWatermarks(
    original,
    (watermarks.data ?? []).map((mark) => ({
      ...mark,
      text: mark.text
        .replace(
          '{{date}}',
          new Date(certificate.completedAt ?? Date.now()).toLocaleDateString('en-US'),
        )
        .replace('{{recipient}}', names)
        .replace('{{doc_id}}', documentId),
    })),
  )
  const file = await writeSignedPdf(marked, fields.data ?? [], pages.bytes)

  const signedPath = `${document.workspace_id}/signed/${documentId}/${crypto.randomUUID()}.pdf`
  const url = await storeAgreementFile(host, signedPath, file)
  dataOf(
    await db.rpc('inkseal_add_signed_file', {
      p_document_id: documentId,
      p_url: url,
      p_path: signedPath,
      p_sha256: digestOf(file),
      p_file_size: file.length,
      p_user_id: userId,
    }),
  )
  return url
}
