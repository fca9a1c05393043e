import { z } from 'zod'
import type { EquityLink } from '../_shared/equity/personRows.ts'
import { openSession } from '../_shared/outside/codes.ts'
import { openLink } from '../_shared/outside/links.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'

export const body = z.object({
  token: z.string().max(200),
  email: z.string().trim().toLowerCase().max(254),
  code: z.string().regex(/^\d{6}$/, 'Enter the 6-digit code'),
})

/** Trades the mailed code for a session of the equity portal. */
export default openToOutsiders(async (request, host) => {
  const { token, email, code } = await readBody(request, body)
  const link = await openLink<EquityLink>(host, 'equity', token)
  return reply(await openSession(host, { link, email, owner: link.email }, code))
})
