import { changesOf } from '../changes.ts'
import type { Database } from '../database.generated.ts'
import { exactSum } from '../number.ts'
import {
  type EmployeeDeduction,
  employeeDeductions,
  employerShares,
} from './computePayrollDeductions.ts'
import type { PayFrequency } from './countries.ts'
import { type EarlierPays, taxFactsOf } from './earlierPay.ts'
import type { LeaveDays } from './leave.ts'
import { workOutLine } from './payLine.ts'
import { isOfHr, type PayrollEmployee, peopleById } from './people.ts'
import {
  adjustmentsDue,
  earnedIn,
  employedIn,
  otherCurrency,
  periodAdjustments,
  periodPay,
} from './periodPay.ts'
import type { PayrollTaxTable } from './taxTables.ts'

type Tables = Database['public']['Tables']
type Line = Tables['ledgra_pay_run_lines']['Row']

/** A pay run that isn't approved yet, with all or some of its payslips. */
export type PayDraft = Pick<
  Tables['ledgra_pay_runs']['Row'],
  | 'id'
  | 'country'
  | 'currency'
  | 'pay_frequency'
  | 'pay_period_start'
  | 'pay_period_end'
  | 'payment_date'
> & { lines: readonly Line[] }

/** What payslips follow from, as it is today. */
export interface PayBasis {
  employees: readonly PayrollEmployee[]
  leave: readonly LeaveDays[]
  tables: readonly PayrollTaxTable[]
  earlier: EarlierPays
}

/** Of each payslip that today's salaries, leave, agreements, earlier payslips or tax tables change, what they change. */
export const draftChanges = (draft: PayDraft, basis: PayBasis): { id: string }[] =>
  linesAgain(draft, basis).flatMap((line, at) => {
    const old = draft.lines[at]!
    const changed = changesOf<object>(old, line)
    return changed ? [{ id: old.id, ...changed }] : []
  })

/** Whether they change what someone gets or what the company pays on top. */
export const isOutdated = (draft: PayDraft, basis: PayBasis): boolean =>
  linesAgain(draft, basis).some((line, at) =>
    paidFigures.some((key) => line[key] !== draft.lines[at]![key]),
  )
const paidFigures = ['gross_pay', 'net_pay', ...employerShares] as const

/** Somebody's payslip of a pay run that was approved, and what they should have earned on top of it, or less below 0. */
export interface UnsettledPay {
  line: Line
  amount: number
}

/**
 * What has changed of the pay for an approved pay run's days: a raise that holds from one of them, leave without pay, a last
 * day. What came on top was paid as it was agreed, and isn't asked for again.
 */
export function unsettledPay(
  run: PayDraft,
  { employees, leave }: Pick<PayBasis, 'employees' | 'leave'>,
  settled: ReadonlyMap<string, number>,
): UnsettledPay[] {
  const byId = peopleById(employees)
  const { pay_period_start: start, pay_period_end: end } = run
  return run.lines.flatMap((line) => {
    const known = byId.get(line.employee_id)
    // Others are paid by the hour, or their salary doesn't show.
    if (!known?.salary || line.base_salary === 0) return []
    const employee = employedIn(known, start, end)
    if (otherCurrency(employee, run.currency, start, end)) return []
    const pay = periodPay(employee, leave, start, end)
    const byHand = new Set(line.set_by_hand)
    const today = {
      // Payroll itself knows today's salary, and not since when it holds.
      base_salary:
        byHand.has('base_salary') || !employee.salaries?.length
          ? line.base_salary
          : pay.base_salary,
      unpaid_days: byHand.has('unpaid_days')
        ? line.unpaid_days
        : unpaidDays(line, employee, pay.unpaid_days),
    }
    const amount = exactSum([
      earnedIn(today, start, end),
      -earnedIn(line, start, end),
      -(settled.get(line.id) ?? 0),
    ])
    return amount === 0 ? [] : [{ line, amount }]
  })
}

/** The payslips as they would be worked out today. What was set by hand stays. */
function linesAgain(run: PayDraft, { employees, leave, tables, earlier }: PayBasis) {
  const byId = peopleById(employees)
  const period = { ...run, pay_frequency: run.pay_frequency as PayFrequency }
  const { pay_period_start: start, pay_period_end: end } = run
  return run.lines.map((line) => {
    const known = byId.get(line.employee_id)
    const employee = known && employedIn(known, start, end)
    const byHand = new Set(line.set_by_hand)
    const fixed = employeeDeductions
      .filter((key) => byHand.has(key))
      .map((key): [EmployeeDeduction, number] => [key, line[key]])
    const pay = employee && periodPay(employee, leave, start, end)
    // A salary from HR shows to few; what was paid of it stands in the line.
    const isKept = byHand.has('base_salary') || !employee?.salary
    const paid = {
      // What was promised in other money isn't paid here, whatever its number.
      base_salary: isKept
        ? line.base_salary
        : otherCurrency(employee, run.currency, start, end)
          ? 0
          : pay!.base_salary,
      unpaid_days:
        byHand.has('unpaid_days') || !employee
          ? line.unpaid_days
          : unpaidDays(line, employee, pay!.unpaid_days),
    }
    // What was agreed shows to few, too.
    const due = employee?.adjustments && adjustmentsDue(employee, start, end, run.id)
    const agreed =
      due && due.length + line.adjustment_ids.length > 0
        ? periodAdjustments(due, run.currency, earnedIn(paid, start, end))
        : line
    const kept = (key: 'bonus' | 'untaxed_pay' | 'other_deductions') =>
      byHand.has(key) ? line[key] : agreed[key]
    const facts = {
      ...paid,
      bonus: kept('bonus'),
      overtime_pay: line.overtime_pay,
      untaxed_pay: kept('untaxed_pay'),
      other_deductions: kept('other_deductions'),
      state_code: employee ? employee.state_code : line.state_code,
    }
    return {
      employee_name: employee?.name || line.employee_name,
      department: employee ? employee.department : line.department,
      // Of somebody whose record was deleted, the payslip alone says what they get.
      adjustment_ids: employee ? agreed.adjustment_ids : [],
      ...workOutLine(
        facts,
        period,
        tables,
        taxFactsOf(line.employee_id, employee, run, earlier),
        Object.fromEntries(fixed),
      ),
    }
  })
}

/**
 * A last day that lies ahead and a long time off show to few, as salaries do. Whoever doesn't see them must not pay those
 * days after all.
 */
function unpaidDays(line: Line, employee: PayrollEmployee, known: number): number {
  if (!employee.salary && employee.hourly_rate) return 0
  return isOfHr(employee) && !employee.salaries ? Math.max(line.unpaid_days, known) : known
}
