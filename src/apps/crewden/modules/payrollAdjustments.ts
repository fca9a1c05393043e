import { Coins } from 'lucide-react'
import { localToday } from '#lib/day.ts'
import {
  choice,
  currency,
  day,
  decimal,
  defineModule,
  flag,
  long,
  money,
  person,
  text,
} from '../records/module.ts'

export default defineModule({
  table: 'crewden_payroll_adjustments',
  noun: 'payroll adjustment',
  icon: Coins,
  hint: 'A bonus or a deduction. Once approved, the next pay run proposes it.',
  right: 'pay',
  people: ['employee_id'],
  messages: { added: 'Payroll adjustment created', refused: 'Failed to create adjustment' },
  fields: [
    person('employee_id', { required: true }),
    choice('adjustment_type', 'bonus commission allowance correction reimbursement deduction'),
    money('amount', { required: true, allowNegative: true }),
    currency('currency'),
    day('effective_date', { initial: localToday }),
    choice('category', 'compensation benefits correction'),
    choice('calculation_method', 'fixed percentage'),
    decimal('percentage', {
      label: 'Percent',
      help: 'Of what is earned in the period, in place of the amount.',
      check: (percent, { calculation_method }) =>
        calculation_method === 'percentage' && !percent ? 'Say how many percent.' : undefined,
    }),
    choice('tax_treatment', 'taxable non_taxable', {
      help: 'Reimbursements are never taxed.',
    }),
    flag('is_taxable', { label: 'Taxable', initial: true }),
    flag('is_recurring', { label: 'Every month' }),
    text('recurrence_frequency'),
    text('cost_center', { label: 'Cost centre' }),
    long('description'),
    long('justification'),
    long('notes'),
  ],
  statuses: {
    pending: {},
    approved: { verb: 'Approve', from: ['pending'] },
    rejected: { verb: 'Reject', from: ['pending'] },
    ended: { verb: 'End', from: ['approved'] },
  },
})
