/*
 * Shows the signed-in user which people may see their forms, and lets them add, invite, re-role
 * and remove those people. The workspace's membership rows are narrowed to the ones this user
 * owns, then joined to the colleagues by user id for names and pictures. The view tells rows apart
 * by two fields: a `user_id` without an `email` is a colleague, both together are a guest, and a
 * row without a `user_id` is an invitation not yet taken up. Colleagues are added through a
 * dialog, while people from outside are invited by the form in the page.
 */
import type { LucideIcon } from 'lucide-react'
import { Crown, Ellipsis, Eye, MessageSquare, Pencil, Send, UserMinus, Users } from 'lucide-react'
import { useState } from 'react'
import { OnlineDot } from '#core/talk/onlineMembers.tsx'
import { useColleagues } from '#core/talk/useColleagues.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Combobox, type SearchOption } from '#core/ui/Combobox.tsx'
import { cn } from '#core/ui/cn.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuChoice, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { Page, PageHeader } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { InviteForm } from '#core/workspaces/people/InviteForm.tsx'
import { useInquira } from '../parts/useInquira.ts'
import { inviteGuest, members } from '../records/formRights.ts'

/**
 * Keyed by plain strings, because a row's role arrives as one; a lookup may therefore find
 * nothing. `says` is the help below the role in the dialog, and the owner's is empty since that
 * role is never offered there.
 */
const roles: Record<string, { label: string; icon: LucideIcon; says: string }> = {
  owner: { label: 'Owner', icon: Crown, says: '' },
  editor: { label: 'Editor', icon: Pencil, says: 'Changes and publishes your forms' },
  commenter: { label: 'Commenter', icon: MessageSquare, says: 'Reads all, and writes comments' },
  viewer: { label: 'Viewer', icon: Eye, says: 'Reads your forms and their answers' },
}
/**
 * What a colleague can be given. `owner` is left out: it is shown for the user's own line and
 * isn't a choice.
 */
const given = ['editor', 'commenter', 'viewer'] as const
/** Whoever changes forms needs a place in the workspace. */
const guestRoles = ['commenter', 'viewer'] as const

/**
 * Each text follows "For people who don’t work here." in the invite form, so it has to read on
 * from that sentence.
 */
const guestSays = {
  viewer: 'They read your forms and what people answered, and nothing else here.',
  commenter: 'They read your forms and answers and write comments, and see nothing else here.',
}

/**
 * A role that isn't in the table is shown as Viewer, the one with the fewest rights, instead of
 * breaking the row.
 */
function RoleChip({ role }: { role: string }) {
  const { label, icon: Icon } = roles[role] ?? roles.viewer!
  return (
    <Badge tone={role === 'owner' ? 'primary' : 'neutral'}>
      <Icon aria-hidden className="size-3" /> {label}
    </Badge>
  )
}

/** Whom an author lets see their forms. Nobody else does, admins included. */
export default function MembersView() {
  // `canEdit` decides here whether the invite form is drawn. The list, the button for colleagues
  // and the row menus don't ask for it.
  const { workspaceId, userId, canEdit } = useInquira()
  const { query } = members.useList(workspaceId)
  const colleagues = useColleagues()
  const [isAdding, setAdding] = useState(false)
  // The list covers the workspace, so rows of other owners are dropped here. It stays undefined
  // until the data is there, and `QueryView` gets it in place of the full data.
  const own = query.data?.filter(({ owner_id }) => owner_id === userId)
  // Makes the join by id a single lookup for each row.
  const byId = new Map(colleagues.map((person) => [person.userId, person]))
  const me = byId.get(userId ?? '')
  // Read once per render, so that all rows are held against the same moment. An invitation that
  // runs out while the page is open changes its badge at the next render.
  const now = Date.now()
  // Who can still be added: no guests, not the user, and nobody who already has a row of this
  // owner. With five colleagues, one of them the user, one a guest and one already added, two
  // remain. When none remain, the button is disabled.
  const others = colleagues.filter(
    (person) =>
      person.role !== 'guest' &&
      person.userId !== userId &&
      !own?.some(({ user_id }) => user_id === person.userId),
  )
  // `isEmpty` answers false even for an empty list, because the invite form and the user's own
  // line have to stay on screen then. The empty state is drawn below them when there are no rows.
  return (
    <Page>
      <PageHeader
        title="Members"
        description="Only these people see your forms and what others answered."
        actions={
          <Button variant="outline" onClick={() => setAdding(true)} disabled={others.length === 0}>
            Add a colleague
          </Button>
        }
      />
      <QueryView
        query={{ ...query, data: own }}
        isEmpty={() => false}
        failure="The list could not be loaded."
      >
        {(rows) => (
          <>
            {canEdit && workspaceId && (
              <Card className="max-w-3xl">
                <InviteForm
                  roles={guestRoles.toReversed().map((value) => ({
                    value,
                    label: roles[value]!.label,
                    description: `For people who don’t work here. ${guestSays[value]}`,
                  }))}
                  defaultRole="viewer"
                  onInvite={(email, role) => inviteGuest(workspaceId, email, role)}
                />
              </Card>
            )}
            <Card className="max-w-3xl p-0">
              <ul className="divide-y">
                {me && (
                  <li className="flex items-center gap-3 px-4 py-3">
                    <span className="relative">
                      <Avatar name={me.name} src={me.avatarUrl} />
                      <OnlineDot userId={me.userId} />
                    </span>
                    <Name name={me.name} email={me.email} />
                    <RoleChip role="owner" />
                  </li>
                )}
                {rows.map(({ id, user_id, role, email, expires_at }) => {
                  // Undefined for an open invitation, and for a member who is not among the
                  // colleagues.
                  const person = byId.get(user_id ?? '')
                  const name = person?.name ?? email ?? 'A former colleague'
                  // Whoever has taken up the invitation has a `user_id`, so an old date no longer
                  // matters for them. A date that can't be parsed gives NaN, and `NaN <= now` is
                  // false, so that invitation stays Pending.
                  const hasExpired = !user_id && Date.parse(expires_at ?? '') <= now
                  // The menu follows the same split: a row with an `email` is offered the guest
                  // roles alone, so no guest is made an editor here. Resending appears for expired
                  // invitations and keeps `commenter`; any other role goes out as `viewer`, since
                  // `inviteGuest` is called with guest roles.
                  return (
                    <li key={id} className="flex items-center gap-3 px-4 py-3">
                      <span className="relative">
                        <Avatar
                          name={name}
                          src={person?.avatarUrl}
                          className={cn(!user_id && 'opacity-60')}
                        />
                        {/* Guests aren't told of who works here, nor the others of them. */}
                        {user_id && !email && <OnlineDot userId={user_id} />}
                      </span>
                      <Name name={name} email={person?.email ?? ''} />
                      {!user_id && (
                        <Badge tone={hasExpired ? 'warning' : 'neutral'}>
                          {hasExpired ? 'Expired' : 'Pending'}
                        </Badge>
                      )}
                      {user_id && email && <Badge>Guest</Badge>}
                      <RoleChip role={role} />
                      <DropdownMenu
                        align="end"
                        trigger={
                          <IconButton icon={Ellipsis} size="icon-sm" label={`More for ${name}`} />
                        }
                      >
                        <MenuChoice
                          label="Change Role"
                          value={role}
                          onValueChange={(next) => members.update({ id, role: next })}
                          options={(email ? guestRoles : given).map((value) => ({
                            value,
                            label: roles[value]!.label,
                          }))}
                        />
                        <MenuSeparator />
                        {hasExpired && email && (
                          <MenuItem
                            icon={Send}
                            onClick={() =>
                              void inviteGuest(
                                workspaceId!,
                                email,
                                role === 'commenter' ? role : 'viewer',
                              )
                            }
                          >
                            Resend Invite
                          </MenuItem>
                        )}
                        <MenuItem icon={UserMinus} destructive onClick={() => members.remove(id)}>
                          Remove
                        </MenuItem>
                      </DropdownMenu>
                    </li>
                  )
                })}
              </ul>
            </Card>
            {rows.length === 0 && (
              <EmptyState
                icon={Users}
                title="Nobody else sees your forms"
                description="Add colleagues who should read the answers, or work on your forms."
              />
            )}
          </>
        )}
      </QueryView>
      {isAdding && workspaceId && (
        <AddMember
          workspaceId={workspaceId}
          people={others.map((person) => ({
            value: person.userId,
            text: person.name,
            detail: person.email,
          }))}
          onClose={() => setAdding(false)}
        />
      )}
    </Page>
  )
}

/**
 * `min-w-0` lets this column shrink below the width of its text. Without it, a long address would
 * push the badges and the menu out of the row instead of being cut off.
 */
const Name = ({ name, email }: { name: string; email: string }) => (
  <span className="min-w-0 flex-1">
    <span className="block truncate font-medium">{name}</span>
    <span className="block truncate text-muted-foreground text-xs">{email}</span>
  </span>
)

interface AddMemberProps {
  workspaceId: string
  /**
   * Already filtered by the caller; `value` is the user id that ends up in the new row.
   */
  people: SearchOption[]
  onClose: () => void
}

/**
 * Mounted anew each time it is opened, so an abandoned choice doesn't come back.
 */
function AddMember({ workspaceId, people, onClose }: AddMemberProps) {
  const [person, setPerson] = useState<string | null>(null)
  // Starts with the role that can do least, so more has to be chosen on purpose.
  const [role, setRole] = useState<string>('viewer')
  return (
    <FormDialog
      size="sm"
      title="Add a colleague"
      description="They see all your forms, also those that you make later."
      submitLabel="Add"
      canSubmit={person !== null}
      onClose={onClose}
      onSubmit={async () => {
        // `person!` relies on `canSubmit`, which is false while nobody is chosen. The call is
        // awaited so that a failure reaches the dialog's submit handling instead of being lost.
        await members.add({ workspace_id: workspaceId, user_id: person!, role })
      }}
    >
      <Field label="Colleague">
        <Combobox options={people} value={person} onValueChange={setPerson} />
      </Field>
      <Field label="Role" help={roles[role]?.says}>
        <Select
          value={role}
          onValueChange={setRole}
          options={given.map((value) => ({ value, label: roles[value]!.label }))}
        />
      </Field>
    </FormDialog>
  )
}
