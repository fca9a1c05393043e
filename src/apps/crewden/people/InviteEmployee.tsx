/*
 * Puts up an invitation form whose roles are employee, the preselected one, and the shared roles
 * of this app. An employee goes through inviteEmployee, which names only the workplace and the
 * address; each other role goes through inviteToWorkspace, which also carries the role and the
 * app.
 */
import { callFunction } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { askForName } from '#core/workspaces/nameWorkspace.tsx'
import { InviteForm } from '#core/workspaces/people/InviteForm.tsx'
import { inviteToWorkspace } from '#core/workspaces/people/openInvitations.ts'
import { sharedRoles } from '#core/workspaces/people/sharedRoles.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'

const employee = {
  value: 'employee',
  label: 'Employee',
  description:
    'Finds colleagues, their own papers and payslips, and asks for what they need. Books, notes and all else of the workspace stay closed to them.',
} as const

/** Lets somebody into HR as every employee has it. */
export const inviteEmployee = (workplaceId: string, email: string) =>
  write({
    // No role is sent, so the function called here has to know by itself that this means an
    // employee.
    run: () => callFunction('invite-to-workspace', { workplaceId, email }),
    changes: ['workspace_invitations', 'crewden_employees'],
    failure: false,
  })

/** Invites people to what HR has for them, or into more of the workspace. */
export function InviteEmployee() {
  const { currentWorkspace } = useWorkspace()
  // Without a current workspace there is no id to invite into, so nothing is drawn.
  if (!currentWorkspace) return null
  const { id } = currentWorkspace
  return (
    <InviteForm
      roles={[employee, ...sharedRoles('crewden')]}
      defaultRole="employee"
      before={() => askForName(currentWorkspace)}
      onInvite={(email, role) =>
        role === 'employee'
          ? inviteEmployee(id, email)
          : inviteToWorkspace(id, email, role, 'crewden')
      }
    />
  )
}
