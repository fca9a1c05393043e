/*
 * Describes requests for access as data: the table, the fields of the form and the steps from one
 * status to the next. Each request belongs to the person in employee_id, and system, level, risk
 * and period say what is asked for.
 */
import { KeyRound } from 'lucide-react'
import { choice, day, defineModule, flag, long, person, text } from '../records/module.ts'

/**
 * A submitted request is approved or rejected, and an approved one can be revoked; nothing leads
 * on from the other two. The right and people must match the table's row in app.people_kinds,
 * which modules.test.ts compares.
 */
export default defineModule({
  table: 'crewden_access_requests',
  noun: 'access request',
  icon: KeyRound,
  hint: 'Rights in a system, asked for and approved.',
  right: 'asked',
  people: ['employee_id'],
  messages: { added: 'Access request created', refused: 'Failed to create request' },
  fields: [
    text('request_for', { label: 'For what', required: true }),
    text('request_number', { label: 'Number', form: false }),
    person('employee_id', { required: true }),
    long('justification', { label: 'Why', required: true }),
    choice('request_type', 'new_access change removal'),
    choice('access_category', 'system application building data'),
    choice('access_level', 'read write admin'),
    choice('environment', 'production staging development'),
    choice('risk_level', 'low medium high'),
    choice('data_classification', 'internal public confidential'),
    text('system_name'),
    text('application_name'),
    text('request_for_department', { label: 'For which department' }),
    day('access_start_date', { label: 'From' }),
    day('access_end_date', { label: 'Until' }),
    flag('is_sensitive_data', { label: 'Sensitive data' }),
    flag('is_permanent', { label: 'For good' }),
    long('notes'),
  ],
  statuses: {
    submitted: {},
    approved: { verb: 'Approve', from: ['submitted'] },
    rejected: { verb: 'Reject', from: ['submitted'] },
    revoked: { verb: 'Revoke', from: ['approved'] },
  },
})
