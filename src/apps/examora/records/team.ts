/*
 * Lists the team of a workspace and changes who is in it. Reading and writing take different ways:
 * the members come from a database function, while adding, changing a role and removing work on
 * the table itself.
 */
import { defineRecords } from '#core/data/records.ts'
import { useFigures } from './figures.ts'

export const teamMembers = defineRecords({
  table: 'examora_team_members',
  key: 'examora-team',
  scope: 'workspace_id',
  order: [['created_at', 'asc']],
  messages: {
    added: 'Team member added',
    updated: 'Role updated',
    removed: 'Member removed',
    refused: 'Failed',
  },
})

export function useExamoraTeam(workspaceId: string) {
  // The responses are named too, so the list is read anew when they change and not only when the
  // members do.
  const query = useFigures('examora_team', { p_workspace_id: workspaceId }, [
    'examora_team_members',
    'examora_responses',
  ])
  // Loading and failure look like an empty team in `members`; `query` tells them apart.
  return {
    members: query.data ?? [],
    query,
    addMember: teamMembers.add,
    updateRole: teamMembers.update,
    removeMember: teamMembers.remove,
  }
}

/** What each place in the team opens. The database holds to it. */
export const roleLooks = {
  admin: {
    label: 'Admin',
    color: '#f59e0b',
    description: 'Full access — create, edit, delete, review',
  },
  manager: {
    label: 'Manager',
    color: '#3b82f6',
    description: 'Create assessments, assign reviewers, view results',
  },
  reviewer: {
    label: 'Reviewer',
    color: '#10b981',
    description: 'Review open-ended responses only',
  },
}
