/*
 * Asks what becomes of the account of somebody who has left. It relies on its caller to show it
 * only for such a person, and draws nothing once the matter is settled. Both answers go through
 * settleAccess and differ only in the flag.
 */
import { Button } from '#core/ui/Button.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { settleAccess, type WholePerson } from '../records/people.ts'

/** Somebody has left, and their account still opens the workspace: it is closed, or meant to stay open. */
export function OpenAccount({ person }: { person: WholePerson }) {
  const { currentWorkspace } = useWorkspace()
  const [isBusy, run] = useBusy()
  const { id, first_name, place, keeps_access } = person
  // Nothing is left to decide without an account, for a guest, or when it was already decided that
  // the account stays open.
  if (!place || place === 'guest' || keeps_access) return null
  const isAdmin = place === 'admin' || place === 'owner'
  // The account of an admin or owner takes an owner to decide. For any other place the role of
  // viewer is enough here. Whoever falls short still sees the notice, with a line that an owner
  // decides instead of the buttons.
  const mayDecide = reaches(currentWorkspace?.role, isAdmin ? 'owner' : 'viewer')
  const settle = (label: string, keeps: boolean) => (
    <Button
      size="sm"
      variant="outline"
      disabled={isBusy}
      onClick={() => run(() => settleAccess(id, keeps))}
    >
      {label}
    </Button>
  )
  return (
    <Notice
      tone="warning"
      title={`${first_name} has left, and is still ${place === 'viewer' ? 'a' : 'an'} ${place} of ${currentWorkspace?.name}`}
      actions={
        mayDecide && (
          <>
            {settle('Make them a guest', false)}
            {settle('Leave it open', true)}
          </>
        )
      }
    >
      As a guest, they keep their payslips, their papers and the way to their own options.
      {!mayDecide && ' An owner decides.'}
    </Notice>
  )
}
