import { useWorkspace } from '../WorkspaceProvider.tsx'
import { InviteForm } from './InviteForm.tsx'
import { memberRoles } from './memberRoles.ts'
import { inviteToWorkspace } from './openInvitations.ts'
import { RoleReach } from './RoleReach.tsx'

/** A guest comes for a company, and is invited there. */
const roles = memberRoles.filter((role) => role.value !== 'guest')

/** Invites into what the whole workspace shares; `app` is where people land. */
export function InviteToWorkspace({ app }: { app?: string }) {
  const { currentWorkspace } = useWorkspace()
  if (!currentWorkspace) return null
  return (
    <InviteForm
      roles={roles.map((role) => ({
        ...role,
        description: <RoleReach role={role.value} app={app} />,
      }))}
      defaultRole="viewer"
      onInvite={(email, role) => inviteToWorkspace(currentWorkspace.id, email, role, app)}
    />
  )
}
