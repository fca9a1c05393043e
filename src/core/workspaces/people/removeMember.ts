import { supabase } from '#core/data/client.ts'
import { dataOf, messageOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { toast } from '#core/ui/toast.tsx'
import type { Workspace } from '../workspaces.ts'

const webhookTables = [
  'gridmere_webhooks',
  'inkseal_webhooks',
  'dealwright_webhooks',
  'workstep_webhooks',
] as const

/** The webhooks that someone made. They outlast their maker, unlike keys. */
async function readWebhooks(workspace_id: string, created_by: string): Promise<string[]> {
  const found = await Promise.all(
    webhookTables.map((table) =>
      supabase.from(table).select('name').match({ workspace_id, created_by }).order('name'),
    ),
  )
  return found.flatMap((answer) => (dataOf(answer) ?? []).map(({ name }) => `“${name}”`))
}

/** Closes the workspace to a member, with every invitation that could bring them back, once that is confirmed. */
export async function askAndRemoveMember(workspace: Workspace, userId: string, name: string) {
  let webhooks: string[]
  try {
    webhooks = await readWebhooks(workspace.id, userId)
  } catch (error) {
    toast.error(`${name} was not removed`, { description: messageOf(error) })
    return
  }
  const agreed = await confirm({
    title: `Remove ${name}?`,
    description: [
      `${workspace.name} closes to them at once, in every app and with all of its companies. What they did stays in the records. API keys that they made end. Colleagues whom they invited, and who haven’t joined yet, need a new invitation.`,
      webhooks.length > 0 &&
        `The webhooks that they made go on sending: ${webhooks.join(', ')}. Delete those that go to them.`,
    ]
      .filter(Boolean)
      .join(' '),
    confirmLabel: 'Remove',
    destructive: true,
  })
  if (!agreed) return
  await write({
    run: () =>
      callDatabase('remove_from_workspace', { p_workspace_id: workspace.id, p_user_id: userId }),
    changes: ['workspace_members', 'workspace_invitations', 'sharewick_investor_invitations'],
    success: `${name} removed`,
  }).catch(() => {})
}
