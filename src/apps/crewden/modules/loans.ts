/*
 * Describes loans to employees, from the request through approval to payout, and a card that
 * follows the repayment. The sums repaid, outstanding and deducted each month are read from the
 * row and aren't entered through the fields here.
 */
import { HandCoins } from 'lucide-react'
import {
  between,
  choice,
  decimal,
  defineModule,
  long,
  money,
  person,
  text,
  whole,
  wordsOf,
} from '../records/module.ts'

/**
 * The checks ask for an amount of at least 0.01 and at least one month. Approval and payout each
 * stamp their own date, and payout needs approval first.
 */
export default defineModule({
  table: 'crewden_loans',
  noun: 'loan',
  icon: HandCoins,
  hint: 'Money lent to someone, paid back month by month.',
  right: 'asked',
  people: ['employee_id'],
  messages: { added: 'Loan request created', refused: 'Failed to create loan' },
  fields: [
    person('employee_id', { required: true }),
    choice('loan_type', 'salary_advance personal emergency education housing other'),
    money('amount', { required: true, check: between(0.01) }),
    decimal('interest_rate', { label: 'Interest, % a year', initial: '0', blank: 0 }),
    whole('tenure_months', { label: 'Months', initial: '12', blank: 12, check: between(1) }),
    text('purpose'),
    text('guarantor'),
    long('notes'),
  ],
  statuses: {
    pending: {},
    approved: { verb: 'Approve', from: ['pending'], stamps: { approved_date: 'today' } },
    rejected: { verb: 'Reject', from: ['pending'] },
    active: { verb: 'Disburse', from: ['approved'], stamps: { disbursement_date: 'today' } },
  },
  card: {
    // The money here is the card's formatter, which hides the imported field builder.
    title: ({ amount, loan_type }, { money }) => `${money(amount)} · ${wordsOf(loan_type)}`,
    under: ({ employee_id, approved_by }, { who }) => [
      who(employee_id),
      approved_by && `approved by ${approved_by}`,
    ],
    text: 'purpose',
    // With 300 repaid of 1200 the bar stands at 25, and the cap keeps overpayment at 100. The
    // lower limit on amount keeps this from dividing by zero.
    bar: ({ status, amount, total_repaid }) =>
      status === 'active' && Math.min(100, (total_repaid / amount) * 100),
    // Repaid and outstanding appear for active loans alone, since nothing has been paid out before
    // that. Interest of 0 gives no line.
    facts: (row, { day, money }) => [
      row.status === 'active' && `Repaid: ${money(row.total_repaid)}`,
      row.status === 'active' && `Outstanding: ${money(row.outstanding_balance)}`,
      `Applied: ${day(row.applied_date)}`,
      row.interest_rate > 0 && `${row.interest_rate}% interest`,
      `${row.tenure_months}mo · ${money(row.monthly_deduction)}/mo`,
      row.guarantor && `🤝 ${row.guarantor}`,
    ],
  },
})
