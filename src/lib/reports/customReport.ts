import { type Day, monthNames } from '../day.ts'
import { roundTo } from '../number.ts'
import { readBoolean, readFilled, readList, readObject, readOneOf, readText } from '../read.ts'
import { type PeriodPreset, periodPresets } from './period.ts'

/** A question that someone put together: which records, how grouped, and what of them is measured. */
export interface CustomReportConfig {
  name: string
  source: ReportSource
  groupBy: string
  measure: string
  statuses: string[]
  includeInactive: boolean
  includeUnposted: boolean
  preset: PeriodPreset
  /** Only of a custom period. */
  from?: Day
  to?: Day
}

export const reportFrequencies = {
  off: 'Off',
  daily: 'Daily',
  weekly: 'Weekly',
  monthly: 'Monthly',
} as const

export interface ReportSchedule {
  frequency: keyof typeof reportFrequencies
  email: string
}

export interface SavedCustomReport extends CustomReportConfig {
  id: string
  createdAt: string
  schedule?: ReportSchedule
}

/** Rows of a source that fall in the same groups and month, taken together. */
export interface ReportRecord {
  /** Any day of the month; the database gives its first. */
  date?: Day | null
  /** How many rows; one where nothing is said. */
  count?: number
  groups: Record<string, { key: string; label: string }>
  values: Record<string, number>
}

interface Grouping {
  key: string
  label: string
  period?: 'month' | 'quarter' | 'year'
}

interface Measure {
  key: string
  label: string
  aggregation: 'sum' | 'avg' | 'count'
  /** The value of a record that is added up. */
  value?: string
  isMoney?: boolean
}

interface Source {
  label: string
  groupings: Grouping[]
  measures: Measure[]
  defaultGrouping: string
  defaultMeasure: string
  isDated: boolean
  statuses: { value: string; label: string }[]
  defaultStatuses: string[]
}

const periodGroupings: Grouping[] = [
  { key: 'month', label: 'Month', period: 'month' },
  { key: 'quarter', label: 'Quarter', period: 'quarter' },
  { key: 'year', label: 'Year', period: 'year' },
]
const everything: Grouping = { key: 'none', label: 'All records' }
const money = (key: string, label: string): Measure => ({
  key,
  label,
  aggregation: 'sum',
  value: key,
  isMoney: true,
})
const counted = (label: string): Measure => ({ key: 'count', label, aggregation: 'count' })
const average = (value: string, label: string): Measure => ({
  key: 'average',
  label,
  aggregation: 'avg',
  value,
  isMoney: true,
})
const readable = (key: string) => (key.charAt(0).toUpperCase() + key.slice(1)).replaceAll('_', ' ')
const statuses = (...keys: string[]) => keys.map((value) => ({ value, label: readable(value) }))

const documentMeasures = [
  money('total', 'Total'),
  money('subtotal', 'Total without tax'),
  money('tax_total', 'Tax'),
  money('amount_due', 'Outstanding'),
  money('amount_paid', 'Paid'),
]

export const customReportSources = {
  invoices: {
    label: 'Invoices',
    groupings: [
      { key: 'contact', label: 'Customer' },
      { key: 'status', label: 'Status' },
      { key: 'currency', label: 'Currency' },
      ...periodGroupings,
      everything,
    ],
    measures: [
      ...documentMeasures,
      average('total', 'Average invoice'),
      counted('Number of invoices'),
    ],
    defaultGrouping: 'contact',
    defaultMeasure: 'total',
    isDated: true,
    statuses: statuses('draft', 'sent', 'viewed', 'partial', 'paid', 'void', 'cancelled'),
    defaultStatuses: ['sent', 'viewed', 'partial', 'paid'],
  },
  bills: {
    label: 'Bills',
    groupings: [
      { key: 'contact', label: 'Vendor' },
      { key: 'status', label: 'Status' },
      { key: 'currency', label: 'Currency' },
      ...periodGroupings,
      everything,
    ],
    measures: [...documentMeasures, average('total', 'Average bill'), counted('Number of bills')],
    defaultGrouping: 'contact',
    defaultMeasure: 'total',
    isDated: true,
    statuses: statuses('draft', 'awaiting_payment', 'partial', 'paid', 'void'),
    defaultStatuses: ['awaiting_payment', 'partial', 'paid'],
  },
  expenses: {
    label: 'Expenses',
    groupings: [
      { key: 'category', label: 'Category' },
      { key: 'vendor', label: 'Vendor' },
      { key: 'project', label: 'Project' },
      { key: 'status', label: 'Status' },
      { key: 'currency', label: 'Currency' },
      ...periodGroupings,
      everything,
    ],
    measures: [
      money('amount', 'Amount'),
      money('tax_amount', 'Tax'),
      average('amount', 'Average expense'),
      counted('Number of expenses'),
    ],
    defaultGrouping: 'category',
    defaultMeasure: 'amount',
    isDated: true,
    statuses: statuses('pending', 'approved', 'reimbursed', 'rejected'),
    defaultStatuses: ['approved', 'reimbursed'],
  },
  journal_lines: {
    label: 'Journal lines',
    groupings: [{ key: 'account', label: 'Account' }, ...periodGroupings, everything],
    measures: [
      money('net', 'Debits less credits'),
      money('debit', 'Debits'),
      money('credit', 'Credits'),
      counted('Number of lines'),
    ],
    defaultGrouping: 'account',
    defaultMeasure: 'net',
    isDated: true,
    statuses: [],
    defaultStatuses: [],
  },
  items: {
    label: 'Items',
    groupings: [
      { key: 'type', label: 'Type' },
      { key: 'active', label: 'Active or not' },
      everything,
    ],
    measures: [
      money('stock_value', 'Stock at cost'),
      { key: 'qty', label: 'Quantity on hand', aggregation: 'sum', value: 'qty' },
      average('unit_price', 'Average price'),
      counted('Number of items'),
    ],
    defaultGrouping: 'type',
    defaultMeasure: 'stock_value',
    isDated: false,
    statuses: [],
    defaultStatuses: [],
  },
  contacts: {
    label: 'Contacts',
    groupings: [
      { key: 'type', label: 'Type' },
      { key: 'currency', label: 'Currency' },
      { key: 'active', label: 'Active or not' },
      everything,
    ],
    measures: [money('outstanding', 'Outstanding'), counted('Number of contacts')],
    defaultGrouping: 'type',
    defaultMeasure: 'outstanding',
    isDated: false,
    statuses: [],
    defaultStatuses: [],
  },
} as const satisfies Record<string, Source>

export type ReportSource = keyof typeof customReportSources

export const sourceOf = (source: string): Source =>
  (customReportSources as Record<string, Source>)[source] ?? customReportSources.invoices

/** A definition that holds together, whatever was stored. */
export function normalizeCustomReport(
  given: Partial<Record<keyof CustomReportConfig, unknown>>,
): CustomReportConfig {
  const source = readOneOf(
    given.source,
    Object.keys(customReportSources) as ReportSource[],
    'invoices',
  )
  const known = sourceOf(source)
  const keys = (all: readonly { key: string }[]) => all.map(({ key }) => key)
  const presets = Object.keys(periodPresets) as PeriodPreset[]
  const preset = known.isDated ? readOneOf(given.preset, presets, 'last_12_months') : 'all_time'
  const chosen = Array.isArray(given.statuses) ? readList(given.statuses) : known.defaultStatuses
  const from = readFilled(given.from)
  const to = readFilled(given.to)
  return {
    name: readFilled(given.name) ?? 'Untitled report',
    source,
    groupBy: readOneOf(given.groupBy, keys(known.groupings), known.defaultGrouping),
    measure: readOneOf(given.measure, keys(known.measures), known.defaultMeasure),
    statuses: known.statuses.map(({ value }) => value).filter((value) => chosen.includes(value)),
    includeInactive: readBoolean(given.includeInactive, false),
    includeUnposted: readBoolean(given.includeUnposted, false),
    preset,
    ...(preset === 'custom' && { ...(from && { from }), ...(to && { to }) }),
  }
}

/** "Invoices · by Customer · Total · Last 12 months" */
export function describeCustomReport(config: CustomReportConfig): string {
  const { source, groupBy, measure, preset, from, to } = config
  const known: Source | undefined = (customReportSources as Record<string, Source>)[source]
  const labelOf = (all: readonly { key: string; label: string }[] | undefined, key: string) =>
    all?.find((each) => each.key === key)?.label ?? key
  const period =
    preset === 'custom' ? `${from ?? '…'} → ${to ?? '…'}` : (periodPresets[preset] ?? preset)
  return [
    known?.label ?? source,
    `by ${labelOf(known?.groupings, groupBy)}`,
    labelOf(known?.measures, measure),
    ...(known?.isDated ? [period] : []),
  ].join(' · ')
}

/** A report from before periods and statuses could be chosen. */
export function migrateSavedReport(old: Record<string, unknown>): SavedCustomReport {
  const { source, measure, schedule } = old
  const groupBy = source === 'expenses' && old.groupBy === 'contact' ? 'vendor' : old.groupBy
  return {
    ...normalizeCustomReport({
      name: old.name,
      source,
      groupBy,
      measure: measure === 'count' ? measure : undefined,
      preset: 'last_12_months',
    }),
    id: readFilled(old.id) ?? `migrated-${Math.random().toString(36).slice(2)}`,
    createdAt: readFilled(old.createdAt) ?? new Date().toISOString(),
    ...(schedule ? { schedule: readSchedule(schedule) } : {}),
  }
}

export function readSchedule(stored: unknown): ReportSchedule {
  const { frequency, email } = readObject(stored)
  const frequencies = Object.keys(reportFrequencies) as ReportSchedule['frequency'][]
  return { frequency: readOneOf(frequency, frequencies, 'off'), email: readText(email, '') }
}

export interface CustomReportRow {
  key: string
  label: string
  count: number
  value: number
  /** None where parts don't add up to a whole. */
  share_pct: number | null
}

/** The month, quarter or year of a day; keys sort in the order of time. */
function periodBucket(day: Day, period: NonNullable<Grouping['period']>) {
  const year = day.slice(0, 4)
  const month = Number(day.slice(5, 7))
  if (period === 'year') return { key: year, label: year }
  if (period === 'month') {
    return { key: day.slice(0, 7), label: `${monthNames[month - 1]!.slice(0, 3)} ${year}` }
  }
  const quarter = `Q${Math.ceil(month / 3)}`
  return { key: `${year}-${quarter}`, label: `${quarter} ${year}` }
}

const precision = 2

/** Groups records and measures each group. */
export function aggregateCustomReport(
  records: readonly ReportRecord[],
  config: Pick<CustomReportConfig, 'source' | 'groupBy' | 'measure'>,
) {
  const { groupings, measures, defaultGrouping, defaultMeasure } = sourceOf(config.source)
  const find = <Entry extends { key: string }>(all: Entry[], key: string, fallback: string) =>
    all.find((each) => each.key === key) ?? all.find((each) => each.key === fallback)!
  const grouping = find(groupings, config.groupBy, defaultGrouping)
  const measure = find(measures, config.measure, defaultMeasure)
  const { aggregation } = measure

  const groupOf = ({ date, groups }: ReportRecord) => {
    if (grouping.key === 'none') return { key: 'all', label: 'All records' }
    const group = grouping.period
      ? date && periodBucket(date, grouping.period)
      : groups[grouping.key]
    return group || { key: '__unknown__', label: '—' }
  }
  const measured = (sum: number, count: number) => {
    if (aggregation === 'count') return count
    if (aggregation === 'avg') return count > 0 ? roundTo(sum / count, precision) : 0
    return roundTo(sum, precision)
  }

  const groups = new Map<string, { key: string; label: string; count: number; sum: number }>()
  let count = 0
  let sum = 0
  for (const record of records) {
    const { key, label } = groupOf(record)
    const group = groups.get(key) ?? { key, label, count: 0, sum: 0 }
    const value = (measure.value && record.values[measure.value]) || 0
    const size = record.count ?? 1
    group.count += size
    group.sum += value
    count += size
    sum += value
    groups.set(key, group)
  }
  const whole = aggregation === 'count' ? count : roundTo(sum, precision)
  const rows = [...groups.values()].map((group): CustomReportRow => {
    const part = aggregation === 'count' ? group.count : group.sum
    return {
      key: group.key,
      label: group.label,
      count: group.count,
      value: measured(group.sum, group.count),
      share_pct:
        aggregation === 'avg' || whole === 0 ? null : roundTo((part / whole) * 100, precision),
    }
  })
  const byLabel = (a: CustomReportRow, b: CustomReportRow) => a.label.localeCompare(b.label)
  return {
    rows: rows.sort(
      grouping.period
        ? (a, b) => (a.key < b.key ? -1 : 1)
        : (a, b) => b.value - a.value || byLabel(a, b),
    ),
    total: measured(sum, count),
    count,
    grouping,
    measure,
  }
}

export type CustomReportResult = ReturnType<typeof aggregateCustomReport>
