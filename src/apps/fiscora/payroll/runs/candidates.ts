import { counted } from '#core/ui/notation.ts'
import { addDays, addMonths, type Day } from '#lib/day.ts'
import {
  type PayFrequency,
  type PayrollCountryCode,
  payFrequencies,
  payrollCountries,
} from '#lib/payroll/countries.ts'
import { type EarlierPays, taxFactsOf } from '#lib/payroll/earlierPay.ts'
import { daysIn, type LeaveDays, lastDayOf } from '#lib/payroll/leave.ts'
import { type PayPeriod, workOutLine } from '#lib/payroll/payLine.ts'
import { frequencyOf, isOfHr, type PayrollEmployee } from '#lib/payroll/people.ts'
import {
  adjustmentsDue,
  earnedIn,
  employedIn,
  otherCurrency,
  periodAdjustments,
  periodPay,
} from '#lib/payroll/periodPay.ts'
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

/** How many days a period has at least and at most. */
const periodDays: Record<PayFrequency, readonly [number, number]> = {
  weekly: [7, 7],
  biweekly: [14, 14],
  semimonthly: [13, 16],
  monthly: [28, 31],
}

/** What is wrong with a pay period, or only odd: salaries are those of a whole one, however many days it has. */
export function lookAtPeriod(start: Day, end: Day, frequency: PayFrequency) {
  if (end < start) return { mistake: 'This comes before the first day.' }
  const days = daysIn(start, end)
  if (days > 32) return { mistake: 'A pay run is for a month at most.' }
  const [least, most] = periodDays[frequency]
  if (days >= least && days <= most) return {}
  return {
    note: `For these ${counted(days, 'day')}, everyone gets the pay of a whole period (${payFrequencies[frequency].label.toLowerCase()}).`,
  }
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
  earlier: EarlierPays
}

/** Everyone whom a pay run is for, with their pay worked out, and those it leaves out although they work here. */
export function planPayRun(circumstances: Circumstances) {
  const { employees, period, home, leave, tables, paid, earlier } = circumstances
  const { pay_period_start: start, pay_period_end: end } = period
  const lines: LineToSave[] = []
  const leftOut: LeftOut[] = []
  /** Who was promised something on top in a currency that this pay run doesn't pay. */
  const promisedElsewhere: string[] = []
  const partly: { name: string; from?: Day; until?: Day }[] = []
  const { currency } = payrollCountries[period.country]
  for (const employee of employees) {
    const person = employedIn(employee, start, end)
    const last = lastDayOf(person)
    const isGone = last !== null && last < start
    const due = adjustmentsDue(person, start, end)
    // Expenses are paid back, and the last bonus comes, also to whoever has left or has no salary. From nothing, nothing is taken.
    const owed = periodAdjustments(due, currency, 0)
    const isOwed = owed.bonus + owed.untaxed_pay > owed.other_deductions
    // Whoever left during the period has their last pay in it.
    if (!person.is_active && (!last || (isGone && !isOwed))) continue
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
            : person.hire_date && person.hire_date > end
              ? 'Starts later'
              : isGone && !isOwed
                ? 'Left before'
                : otherCurrency(person, currency, start, end)
                  ? `Earns ${otherCurrency(person, currency, start, end)}`
                  : !person.salary && !person.hourly_rate && !isOwed
                    ? `No salary${isOfHr(person) ? ' in Crewden' : ''}`
                    : undefined
    if (reason) {
      leftOut.push({ id: person.id, name: person.name, reason })
      continue
    }
    const from = person.hire_date && person.hire_date > start ? person.hire_date : undefined
    const until = last && last < end ? last : undefined
    if ((from || until) && !isGone) partly.push({ name: person.name, from, until })
    // Whoever is paid by the hour isn't paid for others in the first place.
    const pay = person.salary
      ? periodPay(person, leave, start, end)
      : { base_salary: 0, unpaid_days: 0 }
    const earned = earnedIn(pay, start, end)
    const { adjustment_ids, ...agreed } = periodAdjustments(due, currency, earned)
    if (due.some((one) => one.percentage == null && one.currency !== currency))
      promisedElsewhere.push(person.name)
    const facts = {
      ...pay,
      ...agreed,
      overtime_pay: 0,
      state_code: person.state_code,
    }
    lines.push({
      employee_id: person.id,
      employee_name: person.name,
      department: person.department,
      adjustment_ids,
      ...workOutLine(facts, period, tables, taxFactsOf(person.id, person, period, earlier)),
    })
  }
  return { lines, leftOut, partly, promisedElsewhere }
}
