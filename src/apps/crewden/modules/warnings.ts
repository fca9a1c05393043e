/*
 * Declares formal warnings, the steps they go through and how their card reads. The stamps of the
 * steps feed the card: acknowledging sets the flags that decide which wording of the
 * acknowledgement appears.
 */
import { OctagonAlert } from 'lucide-react'
import { choice, day, defineModule, long, person, text, wordsOf } from '../records/module.ts'

/**
 * The Acknowledge step also sets acknowledged_for_them, which marks it as entered on the
 * employee's behalf. A warning can be resolved or escalated without having been acknowledged,
 * since both start from active too.
 */
export default defineModule({
  table: 'crewden_warnings',
  noun: 'warning',
  icon: OctagonAlert,
  hint: 'Formal warnings. Whoever gets one reads it here and acknowledges it.',
  right: 'held',
  people: ['employee_id'],
  messages: { added: 'Warning issued', refused: 'Failed to create warning' },
  fields: [
    text('subject', { required: true }),
    person('employee_id', { required: true }),
    choice('warning_type', 'verbal written final'),
    choice('severity', 'minor moderate major critical'),
    choice('category', 'performance attendance conduct safety policy_violation'),
    long('description'),
    day('incident_date'),
    text('issued_by'),
    long('corrective_action'),
    day('improvement_deadline'),
    long('notes'),
  ],
  statuses: {
    active: {},
    draft: {},
    acknowledged: {
      verb: 'Acknowledge',
      from: ['active'],
      stamps: { acknowledged_for_them: true, employee_acknowledged: true, acknowledged_at: 'now' },
    },
    resolved: {
      verb: 'Resolve',
      from: ['active', 'acknowledged'],
      stamps: { is_resolved: true, resolved_at: 'now' },
    },
    escalated: { verb: 'Escalate', from: ['active', 'acknowledged'] },
  },
  card: {
    title: ({ subject }) => subject,
    under: ({ employee_id, category, issued_by }, { who }) => [
      who(employee_id),
      wordsOf(category),
      issued_by && `by ${issued_by}`,
    ],
    badges: ['severity', 'warning_type'],
    text: 'description',
    // An acknowledgement without acknowledged_for_them gets the plain wording, so the card tells
    // the employee's own from one entered by HR. The corrective action is only announced here, as
    // its text may be long.
    facts: (row, { day, short }) => [
      `📅 ${day(row.warning_date)}`,
      row.incident_date && `🔍 Incident: ${short(row.incident_date)}`,
      row.improvement_deadline && `⏰ Deadline: ${short(row.improvement_deadline)}`,
      row.employee_acknowledged &&
        (row.acknowledged_for_them ? '✅ Acknowledged, entered by HR' : '✅ Acknowledged'),
      row.corrective_action && '📋 Action required',
    ],
    // Only critical colours the edge; major yields false and leaves it plain.
    edge: ({ severity }) => severity === 'critical' && 'destructive',
  },
})
