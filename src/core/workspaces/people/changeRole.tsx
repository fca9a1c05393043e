import { type RowChange, supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { write } from '#core/data/write.ts'
import { confirm } from '#core/ui/confirm.tsx'
import type { WorkspacePlace } from './memberRoles.ts'
import { RoleReach } from './RoleReach.tsx'

interface RoleChange {
  /** Of the membership, not the person. */
  memberId: string
  newRole: WorkspacePlace
}

export const changeRole = ({ memberId, newRole }: RoleChange) =>
  write<void>({
    run: async () => {
      const rows = dataOf(
        await supabase
          .from('workspace_members')
          .update({ role: newRole } satisfies RowChange<'workspace_members'>)
          .eq('id', memberId)
          .select('id'),
      )
      if (!rows?.length) throw new BackendError('refused', 'Only an admin can change the team.')
    },
    changes: ['workspace_members', 'workspace_invitations'],
    success: 'Role changed',
  })

/** Says what the role opens in every app, not only in the one where it is chosen, and changes it if that is meant. */
export async function askAndChangeRole(name: string, change: RoleChange): Promise<void> {
  const isOwner = change.newRole === 'owner'
  const agreed = await confirm({
    title: `Make ${name} ${/^[aeo]/.test(change.newRole) ? 'an' : 'a'} ${change.newRole}?`,
    description: (
      <>
        <p className="mb-3">
          {isOwner
            ? 'Owners also decide who else owns the workspace: they could take it from you. As an admin, too, they have:'
            : 'This holds in every app of the workspace:'}
        </p>
        <RoleReach role={change.newRole === 'owner' ? 'admin' : change.newRole} />
      </>
    ),
    confirmLabel: `Make ${change.newRole}`,
  })
  // A failure has told its reason.
  if (agreed) await changeRole(change).catch(() => {})
}
