/*
 * Describes the company's key figures, with a target, a current value and a weight, as a flat list
 * of fields.
 */
import { Gauge } from 'lucide-react'
import { choice, decimal, defineModule, flag, long, person, text } from '../records/module.ts'

/**
 * Target and current value may both be negative, for figures such as a loss. A blank current value
 * becomes 0, but the target must be given. A blank weight becomes 1, the same as its starting
 * value.
 */
export default defineModule({
  table: 'crewden_company_kpis',
  noun: 'KPI',
  plural: 'KPIs',
  icon: Gauge,
  hint: 'The figures that the company steers by.',
  right: 'hr',
  people: [],
  messages: { added: 'KPI created', refused: 'Failed to create KPI' },
  fields: [
    text('kpi_name', { required: true }),
    decimal('target_value', { required: true, allowNegative: true }),
    decimal('current_value', { blank: 0, allowNegative: true }),
    choice('category', 'operational financial customer people growth'),
    choice('unit', 'number percent currency days hours'),
    choice('measurement_period', 'monthly weekly quarterly yearly'),
    choice('priority', 'low medium high', { initial: 'medium' }),
    person('owner_id'),
    decimal('weight', { initial: '1', blank: 1 }),
    flag('is_strategic', { label: 'Strategic' }),
    long('description'),
    long('notes'),
  ],
})
