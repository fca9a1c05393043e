import { useQuery } from '@tanstack/react-query'
import { UserMinus } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { colleaguesOf } from '#core/talk/useColleagues.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { matchesSearch } from '#lib/text.ts'
import { useWorkspace } from '../WorkspaceProvider.tsx'
import { companyNameOf } from '../workspaces.ts'
import { askAndChangeRole } from './changeRole.tsx'
import { InviteToWorkspace } from './InviteToWorkspace.tsx'
import { labelOfRole, memberRoles, ownerRole, type WorkspacePlace } from './memberRoles.ts'
import { useOpenInvitations, withdrawInvitation } from './openInvitations.ts'
import { askAndRemoveMember } from './removeMember.ts'
import { WorkspaceName } from './WorkspaceName.tsx'

export interface Inviting {
  /** The app that people are invited from, and land in. */
  invitingApp?: string
  /** Its own form to invite people; without one they get a role in the workspace. */
  invite?: ReactNode
}

interface PeopleDialogProps extends Inviting {
  onClose: () => void
}

/** As many are found at a glance. */
const few = 10

/** Who works in the workspace, and the way for others to join: the same in every app. For its admins. */
export function PeopleDialog({ invitingApp, invite, onClose }: PeopleDialogProps) {
  const { user } = useAuth()
  const { currentWorkspace } = useWorkspace()
  const isOwner = currentWorkspace?.role === 'owner'
  const people = useQuery(colleaguesOf(currentWorkspace?.id))
  const waiting = useOpenInvitations(currentWorkspace?.id, true)
  const [search, setSearch] = useState('')
  return (
    <Dialog
      open
      isLive
      size="lg"
      onOpenChange={onClose}
      title={`People in ${companyNameOf(currentWorkspace) || 'your workspace'}`}
    >
      <DialogBody className="gap-6">
        {invite ?? <InviteToWorkspace app={invitingApp} />}
        <section>
          <h3 className="mb-1 font-medium">In the workspace</h3>
          {people.data && people.data.length > few && (
            <SearchField
              label="Search people"
              value={search}
              onValueChange={setSearch}
              className="my-2"
            />
          )}
          <QueryView query={people} failure="The members could not be loaded.">
            {(list) => (
              <ul className="divide-y">
                {list
                  .filter(({ name, email }) => matchesSearch(search, [name, email]))
                  .map(({ memberId, userId, name, email, avatarUrl, role }) => (
                    <li key={userId} className="flex min-h-12 items-center gap-3 py-1.5">
                      <Avatar name={name} src={avatarUrl} />
                      <div className="min-w-0 flex-1">
                        <p className="truncate font-medium">{name}</p>
                        <p className="truncate text-muted-foreground text-xs">{email}</p>
                      </div>
                      {(role === 'owner' && !isOwner) || userId === user?.id ? (
                        <span className="mr-10 w-32 px-2.5 text-muted-foreground">
                          {labelOfRole(role)}
                        </span>
                      ) : (
                        <>
                          <Select<WorkspacePlace>
                            size="sm"
                            className="w-32"
                            aria-label={`Role of ${name}`}
                            options={isOwner ? [...memberRoles, ownerRole] : [...memberRoles]}
                            value={role as WorkspacePlace}
                            onValueChange={(newRole) =>
                              askAndChangeRole(name, { memberId, newRole })
                            }
                          />
                          <IconButton
                            icon={UserMinus}
                            size="icon-sm"
                            label={`Remove ${name}`}
                            onClick={() =>
                              currentWorkspace && askAndRemoveMember(currentWorkspace, userId, name)
                            }
                          />
                        </>
                      )}
                    </li>
                  ))}
              </ul>
            )}
          </QueryView>
        </section>
        {waiting.length > 0 && (
          <section>
            <h3 className="mb-1 font-medium">Invited</h3>
            <ul className="divide-y">
              {waiting.map(({ id, email, role }) => (
                <li key={id} className="flex min-h-10 items-center gap-3 py-1">
                  <span className="min-w-0 flex-1 truncate">{email}</span>
                  <span className="text-muted-foreground">{labelOfRole(role)}</span>
                  <Button variant="ghost" size="sm" onClick={() => withdrawInvitation(id)}>
                    Withdraw
                  </Button>
                </li>
              ))}
            </ul>
          </section>
        )}
        {currentWorkspace && <WorkspaceName workspace={currentWorkspace} />}
      </DialogBody>
      <DialogFooter>
        <DialogClose>Done</DialogClose>
      </DialogFooter>
    </Dialog>
  )
}
