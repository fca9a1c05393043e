/*
 * Describes incidents and the measures that followed, from opening to resolution. The card marks
 * confidential records with a lock, and shows urgency in two ways: a late follow-up colours its
 * own line, and the severity colours the edge.
 */
import { Gavel } from 'lucide-react'
import { localToday } from '#lib/day.ts'
import { choice, day, defineModule, flag, long, person, text } from '../records/module.ts'

/**
 * Steps can be skipped: an open record may be resolved directly. Nothing leads from resolved back
 * to an earlier status, and closed has no verb, so no action here sets it.
 */
export default defineModule({
  table: 'crewden_disciplinary',
  noun: 'disciplinary record',
  icon: Gavel,
  hint: 'What was looked into, and what followed. What someone is told of it is a warning.',
  right: 'hr',
  people: ['employee_id'],
  messages: { added: 'Disciplinary record created', refused: 'Failed to create record' },
  fields: [
    text('subject', { required: true }),
    person('employee_id', { required: true }),
    choice(
      'action_type',
      'verbal_warning written_warning suspension demotion termination coaching other',
    ),
    choice('severity', 'low medium high critical'),
    long('description'),
    day('incident_date', { initial: localToday, isKept: true }),
    text('reported_by'),
    text('witnesses'),
    long('corrective_action'),
    day('follow_up_date'),
    flag('is_confidential', { label: 'Confidential', initial: true }),
  ],
  statuses: {
    open: {},
    under_review: { verb: 'Review', from: ['open'] },
    action_taken: { verb: 'Action Taken', from: ['open', 'under_review'] },
    resolved: { verb: 'Resolve', from: ['open', 'under_review', 'action_taken'] },
    closed: {},
  },
  card: {
    title: ({ subject, is_confidential }) => (is_confidential ? `${subject} 🔒` : subject),
    under: ({ employee_id, reported_by }, { who }) => [
      who(employee_id),
      reported_by && `reported by ${reported_by}`,
    ],
    badges: ['action_type', 'severity'],
    text: 'description',
    // A follow-up is flagged from its own day on, since the comparison includes today. Once the
    // record is closed or resolved the same date is shown plainly. The comparison needs both dates
    // in a form that sorts by time.
    facts: (
      { corrective_action, incident_date, follow_up_date, witnesses, status },
      { day, today },
    ) => [
      corrective_action && `📋 ${corrective_action}`,
      incident_date && `Incident: ${day(incident_date)}`,
      follow_up_date &&
        (follow_up_date <= today && !/closed|resolved/.test(status)
          ? { text: `Follow-up: ${day(follow_up_date)} (overdue)`, tone: 'destructive' }
          : `Follow-up: ${day(follow_up_date)}`),
      witnesses && `👥 ${witnesses}`,
    ],
    // Low and medium severity yield false, which leaves the edge uncoloured.
    edge: ({ severity }) =>
      severity === 'critical' ? 'destructive' : severity === 'high' && 'warning',
  },
})
