import { addMonths, type Day, daysBetween } from '../day.ts'
import { readList, readNumber, readObject } from '../read.ts'

export type TaxKind =
  | 'federal_income'
  | 'fica_ss'
  | 'fica_medicare'
  | 'state_income'
  | 'gosi_employee'
  | 'gosi_employer'
  /** What the employer pays for whoever isn't a Saudi citizen. They pay nothing themselves. */
  | 'gosi_employer_foreign'

/** The rate on the part of a year's pay that lies above an amount, as far as the next bracket. */
interface TaxBracket {
  above: number
  rate: number
}

/** A row of the company's own tables, or one that is built in. */
export interface PayrollTaxTable {
  country: string
  kind: string
  /** In which the tax year begins. */
  year: number
  state_code?: string | null
  /** A fraction of the whole year's pay. Without one the brackets count. */
  flat_rate?: number | null
  brackets?: unknown
}

interface BuiltInTable extends PayrollTaxTable {
  kind: TaxKind
  brackets: TaxBracket[]
  label: string
  covers: string
  source: string
}

const lakh = 100_000

/**
 * Indian tax on a year's pay. Up to 12 lakh after the standard deduction nothing is due, and just above it,
 * as where a surcharge begins, never more than what was earned above the limit. So the brackets there take
 * all of the pay until the ordinary rates have caught up; 4% cess comes on top.
 */
const indianBrackets = (): TaxBracket[] => {
  const standardDeduction = 75_000
  const cess = 1.04
  const from = (income: number, rate: number) => ({
    above: income + standardDeduction,
    rate: rate * cess,
  })
  const free = 12 * lakh
  const taxAtFree = 0.6 * lakh
  /** What a surcharge adds at its limit is caught up with by pay that is taken whole. */
  const surcharge = (income: number, tax: number, before: number, after: number) => [
    from(income, 1),
    from(income + (tax * (after - before)) / (1 - 0.3 * after), 0.3 * after),
  ]
  return [
    from(free, 1),
    from(free + taxAtFree / (1 - 0.15), 0.15),
    from(16 * lakh, 0.2),
    from(20 * lakh, 0.25),
    from(24 * lakh, 0.3),
    ...surcharge(50 * lakh, 10.8 * lakh, 1, 1.1),
    ...surcharge(100 * lakh, 25.8 * lakh, 1.1, 1.15),
    ...surcharge(200 * lakh, 55.8 * lakh, 1.15, 1.25),
  ]
}

const upTo = (limit: number, rate: number): TaxBracket[] => [
  { above: 0, rate },
  { above: limit, rate: 0 },
]
const saudiInsurance = {
  country: 'SA',
  year: 2026,
  source: 'General Organization for Social Insurance',
}

/** Tables for everyone whose company keeps none of its own. A new year is a new row; the old ones stay. */
export const builtInTables: readonly BuiltInTable[] = [
  {
    country: 'US',
    kind: 'federal_income',
    year: 2026,
    label: 'Federal income tax',
    covers: 'One job, single, nothing else on Form W-4: the standard deduction of 16,100 is free.',
    source: 'IRS Revenue Procedure 2025-32',
    brackets: [
      { above: 16_100, rate: 0.1 },
      { above: 28_500, rate: 0.12 },
      { above: 66_500, rate: 0.22 },
      { above: 121_800, rate: 0.24 },
      { above: 217_875, rate: 0.32 },
      { above: 272_325, rate: 0.35 },
      { above: 656_700, rate: 0.37 },
    ],
  },
  {
    country: 'US',
    kind: 'fica_ss',
    year: 2026,
    label: 'Social Security',
    covers: 'Up to the wage base of 184,500 a year.',
    source: 'Social Security Administration, 24 October 2025',
    brackets: upTo(184_500, 0.062),
  },
  {
    country: 'US',
    kind: 'fica_medicare',
    year: 2026,
    label: 'Medicare',
    covers: 'With the additional 0.9% above 200,000 a year.',
    source: 'IRS Publication 15',
    brackets: [
      { above: 0, rate: 0.0145 },
      { above: 200_000, rate: 0.0235 },
    ],
  },
  {
    country: 'UK',
    kind: 'federal_income',
    year: 2026,
    label: 'Income tax',
    covers:
      'Tax code 1257L in England, Wales and Northern Ireland. Above 100,000 the personal allowance shrinks, which makes 60%.',
    source: 'HMRC, Rates and thresholds for employers 2026 to 2027',
    brackets: [
      { above: 12_570, rate: 0.2 },
      { above: 50_270, rate: 0.4 },
      { above: 100_000, rate: 0.6 },
      { above: 125_140, rate: 0.45 },
    ],
  },
  {
    country: 'IN',
    kind: 'federal_income',
    year: 2026,
    label: 'Income tax',
    covers:
      'The new regime for residents, with standard deduction, rebate, marginal relief, surcharge and cess.',
    source: 'Income Tax Department of India, rates for 2026-27 (Union Budget 2026)',
    brackets: indianBrackets(),
  },
  {
    ...saudiInsurance,
    kind: 'gosi_employee',
    label: 'GOSI (employee)',
    covers: 'Annuities and unemployment insurance of citizens, on at most 45,000 a month.',
    brackets: upTo(540_000, 0.0975),
  },
  {
    ...saudiInsurance,
    kind: 'gosi_employer',
    label: 'GOSI (employer)',
    covers: 'The same, and occupational hazards, on at most 45,000 a month.',
    brackets: upTo(540_000, 0.1175),
  },
  {
    ...saudiInsurance,
    kind: 'gosi_employer_foreign',
    label: 'GOSI (foreigners)',
    covers: 'Occupational hazards, on at most 45,000 a month.',
    brackets: upTo(540_000, 0.02),
  },
]

/** The year in which the tax year of a day began: from 6 April in the United Kingdom, from 1 April in India. */
export function taxYearOf(country: string, day: Day): number {
  const starts: Record<string, string> = { UK: '04-06', IN: '04-01' }
  return Number(day.slice(0, 4)) - (day.slice(5, 10) < (starts[country] ?? '01-01') ? 1 : 0)
}

/** The first and the last day of a tax year. */
export function taxYearDays(country: string, year: number): [Day, Day] {
  if (country === 'UK') return [`${year}-04-06`, `${year + 1}-04-05`]
  if (country === 'IN') return [`${year}-04-01`, `${year + 1}-03-31`]
  return [`${year}-01-01`, `${year}-12-31`]
}

/** How many more times someone is paid in the tax year of a pay day. */
export function paymentsLeft(country: string, payDay: Day, periodsPerYear: number): number {
  const [, end] = taxYearDays(country, taxYearOf(country, payDay))
  const monthOf = (day: Day) => Number(day.slice(0, 4)) * 12 + Number(day.slice(5, 7))
  const months = monthOf(end) - monthOf(payDay)
  if (periodsPerYear === 12) return months
  if (periodsPerYear === 24) return months * 2 + (payDay.slice(8) < '16' ? 1 : 0)
  return Math.floor((daysBetween(payDay, end) * periodsPerYear) / 364)
}

/**
 * How many more pay periods somebody works after a day until their last one, which counts in part. Below nothing, as many
 * have passed since they left.
 */
export function periodsUntil(lastDay: Day, after: Day, periodsPerYear: number): number {
  if (periodsPerYear > 24) return (daysBetween(after, lastDay) * periodsPerYear) / 364
  const monthsAt = (day: Day) => {
    const first = `${day.slice(0, 8)}01`
    const days = daysBetween(first, addMonths(first, 1))
    return Number(day.slice(0, 4)) * 12 + Number(day.slice(5, 7)) + Number(day.slice(8)) / days
  }
  return ((monthsAt(lastDay) - monthsAt(after)) * periodsPerYear) / 12
}

/** "2026/27" where the tax year runs over the turn of the year. */
export const taxYearText = (country: string, year: number): string =>
  country === 'UK' || country === 'IN'
    ? `${year}/${String((year + 1) % 100).padStart(2, '0')}`
    : `${year}`

interface Wanted {
  country: string
  kind: TaxKind
  state?: string
  /** Without it the newest table counts. */
  year?: number
}

/** The newest table that is in force. */
function newest<T extends PayrollTaxTable>(
  tables: readonly T[],
  { country, kind, state = '', year = Number.POSITIVE_INFINITY }: Wanted,
): T | undefined {
  return tables
    .filter(
      (table) =>
        table.country === country &&
        table.kind === kind &&
        (table.state_code ?? '').toUpperCase() === state &&
        table.year <= year,
    )
    .reduce<T | undefined>(
      (best, table) => (best && best.year >= table.year ? best : table),
      undefined,
    )
}

export const companyTable = newest<PayrollTaxTable>

/** The built-in table for a year; the first one also for the years before it. */
export const builtInTable = (wanted: Wanted): BuiltInTable | undefined =>
  newest(builtInTables, wanted) ??
  builtInTables.find(({ country, kind }) => country === wanted.country && kind === wanted.kind)

export const bracketsOf = ({ brackets }: PayrollTaxTable): TaxBracket[] =>
  readList(brackets)
    .map(readObject)
    .map(({ above, rate }) => ({ above: readNumber(above, 0), rate: readNumber(rate, 0) }))
    .sort((a, b) => a.above - b.above)

/** The parts of a year's pay with the rate on each, or of what comes on top of an amount paid before. */
export function slicesOf(table: PayrollTaxTable, annualPay: number, paidBefore = 0) {
  if (typeof table.flat_rate === 'number') {
    return [{ amount: annualPay - paidBefore, rate: table.flat_rate }]
  }
  const brackets = bracketsOf(table)
  return brackets.flatMap(({ above, rate }, i) => {
    const end = Math.min(annualPay, brackets[i + 1]?.above ?? Number.POSITIVE_INFINITY)
    const amount = end - Math.max(above, paidBefore)
    return amount > 0 && rate > 0 ? [{ amount, rate }] : []
  })
}

/**
 * What a company should know before it relies on the built-in figures for a pay day: they may be those of
 * an earlier year, because the official ones of the new year aren't in yet.
 */
export function taxTableNotes(
  country: string,
  payDay: Day,
  own: readonly PayrollTaxTable[],
): string[] {
  const year = taxYearOf(country, payDay)
  const outdated = builtInTables.filter(
    (table) =>
      table.country === country &&
      builtInTable({ country, kind: table.kind, year }) === table &&
      table.year !== year &&
      !companyTable(own, { country, kind: table.kind, year }),
  )
  const notes: string[] = []
  if (outdated.length > 0) {
    const names = outdated.map(({ label }) => label).join(', ')
    const used = taxYearText(country, outdated[0]!.year)
    notes.push(
      `${names}: figures of ${used}, as those of ${taxYearText(country, year)} are not built in.`,
    )
  }
  return notes
}

/** What payslips leave to whoever knows more of the person. */
export const notWorkedOut: Record<string, readonly string[]> = {
  US: ['The company’s own share of Social Security and Medicare is not worked out here.'],
  UK: [
    'The company’s own share of National Insurance is not worked out here.',
    'Income tax follows from this year’s payslips here. It doesn’t know an earlier job’s pay (P45), nor tax codes other than 1257L.',
  ],
  IN: [
    'Income tax follows from the pay that the year is expected to bring. It doesn’t know an earlier job’s pay, nor the old regime.',
  ],
  SA: [
    'Social insurance counts the whole pay, while its office counts basic pay and housing, and takes whoever has no Iqama number for a citizen. The rising rates of those first insured since July 2024 are not worked out.',
  ],
}
