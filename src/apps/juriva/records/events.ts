import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'
import type { Matter } from './matters.ts'
import { sampled } from './sampled.ts'
import { sampleEvents } from './samples/events.ts'

export type PracticeEvent = Row<'juriva_events'>

const options = {
  table: 'juriva_events',
  messages: { removed: 'Date deleted', refused: 'The date wasn’t saved' },
  alsoChanges: ['history'],
} as const

/** All dates of one matter, those without a day last. */
export const matterEvents = sampled(
  defineRecords({
    ...options,
    alsoChanges: ['history'],
    key: 'juriva-matter-events',
    scope: 'matter_id',
    order: [
      ['starts_on', 'asc'],
      ['start_time', 'asc'],
      ['position', 'asc'],
    ],
  }),
  sampleEvents,
)

export const practiceEvents = sampled(
  defineRecords({
    ...options,
    alsoChanges: ['history'],
    key: 'juriva-events',
    scope: 'workspace_id',
    order: [['starts_on', 'asc']],
  }),
  sampleEvents,
)

/** Late is what should have happened by now; what is due today isn't. */
export const isLate = ({ due_at, done_at }: PracticeEvent, now = new Date()): boolean =>
  done_at === null && due_at !== null && Date.parse(due_at) < now.getTime()

/** Closing a matter settles its dates, but not those that were entered for its end. */
export const isSettled = (
  { done_at, created_at }: PracticeEvent,
  { status, closed_on }: Pick<Matter, 'status' | 'closed_on'>,
): boolean => !done_at && status === 'closed' && created_at.slice(0, 10) < (closed_on ?? '')

/** Marks it as done, or as open again; who did it and when comes from the database. */
export const setDone = ({ id }: PracticeEvent, isDone: boolean, userId: string | undefined) =>
  practiceEvents.update({
    id,
    done_at: isDone ? new Date().toISOString() : null,
    done_by: isDone ? (userId ?? null) : null,
  })
