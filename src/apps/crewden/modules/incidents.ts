/*
 * Describes workplace incidents, their path to closed, and a card that shows both the event and
 * what was done about it. The corrective actions and resolution notes have form set to 'change',
 * and the card lists them among its details.
 */
import { TriangleAlert } from 'lucide-react'
import { localToday } from '#lib/day.ts'
import { choice, day, defineModule, long, person, text } from '../records/module.ts'

/**
 * No step here leads into under_investigation or escalated, yet resolved accepts both, so rows
 * that already hold those statuses can still be finished. Closing needs resolved first.
 */
export default defineModule({
  table: 'crewden_incidents',
  noun: 'incident',
  icon: TriangleAlert,
  hint: 'What happened at work, and what is done so that it doesn’t happen again.',
  right: 'cases',
  people: ['reported_by'],
  messages: { added: 'Incident reported', refused: 'Failed to report incident' },
  fields: [
    text('title', { required: true }),
    long('description'),
    choice(
      'incident_type',
      'near_miss injury property_damage environmental security workplace other',
    ),
    choice('severity', 'low medium high critical'),
    text('location'),
    day('incident_date', { initial: localToday }),
    person('reported_by'),
    text('witnesses'),
    long('corrective_actions', { form: 'change' }),
    long('resolution_notes', { form: 'change' }),
  ],
  statuses: {
    reported: {},
    investigating: { verb: 'Investigate', from: ['reported'] },
    under_investigation: {},
    escalated: {},
    resolved: { verb: 'Resolve', from: ['investigating', 'under_investigation', 'escalated'] },
    closed: { verb: 'Close', from: ['resolved'] },
  },
  card: {
    title: ({ title }) => title,
    // The day here is the helper passed to the card, and it hides the imported field builder of
    // the same name. The empty fallback for who makes the last entry falsy when there is no name,
    // so "Reported by" never stands alone.
    under: ({ incident_date, location, reported_by }, { day, who }) => [
      day(incident_date),
      location && `📍 ${location}`,
      who(reported_by, '') && `Reported by ${who(reported_by, '')}`,
    ],
    badges: ['incident_type', 'severity'],
    text: 'description',
    // The first two lines appear even without a value, with a dash for null or undefined. An empty
    // string isn't replaced, because ?? lets it through.
    details: ({ corrective_actions, resolution_notes, witnesses }) => [
      `Corrective Actions: ${corrective_actions ?? '—'}`,
      `Resolution Notes: ${resolution_notes ?? '—'}`,
      witnesses && `Witnesses: ${witnesses}`,
    ],
  },
})
