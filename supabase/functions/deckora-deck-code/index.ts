/*
 * Takes the token of a deck's link and an email address, and has a code mailed for opening the
 * deck. The link is opened first, because it gives both the presentation whose title goes into the
 * mail and the link's own address, which mailCode gets as owner beside the one typed in.
 */
import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { requiredEnv } from '../_shared/host.ts'
import { mailCode } from '../_shared/outside/codes.ts'
import { type OutsideLink, openLink } from '../_shared/outside/links.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'

export const body = z.object({
  token: z.string().max(200),
  email: z.string().trim().toLowerCase().max(254).includes('@'),
})

interface DeckLink extends OutsideLink {
  presentation_id: string
  email: string | null
}

/** Mails the code that opens a presentation for the person with whom it is shared. */
export default openToOutsiders(async (request, host) => {
  const { token, email } = await readBody(request, body)
  const link = await openLink<DeckLink>(host, 'deck', token)
  const { title } = dataOf(
    await asService(host)
      .from('deckora_presentations')
      .select('title')
      .eq('id', link.presentation_id)
      .single(),
  )
  await mailCode(host, {
    link,
    email,
    owner: link.email,
    opens: `“${title}”`,
    page: `${requiredEnv(host, 'PAGE_URL')}/deck/${token}`,
  })
  return reply({ masked: email.replace(/^(.)[^@]*/, '$1•••') })
})
