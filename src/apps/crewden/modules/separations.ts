/*
 * Declares the departures of employees, with their kind, reason and days. Only the employee is
 * required, so a separation can be opened before the last working date is settled.
 */
import { LogOut } from 'lucide-react'
import { choice, day, defineModule, flag, long, person, whole } from '../records/module.ts'

/**
 * The notice period is 30 days both at the start and as its blank.
 */
export default defineModule({
  table: 'crewden_separations',
  noun: 'separation',
  icon: LogOut,
  hint: 'Whoever leaves. With a last working date, pay and vesting end with that day.',
  right: 'hr',
  people: ['employee_id'],
  messages: { added: 'Separation initiated', refused: 'Failed to create separation' },
  fields: [
    person('employee_id', { required: true }),
    choice('separation_type', 'resignation termination retirement redundancy contract_end mutual'),
    long('reason'),
    day('resignation_date'),
    day('last_working_date'),
    whole('notice_period_days', { initial: '30', blank: 30 }),
    flag('rehire_eligible', { label: 'May come back', initial: true }),
    long('notes'),
  ],
})
