import {
  ChartArea,
  ChartColumn,
  ChartLine,
  ChartPie,
  ChartScatter,
  Hash,
  type LucideIcon,
} from 'lucide-react'
import type { ChartAggregation, ChartType, DateBucket } from '#lib/charts/chartConfig.ts'
import type { DatabaseProperty } from '#lib/databases/model.ts'

export const chartKinds: readonly {
  value: ChartType
  label: string
  description: string
  icon: LucideIcon
}[] = [
  { value: 'bar', label: 'Bar', description: 'Compare amounts', icon: ChartColumn },
  { value: 'line', label: 'Line', description: 'Follow a trend', icon: ChartLine },
  { value: 'area', label: 'Area', description: 'See volume over time', icon: ChartArea },
  { value: 'pie', label: 'Pie', description: 'Parts of a whole', icon: ChartPie },
  { value: 'scatter', label: 'Scatter', description: 'How two figures relate', icon: ChartScatter },
  { value: 'number', label: 'Number', description: 'One key figure', icon: Hash },
]

export const aggregationLabels: Record<ChartAggregation, string> = {
  sum: 'Sum',
  average: 'Average',
  count: 'Number of rows',
  countDistinct: 'Distinct values',
  min: 'Smallest',
  max: 'Largest',
}

export const bucketLabels: Record<DateBucket | 'auto', [label: string, description: string]> = {
  auto: ['Automatic', 'Fits the time that your data spans'],
  day: ['Day', 'One point for each day'],
  week: ['Week', 'Monday to Sunday'],
  month: ['Month', 'One point for each month'],
  quarter: ['Quarter', 'Three months at a time'],
  year: ['Year', 'One point for each year'],
}

const operatorLabels: Record<string, string> = {
  equals: 'is',
  contains: 'contains',
  gt: 'is above',
  lt: 'is below',
  gte: 'is at least',
  lte: 'is at most',
  isEmpty: 'is empty',
  isNotEmpty: 'is not empty',
}

const dateLabels: Record<string, string> = { gt: 'is after', lt: 'is before' }

const emptiness = ['isEmpty', 'isNotEmpty']

/** The operators that make sense for a column; one that can't be found counts as text. */
export function filterOperators(property: DatabaseProperty | undefined) {
  const isDate = property?.type === 'date'
  const isOrdered =
    isDate || ['number', 'rating', 'progress', 'formula'].includes(property?.type ?? '')
  const operators = isOrdered
    ? ['equals', 'gt', 'lt', 'gte', 'lte', ...emptiness]
    : ['equals', 'contains', ...emptiness]
  return operators.map((value) => ({
    value,
    label: (isDate && dateLabels[value]) || operatorLabels[value]!,
  }))
}
