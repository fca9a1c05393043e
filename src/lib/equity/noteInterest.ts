import { addMonths, daysBetween, monthsBetween, readDay } from '#lib/day.ts'
import { roundTo, toNumber } from '#lib/number.ts'
import type { Numeric, SafeInstrument } from './records.ts'

export interface InterestAccrual {
  principal: Numeric
  /** A fraction: 0.08 means eight percent a year. */
  annualRate: Numeric
  accrual?: string | null
  periodsPerYear?: Numeric
  from: unknown
  to: unknown
}

/** Years from anniversary to anniversary, so that a full year is 1 in leap years too. */
function yearsBetween(from: unknown, to: unknown): number {
  const [start, end] = [readDay(from), readDay(to)]
  if (!start || !end || end <= start) return 0
  const whole = Math.floor(monthsBetween(start, end) / 12)
  const last = addMonths(start, whole * 12)
  return whole + daysBetween(last, end) / daysBetween(last, addMonths(start, whole * 12 + 12))
}

export function accrueInterest(input: InterestAccrual): {
  years: number
  accrued: number
  total: number
} {
  const principal = Math.max(0, toNumber(input.principal))
  const rate = Math.max(0, toNumber(input.annualRate))
  const years = principal > 0 && rate > 0 ? yearsBetween(input.from, input.to) : 0
  const periods = Math.max(1, Math.floor(toNumber(input.periodsPerYear)))
  const growth =
    input.accrual === 'compound' ? (1 + rate / periods) ** (periods * years) - 1 : rate * years
  return { years, accrued: principal * growth, total: principal * (1 + growth) }
}

/** The money that converts on a day: a SAFE's investment, a note's principal with its interest. */
export function noteConversionAmount(instrument: SafeInstrument, asOf: unknown): number {
  const principal = toNumber(instrument.principal_amount)
  if (principal <= 0) return Math.max(0, toNumber(instrument.investment_amount))
  const { accrued } = accrueInterest({
    principal,
    annualRate: toNumber(instrument.interest_rate) / 100,
    accrual: instrument.interest_accrual,
    periodsPerYear: instrument.interest_compounding_periods_per_year,
    from: instrument.accrued_interest_as_of ?? instrument.issue_date,
    to: asOf,
  })
  // To the cent, so that the shares can be worked out again from the amount that people see.
  return roundTo(principal + Math.max(0, toNumber(instrument.accrued_interest)) + accrued, 2)
}
