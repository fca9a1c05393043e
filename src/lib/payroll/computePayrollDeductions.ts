import type { Day } from '../day.ts'
import { roundTo, sum } from '../number.ts'
import { countryCode } from './countries.ts'
import { stateRates } from './stateRates.ts'
import {
  builtInTable,
  companyTable,
  type PayrollTaxTable,
  paymentsLeft,
  slicesOf,
  type TaxKind,
  taxYearOf,
  taxYearText,
} from './taxTables.ts'

/** What is taken off someone's pay. */
export const employeeDeductions = [
  'federal_tax',
  'state_tax',
  'social_security',
  'medicare',
  'pf_employee',
  'esi_employee',
  'professional_tax',
  'gosi_employee',
] as const
/** What the employer pays on top. */
export const employerShares = ['pf_employer', 'esi_employer', 'gosi_employer'] as const

export type EmployeeDeduction = (typeof employeeDeductions)[number]
type PayrollFigure = EmployeeDeduction | (typeof employerShares)[number]
export type PayrollFigures = Record<PayrollFigure, number>

export interface PayrollDeductions extends PayrollFigures {
  total_deductions: number
  net_pay: number
  /** How the figures were made, as "engine:US+state-default:CA". */
  source: string
}

/** What the company paid someone earlier in the tax year. */
export interface EarlierPay {
  gross_pay: number
  federal_tax: number
  /** Which part of the year that was for: 0.25 after three months. */
  share_of_year: number
}

interface PayrollInput {
  /** Two letters in any case; the United States where there is none. */
  country?: string | null
  pay_periods_per_year: number
  gross_pay?: number | null
  state_code?: string | null
  /** Decides whose year's tables count; without it the newest ones do. */
  payment_date?: Day
  /** Without it, each payslip is worked out as if the whole year were like it. */
  earlier?: EarlierPay
  /** What each pay of the year is without bonus and leave; as much as this one where it isn't said. */
  regular_pay?: number
  hire_date?: Day | null
  /** For whoever leaves, how many more pay periods they work; below nothing, how many have passed since. */
  periods_to_come?: number
  /** Whether a Saudi citizen is paid. Without it, both sides pay the plain 9%. */
  is_citizen?: boolean
}

/** For each figure that isn't 0, the sum behind it in words. */
export type PayrollWorkings = Partial<Record<PayrollFigure, string>>

/** In double precision, with halves up, as payslips have always been rounded here. */
const cents = (amount: number) => Math.round(amount * 100) / 100

const number = new Intl.NumberFormat('en-US', { maximumFractionDigits: 2 })
const percent = (rate: number) => `${roundTo(rate * 100, 4)}%`

/** The statutory deductions from one person's pay of one period, and the sum behind each. */
export function workOutPay(
  input: PayrollInput,
  tables: readonly PayrollTaxTable[] = [],
): { deductions: PayrollDeductions; workings: PayrollWorkings } {
  const { country, pay_periods_per_year: periods, gross_pay, state_code, payment_date } = input
  const { earlier, regular_pay = gross_pay ?? 0, hire_date, periods_to_come, is_citizen } = input
  if (!(Number.isInteger(periods) && periods > 0)) {
    throw new RangeError('Say how many pay periods the year has.')
  }
  const code = countryCode(country || 'US')
  const gross = gross_pay ?? 0
  const annual = gross * periods
  const year = payment_date ? taxYearOf(code, payment_date) : undefined
  let source = `engine:${code}`
  const amounts = Object.fromEntries(
    [...employeeDeductions, ...employerShares].map((figure) => [figure, 0]),
  ) as PayrollFigures
  const workings: PayrollWorkings = {}
  const set = (figure: PayrollFigure, amount: number, working: string) => {
    amounts[figure] = cents(amount)
    if (amounts[figure] !== 0) workings[figure] = working
  }
  const ofPay = (figure: PayrollFigure, rate: number, pay = gross) =>
    set(figure, pay * rate, `${percent(rate)} of ${number.format(pay)}`)

  type Rule = (figure: PayrollFigure, table: PayrollTaxTable, owner: string) => void
  const ratesOn = (slices: ReturnType<typeof slicesOf>) => ({
    tax: sum(slices.map(({ amount, rate }) => amount * rate)),
    parts: slices
      .map(({ amount, rate }) => `${percent(rate)} of ${number.format(amount)}`)
      .join(' + '),
  })
  /** A year's tax by a table, in this period's part. */
  const asOneOfMany: Rule = (figure, table, owner) => {
    const { tax, parts } = ratesOn(slicesOf(table, annual))
    set(
      figure,
      tax / periods,
      `On ${number.format(annual)} a year: ${parts}, divided by ${periods} (${owner} ${taxYearText(code, table.year)})`,
    )
  }
  /** Limits of a year are reached by what was really paid in it. */
  const onTopOfEarlier: Rule = (figure, table, owner) => {
    if (!earlier) return asOneOfMany(figure, table, owner)
    const { gross_pay: before } = earlier
    const { tax, parts } = ratesOn(slicesOf(table, before + gross, before))
    const after = before > 0 ? `After ${number.format(before)} earlier this year: ` : ''
    set(figure, tax, `${after}${parts} (${owner} ${taxYearText(code, table.year)})`)
  }
  /** The tax on all that was paid so far, less what was taken before. After a bonus, some comes back. */
  const lessTakenBefore: Rule = (figure, table, owner) => {
    if (!earlier || earlier.share_of_year === 0) return asOneOfMany(figure, table, owner)
    const share = earlier.share_of_year + 1 / periods
    const soFar = earlier.gross_pay + gross
    const { tax, parts } = ratesOn(slicesOf(table, soFar / share))
    set(
      figure,
      tax * share - earlier.federal_tax,
      `On ${number.format(soFar)} so far, or ${number.format(soFar / share)} a year: ${parts || '0'}, of which ${percent(share)}, less ${number.format(earlier.federal_tax)} taken before (${owner} ${taxYearText(code, table.year)})`,
    )
  }
  /** The tax on what the whole year will have brought, in equal parts of the pay that is still to come. */
  const byEstimate: Rule = (figure, table, owner) => {
    if (!earlier || !payment_date || gross === 0) return asOneOfMany(figure, table, owner)
    const left = paymentsLeft(code, payment_date, periods)
    const still = Math.min(left, Math.max(0, periods_to_come ?? left))
    const toCome = still * regular_pay
    // What isn't on payslips here was paid and taxed alike, unless they have only come this year.
    const isNew = Boolean(hire_date && taxYearOf(code, hire_date) === year)
    const sinceThen = Math.max(1, -(periods_to_come ?? 0))
    const unseen = isNew ? 0 : Math.round(periods * (1 - earlier.share_of_year) - sinceThen) - left
    const elsewhere = Math.max(0, unseen) * regular_pay
    const whole = elsewhere + earlier.gross_pay + gross + toCome
    const { tax, parts } = ratesOn(slicesOf(table, whole))
    const open = tax * (1 - elsewhere / whole) - earlier.federal_tax
    set(
      figure,
      Math.max(0, (open * gross) / (gross + toCome)),
      `On ${number.format(whole)} expected this year: ${parts}. Of that ${number.format(open)} is open, shared out over this pay and ${number.format(still)} more (${owner} ${taxYearText(code, table.year)})`,
    )
  }
  const byKind = (figure: PayrollFigure, kind: TaxKind, rule: Rule = asOneOfMany) => {
    const wanted = { country: code, kind, year }
    const own = companyTable(tables, wanted)
    if (own) return rule(figure, own, 'your table for')
    const table = builtInTable(wanted)
    if (table) rule(figure, table, 'table for')
  }

  if (code === 'US') {
    byKind('federal_tax', 'federal_income')
    byKind('social_security', 'fica_ss', onTopOfEarlier)
    byKind('medicare', 'fica_medicare', onTopOfEarlier)
    const state = state_code?.trim().toUpperCase()
    const own = state && companyTable(tables, { country: code, kind: 'state_income', state, year })
    const rate = state ? stateRates[state] : undefined
    if (own) {
      asOneOfMany('state_tax', own, `your table of ${state} for`)
    } else if (state && rate !== undefined) {
      set(
        'state_tax',
        (annual * rate) / periods,
        `${percent(rate)} of ${number.format(gross)} (${state})`,
      )
      source += `+state-default:${state}`
    }
  } else if (code === 'IN') {
    byKind('federal_tax', 'federal_income', byEstimate)
    const base = Math.min(gross, 15_000)
    ofPay('pf_employee', 0.12, base)
    ofPay('pf_employer', 0.12, base)
    if (gross <= 21_000) {
      ofPay('esi_employee', 0.0075)
      ofPay('esi_employer', 0.0325)
    }
    const limit = gross > 15_000 ? 15_000 : 10_000
    const professional = gross > 15_000 ? 200 : gross > 10_000 ? 150 : 0
    set('professional_tax', professional, `${professional} on pay above ${number.format(limit)}`)
  } else if (code === 'SA') {
    if (is_citizen === undefined) {
      ofPay('gosi_employee', 0.09)
      ofPay('gosi_employer', 0.09)
    } else if (is_citizen) {
      byKind('gosi_employee', 'gosi_employee')
      byKind('gosi_employer', 'gosi_employer')
    } else {
      byKind('gosi_employer', 'gosi_employer_foreign')
    }
  } else if (code === 'UK') {
    byKind('federal_tax', 'federal_income', lessTakenBefore)
    if (annual > 12_570) {
      const main = Math.min(annual, 50_270) - 12_570
      const upper = Math.max(0, annual - 50_270)
      const rest = upper > 0 ? ` + 2% of ${number.format(upper)}` : ''
      set(
        'social_security',
        (main * 0.08 + upper * 0.02) / periods,
        `On ${number.format(annual)} a year: 8% of ${number.format(main)}${rest}, divided by ${periods}`,
      )
    }
  }

  const total = cents(sum(employeeDeductions.map((figure) => amounts[figure])))
  return {
    deductions: { ...amounts, total_deductions: total, net_pay: cents(gross - total), source },
    workings,
  }
}

export const computePayrollDeductions = (
  input: PayrollInput,
  tables: readonly PayrollTaxTable[] = [],
): PayrollDeductions => workOutPay(input, tables).deductions
