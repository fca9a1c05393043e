import { z } from 'zod'
import { orgRoles, roleLabels } from '#lib/organizations/roles.ts'
import { readFilled, readObject, readText } from '#lib/read.ts'
import { databaseRefusal } from '../_shared/databaseRefusal.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { mailInvitation } from '../_shared/mail/mailInvitation.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.discriminatedUnion('action', [
  z.object({
    action: z.literal('invite'),
    organizationId: z.uuid(),
    email: z.string().trim().toLowerCase().pipe(z.email()),
    role: z.enum(orgRoles),
  }),
  z.object({ action: z.literal('resend'), invitationId: z.uuid() }),
])

/** Invites somebody to an organisation, or renews that, and mails what the database knows of it. */
export default async function sendOrgInviteEmail(request: Request, host: FunctionHost) {
  const { db, user } = await caller(request, host)
  const asked = await readBody(request, body)
  const { data, error } =
    asked.action === 'invite'
      ? await db.rpc('invite_to_organization', {
          p_organization_id: asked.organizationId,
          p_email: asked.email,
          p_role: asked.role,
        })
      : await db.rpc('renew_organization_invitation', { p_id: asked.invitationId })
  if (error) throw databaseRefusal(error)
  const letter = readObject(data)
  if (letter.alreadyMember) return reply({ alreadyMember: true })
  if (letter.pendingInvitation) return reply({ pendingInvitation: true })

  const to = readText(letter.email, '')
  const [inviter, organization] = [
    readText(letter.inviter, 'Someone'),
    readText(letter.organization, ''),
  ]
  const role = roleLabels[readText(letter.role, '')] ?? 'Member'
  return reply(
    await mailInvitation(
      host,
      {
        to,
        token: readFilled(letter.token) ?? null,
        subject: `${inviter} invited you to ${organization}`,
        heading: `Join ${organization}`,
        line: `${inviter} invited you to the organization ${organization}, with the role ${role}. You can accept in Suitery.`,
        button: 'Open Suitery',
        path: '/suitery',
        isToSuite: true,
      },
      user.id,
    ),
  )
}
