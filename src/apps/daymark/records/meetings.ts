/*
 * Describes the table of workspace meetings, listed by start within a workspace, and the type of a
 * single occurrence, which the schedule shows.
 */
import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'
import type { Occurrence } from '#lib/booking/occurrences.ts'

export type WorkspaceMeeting = Row<'workspace_meetings'>
export type MeetingOccurrence = Occurrence<WorkspaceMeeting>

export const meetings = defineRecords({
  table: 'workspace_meetings',
  key: 'workspace-meetings',
  scope: 'workspace_id',
  order: [['starts_at', 'asc']],
  messages: { added: 'Meeting planned', updated: 'Meeting saved', removed: 'Meeting deleted' },
})
