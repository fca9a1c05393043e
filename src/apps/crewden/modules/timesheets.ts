/*
 * Declares weekly timesheets: one employee, the Monday the week starts on and the hours as one
 * data field.
 */
import { Clock } from 'lucide-react'
import { usualHours, weekInput } from '../parts/dataInputs.tsx'
import {
  data,
  day,
  decimal,
  defineModule,
  long,
  person,
  text,
  thisMonday,
} from '../records/module.ts'

/**
 * The hours are entered through weekInput and start from usualHours. total_hours and
 * overtime_hours are marked form: false, so nobody types in totals that could disagree with the
 * entries.
 */
export default defineModule({
  table: 'crewden_timesheets',
  noun: 'timesheet',
  icon: Clock,
  hint: 'The hours of a week. Hours billed to customers are kept in finance.',
  right: 'own',
  people: ['employee_id'],
  messages: { added: 'Timesheet created', refused: 'Failed to create timesheet' },
  isLong: true,
  fields: [
    person('employee_id', { required: true }),
    day('week_start', { required: true, initial: thisMonday }),
    decimal('total_hours', { label: 'Hours', form: false }),
    decimal('overtime_hours', { label: 'Overtime', form: false }),
    text('project'),
    data('entries', { label: 'Hours', input: weekInput, initial: usualHours, required: true }),
    long('notes'),
  ],
})
