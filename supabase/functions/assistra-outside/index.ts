/*
 * Lets customers write to the desk, answer in their ticket, rate it and read articles, all by the
 * token of a link instead of an account. The link is opened before anything else and decides what
 * may be done. An article is answered at once; a question, an answer or a rating is stored first,
 * and the page is read afterwards. A token alone just reads the page.
 */
import { createHash } from 'node:crypto'
import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { storable } from '../_shared/mail/storable.ts'
import { countTry, type OutsideLink, openLink } from '../_shared/outside/links.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { callerAddress } from '../_shared/rights/callerAddress.ts'

const written = z.string().transform((typed) => storable(typed))
/**
 * The text passes through storable and is trimmed before it is measured, so the limits hold for
 * what is kept, and spaces alone are refused.
 */
const text = written.pipe(z.string().trim().min(1, 'Write what it is about.').max(20_000))

export const body = z.object({
  token: z.string().min(1).max(200),
  /** A question to the desk. */
  question: z
    .object({
      name: written.pipe(z.string().trim().min(1).max(200)),
      email: z.email('Write your address like name@example.com.'),
      subject: written.pipe(z.string().trim().min(1).max(300)),
      text,
    })
    .optional(),
  /** The customer's next word in their own ticket. */
  answer: text.optional(),
  rating: z
    .object({
      stars: z.int().min(1).max(5),
      comment: written.pipe(z.string().max(5000)).optional(),
    })
    .optional(),
  article: z.object({ id: z.uuid(), isHelpful: z.boolean() }).optional(),
})

/** The pages of customers: the desk's form and articles, their own ticket, and how content they were. */
export default openToOutsiders(async (request, host) => {
  const { token, question, answer, rating, article } = await readBody(request, body)
  const link = await openLink<OutsideLink & { kind: string }>(host, 'support', token)
  const db = asService(host)
  // Tells readers of one link apart without handing their address to the database. The id of the
  // link is part of the hash, so the same address gives another value under another link. Those
  // without a known address share one value per link.
  const reader = createHash('sha256')
    .update(`${link.id} ${callerAddress(request) ?? ''}`)
    .digest('hex')
    .slice(0, 16)
  const refuseOther = (kind: string) => {
    if (link.kind !== kind) throw new Refusal(404, 'not_found', 'This link is for something else.')
  }

  if (article) {
    const read = dataOf(
      await db.rpc('assistra_read_article', {
        p_link_id: link.id,
        p_article_id: article.id,
        p_reader: reader,
        p_is_helpful: article.isHelpful,
      }),
    )
    if (!read) throw new Refusal(404, 'not_found', 'This article is no longer there.')
    return reply({ article: read })
  }
  // If both came, the question wins: it decides the kind of link that is needed, and the answer is
  // left aside.
  if (question || answer) {
    refuseOther(question ? 'desk' : 'ticket')
    // The key of a question holds the reader, so one writer doesn't use up the tries of another.
    // Answers in a ticket share one key for the link.
    await countTry(host, link, `write ${question ? reader : ''}`)
    const p_form = question ?? { text: answer }
    dataOf(await db.rpc('assistra_take_form', { p_link_id: link.id, p_form }))
  }
  if (rating) {
    refuseOther('survey')
    // Whoever tries out the stars can still say why.
    await (rating.comment ? countTry(host, link, 'comment') : countTry(host, link, 'rate', 20))
    // The comment is passed only if one was sent, so the database can tell stars alone from a
    // comment that was left empty.
    dataOf(
      await db.rpc('assistra_rate', {
        p_link_id: link.id,
        p_rating: rating.stars,
        ...(rating.comment !== undefined && { p_comment: rating.comment }),
      }),
    )
  }
  // Read last, so that the customer sees the page with what they have just sent.
  return reply({ page: dataOf(await db.rpc('assistra_outside_page', { p_link_id: link.id })) })
})
