import { z } from 'zod'
import { normalizeEmail } from '#lib/email.ts'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { openOffer } from '../_shared/equity/offer.ts'
import { requiredEnv } from '../_shared/host.ts'
import { mailCode, openSession } from '../_shared/outside/codes.ts'
import { countTry } from '../_shared/outside/links.ts'
import { OutsideRefusal, openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { sameSecret } from '../_shared/rights/sameSecret.ts'

export const body = z.object({
  token: z.string().max(200),
  action: z.enum(['accept', 'decline']),
  email: z.string().max(254).default(''),
  reason: z.string().max(2000).optional(),
  /** The terms that the recipient has read, as the offer named them. */
  termsId: z.string().optional(),
  /** From the recipient's mailbox. */
  code: z
    .string()
    .regex(/^\d{6}$/, 'Enter the 6-digit code')
    .optional(),
})

/**
 * Writes the recipient's decision. Colleagues know the link and the address that the grant is for, so a
 * code from the mailbox proves who decides, wherever mail is set up.
 */
export default openToOutsiders(async (request, host) => {
  const { token, action, email, reason, termsId, code } = await readBody(request, body)
  const { link, offer, stored } = await openOffer(host, token)
  const db = asService(host)

  await countTry(host, link, 'address')
  const address = normalizeEmail(stored.recipient_email)
  if (!address || !sameSecret(normalizeEmail(email), address)) {
    throw new Refusal(403, 'wrong_email', 'This is not the address that the offer was made to.')
  }
  dataOf(await db.rpc('forget_outside_tries', { p_link_id: link.id }))

  if (offer.status === 'expired') throw new Refusal(410, 'expired', 'This offer has expired.')
  if (offer.status !== 'offered') {
    const reasons = {
      accepted: 'This grant was already accepted.',
      cancelled: 'This offer is no longer open.',
    }
    throw new OutsideRefusal(409, 'invalid_status', reasons[offer.status], {
      current_status: offer.status,
    })
  }
  const changed = (current: typeof offer) =>
    new OutsideRefusal(409, 'changed', 'The terms have changed. Please read them again.', {
      offer: current,
    })
  if (termsId !== undefined && termsId !== offer.termsId) throw changed(offer)

  if (host.env('SMTP_HOST')) {
    const visit = { link, email: address, owner: address }
    if (!code) {
      const page = `${requiredEnv(host, 'PAGE_URL')}/grant/${token}`
      await mailCode(host, {
        ...visit,
        opens: `the offer of ${offer.company.name}`,
        company: offer.company.name,
        page,
      })
      throw new Refusal(403, 'code_needed', 'Type the code that we have mailed to you.')
    }
    await openSession(host, visit, code)
  }

  const data = dataOf(
    await db.rpc('sharewick_decide_offer', {
      p_grant_id: stored.id,
      p_read_at: stored.updated_at,
      p_status: action === 'accept' ? 'accepted' : 'declined',
      p_reason: reason,
    }),
  )
  if (!data) throw changed((await openOffer(host, token)).offer)
  return reply({ ok: true })
})
