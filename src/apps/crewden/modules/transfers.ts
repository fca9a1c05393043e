/*
 * Declares transfers of an employee, with old and new department, position and place side by side
 * and the pay before and after.
 */
import { ArrowRightLeft } from 'lucide-react'
import { localToday } from '#lib/day.ts'
import { choice, day, decimal, defineModule, flag, long, person, text } from '../records/module.ts'

/**
 * The salaries are decimal fields rather than money, and the help text tells the reader which
 * currency and period they mean: a monthly amount in the currency the person is paid in.
 * salary_change_pct is marked form: false, so the percentage is not typed in.
 */
export default defineModule({
  table: 'crewden_transfers',
  noun: 'transfer',
  icon: ArrowRightLeft,
  hint: 'Someone changes the department, the job or the place. With a new salary, their pay follows from that day on.',
  right: 'pay',
  people: ['employee_id'],
  messages: { added: 'Transfer created', refused: 'Failed to create transfer' },
  fields: [
    person('employee_id', { required: true }),
    decimal('salary_change_pct', { label: 'Pay change, %', form: false }),
    choice('transfer_type', 'lateral promotion demotion relocation'),
    choice('priority', 'low normal high', { initial: 'normal' }),
    day('effective_date', { initial: localToday }),
    text('from_department'),
    text('to_department'),
    text('from_position'),
    text('to_position'),
    text('from_location'),
    text('to_location'),
    decimal('salary_before'),
    decimal('salary_after', { help: 'A month, in the money in which they are paid.' }),
    long('reason'),
    flag('relocation_package'),
    flag('training_required', { label: 'Needs training' }),
    long('notes'),
  ],
})
