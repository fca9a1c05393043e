/*
 * Describes what someone receives beside their pay, who bears the cost and for how long. A benefit
 * begins as pending and is activated once, and the card adds both contributions up to a monthly
 * total.
 */
import { Gift } from 'lucide-react'
import { localToday } from '#lib/day.ts'
import {
  choice,
  currency,
  day,
  defineModule,
  long,
  money,
  notBefore,
  person,
  text,
  wordsOf,
} from '../records/module.ts'

/**
 * The end date is checked against the field named start_date, so renaming that field means
 * changing the check as well.
 */
export default defineModule({
  table: 'crewden_benefits',
  noun: 'benefit',
  icon: Gift,
  hint: 'Insurance, pension and what else someone gets beside their pay.',
  right: 'held',
  people: ['employee_id'],
  messages: { added: 'Benefit enrolled', refused: 'Failed to add benefit' },
  fields: [
    person('employee_id', { required: true }),
    choice('benefit_type', 'health dental vision life retirement disability wellness other'),
    text('plan_name', { required: true }),
    text('provider'),
    choice('coverage_level', 'individual couple family'),
    money('employer_contribution', { blank: 0 }),
    money('employee_contribution', { blank: 0 }),
    currency('currency'),
    day('start_date', { initial: localToday }),
    day('end_date', { check: notBefore('start_date') }),
    long('notes'),
  ],
  statuses: {
    pending: {},
    active: { verb: 'Activate', from: ['pending'] },
  },
  card: {
    title: ({ plan_name }) => plan_name,
    under: ({ employee_id, provider }, { who }) => [who(employee_id), provider],
    badges: ['benefit_type'],
    // Both contributions must be numbers here, because plus would join two strings. With 300 from
    // the employer and 100 from the employee the line begins with 400 a month. Without an end date
    // the arrow is dropped.
    facts: (row, { day, money }) => [
      wordsOf(row.coverage_level),
      day(row.start_date) + (row.end_date ? ` → ${day(row.end_date)}` : ''),
      `${money(row.employer_contribution + row.employee_contribution)}/mo (Employer: ${money(row.employer_contribution)}, Employee: ${money(row.employee_contribution)})`,
    ],
    details: ({ notes }) => [notes && `Notes: ${notes}`],
  },
})
