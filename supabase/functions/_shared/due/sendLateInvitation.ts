import { z } from 'zod'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { sendInvitation } from '../mail/mailInvitation.ts'

const work = z.object({
  to: z.string(),
  token: z.string().nullable(),
  subject: z.string(),
  heading: z.string(),
  line: z.string(),
  button: z.string(),
  path: z.string().optional(),
  sender_id: z.string(),
})

/** Sends an invitation that was one too many in its hour, unless it was taken up or withdrawn meanwhile. */
export async function sendLateInvitation(payload: unknown, host: FunctionHost): Promise<void> {
  const { sender_id, ...invitation } = work.parse(payload)
  if (invitation.token) {
    const invitations = asService(host).from('workspace_invitations').select('id')
    const open = await invitations.eq('token', invitation.token).is('accepted_at', null)
    if (dataOf(open).length === 0) return
  }
  await sendInvitation(host, invitation, sender_id)
}
