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
import {
  adjustmentsDue,
  earnedIn,
  employedIn,
  periodAdjustments,
  periodPay,
} from '#lib/payroll/periodPay.ts'
import type { PayrollTaxTable } from '#lib/payroll/taxTables.ts'
import { type EarlierPays, taxFactsOf } from './earlierPay.ts'
import { changePayRunLines, type WholePayRun } from './payRuns.ts'

interface Known {
  employees: readonly PayrollEmployee[]
  leave: readonly LeaveDays[]
  tables: readonly PayrollTaxTable[]
  earlier: EarlierPays
}

/** Brings a draft up to today's salaries, leave, agreements, earlier payslips and tax tables. What was set by hand stays. */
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
  const { pay_period_start: start, pay_period_end: end } = run
  return run.lines.map((line) => {
    const employee = byId.get(line.employee_id)
    const byHand = new Set(line.set_by_hand)
    const fixed = employeeDeductions
      .filter((key) => byHand.has(key))
      .map((key): [EmployeeDeduction, number] => [key, line[key]])
    const pay = employee && periodPay(employee, leave, start, end)
    const paid = {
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
    // What was agreed shows to few, too.
    const due =
      employee?.adjustments && adjustmentsDue(employedIn(employee, start), start, end, run.id)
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
