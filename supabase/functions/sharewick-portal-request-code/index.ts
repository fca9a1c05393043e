import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { EquityLink } from '../_shared/equity/personRows.ts'
import { requiredEnv } from '../_shared/host.ts'
import { mailCode } from '../_shared/outside/codes.ts'
import { openLink } from '../_shared/outside/links.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'

export const body = z.object({
  token: z.string().max(200),
  email: z.string().trim().toLowerCase().max(254).includes('@'),
})

/** "a•••@example.com": enough to know the mailbox by. It is made of what was typed, not of what is on file. */
const mask = (email: string) => email.replace(/^(.)[^@]*/, '$1•••')

/** Mails the code that opens someone's equity portal. */
export default openToOutsiders(async (request, host) => {
  const { token, email } = await readBody(request, body)
  const link = await openLink<EquityLink>(host, 'equity', token)
  const data = dataOf(
    await asService(host)
      .from('sharewick_companies')
      .select('name')
      .eq('id', link.company_id)
      .single(),
  )
  await mailCode(host, {
    link,
    email,
    owner: link.email,
    opens: `your equity in ${data.name}`,
    company: data.name,
    page: `${requiredEnv(host, 'PAGE_URL')}/equity/${token}`,
  })
  return reply({ masked: mask(email) })
})
