/*
 * Declares long leaves and the steps from request to return. A request is approved or declined; an
 * approved one is started, and only a started one can be completed. Once approved, it can no
 * longer be declined.
 */
import { Palmtree } from 'lucide-react'
import { choice, day, defineModule, long, money, person, text, whole } from '../records/module.ts'

/**
 * The planned days are typed in the form, while the actual ones are not among the fields: Start
 * stamps actual_start_date and Complete stamps actual_end_date with the day it happens. Plan and
 * reality can thus differ without one overwriting the other.
 */
export default defineModule({
  table: 'crewden_sabbaticals',
  noun: 'sabbatical',
  icon: Palmtree,
  hint: 'A long time off. Without pay, it is taken off the pay run.',
  right: 'asked',
  people: ['employee_id'],
  messages: { added: 'Sabbatical created', refused: 'Failed to create sabbatical' },
  fields: [
    person('employee_id', { required: true }),
    choice('sabbatical_type', 'personal study research family'),
    choice('pay_status', 'unpaid paid', { label: 'Pay' }),
    day('planned_start_date', { label: 'Planned start' }),
    day('planned_end_date', { label: 'Planned end' }),
    whole('duration_weeks', { label: 'Weeks' }),
    whole('years_of_service'),
    money('budget_allocated', { label: 'Budget' }),
    text('employee_role'),
    text('purpose'),
    long('detailed_plan'),
    text('destination_country'),
    text('destination_city'),
    text('institution_name'),
    text('backup_person'),
    long('notes'),
  ],
  statuses: {
    requested: {},
    approved: { verb: 'Approve', from: ['requested'] },
    declined: { verb: 'Decline', from: ['requested'] },
    active: { verb: 'Start', from: ['approved'], stamps: { actual_start_date: 'today' } },
    completed: { verb: 'Complete', from: ['active'], stamps: { actual_end_date: 'today' } },
  },
})
