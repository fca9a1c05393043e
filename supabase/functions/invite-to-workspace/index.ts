import { z } from 'zod'
import { caller } from '../_shared/caller.ts'
import { type FunctionHandler, requiredEnv } from '../_shared/host.ts'
import { letter } from '../_shared/letter.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal } from '../_shared/reply.ts'

const invitation = z.object({
  workspaceId: z.uuid(),
  email: z.string().trim().toLowerCase().pipe(z.email()),
  role: z.enum(['admin', 'editor', 'viewer']),
})

/**
 * Invites an address to a workspace and mails the link. `sent` is false when no mail server is set
 * up: the link is then for the admin to hand over.
 */
const inviteToWorkspace: FunctionHandler = async (request, host) => {
  const { db } = await caller(request, host)
  const { workspaceId, email, role } = await readBody(request, invitation)
  const { data, error } = await db.rpc('invite_to_workspace', {
    p_workspace_id: workspaceId,
    p_email: email,
    p_role: role,
  })
  if (error?.code === '42501') throw new Refusal(403, 'forbidden', error.message)
  if (error?.code === '23505') throw new Refusal(409, 'already_member', error.message)
  if (error) throw error

  const { token, workspace, inviter } = data as Record<'token' | 'workspace' | 'inviter', string>
  const link = `${requiredEnv(host, 'PAGE_URL')}/auth?invitation=${encodeURIComponent(token)}`
  const sent = await host.sendMail(
    letter({
      to: email,
      subject: `${inviter} invited you to ${workspace}`,
      heading: `Join ${workspace}`,
      paragraphs: [
        `${inviter} invited you to work together in Sharewick, as ${articled[role]}.`,
        `Sign in or sign up with this address: ${email}`,
      ],
      button: { label: 'Accept invitation', link },
      note: "The invitation is good for seven days. If you don't know the sender, ignore this message.",
    }),
  )
  return Response.json({ sent, link })
}
export default inviteToWorkspace

const articled = { admin: 'an admin', editor: 'an editor', viewer: 'a viewer' }
