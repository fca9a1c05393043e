import { sendToSign } from '../_shared/equity/sendToSign.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { grantRequest, writeGrantAgreement } from '../_shared/papers/agreement/grantAgreement.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { requireCompany } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = grantRequest

/** Puts a grant's agreement before the people who sign it: the company's signer, then the recipient. */
export default async function createEnvelope(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { grantId } = await readBody(request, body)
  const { grant, title, companyName, workspaceId, signer, pdf } = await writeGrantAgreement(
    person,
    grantId,
  )
  await requireCompany(person, grant.company_id, 'people', true)
  const recipientEmail = grant.recipient_email?.trim().toLowerCase()
  if (!recipientEmail) {
    throw new Refusal(422, 'no_recipient', 'Add the recipient’s e-mail to the grant first.')
  }
  if (signer.isNeeded && !(signer.name && signer.email)) {
    const where = 'Settings, under grant agreements'
    throw new Refusal(422, 'no_signer', `Say who signs for the company first: ${where}.`)
  }

  const [boardPlace, recipientPlace] = pdf.signing.filter(({ field }) => field === 'signature')
  const envelope = await sendToSign(host, person, {
    workspaceId,
    companyName,
    title,
    from: 'grants',
    origin: { source: 'sharewick-grants', grant_id: grantId, company_id: grant.company_id },
    pdf,
    signers: [
      ...(signer.isNeeded ? [{ name: signer.name, email: signer.email, place: boardPlace }] : []),
      { name: grant.recipient_name, email: recipientEmail, place: recipientPlace },
    ],
  })
  const notified = await envelope.notify()
  return reply({
    signing_links: envelope.signers.map(({ url, email }, i) => ({
      url,
      email,
      party: signer.isNeeded && i === 0 ? 'board' : 'recipient',
    })),
    notified,
  })
}
