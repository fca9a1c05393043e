/*
 * Describes the tasks of closing a round as a register: their shape, their phases and the statuses
 * they move through. The two look tables come first because the register is built from them: the
 * phase table fills the choices of the phase field, and the status table becomes the register's
 * status values. A new phase or status is thus added in its table alone, and the form and the
 * status commands follow.
 */
import {
  Archive,
  Banknote,
  CircleCheck,
  CircleDashed,
  CircleDotDashed,
  FileSignature,
  Gavel,
  ListChecks,
  type LucideIcon,
  OctagonAlert,
} from 'lucide-react'
import { defineRegister } from '#core/registers/register.ts'
import type { Day } from '#lib/day.ts'
import { choicesOf, looksOf } from '../../parts/looks.ts'
import { roundEntries } from '../../records/entries.ts'

type Icon = { icon: LucideIcon }

export const closeChecklistPhases = looksOf<string, Icon>({
  terms: { label: 'Terms', hue: 'blue', icon: Gavel },
  documents: { label: 'Documents', hue: 'violet', icon: FileSignature },
  money: { label: 'Money', hue: 'emerald', icon: Banknote },
  filings: { label: 'Filings', hue: 'amber', icon: Archive },
})

/**
 * The keys are what a task stores as its status, so renaming one would leave saved tasks without a
 * look.
 */
export const closeTaskStatuses = looksOf<string, Icon>({
  open: { label: 'Open', hue: 'muted', icon: CircleDashed },
  in_progress: { label: 'In progress', hue: 'blue', icon: CircleDotDashed },
  blocked: { label: 'Blocked', hue: 'rose', icon: OctagonAlert },
  done: { label: 'Done', hue: 'emerald', icon: CircleCheck },
})

export interface CloseChecklistItem {
  id: string
  title: string
  phase: string
  status: string
  description?: string
  category?: string
  assignee?: string
  dueDate?: Day
}

/**
 * The status isn't asked for in the form: a task starts as `open` and moves on through the verbs
 * below. `in_progress` has no verb of its own and falls through to 'Start', as would a status
 * newly added to the table. `as const` keeps the tone a literal instead of a plain string.
 */
export const closeTasks = defineRegister({
  id: 'close-task',
  noun: 'task',
  icon: ListChecks,
  hint: 'Everything between the term sheet and the last filing.',
  records: roundEntries<CloseChecklistItem>('close_task'),
  fields: [
    { key: 'title', label: 'Task', required: true, isWide: true },
    {
      key: 'phase',
      label: 'Phase',
      kind: 'choice',
      choices: choicesOf(closeChecklistPhases),
      initial: 'documents',
      isKept: true,
    },
    { key: 'category', label: 'Category' },
    { key: 'assignee', label: 'Who does it' },
    { key: 'dueDate', label: 'Due', kind: 'day' },
    { key: 'description', label: 'Details', kind: 'long' },
    { key: 'status', label: 'Status', form: false, initial: 'open' },
  ],
  statuses: {
    column: 'status',
    values: Object.fromEntries(
      Object.entries(closeTaskStatuses).map(([status, { label, icon }]) => [
        status,
        {
          label,
          icon,
          tone: 'neutral',
          verb:
            { done: 'Mark as done', blocked: 'Mark as blocked', open: 'Open again' }[status] ??
            'Start',
        } as const,
      ]),
    ),
  },
})
