/*
 * Describes figures on how a group is represented in the company for a period, next to targets and
 * benchmarks.
 */
import { ChartPie } from 'lucide-react'
import {
  choice,
  decimal,
  defineModule,
  long,
  money,
  text,
  thisMonth,
  whole,
} from '../records/module.ts'

/**
 * No field holds the share itself. It follows from the two counts: 30 in the group out of 120
 * people is 25 percent, to be set against the target percentage. Both counts are given 0 as their
 * blank value.
 */
export default defineModule({
  table: 'crewden_diversity',
  noun: 'diversity metric',
  icon: ChartPie,
  hint: 'How mixed the company is, and where it wants to be.',
  right: 'hr',
  people: [],
  messages: { added: 'Diversity metric added', refused: 'Failed to create record' },
  fields: [
    text('metric_name', { required: true }),
    choice('category', 'gender age ethnicity disability nationality leadership'),
    text('period', { initial: thisMonth }),
    text('dimension'),
    text('department'),
    whole('total_headcount', { label: 'People', blank: 0 }),
    whole('group_count', { label: 'Of them in the group', blank: 0 }),
    decimal('target_percentage', { label: 'Target, %' }),
    decimal('benchmark_percentage', { label: 'Benchmark, %' }),
    decimal('industry_average'),
    decimal('pay_equity_ratio'),
    decimal('inclusion_score'),
    text('initiative_name'),
    money('initiative_budget', { blank: 0 }),
    long('notes'),
  ],
})
