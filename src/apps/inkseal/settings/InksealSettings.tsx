import { Settings2, UserMinus, Users } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { runOffered } from '#core/ui/runOffered.ts'
import { askAndChangeRole } from '#core/workspaces/people/changeRole.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { type TeamMember, useInksealTeamMembers } from '../records/teamMembers.ts'
import { MemberDetailPanel } from './MemberDetailPanel.tsx'
import { MemberRoleBadge } from './MemberRoleBadge.tsx'
import { SettingsRow, SettingsSection } from './SettingsSection.tsx'

const places = [
  ['branding', 'Branding', 'How pages, letters and certificates look to signers.'],
  ['notifications', 'Notifications', 'What you are told of, and when.'],
  ['retention', 'Retention', 'What happens to agreements that are over.'],
] as const

/** The workspace's people, and where its other settings are. */
export default function InksealSettings() {
  const { currentWorkspace } = useWorkspace()
  const { open } = useFrame()
  const { members, query, removeMember } = useInksealTeamMembers(currentWorkspace?.id)
  const [chosenId, setChosenId] = useState<string>()
  const chosen = members.find(({ id }) => id === chosenId) ?? members[0]
  const canManage = reaches(currentWorkspace?.role, 'admin')
  const maySend = reaches(currentWorkspace?.role, 'editor')
  const ownPlaces = places.filter(([place]) => maySend || place === 'notifications')

  const remove = async ({ id, display_name }: TeamMember) => {
    const question = {
      title: `Remove ${display_name} from the workspace?`,
      description:
        'They lose access to everything in it, in every app. Their agreements stay with the workspace.',
      confirmLabel: 'Remove',
      destructive: true,
    }
    if (await confirm(question)) await removeMember(id).catch(() => {})
  }

  return (
    <div className="grid grid-cols-[minmax(0,1fr)_18rem] items-start gap-5 max-lg:grid-cols-1">
      <div className="flex flex-col gap-5">
        <SettingsSection title="Members" icon={Users}>
          <QueryView query={query} failure="The members could not be loaded.">
            {(list) => (
              <ul className="divide-y">
                {list.map((member) => {
                  const isOwner = member.role === 'owner'
                  return (
                    <li
                      key={member.id}
                      className={cn(
                        'flex min-h-12 items-center gap-3 px-4 py-1.5',
                        member.id === chosen?.id && 'bg-selected',
                      )}
                    >
                      <button
                        type="button"
                        aria-pressed={member.id === chosen?.id}
                        onClick={() => setChosenId(member.id)}
                        className="flex min-w-0 flex-1 items-center gap-3 text-left"
                      >
                        <Avatar name={member.display_name} src={member.avatar_url ?? undefined} />
                        <span className="min-w-0">
                          <span className="block truncate font-medium">{member.display_name}</span>
                          <span className="block truncate text-muted-foreground text-xs">
                            {member.email}
                          </span>
                        </span>
                      </button>
                      <MemberRoleBadge
                        role={member.role}
                        canManage={canManage}
                        isOwner={isOwner}
                        onRoleChange={(newRole) =>
                          askAndChangeRole(member.display_name, { memberId: member.id, newRole })
                        }
                      />
                      {canManage && !isOwner && (
                        <IconButton
                          icon={UserMinus}
                          label={`Remove ${member.display_name}`}
                          size="icon-sm"
                          onClick={() => remove(member)}
                        />
                      )}
                    </li>
                  )
                })}
              </ul>
            )}
          </QueryView>
        </SettingsSection>
        <SettingsSection title="General" icon={Settings2}>
          {canManage && (
            <SettingsRow
              label="People"
              description="Who works in the workspace, with which role in all of its apps."
            >
              <Button variant="outline" size="sm" onClick={() => runOffered('people.open')}>
                Open
              </Button>
            </SettingsRow>
          )}
          {ownPlaces.map(([place, label, description]) => (
            <SettingsRow key={place} label={label} description={description}>
              <Button variant="outline" size="sm" onClick={() => open(place)}>
                Open
              </Button>
            </SettingsRow>
          ))}
        </SettingsSection>
      </div>
      {chosen && <MemberDetailPanel member={chosen} />}
    </div>
  )
}
