/*
 * Describes the terms agreed with an employee: the kind of contract, its period, the pay and the
 * hours.
 */
import { FileSignature } from 'lucide-react'
import { localToday } from '#lib/day.ts'
import {
  choice,
  currency,
  day,
  decimal,
  defineModule,
  money,
  notBefore,
  person,
  text,
  whole,
} from '../records/module.ts'

/**
 * Initial values are text, as typed into an input, while blank values are numbers, so 40 and 30
 * are written in both forms. A change to one default needs both places changed.
 */
export default defineModule({
  table: 'crewden_contracts',
  noun: 'contract',
  icon: FileSignature,
  hint: 'What was agreed with someone. Their salary itself is changed on their page.',
  right: 'pay',
  people: ['employee_id'],
  messages: { added: 'Contract created', refused: 'Failed to create contract' },
  fields: [
    person('employee_id', { required: true }),
    text('title', { required: true }),
    choice('contract_type', 'permanent fixed_term part_time internship freelance'),
    day('start_date', { initial: localToday }),
    day('end_date', { check: notBefore('start_date') }),
    money('salary'),
    currency('currency'),
    choice('pay_frequency', 'monthly weekly biweekly semimonthly yearly'),
    decimal('working_hours', { label: 'Hours a week', initial: '40', blank: 40 }),
    whole('notice_period_days', { label: 'Notice in days', initial: '30', blank: 30 }),
  ],
})
