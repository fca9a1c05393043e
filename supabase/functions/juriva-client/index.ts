import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { requiredEnv } from '../_shared/host.ts'
import { countLetter } from '../_shared/mail/countLetter.ts'
import { storable } from '../_shared/mail/storable.ts'
import { mailCode, openSession } from '../_shared/outside/codes.ts'
import { countTry, type OutsideLink, openLink } from '../_shared/outside/links.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { visitor } from '../_shared/outside/visitor.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'

interface ClientLink extends OutsideLink {
  workspace_id: string
  matter_id: string
  email: string
}

const token = z.string().max(200)
const email = z.string().trim().toLowerCase().max(254).includes('@')

export const body = z.union([
  z.object({
    /** Without one, a conversation of its own. */
    thread: z.uuid().optional(),
    text: z
      .string()
      .transform((typed) => storable(typed))
      .pipe(z.string().trim().min(1, 'Write something first.').max(20_000)),
  }),
  z.object({ token, email, code: z.string().regex(/^\d{6}$/, 'Enter the 6-digit code') }),
  z.object({ token, email }),
])

const gone = () =>
  new Refusal(404, 'not_found', 'This is no longer here. Ask your lawyer about it.')

/**
 * The page on which a client follows their matter: mails the code that opens it, trades the code for a session, and
 * answers whoever has one.
 */
export default openToOutsiders(async (request, host) => {
  const db = asService(host)
  if (request.method !== 'POST') {
    const link = await visitor<ClientLink>(request, host, 'matter')
    const page = dataOf(await db.rpc('juriva_client_page', { p_link_id: link.id }))
    if (!page) throw gone()
    return reply({ page })
  }
  const asked = await readBody(request, body)
  if ('text' in asked) {
    const link = await visitor<ClientLink>(request, host, 'matter')
    await countTry(host, link, 'write', 30)
    const written = dataOf(
      await db.rpc('juriva_client_writes', {
        p_link_id: link.id,
        p_thread_id: (asked.thread ?? null) as string,
        p_body: asked.text,
      }),
    )
    if (!written) throw gone()
    return reply({ page: dataOf(await db.rpc('juriva_client_page', { p_link_id: link.id })) })
  }

  const link = await openLink<ClientLink>(host, 'matter', asked.token)
  const who = { link, email: asked.email, owner: link.email }
  if ('code' in asked) return reply(await openSession(host, who, asked.code))
  await countLetter(host, {
    to: link.email,
    workspaceId: link.workspace_id,
    about: `matter code ${link.id}`,
  })
  const firm = dataOf(await db.rpc('juriva_firm', { p_workspace_id: link.workspace_id }))
  await mailCode(host, {
    ...who,
    opens: `your matter at ${firm}`,
    company: firm,
    page: `${requiredEnv(host, 'PAGE_URL')}/matter/${asked.token}`,
  })
  return reply({ masked: asked.email.replace(/^(.)[^@]*/, '$1•••') })
})
