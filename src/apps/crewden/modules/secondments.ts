/*
 * Declares the periods in which an employee works for a host elsewhere, and the steps from plan to
 * return. A planned secondment can only be started, and an active one ends either as completed or
 * as an early return.
 */
import { Send } from 'lucide-react'
import { choice, day, defineModule, flag, long, person, text, whole } from '../records/module.ts'

/**
 * Both endings stamp actual_end_date with the day, so the status alone tells whether someone came
 * back early. The actual dates are not among the fields; the form asks only for the planned start
 * and the length in months.
 */
export default defineModule({
  table: 'crewden_secondments',
  noun: 'secondment',
  icon: Send,
  hint: 'Someone works for another company for a while.',
  right: 'held',
  people: ['employee_id'],
  messages: { added: 'Secondment created', refused: 'Failed to create secondment' },
  fields: [
    text('host_organization', { label: 'Host', required: true }),
    person('employee_id', { required: true }),
    choice('secondment_type', 'external internal government'),
    choice('secondment_reason', 'development project partnership'),
    choice('arrangement_type', 'full_time part_time'),
    choice('salary_responsibility', 'home host shared', { label: 'Who pays' }),
    whole('duration_months', { label: 'Months' }),
    day('planned_start_date', { label: 'Planned start' }),
    text('home_role'),
    text('host_department'),
    text('host_role'),
    text('host_country'),
    long('objectives'),
    long('skills_to_develop'),
    flag('relocation_required', { label: 'Has to move' }),
    flag('visa_required', { label: 'Needs a visa' }),
    long('notes'),
  ],
  statuses: {
    planned: {},
    active: { verb: 'Start', from: ['planned'], stamps: { actual_start_date: 'today' } },
    completed: { verb: 'Complete', from: ['active'], stamps: { actual_end_date: 'today' } },
    early_return: { verb: 'Early return', from: ['active'], stamps: { actual_end_date: 'today' } },
  },
})
