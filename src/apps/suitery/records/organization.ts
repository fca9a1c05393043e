/*
 * Finds the organisation that is open and gathers its roles, teams, team places and colleagues
 * into one state, from which the other pages take names and rights. The choice of organisation is
 * kept on the device by workspace, and the reads that hang on it wait until its id is known. The
 * writes below go through write, naming the tables they change; role changes and removals also say
 * how the cached roles should look at once. What the state says about rights is for the display,
 * while the database decides for itself.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { type Row, type RowChange, supabase } from '#core/data/client.ts'
import { deviceRecord, useDeviceRecord } from '#core/data/deviceRecord.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase, callFunction } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { defineRecords, removeRow } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { offerUndo } from '#core/live/offerUndo.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { colleaguesOf } from '#core/talk/useColleagues.ts'
import type { Person } from '#core/talk/usePeople.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { type OrgRole, roleLabels } from '#lib/organizations/roles.ts'
import { readObject } from '#lib/read.ts'
import { plural } from '#lib/text.ts'

export type Organization = Row<'organizations'>
export type OrgTeam = Row<'organization_teams'>
export type OrgInvitation = Row<'organization_invitations'>
export type OrgActivity = Row<'organization_activity'>
/**
 * The database types the role more loosely than the app does; it is narrowed by a cast in
 * useOrganization, without a check.
 */
export interface OrgMember extends Omit<Row<'organization_roles'>, 'role'> {
  role: OrgRole
  profile: Person
}

/**
 * One shared array keeps its identity between renders. A fresh [] each time would make the memo in
 * useOrganization run again on every render while the list is loading.
 */
const none: never[] = []

const organizationsOf = (workspaceId: string | undefined) =>
  tableQuery<Organization[]>({
    key: ['organizations', workspaceId ?? null],
    tables: ['organizations', 'organization_roles'],
    enabled: Boolean(workspaceId),
    // The first row is what useOrganization opens by default, so the order has to be steady:
    // oldest first, with the id settling ties.
    read: async () =>
      dataOf(
        await supabase
          .from('organizations')
          .select()
          .eq('workspace_id', workspaceId ?? '')
          .order('created_at')
          .order('id'),
      ) ?? [],
  })

/** Everything of an organisation that hangs on it by its id, read whole. */
const partOf = <T extends 'organization_roles' | 'organization_teams' | 'team_members'>(
  table: T,
  organizationId: string | undefined,
) =>
  tableQuery<Row<T>[]>({
    key: [table, organizationId ?? null],
    tables: ['organization_roles', table],
    enabled: Boolean(organizationId),
    read: () =>
      readAll<Row<T>>((from, to) => {
        // The cast picks one table to satisfy the types of the query builder; the name passed at
        // run time is still the one asked for.
        const rows = supabase
          .from(table as 'organization_roles')
          .select()
          .eq('organization_id', organizationId ?? '')
          .order('created_at')
        // Reading in pages needs an order without ties, or a row could be skipped or come twice
        // between two pages. Rows of team_members are told apart by team and user, those of the
        // other tables by id.
        const last = table === 'team_members' ? rows.order('team_id' as 'id') : rows
        return last.order(table === 'team_members' ? 'user_id' : 'id').range(from, to) as never
      }),
  })

const invitationsOf = (organizationId: string | undefined) =>
  tableQuery<OrgInvitation[]>({
    key: ['organization-invitations', organizationId ?? null],
    tables: ['organization_invitations'],
    enabled: Boolean(organizationId),
    // Answered invitations stay out: only pending ones are read, newest first.
    read: async () =>
      dataOf(
        await supabase
          .from('organization_invitations')
          .select()
          .match({ organization_id: organizationId ?? '', status: 'pending' })
          .order('created_at', { ascending: false })
          .order('id'),
      ) ?? [],
  })

export const myInvitations = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['my-organization-invitations', workspaceId ?? null],
    tables: ['organization_invitations'],
    enabled: Boolean(workspaceId),
    read: () => callDatabase('my_organization_invitations', { p_workspace_id: workspaceId ?? '' }),
  })

/** Those that there are, for somebody who is in none of them yet. */
export const organizationsHere = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['organizations-here', workspaceId ?? null],
    tables: ['organizations', 'organization_roles'],
    enabled: Boolean(workspaceId),
    read: () => callDatabase('organizations_here', { p_workspace_id: workspaceId ?? '' }),
  })

/** The organisation that was open last, by workspace. */
const chosen = deviceRecord({ key: 'suitery-organization', read: readObject })
/**
 * The spread keeps the choices made in other workspaces; only the entry of this one is replaced.
 */
export const openOrganization = ({ id, workspace_id }: Pick<Organization, 'id' | 'workspace_id'>) =>
  chosen.set({ ...chosen.get(), [workspace_id]: id })

/** The current organisation with its people and teams, and what the reader may do in it. */
export function useOrganization() {
  const { user } = useAuth()
  const { currentWorkspace } = useWorkspace()
  const workspaceId = currentWorkspace?.id
  // Read through the hook, not with chosen.get(), so that opening another organisation renders
  // this again.
  const lastOpen = useDeviceRecord(chosen)[workspaceId ?? '']
  const list = useQuery(organizationsOf(workspaceId))
  const organizations = list.data ?? none
  // A remembered id counts only while it is still in the list. After a deletion or a loss of
  // access the oldest one opens instead, and with an empty list this is undefined.
  const organization = organizations.find(({ id }) => id === lastOpen) ?? organizations[0]
  const id = organization?.id

  // Without an organisation the id is undefined and these three reads stay disabled.
  const roles = useQuery(partOf('organization_roles', id))
  const teamRows = useQuery(partOf('organization_teams', id))
  const places = useQuery(partOf('team_members', id))
  // Its members are colleagues of the workspace, all of them.
  const colleagues = useQuery(colleaguesOf(workspaceId))

  return useMemo(() => {
    // Disabled reads never get data, so without an organisation only the list counts. Otherwise
    // somebody who is in none would wait forever.
    const parts = organization ? [list, roles, teamRows, places, colleagues] : [list]
    const people = new Map(colleagues.data?.map((person) => [person.userId, person]))
    const personOf = (userId: string): Person =>
      people.get(userId) ?? { name: 'Someone who has left', avatarUrl: null }
    // Sorting by name has to wait for the profiles, which the role rows don't carry; map has
    // already made a new array, so the cached rows keep their order.
    const members = (roles.data ?? [])
      .map(
        (row): OrgMember => ({ ...row, role: row.role as OrgRole, profile: personOf(row.user_id) }),
      )
      .sort((a, b) => a.profile.name.localeCompare(b.profile.name))
    const teams = teamRows.data ?? none
    const teamMembers = places.data ?? none
    // Undefined for a workspace admin who holds no role in this organisation; isOrgAdmin is still
    // true for them, so the two must not be taken for one another.
    const ownRole = members.find(({ user_id }) => user_id === user?.id)?.role
    // Whoever looks after the workspace may do here what an organisation's admin may.
    const isOrgAdmin = ownRole === 'org_admin' || reaches(currentWorkspace?.role, 'admin')
    const myTeams = teamMembers.flatMap((row) => (row.user_id === user?.id ? row.team_id : []))
    // An admin looks after every team, a team lead those they are placed in, and a plain member
    // none, even when they are in a team. With teams A and B and a place in A, that gives A and B,
    // A, or nothing.
    const led = isOrgAdmin ? teams.map((team) => team.id) : ownRole === 'team_lead' ? myTeams : []
    // From a person to the ids of their teams. Somebody without a team has no entry, not an empty
    // list.
    const teamAssignments = new Map<string, string[]>()
    for (const { user_id, team_id } of teamMembers)
      teamAssignments.set(user_id, [...(teamAssignments.get(user_id) ?? []), team_id])
    // The fields are filled even while parts are loading, with empty lists, so a page should look
    // at query before it takes an empty list at its word.
    return {
      userId: user?.id,
      workspaceId,
      /** All that was read, for the faces of the whole app: a failed reading must not look like nobody's place. */
      query: {
        data: parts.every(({ data }) => data !== undefined) || undefined,
        error: parts.find(({ error }) => error)?.error ?? null,
        // Asks for all the parts again, not just the one that failed.
        refetch: () => Promise.all(parts.map(({ refetch }) => refetch())),
      },
      organizations,
      organization,
      members,
      teams,
      teamMembers,
      teamAssignments,
      teamMemberCounts: Object.fromEntries(
        teams.map((team) => [team.id, teamMembers.filter((row) => row.team_id === team.id).length]),
      ) as Record<string, number | undefined>,
      currentUserRole: ownRole,
      isOrgAdmin,
      /** The teams that the reader looks after. */
      ledTeams: led,
      canCreate: reaches(currentWorkspace?.role, 'editor'),
      personOf,
    }
  }, [
    roles,
    teamRows,
    places,
    colleagues,
    user?.id,
    currentWorkspace?.role,
    workspaceId,
    list,
    organizations,
    organization,
  ])
}

export type OrganizationState = ReturnType<typeof useOrganization>

/**
 * Passing undefined turns the read off, so somebody who isn't an admin never asks for the
 * invitations.
 */
export function useInvitations(organizationId: string | undefined, isOrgAdmin: boolean) {
  return useQuery(invitationsOf(isOrgAdmin ? organizationId : undefined))
}

/** The latest entries, or without a limit all of them: figures and exports are whole. */
export const activityOf = (organizationId: string | undefined, most?: number) =>
  tableQuery<OrgActivity[]>({
    key: ['organization-activity', organizationId ?? null, most ?? null],
    tables: ['organization_activity', 'organization_roles', 'organization_teams', 'team_members'],
    enabled: Boolean(organizationId),
    read: async () => {
      // Takes the first and last row, both included, which lets readAll use the same function for
      // its pages.
      const page = (from: number, to: number) =>
        supabase
          .from('organization_activity')
          .select()
          .eq('organization_id', organizationId ?? '')
          .order('created_at', { ascending: false })
          .order('id')
          .range(from, to)
      // A limit of 20 reads rows 0 to 19 in one request. Without a limit, or with 0, all pages are
      // read.
      return most ? (dataOf(await page(0, most - 1)) ?? []) : readAll(page)
    },
  })

/**
 * Shared by the writes that change an organisation or its roles. The activity is among them
 * because the database logs such changes itself.
 */
const around = ['organizations', 'organization_roles', 'organization_activity'] as const

export const createOrganization = (
  workspaceId: string,
  values: { name: string; description: string; icon: string },
) =>
  write({
    run: async () => {
      const id = await callDatabase('create_organization', {
        p_workspace_id: workspaceId,
        p_name: values.name,
        p_description: values.description,
        p_icon: values.icon,
      })
      // Remembered only after the database has given the id. Once the list holds the new row,
      // useOrganization opens it.
      openOrganization({ id, workspace_id: workspaceId })
    },
    changes: around,
    success: `${values.name} is set up`,
  })

export const updateOrganization = (id: string, values: RowChange<'organizations'>) =>
  write({
    // An update that the row rules filter out touches nothing and reports no error by itself.
    // Asking for the single changed row turns that into an error.
    run: async () =>
      dataOf(
        await supabase.from('organizations').update(values).eq('id', id).select('id').single(),
      ),
    changes: around,
    success: 'Organization updated',
  })

export const deleteOrganization = (id: string) =>
  write({
    run: () => removeRow('organizations', id),
    changes: around,
    success: 'Organization deleted',
  })

/** One role for all of them, or none is changed. The new ones show at once, and can go back to what each had. */
export async function changeRoles(
  organizationId: string,
  people: readonly Pick<OrgMember, 'user_id' | 'role'>[],
  role: OrgRole,
): Promise<void> {
  // Those who have the role already are left out of the write, the message and the undo. Making an
  // admin and two members all members changes one person; if nobody is left, nothing is sent and
  // no undo is offered.
  const changed = people.filter((person) => person.role !== role)
  if (changed.length === 0) return
  const userIds = changed.map(({ user_id }) => user_id)
  await write({
    run: () =>
      callDatabase('set_organization_roles', {
        p_organization_id: organizationId,
        p_user_ids: userIds,
        p_role: role,
      }),
    changes: around,
    failure: userIds.length > 1 ? 'Failed to update roles' : undefined,
    expect: {
      key: ['organization_roles', organizationId],
      // Works on the cache entry that partOf fills, so the key above must stay the same as the one
      // there. Rows that haven't been read yet stay undefined, and people who aren't being changed
      // keep their row objects.
      update: (rows) =>
        (rows as Row<'organization_roles'>[] | undefined)?.map((row) =>
          userIds.includes(row.user_id) ? { ...row, role } : row,
        ),
    },
  })
  // Comes after the awaited write, so a rejected change offers no undo.
  offerUndo(`Updated ${plural(changed.length, 'member')} to ${roleLabels[role]}`, () =>
    write({
      // Sends the role that was given together with what each person had before, such as one user
      // mapped to team_lead and another to member, so that mixed roles come back in one call.
      run: () =>
        callDatabase('return_organization_roles', {
          p_organization_id: organizationId,
          p_given: role,
          p_former: Object.fromEntries(changed.map((person) => [person.user_id, person.role])),
        }),
      changes: around,
    }),
  )
}

/**
 * The caller's message replaces the standard one, which reads "Removed 1 member" or "Removed 3
 * members".
 */
export const removeMembers = (organizationId: string, userIds: string[], success?: string) =>
  write({
    run: () =>
      callDatabase('remove_organization_members', {
        p_organization_id: organizationId,
        p_user_ids: userIds,
      }),
    changes: [...around, 'team_members'],
    success: success ?? `Removed ${userIds.length} ${userIds.length > 1 ? 'members' : 'member'}`,
    failure: 'Failed to remove members',
    expect: {
      key: ['organization_roles', organizationId],
      // Takes the people out of the cached roles at once. Their team places aren't touched here
      // and follow when team_members is read again.
      update: (rows) =>
        (rows as Row<'organization_roles'>[] | undefined)?.filter(
          (row) => !userIds.includes(row.user_id),
        ),
    },
  })

export const inviteMember = (organizationId: string, email: string, role: OrgRole) =>
  write({
    run: async () => {
      const answer = await callFunction('send-org-invite-email', {
        action: 'invite',
        organizationId,
        email,
        role,
      })
      // For somebody who is in already, the function answers normally with a flag. Throwing turns
      // that into a failed write, so the caller sees an error and not an invitation that was never
      // made.
      if (answer.alreadyMember) throw new Error('This user is already a member of the organization')
      return answer
    },
    changes: ['organization_invitations'],
  })

export const resendInvitation = (invitationId: string) =>
  write({
    run: () => callFunction('send-org-invite-email', { action: 'resend', invitationId }),
    changes: ['organization_invitations'],
  })

export const withdrawInvitation = (id: string) =>
  write({
    run: () => removeRow('organization_invitations', id),
    changes: ['organization_invitations'],
    success: 'Invitation withdrawn',
  })

/**
 * Accepting also adds a role, which is why the organisation's own tables are named beside the
 * invitations.
 */
export const answerInvitation = (id: string, isAccepted: boolean) =>
  write({
    run: () => callDatabase('answer_organization_invitation', { p_id: id, p_accept: isAccepted }),
    changes: [...around, 'organization_invitations'],
    success: isAccepted ? 'Welcome to the organization' : 'Invitation declined',
  })

export const teamRecords = defineRecords({
  table: 'organization_teams',
  key: 'organization-teams',
  scope: 'organization_id',
  order: [['created_at', 'asc']],
  messages: { added: 'Team created', updated: 'Team updated', removed: 'Team deleted' },
  alsoChanges: ['organization_activity', 'team_members', 'organization_goals'],
})

const ofTeams = ['team_members', 'organization_activity'] as const

/**
 * The row carries the organisation's id as well as the team's, because useOrganization reads the
 * places by organisation.
 */
export const addTeamMember = (team: OrgTeam, userId: string) =>
  write({
    run: async () => {
      const row = { team_id: team.id, organization_id: team.organization_id, user_id: userId }
      dataOf(await supabase.from('team_members').insert(row).select('team_id'))
    },
    changes: ofTeams,
  })

export const removeTeamMember = (team: OrgTeam, userId: string) =>
  write({
    run: async () => {
      // Asks for the deleted rows back, since a delete that the row rules filter out reports
      // success with nothing removed.
      const gone = dataOf(
        await supabase
          .from('team_members')
          .delete()
          .match({ team_id: team.id, user_id: userId })
          .select('team_id'),
      )
      // An empty answer becomes an error. Somebody who was already off the team gives the same
      // empty answer, and so the same message.
      if (!gone?.length) throw new Error("You can't take people off this team.")
    },
    changes: ofTeams,
  })
