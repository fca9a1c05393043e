import {
  createAgreement,
  discardDraft,
  sendAgreement,
  storeAgreementFile,
} from '#apps/inkseal/public.ts'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { refreshTables } from '#core/data/queries.ts'
import { warnOfUnwritten } from '#core/papers/savePaper.ts'
import { type Paper, pageSize } from '#lib/papers/paper.ts'
import { fileNamePart } from '#lib/text.ts'
import type { PlacedField } from './placedFields.ts'
import { agreementSigners, type SigningPlan } from './planSigning.ts'

interface Sending {
  documentId: string
  workspaceId: string
  /** It tells of somebody's pay, and so does its agreement. */
  isPersonal: boolean
  paper: Paper
  fields: readonly PlacedField[]
  plan: SigningPlan
  message: string
  isSequential: boolean
  expiresAt: string | null
}

const pointsPerMillimetre = 72 / 25.4

/** Agreements whose sending was never answered, by their documents. They may be out all the same. */
const unanswered = new Map<string, string>()

/**
 * Makes an agreement of the document as it stands, with its recipients and its fields in their places,
 * and mails the signing links. Answers why not everybody got theirs, if that is so.
 */
export async function sendForSignature(sending: Sending): Promise<string | undefined> {
  const { documentId, workspaceId, paper, fields, plan, isSequential } = sending
  const before = unanswered.get(documentId)
  if (before && (await isOut(before))) {
    unanswered.delete(documentId)
    return goneOut()
  }
  const { writePdf } = await import('#lib/papers/writePdf.ts')
  const parties = plan.withoutPlace.map(({ name }) => ({ name }))
  const blocks: Paper['blocks'] =
    parties.length > 0 ? [...paper.blocks, { kind: 'signatures', parties }] : paper.blocks
  const pdf = await writePdf({ ...paper, blocks })
  warnOfUnwritten(pdf)
  const { width, height } = pageSize(paper)
  const page = { width: width * pointsPerMillimetre, height: height * pointsPerMillimetre }
  const name = `${fileNamePart(paper.title) || 'document'}.pdf`
  const file = new File([pdf.bytes as BlobPart], name, { type: 'application/pdf' })

  const agreement = await createAgreement(
    {
      workspace_id: workspaceId,
      title: paper.title,
      ...(await storeAgreementFile(workspaceId, file)),
      page_count: pdf.pages,
      message: sending.message.trim() || null,
      signing_order: isSequential ? 'sequential' : 'parallel',
      expires_at: sending.expiresAt,
      custom_fields: { scrivana: { document_id: documentId } },
      is_personal: sending.isPersonal,
    },
    agreementSigners(plan, fields, pdf, page),
    { source: 'scrivana', document_id: documentId },
  )
  // From here on the document follows its agreement, also when this window doesn't live to see it sent.
  unanswered.set(documentId, agreement.id)
  try {
    await callDatabase('link_scrivana_agreement', {
      p_document_id: documentId,
      p_agreement_id: agreement.id,
    })
    const result = await sendAgreement(agreement.id)
    unanswered.delete(documentId)
    void refreshTables(['scrivana_documents', 'scrivana_signatures'])
    return result.success ? undefined : (result.error ?? 'The mail server took no message.')
  } catch (error) {
    if (!(await isOut(agreement.id))) throw error
    unanswered.delete(documentId)
    return goneOut()
  }
}

function goneOut(): string {
  void refreshTables(['scrivana_documents', 'scrivana_signatures'])
  return 'The connection broke off while the links were mailed.'
}

/** Whether an agreement went out. One that didn't is taken back, so that another try makes no second one. */
async function isOut(agreementId: string): Promise<boolean> {
  await discardDraft(agreementId)
  const found = await supabase.from('inkseal_documents').select('id').eq('id', agreementId)
  return (dataOf(found) ?? []).length > 0
}
