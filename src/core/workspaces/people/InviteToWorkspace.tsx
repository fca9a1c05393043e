import { askForName } from '../nameWorkspace.tsx'
import { useWorkspace } from '../WorkspaceProvider.tsx'
import { InviteForm } from './InviteForm.tsx'
import { inviteToWorkspace } from './openInvitations.ts'
import { sharedRoles } from './sharedRoles.tsx'

/** Invites into what the whole workspace shares; `app` is where people land. */
export function InviteToWorkspace({ app }: { app?: string }) {
  const { currentWorkspace } = useWorkspace()
  if (!currentWorkspace) return null
  return (
    <InviteForm
      roles={sharedRoles(app)}
      defaultRole="viewer"
      // The letter names the workspace.
      before={() => askForName(currentWorkspace)}
      onInvite={(email, role) => inviteToWorkspace(currentWorkspace.id, email, role, app)}
    />
  )
}
