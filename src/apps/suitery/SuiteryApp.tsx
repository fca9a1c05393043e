/*
 * Frames the whole Suitery app: navigation, organization picker, header buttons, shortcuts, pull
 * to refresh and dialogs. Everything hangs on useOrganization, whose query and organization decide
 * between three states: still loading, ready, and outside of any organization. When ready, people
 * can refresh, and admins can invite; outside, they see invitations and perhaps a way to create an
 * organization. Buttons and shortcuts only set the dialog state or navigate, and the dialogs are
 * rendered from that state at the end.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus, RefreshCw, UserPlus } from 'lucide-react'
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { refreshTables } from '#core/data/queries.ts'
import { AppFrame } from '#core/frame/AppFrame.tsx'
import { usePreloadedViews } from '#core/frame/usePreloadedViews.ts'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { runOffered } from '#core/ui/runOffered.ts'
import { Select } from '#core/ui/Select.tsx'
import { InviteMemberDialog } from './members/InviteMemberDialog.tsx'
import { CreateOrganizationDialog } from './parts/CreateOrganizationDialog.tsx'
import { InvitationNotices } from './parts/InvitationNotices.tsx'
import { NoOrganization } from './parts/NoOrganization.tsx'
import { PullToRefresh } from './parts/PullToRefresh.tsx'
import { openOrganization, organizationsHere, useOrganization } from './records/organization.ts'
import { TeamSwitcher } from './teams/TeamSwitcher.tsx'
import { useOrgShortcuts } from './useOrgShortcuts.ts'
import { views } from './views.ts'

/**
 * The tables that a refresh covers, whether it comes from the button, the shortcut or a pull. A
 * table left out here is not passed to refreshTables.
 */
const shown = [
  'organizations',
  'organization_roles',
  'organization_teams',
  'team_members',
  'organization_invitations',
  'organization_activity',
  'organization_goals',
  'organization_announcements',
] as const

/**
 * These are the descriptions for the frame. The actions themselves are passed to useOrgShortcuts
 * below, so an entry added here needs its action there.
 */
const keys = [
  { label: 'Overview, Teams, Members, Directory, Analytics, Settings', keys: '⌘1 ⌘2 ⌘3 ⌘4 ⌘5 ⌘6' },
  { label: 'Invite a member', keys: '⌘I' },
  { label: 'Find a team', keys: '⌘T' },
  { label: 'Permissions', keys: '⌘P' },
  { label: 'Refresh data', keys: '⌘R' },
  { label: 'Keyboard shortcuts', keys: '⌘/' },
]

/** A group of people within a workspace, with its teams and goals. */
export default function SuiteryApp() {
  const state = useOrganization()
  const { query, organizations, organization, isOrgAdmin, canCreate } = state
  const navigate = useNavigate()
  usePreloadedViews(views)
  // One value for all three dialogs, so at most one is open and opening another replaces it.
  const [dialog, setDialog] = useState<'invite' | 'create' | 'teams'>()
  const [isRefreshing, setRefreshing] = useState(false)

  const refresh = async () => {
    setRefreshing(true)
    // The flag is cleared on failure too; otherwise the button would stay busy and pulling to
    // refresh would stay disabled.
    await refreshTables(shown).finally(() => setRefreshing(false))
  }
  // Both this and isOutside need loaded data. While the query runs both are false, so loading is
  // not mistaken for having no organization.
  const isReady = organization !== undefined && query.data !== undefined
  const isOutside = query.data !== undefined && !organization
  // The workspace id is passed on only for people without an organization. Until an answer arrives
  // others is undefined, and the Create button below waits for a length of exactly 0, so it does
  // not flash up beforehand.
  const { data: others } = useQuery(organizationsHere(isOutside ? state.workspaceId : undefined))
  // The shortcuts rest while a dialog is open, so that a key cannot swap it for another and drop
  // what was typed. Inviting is left undefined for those who are not admins, in line with the
  // hidden button.
  useOrgShortcuts({
    enabled: isReady && !dialog,
    onTabChange: (place) => navigate(`/suitery/${place}`),
    onInvite: isOrgAdmin ? () => setDialog('invite') : undefined,
    onTeamSwitcher: () => setDialog('teams'),
    onShowPermissions: () => navigate('/suitery/permissions'),
    onRefresh: refresh,
    onShowShortcuts: () => runOffered('shortcuts.show'),
  })

  // Until there is an organization, the frame gets a QueryView as its content, and afterwards
  // undefined. Its isEmpty is fixed to false because a result without organizations is the very
  // case that its children are for. The may function answers for the admin right alone and leaves
  // the others undecided.
  return (
    <>
      <AppFrame
        app="suitery"
        groups={views}
        heading={query.data && !organization ? 'Suitery' : undefined}
        keys={keys}
        may={(right) => (right === 'admin' ? isOrgAdmin : undefined)}
        top={
          organizations.length > 1 && (
            <Select
              aria-label="Organization"
              value={organization?.id}
              onValueChange={(id) => {
                // The picker reports an id, but openOrganization takes the whole record. An id
                // that is not in the list changes nothing.
                const next = organizations.find((each) => each.id === id)
                if (next) openOrganization(next)
              }}
              options={organizations.map(({ id, name, icon }) => ({
                value: id,
                label: `${icon ?? ''} ${name}`.trim(),
              }))}
            />
          )
        }
        buttons={
          isReady ? (
            <>
              <IconButton
                icon={RefreshCw}
                label="Refresh data"
                busy={isRefreshing}
                onClick={() => void refresh()}
                className="max-md:hidden"
              />
              {isOrgAdmin && (
                <Button
                  variant="outline"
                  size="sm"
                  className="max-md:hidden"
                  onClick={() => setDialog('invite')}
                >
                  <UserPlus aria-hidden /> Invite
                </Button>
              )}
            </>
          ) : (
            // Where there is one already, people join it rather than set up another.
            others?.length === 0 &&
            canCreate && (
              <Button size="sm" onClick={() => setDialog('create')}>
                <Plus aria-hidden /> Create Suitery
              </Button>
            )
          )
        }
      >
        {isReady ? undefined : (
          <QueryView
            query={query}
            isEmpty={() => false}
            failure="The organization could not be loaded."
          >
            {() => (
              <>
                <InvitationNotices />
                <NoOrganization onCreate={canCreate ? () => setDialog('create') : undefined} />
              </>
            )}
          </QueryView>
        )}
      </AppFrame>
      <PullToRefresh
        areaId="suitery-main-content"
        onRefresh={refresh}
        disabled={!isReady || isRefreshing}
      />
      {dialog === 'invite' && organization && (
        <InviteMemberDialog organizationId={organization.id} onClose={() => setDialog(undefined)} />
      )}
      {dialog === 'create' && <CreateOrganizationDialog onClose={() => setDialog(undefined)} />}
      {dialog === 'teams' && (
        <TeamSwitcher
          state={state}
          onChoose={(team) => navigate(`/suitery/teams/${team.id}`)}
          onClose={() => setDialog(undefined)}
        />
      )}
    </>
  )
}
