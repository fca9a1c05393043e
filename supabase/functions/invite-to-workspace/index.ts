import { z } from 'zod'
import type { FunctionHost } from '../_shared/host.ts'
import { mailInvitation, refuseInvitation } from '../_shared/mail/mailInvitation.ts'
import { productName } from '../_shared/mail/productName.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

const email = z.string().trim().toLowerCase().pipe(z.email())
export const body = z.union([
  z.object({ workspaceId: z.uuid(), email, role: z.enum(['admin', 'editor', 'viewer']) }),
  z.object({ companyId: z.uuid(), email, level: z.enum(['admin', 'editor', 'auditor']) }),
])

/** Invites an address to a workspace, or with a level to one of its companies, and mails the link. */
export default async function inviteToWorkspace(request: Request, host: FunctionHost) {
  const { db } = await caller(request, host)
  const asked = await readBody(request, body)
  const { data, error } =
    'companyId' in asked
      ? await db.rpc('sharewick_invite_member', {
          p_company_id: asked.companyId,
          p_email: asked.email,
          p_level: asked.level,
        })
      : await db.rpc('invite_to_workspace', {
          p_workspace_id: asked.workspaceId,
          p_email: asked.email,
          p_role: asked.role,
        })
  if (error) refuseInvitation(error)

  const { token, workspace, inviter } = data as Record<'token' | 'workspace' | 'inviter', string>
  return reply(
    await mailInvitation(host, {
      to: asked.email,
      token,
      subject: `${inviter} invited you to ${workspace}`,
      heading: `Join ${workspace}`,
      line: `${inviter} invited you to work together in ${'level' in asked ? 'Sharewick' : productName(host)}, as ${'level' in asked ? levels[asked.level] : roles[asked.role]}.`,
      button: 'Accept invitation',
    }),
  )
}

const roles = { admin: 'an admin', editor: 'an editor', viewer: 'a viewer' }
const levels = { admin: 'an editor', editor: 'an editor', auditor: 'an auditor' }
