import { addDays, addMonths, type Day } from '#lib/day.ts'
import {
  type PayFrequency,
  type PayrollCountryCode,
  payrollCountries,
} from '#lib/payroll/countries.ts'
import { type LeaveDays, unpaidDaysIn } from '#lib/payroll/leave.ts'
import { type PayPeriod, workOutLine } from '#lib/payroll/payLine.ts'
import { frequencyOf, isOfHr, type PayrollEmployee } from '#lib/payroll/people.ts'
import type { PayrollTaxTable } from '#lib/payroll/taxTables.ts'
import { countryOf } from '../people/payDetails.ts'
import type { LineToSave } from './payRuns.ts'

/** The last day of a pay period that begins on a day. */
export function endOfPeriod(start: Day, frequency: PayFrequency): Day {
  if (frequency === 'weekly') return addDays(start, 6)
  if (frequency === 'biweekly') return addDays(start, 13)
  const monthEnd = addDays(addMonths(`${start.slice(0, 8)}01`, 1), -1)
  if (frequency === 'semimonthly' && start.slice(8) < '16') return `${start.slice(0, 8)}15`
  return monthEnd
}

interface LeftOut {
  id: string
  name: string
  reason: string
}

interface Circumstances {
  employees: readonly PayrollEmployee[]
  period: PayPeriod & { country: PayrollCountryCode }
  home: PayrollCountryCode | undefined
  leave: readonly LeaveDays[]
  tables: readonly PayrollTaxTable[]
  /** Who is in another pay run for these days, with its number. */
  paid: Readonly<Record<string, string>>
}

/** Everyone whom a pay run is for, with their pay worked out, and those it leaves out although they work here. */
export function planPayRun({ employees, period, home, leave, tables, paid }: Circumstances) {
  const lines: LineToSave[] = []
  const leftOut: LeftOut[] = []
  const joined: string[] = []
  for (const person of employees) {
    if (!person.is_active) continue
    const country = countryOf(person, home)
    const number = paid[person.id]
    const reason =
      country !== period.country
        ? country
          ? `Taxed in ${payrollCountries[country].name}`
          : 'No country to be taxed in'
        : frequencyOf(person) !== period.pay_frequency
          ? 'Paid in another rhythm'
          : number !== undefined
            ? `In ${number ? `pay run ${number}` : 'a pay run of another company'} already`
            : person.hire_date && person.hire_date > period.pay_period_end
              ? 'Starts later'
              : !person.salary && !person.hourly_rate
                ? `No salary${isOfHr(person) ? ' in Crewden' : ''}`
                : undefined
    if (reason) {
      leftOut.push({ id: person.id, name: person.name, reason })
      continue
    }
    const { pay_period_start: start, pay_period_end: end } = period
    if (person.hire_date && person.hire_date > start) joined.push(person.name)
    const facts = {
      base_salary: person.salary ?? 0,
      unpaid_days: unpaidDaysIn(leave, person.id, start, end),
      bonus: 0,
      overtime_pay: 0,
      other_deductions: 0,
      state_code: person.state_code,
    }
    lines.push({
      employee_id: person.id,
      employee_name: person.name,
      department: person.department,
      ...workOutLine(facts, period, tables),
    })
  }
  return { lines, leftOut, joined }
}
