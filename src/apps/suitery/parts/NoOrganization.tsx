/*
 * Explains to somebody without an organisation what they can do next, depending on two queries:
 * the organisations of the workspace and the user's own invitations. If organisations exist, it
 * points to a waiting invitation or names who can invite. If there are none, it offers to set one
 * up, provided the caller passes onCreate.
 */
import { useQuery } from '@tanstack/react-query'
import { Building2 } from 'lucide-react'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { myInvitations, organizationsHere } from '../records/organization.ts'

/**
 * Joins names with “or”: three inviters A, B and C read “A, B, or C”.
 */
const either = new Intl.ListFormat('en', { type: 'disjunction' })

/** For somebody who is in no organisation: whom to ask where there is one, or how to set up the first. */
export function NoOrganization({ onCreate }: { onCreate?: () => void }) {
  const workspaceId = useWorkspace().currentWorkspace?.id
  // An empty answer is meaningful here, so isEmpty is fixed to false below and the empty list
  // reaches the second branch instead of the general empty view.
  const query = useQuery(organizationsHere(workspaceId))
  // While the invitations load, the list counts as empty and the text names the inviters. The
  // “invitation above” is not drawn here; the notices have to stand above this component.
  const { data: invitations = [] } = useQuery(myInvitations(workspaceId))
  return (
    <QueryView query={query} isEmpty={() => false} failure="The organizations could not be loaded.">
      {(others) =>
        others.length > 0 ? (
          <EmptyState
            icon={Building2}
            title={
              others.length > 1
                ? 'You are in none of the organizations here yet'
                : `You aren’t in ${others[0]!.name} yet`
            }
            description={
              invitations.length > 0
                ? 'Accept the invitation above to join.'
                : others.map(({ name, inviters }) => (
                    <span key={name} className="block">
                      {inviters.length > 0
                        ? `${either.format(inviters)} can invite you to ${name}.`
                        : `An admin of this workspace can invite you to ${name}.`}
                    </span>
                  ))
            }
            secondaryAction={
              onCreate && { label: 'Set up another organization', onClick: onCreate }
            }
          />
        ) : (
          <EmptyState
            icon={Building2}
            title="No organization yet"
            description={
              onCreate
                ? 'Bring your people together in teams, and set goals that everyone can follow.'
                : 'Once somebody invites you to one, you can join it here.'
            }
            actionLabel={onCreate && 'Set up an organization'}
            onAction={onCreate}
          />
        )
      }
    </QueryView>
  )
}
