import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { databaseRefusal } from '../_shared/databaseRefusal.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { keyedDigest } from '../_shared/outside/codes.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { callerNetwork } from '../_shared/rights/callerAddress.ts'

const code = z.string().max(40)

export const body = z.union([
  z.object({
    submit: z.uuid(),
    values: z.record(z.string().max(100), z.string().max(2000)),
    page: code.optional(),
  }),
  z.object({ form: z.uuid() }),
  z.object({ page: code }),
  z.object({ link: code }),
])

/** What visitors of sign-up forms, landing pages and short links ask for. */
export default openToOutsiders(async (request, host) => {
  const asked = await readBody(request, body)
  const db = asService(host)
  // Known again for an hour, and never by their address itself.
  const p_visitor = keyedDigest(host, `visitor ${callerNetwork(request)}`).slice(0, 32)
  const found = async () => {
    if ('submit' in asked) {
      const { submit, values, page } = asked
      // People don't see this field; programs fill it in. A workspace's own fields have no hyphen.
      if (values['your-website']) return { asks_to_confirm: false, thanks: null }
      const call = { p_id: submit, p_values: values, p_visitor, p_page_code: page }
      const { data, error } = await db.rpc('heraldo_submit_form', call)
      if (error) throw databaseRefusal(error)
      return data
    }
    if ('form' in asked)
      return dataOf(await db.rpc('heraldo_open_form', { p_id: asked.form, p_visitor }))
    if ('page' in asked)
      return dataOf(await db.rpc('heraldo_open_page', { p_code: asked.page, p_visitor }))
    const url = dataOf(await db.rpc('heraldo_follow_link', { p_code: asked.link, p_visitor }))
    return url && { url }
  }
  const answer = await found()
  if (!answer) throw new Refusal(404, 'not_found', 'This page isn’t open any more.')
  return reply(answer)
})
