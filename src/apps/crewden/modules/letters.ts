/*
 * Describes letters to an employee and the way they get from draft to sent. A letter can pass
 * through review and approval, or go from draft straight to sent. Rejected and sent are both ends,
 * as no step names either in from.
 */
import { Mail } from 'lucide-react'
import { localToday } from '#lib/day.ts'
import { choice, day, defineModule, long, person, text } from '../records/module.ts'

export default defineModule({
  table: 'crewden_letters',
  noun: 'letter',
  icon: Mail,
  hint: 'What the company writes to someone. They read it once it is sent.',
  right: 'held',
  people: ['employee_id'],
  messages: { added: 'Letter created', refused: 'Failed to create letter' },
  fields: [
    text('title', { required: true }),
    person('employee_id', { required: true }),
    choice(
      'letter_type',
      'offer appointment promotion salary_revision experience warning relieving other',
    ),
    long('content'),
    day('issued_date', { initial: localToday, isKept: true }),
    day('effective_date'),
    text('issued_by'),
    long('notes'),
  ],
  statuses: {
    draft: {},
    pending_review: { verb: 'Submit for Review', from: ['draft'] },
    approved: { verb: 'Approve', from: ['pending_review'] },
    rejected: { verb: 'Reject', from: ['pending_review'] },
    sent: { verb: 'Mark Sent', from: ['draft', 'approved'] },
  },
  card: {
    // The title is a required field, so it has no fallback here.
    title: ({ title }) => title,
    under: ({ employee_id, issued_by }, { who }) => [
      who(employee_id),
      issued_by && `by ${issued_by}`,
    ],
    badges: ['letter_type'],
    text: 'content',
    // Each date gets its line when it is set. The day here is the card's own helper, not the
    // imported field builder.
    facts: ({ issued_date, effective_date }, { day }) => [
      issued_date && `Issued: ${day(issued_date)}`,
      effective_date && `Effective: ${day(effective_date)}`,
    ],
    // The content also serves as the card's text, and is given again here as a detail.
    details: ({ content }) => [content],
  },
})
