/*
 * Shows one notice for each invitation to the user in the current workspace, with buttons that
 * accept or decline it through answerInvitation.
 */
import { useQuery } from '@tanstack/react-query'
import { Button } from '#core/ui/Button.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { roleLabels } from '#lib/organizations/roles.ts'
import { answerInvitation, myInvitations } from '../records/organization.ts'

/** People come into an organisation by accepting. */
export function InvitationNotices() {
  const { currentWorkspace } = useWorkspace()
  // Until the invitations are loaded, or if loading fails, the list is empty and nothing is drawn.
  const { data = [] } = useQuery(myInvitations(currentWorkspace?.id))
  // An invitation without an icon leaves two spaces in the title, which the replacement folds into
  // one.
  return data.map(({ id, organization, icon, role, inviter }) => (
    <Notice
      key={id}
      className="mb-4"
      title={`${inviter} invited you to ${icon ?? ''} ${organization}`.replace(/\s+/g, ' ')}
      actions={
        <>
          <Button size="sm" variant="ghost" onClick={() => answerInvitation(id, false)}>
            Decline
          </Button>
          <Button size="sm" onClick={() => answerInvitation(id, true)}>
            Accept
          </Button>
        </>
      }
    >
      Your role will be {roleLabels[role] ?? role}.
    </Notice>
  ))
}
