/*
 * Hands the token's link, the typed address and the six-digit code to openSession and replies with
 * what that gives. The link is opened first, since its own address goes along as owner.
 */
import { z } from 'zod'
import { openSession } from '../_shared/outside/codes.ts'
import { type OutsideLink, openLink } from '../_shared/outside/links.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'

/**
 * The address is trimmed and lowercased as in the request that mails the code, so both steps name
 * it alike.
 */
export const body = z.object({
  token: z.string().max(200),
  email: z.string().trim().toLowerCase().max(254),
  code: z.string().regex(/^\d{6}$/, 'Enter the 6-digit code'),
})

/** Trades the mailed code for a session in which the presentation opens. */
export default openToOutsiders(async (request, host) => {
  const { token, email, code } = await readBody(request, body)
  const link = await openLink<OutsideLink & { email: string | null }>(host, 'deck', token)
  return reply(await openSession(host, { link, email, owner: link.email }, code))
})
