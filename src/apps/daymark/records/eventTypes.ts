/*
 * Describes the tables behind event types, their hosts, their questions and teams, each with the
 * column that narrows a list, its sort order and the messages shown after a change. Beside them
 * stand a helper that picks the next host's priority, a write that renumbers questions, and a
 * query that asks the database who can be made a host. The queries and writes name the tables they
 * read or change.
 */
import type { Row } from '#core/data/client.ts'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'

export type MeetingType = Row<'meeting_types'>
export type TeamMeetingMember = Row<'team_meeting_members'>
export type BookingQuestion = Row<'meeting_type_questions'>
export type DaymarkTeam = Row<'daymark_teams'>
export type DaymarkTeamMember = Row<'daymark_team_members'>

export const eventTypes = defineRecords({
  table: 'meeting_types',
  key: 'meeting-types',
  scope: 'workspace_id',
  order: [['title', 'asc']],
  alsoChanges: ['meeting_type_questions'],
  messages: {
    added: 'Event type created',
    updated: 'Event type saved',
    removed: 'Event type deleted',
  },
})

export const hosts = defineRecords({
  table: 'team_meeting_members',
  key: 'team-meeting-members',
  scope: 'meeting_type_id',
  order: [['priority', 'asc']],
  messages: { added: 'Team member added', removed: 'Team member removed' },
})

/** One behind the last: priorities are never given out anew. */
export const nextPriority = (members: readonly { priority: number }[]): number =>
  members.length === 0 ? 0 : Math.max(...members.map(({ priority }) => priority)) + 1

export const questions = defineRecords({
  table: 'meeting_type_questions',
  key: 'meeting-type-questions',
  scope: 'meeting_type_id',
  order: [['display_order', 'asc']],
  messages: { added: 'Question added', updated: 'Question updated', removed: 'Question deleted' },
})

/** Puts questions into another order. */
export const reorderQuestions = (ids: readonly string[]) =>
  write({
    // A question's place in ids becomes its display_order: ['b', 'a'] gives b 0 and a 1. Ids left
    // out keep the number they had, so pass the full list of an event type. An empty list sends
    // nothing.
    run: async () => {
      const moves = ids.map((id, display_order) =>
        supabase.from('meeting_type_questions').update({ display_order }).eq('id', id).select('id'),
      )
      // Supabase reports a refused update in its answer instead of rejecting, so each answer has
      // to go through dataOf.
      for (const moved of await Promise.all(moves)) dataOf(moved)
    },
    changes: ['meeting_type_questions'],
    failure: 'Failed to reorder questions',
  })

export const teams = defineRecords({
  table: 'daymark_teams',
  key: 'daymark-teams',
  scope: 'workspace_id',
  order: [['created_at', 'asc']],
  alsoChanges: ['daymark_team_members'],
  messages: { added: 'Team created', updated: 'Team updated', removed: 'Team deleted' },
})

export const teamMembers = defineRecords({
  table: 'daymark_team_members',
  key: 'daymark-team-members',
  scope: 'team_id',
  order: [['priority', 'asc']],
})

/** Colleagues who have saved their hours. Nobody else can be made a host. */
export const bookableColleagues = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['bookable-colleagues', workspaceId ?? null],
    tables: ['daymark_hours', 'workspace_members'],
    enabled: Boolean(workspaceId),
    // The query is not enabled without a workspace id; the fallback is there for the parameter's
    // type.
    read: () => callDatabase('bookable_colleagues', { p_workspace_id: workspaceId ?? '' }),
  })
