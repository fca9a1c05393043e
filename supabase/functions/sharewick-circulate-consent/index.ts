import { z } from 'zod'
import type { Json } from '#lib/database.generated.ts'
import { readConsentSigners } from '#lib/equity/board.ts'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { consentPaper } from '../_shared/equity/consentPaper.ts'
import { sendToSign } from '../_shared/equity/sendToSign.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { requireCompany } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({ consentId: z.uuid() })

/** Puts a written consent before the directors, who sign it as people sign grants. */
export default async function circulateConsent(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { consentId } = await readBody(request, body)
  const found = dataOf(
    await person.db
      .from('sharewick_board_consents')
      .select('*, company:sharewick_companies (name, workspace_id)')
      .eq('id', consentId)
      .maybeSingle(),
  )
  if (!found) throw new Refusal(404, 'not_found', 'This consent is no longer on record.')
  const consent = found
  await requireCompany(person, consent.company_id, 'records', true)

  const signers = readConsentSigners(consent.signers)
  const waiting = signers.filter(({ signed_at }) => !signed_at)
  if (waiting.length === 0 || signers.length < consent.required_signers) {
    throw new Refusal(
      422,
      'no_signers',
      'Say who signs first: the consent names too few directors.',
    )
  }
  const unreachable = waiting.find(({ email }) => !email)
  if (unreachable) {
    throw new Refusal(422, 'no_address', `Add the e-mail address of ${unreachable.name} first.`)
  }

  const { pdf, title } = await consentPaper(consent, consent.company.name, waiting)
  const places = pdf.signing.filter(({ field }) => field === 'signature')
  const envelope = await sendToSign(host, person, {
    workspaceId: consent.company.workspace_id,
    companyName: consent.company.name,
    title,
    from: 'board',
    origin: {
      source: 'sharewick-consents',
      consent_id: consentId,
      company_id: consent.company_id,
    },
    pdf,
    signers: waiting.map(({ name, email }, i) => ({ name, email: email!, place: places[i] })),
  })

  // Only this function ties a director to a signature: what people write can't.
  const tied = new Map(waiting.map((signer, i) => [signer, envelope.signers[i]!.id]))
  dataOf(
    await asService(host)
      .from('sharewick_board_consents')
      .update({
        status: 'circulated',
        signers: signers.map((signer) => {
          const id = tied.get(signer)
          return id ? { ...signer, signer_id: id } : signer
        }) as Json,
      })
      .eq('id', consentId),
  )
  return reply({ signing_links: envelope.signers, notified: await envelope.notify() })
}
