/*
 * Describes planned and current staffing per department and fiscal year as plain data, from which
 * the shared module code can build list and form. It declares no statuses and no person columns.
 */
import { ChartNoAxesCombined } from 'lucide-react'
import { listInput } from '../parts/dataInputs.tsx'
import {
  choice,
  currency,
  data,
  defineModule,
  long,
  money,
  text,
  thisYear,
  whole,
  year,
} from '../records/module.ts'

/**
 * With `people` empty, ModulePage has no column to narrow by, so its `aboutId` does not filter
 * these plans. `roles_needed` is kept as JSON text made by `listInput('role')`, for instance
 * `[{"role":"Cook"}]`.
 */
export default defineModule({
  table: 'crewden_workforce_plans',
  noun: 'workforce plan',
  icon: ChartNoAxesCombined,
  hint: 'How many people you need, and what they may cost.',
  right: 'hr',
  people: [],
  messages: { added: 'Workforce plan created', refused: 'Failed to create plan' },
  fields: [
    text('title', { required: true }),
    text('department'),
    year('fiscal_year', { initial: thisYear }),
    choice('quarter', 'annual q1 q2 q3 q4'),
    choice('priority', 'low medium high critical', { initial: 'medium' }),
    whole('planned_headcount', { initial: '0', blank: 0 }),
    whole('current_headcount', { initial: '0', blank: 0 }),
    money('budget_allocated', { label: 'Budget', initial: '0', blank: 0 }),
    currency('currency'),
    text('timeline'),
    long('justification'),
    data('roles_needed', { input: listInput('role') }),
  ],
})
