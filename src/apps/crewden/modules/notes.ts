/*
 * Declares the register of notes about employees: what a note holds and how its card shows it. The
 * follow-up line and the edge of the card both ask isOverdue, so they turn destructive on the same
 * day. That test compares the two days with <=, so both must be written in the same sortable form.
 */
import { StickyNote } from 'lucide-react'
import type { Row } from '#core/data/client.ts'
import { choice, day, defineModule, flag, long, person, tags, text } from '../records/module.ts'

/** From the morning of its day on. */
const isOverdue = (row: Row<'crewden_employee_notes'>, today: string) =>
  row.follow_up_date !== null && row.follow_up_date <= today && !row.follow_up_completed

export default defineModule({
  table: 'crewden_employee_notes',
  noun: 'note',
  icon: StickyNote,
  hint: 'What HR should remember of someone. They never read it.',
  right: 'hr',
  people: ['employee_id'],
  messages: { added: 'Note added', refused: 'Failed to add note', changed: 'Note updated' },
  fields: [
    text('title', { required: true }),
    person('employee_id', { required: true }),
    choice('note_type', 'general performance meeting personal follow_up other'),
    long('content', { required: true }),
    flag('is_private', { label: 'Only I may read it' }),
    flag('is_pinned', { label: 'Pinned' }),
    day('follow_up_date'),
    tags('tags'),
  ],
  card: {
    // The pin is put in front for display only; the title in the row stays as it is.
    title: ({ title, is_pinned }) => (is_pinned ? `📌 ${title}` : title),
    marks: ({ is_private }) => [is_private && { text: 'PRIVATE', tone: 'warning' }],
    under: ({ employee_id }, { who }) => [who(employee_id)],
    badges: ['note_type'],
    text: 'content',
    // Here day is the formatter from the second argument, not the imported field builder. A
    // follow-up due today and not completed is destructive; a completed one stays plain and gets '
    // ✓', however old it is.
    facts: (row, { day, today }) => [
      row.follow_up_date &&
        (isOverdue(row, today)
          ? { text: `Follow-up: ${day(row.follow_up_date)}`, tone: 'destructive' }
          : `Follow-up: ${day(row.follow_up_date)}${row.follow_up_completed ? ' ✓' : ''}`),
      ...row.tags.map((tag) => ({ text: tag, tone: 'outline' as const })),
    ],
    // Overdue wins over pinned. A note that is neither gives a falsy value instead of a colour.
    edge: (row, today) => (isOverdue(row, today) ? 'destructive' : row.is_pinned && 'primary'),
    details: ({ content }) => [content],
  },
})
