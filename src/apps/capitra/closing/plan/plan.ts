/*
 * Defines the plan of the close as two registers that the war room lists and edits: workstreams
 * with their tasks, and dated milestones. One status table serves workstreams and tasks alike, for
 * form choices, badges and icons. progressOf turns the tasks' statuses into a percentage whenever
 * it is asked, so no progress is stored on the record.
 */
import {
  CircleCheck,
  CircleDashed,
  CircleDotDashed,
  Flag,
  type LucideIcon,
  OctagonAlert,
  Workflow,
} from 'lucide-react'
import { defineRegister } from '#core/registers/register.ts'
import type { Day } from '#lib/day.ts'
import { itemsField, linesField } from '../../parts/listFields.tsx'
import { choicesOf, looksOf } from '../../parts/looks.ts'
import { roundEntries } from '../../records/entries.ts'

/**
 * The war room and progressOf test for complete by name, the war room also for blocked, and
 * not_started is its fallback, so these keys can't be renamed here alone.
 */
export const WORKSTREAM_STATUSES = looksOf<string, { icon: LucideIcon }>({
  not_started: { label: 'Not Started', hue: 'muted', icon: CircleDashed },
  in_progress: { label: 'In Progress', hue: 'blue', icon: CircleDotDashed },
  blocked: { label: 'Blocked', hue: 'rose', icon: OctagonAlert },
  complete: { label: 'Complete', hue: 'emerald', icon: CircleCheck },
})

export interface CloseTask {
  id: string
  task: string
  assignee?: string
  /** None, or empty. */
  dueDate?: Day | ''
  status: string
}

/** One line of work towards the close. */
export interface CloseWorkstream {
  id: string
  name: string
  owner?: string
  /**
   * Chosen on its own in the form and not derived from the tasks.
   */
  status: string
  /**
   * progressOf counts the complete ones: one of three gives 33. A missing or empty list gives 0,
   * which avoids dividing by zero.
   */
  tasks?: CloseTask[]
  blockers?: string[]
}

/**
 * The task fields are keyed like CloseTask, and the war room writes to the list by the key tasks,
 * so the keys have to agree in all three places.
 */
export const workstreams = defineRegister({
  id: 'workstream',
  noun: 'workstream',
  icon: Workflow,
  hint: 'Part the last stretch among you: who sees to what, and what holds it up.',
  records: roundEntries<CloseWorkstream>('workstream'),
  fields: [
    { key: 'name', label: 'Workstream', required: true },
    { key: 'owner', label: 'Owner' },
    {
      key: 'status',
      label: 'Status',
      kind: 'choice',
      choices: choicesOf(WORKSTREAM_STATUSES),
      initial: 'not_started',
    },
    itemsField(
      'Task',
      [
        { key: 'task', label: 'Task' },
        { key: 'assignee', label: 'Who' },
        { key: 'dueDate', label: 'Due', isDay: true },
        { key: 'status', label: 'Status', choices: choicesOf(WORKSTREAM_STATUSES) },
      ],
      { key: 'tasks', label: 'Tasks' },
    ),
    linesField({ key: 'blockers', label: 'Blockers' }),
  ],
})

/** How much of a workstream is done, in percent. */
export const progressOf = (tasks: readonly Pick<CloseTask, 'status'>[] = []): number =>
  tasks.length > 0
    ? Math.round((tasks.filter(({ status }) => status === 'complete').length / tasks.length) * 100)
    : 0

export interface CloseMilestone {
  id: string
  name: string
  /**
   * Required in the form, since the war room sorts by it and compares it with today without
   * testing for a missing day.
   */
  targetDate: Day
  isDone: boolean
  description?: string
}

export const milestones = defineRegister({
  id: 'close-milestone',
  noun: 'milestone',
  icon: Flag,
  hint: 'The days that the close depends on.',
  records: roundEntries<CloseMilestone>('close_milestone'),
  fields: [
    { key: 'name', label: 'Milestone', required: true },
    { key: 'targetDate', label: 'Day', kind: 'day', required: true },
    { key: 'description', label: 'What it takes', isWide: true },
    { key: 'isDone', label: 'Reached', kind: 'flag' },
  ],
})
