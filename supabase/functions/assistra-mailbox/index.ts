/*
 * Connects a workspace to the mailbox of its customers, or tells whether mail can be sent. A
 * request without a mailbox ends after the check of the role. Otherwise the password is settled,
 * the mailbox is opened for a trial, and only then is it saved along with the place where its mail
 * ends at that moment.
 */
import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { countGuess } from '../_shared/mail/countGuess.ts'
import { endOfMailbox } from '../_shared/mail/mailbox.ts'
import { publicHost } from '../_shared/outgoing/publicHost.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { requireWorkspaceRole } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'
import { reasonOf } from '../_shared/steps/runSteps.ts'

const mailbox = z.object({
  address: z.email('Write it like support@example.com.'),
  host: z.string().trim().min(1).max(300),
  port: z.int().min(1).max(65_535),
  username: z.string().trim().min(1).max(320),
  /** Without one the stored password stays, for the same server and name. */
  password: z.string().min(1).max(1000).optional(),
})

export const body = z.object({ workspaceId: z.uuid(), mailbox: mailbox.optional() })

/**
 * Names the mailbox that customers write to, after it was found to open. What comes from then on becomes tickets.
 * Without one, it only says whether answers can leave.
 */
export default async function nameMailbox(request: Request, host: FunctionHost) {
  const { workspaceId, mailbox: wanted } = await readBody(request, body)
  const who = await caller(request, host)
  // Looking needs less than changing: a viewer may ask for the state, but only an admin may name a
  // mailbox.
  await requireWorkspaceRole(who, workspaceId, wanted ? 'admin' : 'viewer')
  const state = { canSend: Boolean(host.env('SMTP_HOST')) }
  if (!wanted) return reply(state)
  const db = asService(host)
  const former = dataOf(
    await db.from('assistra_mailboxes').select().eq('workspace_id', workspaceId).maybeSingle(),
  )
  // With no former mailbox this is false. It is false too if just the port differs, say 993 before
  // and 143 now, so a stored password is never tried on a server or name it wasn't entered for.
  const isSame =
    former?.host === wanted.host &&
    former.port === wanted.port &&
    former.username === wanted.username
  const password = wanted.password ?? (isSame ? former.password : undefined)
  if (!password) {
    throw new Refusal(422, 'password_missing', 'Enter the password of this mailbox.')
  }
  const { address, port, username: user } = wanted
  // Only a password typed just now counts as a guess. The stored one is no guess.
  if (wanted.password) await countGuess(host, who.user.id, user)
  const end = await endOfMailbox({
    host: await publicHost(host, wanted.host),
    servername: wanted.host,
    port,
    user,
    password,
    address,
  }).catch((error) => {
    // A refusal has its own status and words, which the general message below would hide.
    if (error instanceof Refusal) throw error
    throw new Refusal(422, 'mailbox_closed', `This mailbox can’t be opened: ${reasonOf(error)}`)
  })
  // The password stands after the spread, so the stored one is saved again where none was typed.
  dataOf(
    await db.rpc('assistra_save_mailbox', {
      p_workspace_id: workspaceId,
      p_mailbox: { ...wanted, password, validity: end.validity, last_uid: end.uid },
    }),
  )
  return reply(state)
}
