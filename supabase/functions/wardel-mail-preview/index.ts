import { z } from 'zod'
import { welcomeLetter } from '../_shared/due/sendWelcomeMail.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { invitationLetter } from '../_shared/mail/mailInvitation.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { superAdmin } from '../_shared/rights/superAdmin.ts'

export const body = z.object({ template: z.enum(['welcome', 'invitation']) })

const to = 'alex@example.com'

/** A letter as it goes out, to somebody who doesn't exist. */
export default async function wardelMailPreview(request: Request, host: FunctionHost) {
  await superAdmin(request, host)
  const { template } = await readBody(request, body)
  const mail =
    template === 'welcome'
      ? welcomeLetter(host, to, 'Alex')
      : invitationLetter(host, {
          to,
          token: 'sample',
          subject: 'Maya invited you to Northwind',
          heading: 'Join Northwind',
          line: 'Maya invited you to work together, as an editor.',
          button: 'Accept invitation',
        }).mail
  return reply({ subject: mail.subject, html: mail.html })
}
