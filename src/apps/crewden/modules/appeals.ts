/*
 * Describes the records of appeals against a grievance decision. The long text fields hold the
 * grievance, its decision and the grounds side by side, and the statuses map carries the appeal
 * from filing to a ruling.
 */
import { Undo2 } from 'lucide-react'
import { choice, defineModule, flag, long, person, text } from '../records/module.ts'

/**
 * Review is an optional step: upheld and dismissed both accept submitted as well as under_review.
 * Neither outcome stands in a from list, so both are final here. The confidential flag starts out
 * set, so openness has to be chosen.
 */
export default defineModule({
  table: 'crewden_grievance_appeals',
  noun: 'appeal',
  icon: Undo2,
  hint: 'Someone doesn’t agree with how a grievance ended.',
  right: 'cases',
  people: ['employee_id'],
  messages: { added: 'Grievance appeal filed', refused: 'Failed to create appeal' },
  fields: [
    person('employee_id', { label: 'Who appeals', required: true }),
    choice('appeal_type', 'standard expedited'),
    choice('appeal_category', 'decision procedure sanction'),
    choice('priority', 'low medium high', { initial: 'medium' }),
    text('appellant_role', { label: 'Role' }),
    long('original_grievance_summary', { label: 'The grievance' }),
    long('original_decision', { label: 'The decision' }),
    long('appeal_grounds', { label: 'Why it is wrong' }),
    long('appeal_statement', { label: 'Statement' }),
    long('desired_outcome'),
    flag('is_confidential', { label: 'Confidential', initial: true }),
    flag('investigation_required', { label: 'Needs an investigation' }),
    long('notes'),
  ],
  statuses: {
    submitted: {},
    under_review: { verb: 'Review', from: ['submitted'] },
    upheld: { verb: 'Uphold', from: ['submitted', 'under_review'] },
    dismissed: { verb: 'Dismiss', from: ['submitted', 'under_review'] },
  },
})
