/*
 * Describes grievances, their path from open to closed, and a card that makes critical cases stand
 * out. Resolving is set up under asks, which ties the step to the resolution column. The card then
 * reads that column back as a fact.
 */
import { Scale } from 'lucide-react'
import { anonymous, choice, defineModule, long, person, text } from '../records/module.ts'

/**
 * The from list for resolved stands both in asks and in statuses, so a change to one needs the
 * same change in the other.
 */
export default defineModule({
  table: 'crewden_grievances',
  noun: 'grievance',
  icon: Scale,
  hint: 'A complaint about how someone is treated. Noise, heat, light and air are complaints about the workplace.',
  right: 'cases',
  people: ['employee_id'],
  messages: { added: 'Grievance filed', refused: 'Failed to file grievance' },
  fields: [
    text('title', { required: true }),
    person('employee_id', { required: true }),
    long('description'),
    choice('category', 'general harassment discrimination pay workload management safety policy'),
    choice('priority', 'low medium high critical', { initial: 'medium' }),
    anonymous('is_anonymous'),
  ],
  asks: {
    status: 'resolved',
    verb: 'Resolve',
    from: ['open', 'investigating'],
    column: 'resolution',
  },
  statuses: {
    open: {},
    investigating: { verb: 'Investigate', from: ['open'] },
    resolved: { from: ['open', 'investigating'] },
    closed: { verb: 'Close', from: ['resolved'] },
  },
  card: {
    title: ({ title }) => title,
    marks: ({ priority }) => [priority === 'critical' && { text: '⚠', tone: 'destructive' }],
    // An anonymous grievance shows the word in place of the name, although employee_id is still
    // required on the row.
    under: ({ is_anonymous, employee_id }, { who }) => [
      is_anonymous ? 'Anonymous' : who(employee_id, ''),
    ],
    badges: ['priority', 'category'],
    text: 'description',
    facts: ({ resolution }) => [
      resolution && { text: `Resolution: ${resolution}`, tone: 'success' },
    ],
    // The pattern isn't anchored, so a new status whose name merely contains "resolved" or
    // "closed" would lose the edge too.
    edge: ({ priority, status }) =>
      priority === 'critical' && !/resolved|closed/.test(status) && 'destructive',
  },
})
