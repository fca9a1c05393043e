/*
 * Declares bonuses, deductions and other corrections to pay, with the steps that approve them. Two
 * conditions over the form's values, isFixed and isPay, decide which of the money and tax fields
 * apply. An adjustment starts as pending and is approved or rejected; only an approved one can be
 * ended.
 */
import { Coins } from 'lucide-react'
import type { FormValues } from '#core/registers/register.ts'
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

/**
 * Anything but 'percentage' counts as fixed, so a method not chosen yet asks for an amount.
 */
const isFixed = ({ calculation_method }: FormValues) => calculation_method !== 'percentage'
/** What people get back, or give back, was taxed before or never is. */
const isPay = ({ adjustment_type }: FormValues) =>
  adjustment_type !== 'reimbursement' && adjustment_type !== 'deduction'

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
    choice('calculation_method', 'fixed percentage'),
    money('amount', { required: true, allowNegative: true, blank: 0, when: isFixed }),
    currency('currency'),
    decimal('percentage', {
      label: 'Percent',
      help: 'Of what is earned in the pay period.',
      required: true,
      // The exact opposite of the condition on amount, so one of the two required fields applies
      // at a time: a percentage bonus asks for the percent and not for the amount.
      when: (values) => !isFixed(values),
    }),
    day('effective_date', { initial: localToday }),
    choice('category', 'compensation benefits correction'),
    choice('tax_treatment', 'taxable non_taxable', { blank: 'non_taxable', when: isPay }),
    flag('is_taxable', {
      label: 'Taxable',
      initial: true,
      // Asks isPay as well, because the values may still hold 'taxable' from before the type was
      // changed. A taxable bonus has this flag; a deduction does not, whatever its tax_treatment
      // says.
      when: (values) => isPay(values) && values.tax_treatment === 'taxable',
    }),
    flag('is_recurring', { label: 'Every month' }),
    text('recurrence_frequency', {
      help: 'A note: it comes with each monthly pay run until it is ended.',
      // Compared with true itself, so a missing value does not count as recurring.
      when: ({ is_recurring }) => is_recurring === true,
    }),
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
