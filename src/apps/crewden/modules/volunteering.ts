/*
 * Declares volunteer work by employees: the programme, the organisation, the cause and the hours.
 */
import { HandHeart } from 'lucide-react'
import { choice, day, decimal, defineModule, long, person, text } from '../records/module.ts'

/**
 * plural is given because "entry" does not take a plain s. Planned hours and the goal are separate
 * decimals, so one can be filled in without the other. The date names no initial value and is not
 * required, which leaves room for work without a fixed day.
 */
export default defineModule({
  table: 'crewden_volunteering',
  noun: 'volunteer entry',
  plural: 'volunteer entries',
  icon: HandHeart,
  hint: 'Good work in working hours.',
  right: 'own',
  people: ['employee_id'],
  messages: { added: 'Volunteering event created', refused: 'Failed to create' },
  fields: [
    text('program_name', { required: true }),
    person('employee_id', { required: true }),
    day('event_date'),
    text('organization_name', { label: 'Organisation' }),
    choice('organization_type', 'nonprofit school hospital community'),
    choice('cause_area', 'community environment education health animals'),
    choice('activity_type', 'hands_on mentoring fundraising pro_bono'),
    choice('volunteer_type', 'individual team'),
    choice('frequency', 'one_time monthly weekly'),
    decimal('planned_hours'),
    decimal('hours_goal'),
    text('event_location'),
    long('notes'),
  ],
})
