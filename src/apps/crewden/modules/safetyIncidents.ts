/*
 * Declares the safety view of the incident records, with its own form, steps and card. A reported
 * incident may be investigated, escalated or resolved directly, and an escalated one can still be
 * resolved. The statuses investigating and closed have no verb, so no step here leads to them, yet
 * a row may already stand in one.
 */
import { Siren } from 'lucide-react'
import { localToday } from '#lib/day.ts'
import { choice, day, defineModule, long, person, text } from '../records/module.ts'

/** The same records as the incidents, for whoever was hurt or nearly so: reported by a person, and escalated where needed. */
export default defineModule({
  table: 'crewden_incidents',
  noun: 'safety incident',
  icon: Siren,
  hint: 'Dangers at work, told by whoever saw them. They also stand among the incidents.',
  right: 'cases',
  people: ['reported_by'],
  messages: { added: 'Incident reported', refused: 'Failed to report incident' },
  fields: [
    text('title', { required: true }),
    person('reported_by', { required: true, label: 'Reported by' }),
    long('description', { required: true }),
    choice(
      'incident_type',
      'workplace near_miss injury property_damage environmental security other',
    ),
    choice('severity', 'low medium high critical'),
    text('location'),
    day('incident_date', { initial: localToday, isKept: true }),
  ],
  statuses: {
    reported: {},
    under_investigation: { verb: 'Investigate', from: ['reported'] },
    investigating: {},
    escalated: {
      verb: 'Escalate',
      from: ['reported', 'under_investigation', 'investigating'],
      // A critical incident cannot be escalated, since it is at the highest severity already; it
      // can still be investigated or resolved.
      when: ({ severity }) => severity !== 'critical',
    },
    resolved: {
      verb: 'Resolve',
      from: ['reported', 'under_investigation', 'investigating', 'escalated'],
    },
    closed: {},
  },
  card: {
    title: ({ title }) => title,
    // Here day is the formatter from the second argument, not the imported field builder.
    under: ({ reported_by, incident_date }, { who, day }) => [
      `Reported by ${who(reported_by)}`,
      day(incident_date),
    ],
    badges: ['severity'],
    text: 'description',
    facts: ({ location }) => [location && `📍 ${location}`],
    // A critical incident is red while it is reported, investigated or escalated, and loses the
    // colour once resolved or closed. The pattern matches anywhere in the status, so a new status
    // whose name contains either word would lose it too.
    edge: ({ severity, status }) =>
      severity === 'critical' && !/resolved|closed/.test(status) && 'destructive',
  },
})
