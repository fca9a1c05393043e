import { messageOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { toast } from '#core/ui/toast.tsx'
import type { Workspace } from '../workspaces.ts'

/** What the database knows of somebody who is about to be taken out. */
interface BeforeRemoval {
  /** They worked here: as a guest, they keep their payslips, papers and options. */
  stays_guest: boolean
  /** Those that they made. They outlast their maker, unlike keys. */
  webhooks: string[]
  /** They look after the whole system, and could come back as somebody else. */
  is_super_admin: boolean
  /** Whether that ends with this, too; else some of those who can end it. */
  ends_role: boolean
  others: string[]
}

function whatElse(name: string, { is_super_admin, ends_role, others }: BeforeRemoval) {
  if (!is_super_admin) return false
  if (ends_role) return `${name} also loses their role as an administrator of this whole system.`
  const who = others.length > 0 ? `Ask ${others.join(' or ')} to end that in Wardel.` : ''
  return `${name} remains an administrator of this whole system, and can set anybody’s password. ${who}`
}

/** Closes the workspace to a member, with every invitation that could bring them back, once that is confirmed. */
export async function askAndRemoveMember(workspace: Workspace, userId: string, name: string) {
  const person = { p_workspace_id: workspace.id, p_user_id: userId }
  let known: BeforeRemoval
  try {
    known = (await callDatabase('before_removal', person)) as unknown as BeforeRemoval
  } catch (error) {
    toast.error(`${name} was not removed`, { description: messageOf(error) })
    return
  }
  const agreed = await confirm({
    title: `Remove ${name}?`,
    description: [
      `${workspace.name} closes to them at once, in every app and with all of its companies. What they did stays in the records. API keys that they made end. Colleagues whom they invited, and who haven’t joined yet, need a new invitation.`,
      known.stays_guest &&
        'They worked here, so they keep their payslips, their papers and the way to their own options, as a guest.',
      whatElse(name, known),
      known.webhooks.length > 0 &&
        `The webhooks that they made go on sending: ${known.webhooks.map((each) => `“${each}”`).join(', ')}. Delete those that go to them.`,
    ]
      .filter(Boolean)
      .join(' '),
    confirmLabel: 'Remove',
    destructive: true,
  })
  if (!agreed) return
  await write({
    run: () => callDatabase('remove_from_workspace', person),
    changes: [
      'workspace_members',
      'workspace_invitations',
      'sharewick_investor_invitations',
      'user_roles',
    ],
    success: `${name} removed`,
  }).catch(() => {})
}
