import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { confirm } from '#core/ui/confirm.tsx'
import type { Workspace } from '../workspaces.ts'

/** Closes the workspace to a member, with every invitation that could bring them back, once that is confirmed. */
export async function askAndRemoveMember(workspace: Workspace, userId: string, name: string) {
  const agreed = await confirm({
    title: `Remove ${name}?`,
    description: `${workspace.name} closes to them at once, in every app and with all of its companies. What they did stays in the records. API keys that they made end. Colleagues whom they invited, and who haven’t joined yet, need a new invitation.`,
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
