import { changesOf } from '#lib/changes.ts'
import {
  type EmployeeDeduction,
  employeeDeductions,
  employerShares,
} from '#lib/payroll/computePayrollDeductions.ts'
import type { PayFrequency } from '#lib/payroll/countries.ts'
import type { LeaveDays } from '#lib/payroll/leave.ts'
import { workOutLine } from '#lib/payroll/payLine.ts'
import { type PayrollEmployee, peopleById } from '#lib/payroll/people.ts'
import { earnedIn, periodAdjustments, periodPay } from '#lib/payroll/periodPay.ts'
import type { PayrollTaxTable } from '#lib/payroll/taxTables.ts'
import { type EarlierPays, taxFactsOf } from './earlierPay.ts'
import { changePayRunLines, type PayRunLine, type WholePayRun } from './payRuns.ts'

interface Known {
  employees: readonly PayrollEmployee[]
  leave: readonly LeaveDays[]
  tables: readonly PayrollTaxTable[]
  earlier: EarlierPays
}

/** Brings a draft up to today's salaries, leave, earlier payslips and tax tables. What was set by hand stays. */
export const workOutAgain = (run: WholePayRun, known: Known) =>
  changePayRunLines(
    run,
    linesAgain(run, known).flatMap((line, at) => {
      const old = run.lines[at]!
      const changed = changesOf<object>(old, line)
      return changed ? [{ id: old.id, ...changed }] : []
    }),
    'Worked out again',
  )

/** Whether that would change what someone gets or what the company pays on top. */
export const isOutdated = (run: WholePayRun, known: Known): boolean =>
  linesAgain(run, known).some((line, at) =>
    paidFigures.some((key) => line[key] !== run.lines[at]![key]),
  )
const paidFigures = ['gross_pay', 'net_pay', ...employerShares] as const

function linesAgain(run: WholePayRun, { employees, leave, tables, earlier }: Known) {
  const byId = peopleById(employees)
  const period = { ...run, pay_frequency: run.pay_frequency as PayFrequency }
  return run.lines.map((line) => {
    const employee = byId.get(line.employee_id)
    const byHand = new Set(line.set_by_hand)
    const fixed = employeeDeductions
      .filter((key) => byHand.has(key))
      .map((key): [EmployeeDeduction, number] => [key, line[key]])
    const pay = employee && periodPay(employee, leave, run.pay_period_start, run.pay_period_end)
    const current = {
      base_salary:
        byHand.has('base_salary') || !employee?.salary ? line.base_salary : pay!.base_salary,
      unpaid_days:
        byHand.has('unpaid_days') || !employee || !pay
          ? line.unpaid_days
          : // A salary from HR shows to few; what was paid of it stands in the line.
            !employee.salary && employee.hourly_rate
            ? 0
            : pay.unpaid_days,
    }
    const facts = {
      ...current,
      ...agreedOnTop(run, line, employee, current),
      overtime_pay: line.overtime_pay,
      state_code: employee ? employee.state_code : line.state_code,
    }
    return {
      employee_name: employee?.name || line.employee_name,
      department: employee ? employee.department : line.department,
      ...workOutLine(
        facts,
        period,
        tables,
        taxFactsOf(line.employee_id, employee, run.country, earlier),
        Object.fromEntries(fixed),
      ),
    }
  })
}

/** What was agreed on top, with its percentages of what is earned now. An amount that somebody has typed since stays. */
function agreedOnTop(
  { currency, pay_period_start: start, pay_period_end: end }: WholePayRun,
  line: PayRunLine,
  employee: PayrollEmployee | undefined,
  current: Pick<PayRunLine, 'base_salary' | 'unpaid_days'>,
) {
  const agreed = employee?.adjustments?.filter(({ id }) => line.adjustment_ids.includes(id)) ?? []
  const worthIn = (pay: typeof current) =>
    periodAdjustments(agreed, currency, earnedIn(pay, start, end))
  const [before, now] = [worthIn(line), worthIn(current)]
  const follow = (key: 'bonus' | 'untaxed_pay' | 'other_deductions') =>
    line[key] === before[key] ? now[key] : line[key]
  return {
    bonus: follow('bonus'),
    untaxed_pay: follow('untaxed_pay'),
    other_deductions: follow('other_deductions'),
  }
}
