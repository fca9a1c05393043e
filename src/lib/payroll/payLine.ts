import type { Day } from '../day.ts'
import { exactSum, roundTo } from '../number.ts'
import {
  type EarlierPay,
  type EmployeeDeduction,
  employeeDeductions,
  type PayrollFigures,
  type PayrollWorkings,
  workOutPay,
} from './computePayrollDeductions.ts'
import { type PayFrequency, payFrequencies } from './countries.ts'
import { daysIn } from './leave.ts'
import { type PayrollTaxTable, periodsUntil } from './taxTables.ts'

/** What of a pay run counts for everyone in it. */
export interface PayPeriod {
  country: string
  pay_frequency: PayFrequency
  pay_period_start: Day
  pay_period_end: Day
  payment_date: Day
}

/** What is known of someone before their pay is worked out. */
export interface PayFacts {
  base_salary: number
  unpaid_days: number
  bonus: number
  overtime_pay: number
  /** On top, and never taxed, such as what somebody had laid out. */
  untaxed_pay: number
  /** Taken off beside taxes, such as an advance that is paid back. */
  other_deductions: number
  state_code: string | null
}

export interface PayLineFigures extends PayFacts, PayrollFigures {
  unpaid_pay: number
  gross_pay: number
  net_pay: number
  source: string
  workings: PayrollWorkings & Partial<Record<'unpaid_pay', string>>
}

/** What leave without pay takes off: its share of the period's days, and never more than the whole pay. */
const unpaidPay = (salary: number, unpaidDays: number, periodDays: number): number =>
  (salary * Math.min(unpaidDays, periodDays)) / periodDays

/** What someone gets: their pay less everything that is taken off it, and what is never taxed. */
const netPayOf = (
  line: Record<EmployeeDeduction, number> &
    Record<'gross_pay' | 'untaxed_pay' | 'other_deductions', number>,
): number =>
  roundTo(
    exactSum([
      line.gross_pay,
      line.untaxed_pay,
      -line.other_deductions,
      ...employeeDeductions.map((figure) => -line[figure]),
    ]),
    2,
  )

/** What counts for someone's taxes beside their pay. */
export interface TaxFacts {
  earlier?: EarlierPay
  hire_date?: Day | null
  /** Their last day here, once it is known. */
  last_day?: Day | null
  is_citizen?: boolean
}

/** Works out one payslip. Deductions that were set by hand stay as they are. */
export function workOutLine(
  facts: PayFacts,
  period: PayPeriod,
  tables: readonly PayrollTaxTable[],
  { last_day, ...taxFacts }: TaxFacts = {},
  setByHand: Partial<Record<EmployeeDeduction, number>> = {},
): PayLineFigures {
  const days = daysIn(period.pay_period_start, period.pay_period_end)
  const missed = unpaidPay(facts.base_salary, facts.unpaid_days, days)
  // Rounded once: the salary of a month with a raise has fractions of a cent, and so has what is taken off.
  const paid = roundTo(facts.base_salary - missed, 2)
  const gross = roundTo(exactSum([paid, facts.bonus, facts.overtime_pay]), 2)
  const pay_periods_per_year = payFrequencies[period.pay_frequency].perYear
  const { deductions, workings } = workOutPay(
    {
      country: period.country,
      pay_periods_per_year,
      gross_pay: gross,
      state_code: facts.state_code,
      payment_date: period.payment_date,
      regular_pay: facts.base_salary,
      ...taxFacts,
      ...(last_day && {
        periods_to_come: periodsUntil(last_day, period.pay_period_end, pay_periods_per_year),
      }),
    },
    tables,
  )
  const { total_deductions: _, net_pay: __, source, ...figures } = deductions
  const line = { ...facts, ...figures, ...setByHand, gross_pay: gross }
  return {
    ...line,
    unpaid_pay: roundTo(missed, 2),
    net_pay: netPayOf(line),
    source,
    workings: {
      ...workings,
      ...(missed > 0 && { unpaid_pay: `${facts.unpaid_days} of ${days} days` }),
    },
  }
}
