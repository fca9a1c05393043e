import { useState } from 'react'
import { refreshTables } from '#core/data/queries.ts'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { useDirtyFlag } from '#core/frame/UnsavedChangesGuard.tsx'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useOpenInvitations, withdrawInvitation } from '#core/workspaces/people/openInvitations.ts'
import { askAndRemoveMember } from '#core/workspaces/people/removeMember.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { normalizeEmail } from '#lib/email.ts'
import { useWorkspaceMembers, type WorkspaceMember } from '../../../records/workspaceMembers.ts'
import {
  type AccessConfig,
  accessKey,
  accessLevels,
  normalizeAccessConfig,
  resolveAccessRole,
  ruleLevels,
  withLevel,
} from '../access.ts'
import { useSettingsHost } from '../page/SettingsHost.ts'
import { DomainRules } from '../people/DomainRules.tsx'
import { InviteToCompany } from '../people/InviteToCompany.tsx'
import { LevelSelect } from '../people/LevelSelect.tsx'
import { MemberAccessRow } from '../people/MemberAccessRow.tsx'
import { useInvestors } from '../people/useInvestors.ts'
import { useCompanyAccess } from '../useCompanyAccess.ts'
import { useEquitySettings } from '../useEquitySettings.ts'

export default function PeopleAccessPanel() {
  const { companyId } = useSettingsHost()
  const { user } = useAuth()
  const { currentWorkspace } = useWorkspace()
  const isAdmin = reaches(currentWorkspace?.role, 'admin')
  const { members, query } = useWorkspaceMembers()
  const invitations = useOpenInvitations(currentWorkspace?.id, isAdmin)
  const { investors, ...investorAccess } = useInvestors(companyId)
  const { updateMeta } = useEquitySettings(companyId)
  const { config: stored } = useCompanyAccess(companyId)
  const [draft, setDraft] = useState<AccessConfig>()
  const config = draft ?? stored
  useDirtyFlag('people', draft !== undefined)

  const levelOf = (address: string | undefined) =>
    config.people.find(({ email }) => email === normalizeEmail(address))?.role
  const save = async (next: AccessConfig) => {
    await updateMeta({ [accessKey]: normalizeAccessConfig(next) })
    // Whoever may work on the records from now on has another role as well.
    void refreshTables(['workspace_members', 'workspace_invitations'])
  }
  const isRemovable = ({ userId, workspaceRole }: WorkspaceMember) =>
    isAdmin &&
    userId !== user?.id &&
    (workspaceRole !== 'owner' || currentWorkspace?.role === 'owner')
  const remove = async ({ userId, displayName, email, workspaceRole }: WorkspaceMember) => {
    const name = displayName || email || 'This person'
    const access = investors.find((invited) => invited.email === normalizeEmail(email))
    if (workspaceRole !== 'guest' || !access) {
      if (currentWorkspace) await askAndRemoveMember(currentWorkspace, userId, name)
      return
    }
    const agreed = await confirm({
      title: `Remove ${name}?`,
      description: 'The company closes to them at once.',
      confirmLabel: 'Remove',
      destructive: true,
    })
    if (agreed) await investorAccess.withdraw(access.id, `${name} removed`)
  }

  const waiting = [
    ...invitations.map((invitation) => ({
      ...invitation,
      withdraw: () => withdrawInvitation(invitation.id),
    })),
    ...investors.map((invitation) => ({
      ...invitation,
      withdraw: () => investorAccess.withdraw(invitation.id),
    })),
  ].filter(({ email }) => !members.some((member) => normalizeEmail(member.email) === email))
  // Guests of another company of the workspace have no business in this one.
  const isConcerned = ({ workspaceRole, email }: WorkspaceMember) =>
    workspaceRole !== 'guest' ||
    investors.some((invited) => invited.email === normalizeEmail(email))

  return (
    <>
      {isAdmin ? (
        <InviteToCompany
          companyId={companyId}
          onInvited={(email, level) => draft && setDraft(withLevel(draft, email, level))}
        />
      ) : (
        <Notice>Workspace admins decide who sees what.</Notice>
      )}

      <SettingList title="Members">
        <QueryView query={query} failure="The members could not be loaded.">
          {(everyone) =>
            everyone
              .filter(isConcerned)
              .map((member) => (
                <MemberAccessRow
                  key={member.userId}
                  member={member}
                  assignedRole={levelOf(member.email)}
                  inherited={resolveAccessRole(config, member.email)?.role}
                  onRoleChange={
                    isAdmin && member.email
                      ? (role) => setDraft(withLevel(config, member.email ?? '', role))
                      : undefined
                  }
                  onRemove={isRemovable(member) ? () => remove(member) : undefined}
                />
              ))
          }
        </QueryView>
      </SettingList>

      {waiting.length > 0 && (
        <SettingList title="Invited">
          {waiting.map(({ id, email, expires_at, withdraw }) => (
            <div key={id} className="flex items-center gap-3">
              <div className="min-w-0 flex-1">
                <p className="truncate font-medium">{email}</p>
                <p className="text-muted-foreground text-xs">
                  {new Date(expires_at) < new Date()
                    ? 'The invitation has expired. Invite again to send a new one.'
                    : 'Has not joined yet'}
                </p>
              </div>
              {isAdmin && (
                <Button variant="ghost" size="sm" onClick={withdraw}>
                  Withdraw
                </Button>
              )}
              <LevelSelect
                label={`Access level for ${email}`}
                levels={accessLevels}
                none="Unassigned"
                value={levelOf(email)}
                onChange={isAdmin ? (role) => setDraft(withLevel(config, email, role)) : undefined}
              />
            </div>
          ))}
        </SettingList>
      )}

      <SettingList title="Everyone else in the workspace">
        <div className="flex items-center gap-3">
          <div className="min-w-0 flex-1">
            <p className="font-medium">Default level</p>
            <p className="text-muted-foreground text-xs">
              For members without a level of their own.
            </p>
          </div>
          <LevelSelect
            label="Default access level"
            levels={ruleLevels}
            none="Full access"
            value={config.defaultRole}
            onChange={isAdmin ? (defaultRole) => setDraft({ ...config, defaultRole }) : undefined}
          />
        </div>
        <div>
          <p className="mb-2 font-medium">By e-mail domain</p>
          <DomainRules
            rules={config.domainRules}
            onChange={isAdmin ? (domainRules) => setDraft({ ...config, domainRules }) : undefined}
          />
        </div>
      </SettingList>

      {draft && (
        <div className="sticky bottom-0 mt-6 flex gap-2 border-t bg-background py-3">
          <Button
            onClick={async () => {
              await save(draft)
              setDraft(undefined)
            }}
          >
            Save access
          </Button>
          <Button variant="ghost" onClick={() => setDraft(undefined)}>
            Discard
          </Button>
        </div>
      )}
    </>
  )
}
