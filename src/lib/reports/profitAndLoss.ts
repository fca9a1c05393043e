import { addMonths, type Day } from '../day.ts'
import { total } from './balances.ts'
import { isDepreciation } from './depreciation.ts'
import { fiscalYearStart, monthEnd, monthLabel } from './period.ts'

export const profitAndLossBands = {
  revenue: 'Revenue',
  cogs: 'Cost of Goods Sold',
  operating_expense: 'Operating Expenses',
  other_income: 'Other Income',
  other_expense: 'Other Expenses',
} as const
export type BandKey = keyof typeof profitAndLossBands
const bandKeys = Object.keys(profitAndLossBands) as BandKey[]

export const isIncomeBand = (key: BandKey): boolean => key === 'revenue' || key === 'other_income'

/** Where an account stands in the statement; those of the balance sheet stand nowhere. */
export function bandOf(
  type: string | null,
  subType: string | null,
  name?: string | null,
): BandKey | undefined {
  if (type === 'revenue') return subType === 'other_income' ? 'other_income' : 'revenue'
  if (type !== 'expense') return undefined
  if (subType === 'cost_of_goods_sold') return 'cogs'
  // EBITDA stands before depreciation.
  return subType === 'other_expense' || isDepreciation({ account_type: type, name })
    ? 'other_expense'
    : 'operating_expense'
}

export interface StatementPeriod {
  label: string
  from: Day
  to: Day
}

export type Comparative = 'none' | 'prior_month' | 'prior_year' | 'both'
export type StatementGrouping = 'none' | 'department' | 'class' | 'project'
/** One month, or all of its fiscal year up to its end. */
export type StatementSpan = 'month' | 'year_to_date'

const shortMonth = (day: Day) => monthLabel(day).slice(0, 3)

/** The period of a month, counted from 1. */
export function statementPeriod(
  year: number,
  month: number,
  span: StatementSpan = 'month',
  fiscalYearMonth = 1,
): StatementPeriod {
  const first = `${String(year).padStart(4, '0')}-${String(month).padStart(2, '0')}-01`
  const to = monthEnd(first)
  if (span === 'month') return { label: monthLabel(first), from: first, to }
  const from = fiscalYearStart(first, fiscalYearMonth)
  const months = from === first ? shortMonth(first) : `${shortMonth(from)}–${shortMonth(first)}`
  return { label: `${months} ${first.slice(0, 4)}`, from, to }
}

/** What the statement is set beside: the month before, the same month a year earlier, or both. */
export function comparativePeriods(
  primary: StatementPeriod,
  year: number,
  month: number,
  comparative: Comparative,
  ...span: [span?: StatementSpan, fiscalYearMonth?: number]
): StatementPeriod[] {
  const before = (months: number) => {
    const [y, m] = addMonths(
      `${String(year).padStart(4, '0')}-${String(month).padStart(2, '0')}-01`,
      -months,
    )
      .split('-')
      .map(Number)
    return statementPeriod(y!, m!, ...span)
  }
  const periods = [
    ...(comparative === 'prior_month' || comparative === 'both' ? [before(1)] : []),
    ...(comparative === 'prior_year' || comparative === 'both' ? [before(12)] : []),
  ]
  return periods.filter(({ label }) => label !== primary.label)
}

export interface StatementLine {
  account_id: string
  code?: string | null
  name?: string | null
  account_type?: string | null
  sub_type?: string | null
  /** The day, or any day of the month that the amounts were summed over. */
  entry_date: Day
  debit?: number | null
  credit?: number | null
  group_key?: string | null
  group_label?: string | null
}

/** Amounts of the comparative periods, by their labels. */
type ByLabel = Record<string, number>

export interface StatementRow {
  account_id: string
  code: string | null
  name: string
  sub_type: string | null
  amount: number
  comparatives: ByLabel
}

export interface StatementBand {
  key: BandKey
  label: string
  rows: StatementRow[]
  total: number
  comparatives: ByLabel
}

const isWithin = (day: Day, { from, to }: StatementPeriod) => day >= from && day <= to

/** The accounts of each band, in its natural sign: what is earned and what is spent are both above 0. */
export function buildProfitAndLossBands(
  lines: readonly StatementLine[],
  primary: StatementPeriod,
  comparatives: readonly StatementPeriod[],
): StatementBand[] {
  const bands = new Map(bandKeys.map((key) => [key, new Map<string, StatementRow>()]))
  for (const line of lines) {
    const key = bandOf(line.account_type ?? null, line.sub_type ?? null, line.name)
    const rows = key && bands.get(key)
    if (!rows) continue
    let row = rows.get(line.account_id)
    if (!row) {
      const { account_id, code = null, name, sub_type = null } = line
      row = { account_id, code, name: name ?? '', sub_type, amount: 0, comparatives: {} }
      rows.set(account_id, row)
    }
    const net = (line.credit ?? 0) - (line.debit ?? 0)
    const amount = isIncomeBand(key) ? net : -net
    if (isWithin(line.entry_date, primary)) row.amount = total([row.amount, amount])
    for (const period of comparatives) {
      if (!isWithin(line.entry_date, period)) continue
      row.comparatives[period.label] = total([row.comparatives[period.label] ?? 0, amount])
    }
  }
  return bandKeys.map((key) => {
    const rows = [...bands.get(key)!.values()].sort((a, b) =>
      (a.code || a.name).localeCompare(b.code || b.name),
    )
    return {
      key,
      label: profitAndLossBands[key],
      rows,
      total: total(rows.map(({ amount }) => amount)),
      comparatives: Object.fromEntries(
        comparatives.map(({ label }) => [
          label,
          total(rows.map((row) => row.comparatives[label] ?? 0)),
        ]),
      ),
    }
  })
}

const signs: Record<string, Partial<Record<BandKey, 1 | -1>>> = {
  gross_profit: { revenue: 1, cogs: -1 },
  ebitda: { revenue: 1, cogs: -1, operating_expense: -1 },
  net_income: { revenue: 1, cogs: -1, operating_expense: -1, other_income: 1, other_expense: -1 },
}
const rollupLabels = [
  { key: 'gross_profit', label: 'Gross Profit', emphasis: 'subtotal' },
  { key: 'ebitda', label: 'EBITDA', emphasis: 'subtotal' },
  { key: 'net_income', label: 'Net Income', emphasis: 'total' },
] as const

export function profitAndLossRollups(bands: readonly StatementBand[], labels: readonly string[]) {
  return rollupLabels.map((rollup) => {
    const result = (amountOf: (band: StatementBand) => number) =>
      total(bands.map((band) => (signs[rollup.key]![band.key] ?? 0) * amountOf(band)))
    return {
      ...rollup,
      amount: result((band) => band.total),
      comparatives: Object.fromEntries(
        labels.map((label) => [label, result((band) => band.comparatives[label] ?? 0)]),
      ),
    }
  })
}

export type StatementRollup = ReturnType<typeof profitAndLossRollups>[number]

export interface StatementGroup {
  key: string
  label: string
  bands: StatementBand[]
  rollups: StatementRollup[]
  netIncome: number
}

export interface ProfitAndLoss {
  bands: StatementBand[]
  rollups: StatementRollup[]
  netIncome: number
  netIncomeComparatives: ByLabel
  comparativeLabels: string[]
  groups?: StatementGroup[]
}

function statementOf(
  lines: readonly StatementLine[],
  primary: StatementPeriod,
  comparatives: readonly StatementPeriod[],
) {
  const bands = buildProfitAndLossBands(lines, primary, comparatives)
  const rollups = profitAndLossRollups(
    bands,
    comparatives.map(({ label }) => label),
  )
  const { amount: netIncome, comparatives: netIncomeComparatives } = rollups.at(-1)!
  return { bands, rollups, netIncome, netIncomeComparatives }
}

export const unassignedGroup = '__unassigned__'

/** A statement for each group, the one that earned most first. */
export function groupProfitAndLoss(
  lines: readonly StatementLine[],
  primary: StatementPeriod,
  comparatives: readonly StatementPeriod[],
): StatementGroup[] {
  return [...Map.groupBy(lines, ({ group_key }) => group_key || unassignedGroup)]
    .map(([key, own]) => {
      const { bands, rollups, netIncome } = statementOf(own, primary, comparatives)
      const label = own[0]?.group_label || (key === unassignedGroup ? 'Unassigned' : key)
      return { key, label, bands, rollups, netIncome }
    })
    .sort((a, b) => b.netIncome - a.netIncome)
}

export function buildProfitAndLoss(
  lines: readonly StatementLine[],
  primary: StatementPeriod,
  comparatives: readonly StatementPeriod[] = [],
  groupBy: StatementGrouping = 'none',
): ProfitAndLoss {
  return {
    ...statementOf(lines, primary, comparatives),
    comparativeLabels: comparatives.map(({ label }) => label),
    ...(groupBy !== 'none' && { groups: groupProfitAndLoss(lines, primary, comparatives) }),
  }
}

/** By how many percent a figure has changed; nothing where there was none before. */
export const changeInPercent = (before: number, now: number): number | undefined =>
  before === 0 ? undefined : ((now - before) / Math.abs(before)) * 100
