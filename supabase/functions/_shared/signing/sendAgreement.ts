import { plural } from '#lib/text.ts'
import { asService } from '../clients.ts'
import { databaseRefusal } from '../databaseRefusal.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { mailServer } from '../mail/smtp.ts'
import { Refusal } from '../reply.ts'
import { digestOf, pathOfFile, readAgreementFile } from './agreementFile.ts'
import { answerOf, mailSigners } from './mailSigners.ts'
import { requireReachableLinks } from './requireReachableLinks.ts'

/**
 * Opens an agreement for signing, once its file and its signers can carry that. From then on its file is
 * the one that was read here. May be repeated.
 */
export async function openAgreement(
  host: FunctionHost,
  documentId: string,
  userId?: string,
): Promise<void> {
  const db = asService(host)
  const [document, signers, codes] = await Promise.all([
    db.from('inkseal_documents').select('file_url, status').eq('id', documentId).single(),
    db
      .from('inkseal_signers')
      .select('id, name, email, role, auth_method')
      .eq('document_id', documentId),
    db
      .from('inkseal_access_codes')
      .select('signer_id, inkseal_signers!inner (document_id)')
      .eq('inkseal_signers.document_id', documentId),
  ])
  const failure = document.error ?? signers.error ?? codes.error
  if (failure) throw failure

  const refuse = (code: string, reason: string) => new Refusal(422, code, reason)
  if (!signers.data?.some(({ role }) => role !== 'cc')) {
    throw refuse('no_signers', 'Add at least one signer first.')
  }
  for (const { id, name, email, auth_method } of signers.data) {
    if (!/^\S+@\S+$/.test(email.trim()))
      throw refuse('no_address', `${name} has no e-mail address yet.`)
    if (auth_method === 'access_code' && !codes.data?.some(({ signer_id }) => signer_id === id)) {
      throw refuse('no_access_code', `Set the access code of ${name} first.`)
    }
    if (auth_method === 'email_code' && !mailServer(host.env)) {
      throw refuse('no_mail_server', 'One-time codes need a mail server, and none is set up.')
    }
  }

  const path = pathOfFile(document.data!.file_url)
  if (!path) throw refuse('no_file', 'Add the file to be signed first.')
  const bytes = await readAgreementFile(host, path)
  const { openPdf, UnusablePdf } = await import('./signedPdf.ts')
  const pdf = await openPdf(bytes).catch((error) => {
    throw error instanceof UnusablePdf ? refuse('unusable_file', error.message) : error
  })
  const contracts = dataOf(
    await db.from('pactora_contracts').select('id, workspace_id').eq('agreement_id', documentId),
  )
  if (document.data!.status === 'draft' && contracts.length > 0) {
    const { requireApprovedFile } = await import('./requireApprovedFile.ts')
    for (const contract of contracts) await requireApprovedFile(host, contract, documentId, bytes)
  }
  const beyond = dataOf(
    await db
      .from('inkseal_fields')
      .select('page_number')
      .eq('document_id', documentId)
      .gt('page_number', pdf.getPageCount())
      .limit(1),
  )
  if (beyond[0]) {
    throw refuse(
      'missing_page',
      `A field stands on page ${beyond[0].page_number}, but the file has ${plural(pdf.getPageCount(), 'page')}. Place it anew.`,
    )
  }
  const { error } = await db.rpc('inkseal_open_agreement', {
    p_document_id: documentId,
    p_path: path,
    p_sha256: digestOf(bytes),
    p_file_size: bytes.length,
    p_pages: pdf.getPageCount(),
    p_user_id: (userId ?? null) as string,
  })
  if (error) throw databaseRefusal(error)
}

/** Opens an agreement and mails the links to those who sign first. */
export async function sendAgreement(host: FunctionHost, documentId: string, userId?: string) {
  requireReachableLinks(host)
  await openAgreement(host, documentId, userId)
  return answerOf(await mailSigners(host, documentId))
}
