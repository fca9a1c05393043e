import { z } from 'zod'
import { readObject, readText } from '#lib/read.ts'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { isProof, readLinkKey } from '../_shared/mail/letterLinks.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'

export const body = z.object({
  key: z.string().max(100),
  leave: z.literal(true).optional(),
  choices: z
    .object({
      back: z.literal(true).optional(),
      confirm: z.literal(true).optional(),
      email_enabled: z.boolean().optional(),
      sms_enabled: z.boolean().optional(),
      push_enabled: z.boolean().optional(),
      frequency: z.string().max(200).nullable().optional(),
      categories: z.array(z.string().max(200)).max(100).nullable().optional(),
    })
    .optional(),
})

/** The page of a newsletter's reader: what they get, how often, or nothing any more. */
export default openToOutsiders(async (request, host) => {
  const { key, leave, choices } = await readBody(request, body)
  const db = asService(host)
  const { id = '', proof = '' } = readLinkKey(key) ?? {}
  const letter = id ? await db.rpc('find_letter', { p_id: id }) : { data: null, error: null }
  if (letter.error) throw letter.error
  const mark = readText(readObject(letter.data).mark, '')
  if (!mark || !isProof(proof, { mark }, 'leave')) {
    throw new Refusal(
      404,
      'not_found',
      'This link doesn’t work. Please copy it whole from the mail.',
    )
  }
  if (leave) {
    const event = { id, event: 'left', at: new Date().toISOString() }
    dataOf(await db.rpc('note_letters', { p_events: [event] }))
  }
  if (choices) {
    dataOf(
      await db.rpc('heraldo_save_choices', {
        p_letter_id: id,
        p_choices: choices as never,
      }),
    )
  }
  const page = dataOf(await db.rpc('heraldo_reader_page', { p_letter_id: id }))
  return reply(page)
})
