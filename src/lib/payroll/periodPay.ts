import { addDays, type Day } from '../day.ts'
import { exactSum, roundTo } from '../number.ts'
import { daysIn, daysWithin, daysWithoutPay, type LeaveDays, lastDayOf } from './leave.ts'

export interface PayAdjustment {
  id: string
  amount: number
  currency: string
  kind: string
  /** Of the salary, in place of the amount. */
  percentage?: number | null
  is_untaxed?: boolean
  /** From when on it may be paid. */
  day: Day
  is_recurring: boolean
  /** The draft that has it already, where it comes only once. */
  pay_run_id?: string | null
}

/** What HR knows of somebody's pay beside today's salary. */
export interface PayFactsOfHr {
  /** Each salary with the day from which it holds, the earliest first. */
  salaries: { from: Day; salary: number; currency?: string }[]
  /** Long absences without pay. */
  unpaid: { start_date: Day; end_date: Day }[]
  /** What was agreed on top, and no pay run has yet that was approved. */
  adjustments: PayAdjustment[]
}

/** A time that somebody worked here before they left and came back. */
export interface EarlierTime {
  /** Not known of those who returned long ago. */
  first_day: Day | null
  last_day: Day
}

interface Paid extends Partial<PayFactsOfHr> {
  id: string
  earlier?: readonly EarlierTime[]
  salary: number | null
  hire_date: Day | null
  termination_date: Day | null
}

/** What somebody earned on a day: before the first salary that is known, that one. */
const salaryOn = ({ salaries = [], salary }: Paid, day: Day): number =>
  Number((salaries.findLast(({ from }) => from <= day) ?? salaries[0])?.salary ?? salary ?? 0)

/**
 * Somebody as a period finds them: with the first and the last day of the time in which they worked here then. Whoever left
 * in it and came back was away in between. Of a period without them, the time before it counts, since something may be owed.
 */
export function employedIn<Person extends Paid>(person: Person, start: Day, end: Day): Person {
  const { hire_date, termination_date, earlier = [], unpaid = [] } = person
  // Whom payroll knows by itself has one earlier time, by a last day before the first one.
  const isBack = hire_date !== null && termination_date !== null && termination_date < hire_date
  const before = isBack ? [{ first_day: null, last_day: termination_date }] : earlier
  if (before.length === 0) return person
  const times = [...before, { first_day: hire_date, last_day: isBack ? null : termination_date }]
  const begun = times.filter(({ first_day }) => (first_day ?? '') <= end)
  const held = begun.filter(({ last_day }) => (last_day ?? end) >= start)
  const found = held.length > 0 ? held : begun.slice(-1)
  const [first, last] = [found[0], found.at(-1)]
  if (!first || !last) return person
  const away = found.slice(1).map(({ first_day }, at) => ({
    start_date: addDays(found[at]!.last_day!, 1),
    end_date: addDays(first_day!, -1),
  }))
  return {
    ...person,
    earlier: [],
    hire_date: first.first_day,
    termination_date: last.last_day,
    unpaid: [...unpaid, ...away],
  }
}

/**
 * The salary of a period and the days of it without pay. Where the salary changed on the way, it is the average of the
 * days that are paid, so that taking off the others leaves each day at what held on it.
 */
export function periodPay(who: Paid, leave: readonly LeaveDays[], start: Day, end: Day) {
  const person = employedIn(who, start, end)
  const missed = daysWithoutPay(person, leave, start, end)
  const { unpaid = [], hire_date: first } = person
  const last = lastDayOf(person)
  const from = first && first > start ? first : start
  const until = last && last < end ? last : end
  const own = leave.filter((record) => record.unpaid && record.employee_id === person.id)

  const pays: number[] = []
  const parts: number[] = []
  let away = 0
  for (let day = from; day <= until; day = addDays(day, 1)) {
    const recorded = Math.min(1, exactSum(own.map((record) => daysWithin(record, day, day))))
    const isAway = unpaid.some(({ start_date, end_date }) => start_date <= day && day <= end_date)
    if (isAway) away += 1 - recorded
    const part = isAway ? 0 : 1 - recorded
    parts.push(part)
    pays.push(salaryOn(person, day) * part)
  }
  const worked = exactSum(parts)
  const changes = new Set(parts.map((_, at) => salaryOn(person, addDays(from, at)))).size > 1
  return {
    base_salary:
      changes && worked > 0 ? roundTo(exactSum(pays) / worked, 6) : salaryOn(person, until),
    unpaid_days: roundTo(missed + away, 2),
  }
}

/** Another money than a pay run's, in which somebody was promised the salary of some of its days. */
export function otherCurrency(who: Paid, currency: string, start: Day, end: Day) {
  const person = employedIn(who, start, end)
  const { salaries = [], hire_date: first } = person
  const from = first && first > start ? first : start
  const until = lastDayOf(person) ?? end
  const held = salaries.filter(
    (salary, at) =>
      (at === 0 || salary.from <= until) && !((salaries[at + 1]?.from ?? '9999') <= from),
  )
  return held.find((salary) => salary.currency && salary.currency !== currency)?.currency
}

/** What the days that are paid bring of a period's salary. */
export const earnedIn = (
  { base_salary, unpaid_days }: ReturnType<typeof periodPay>,
  start: Day,
  end: Day,
): number => roundTo(base_salary * Math.max(0, 1 - unpaid_days / daysIn(start, end)), 2)

/**
 * What was agreed with somebody and is due by the end of a period, unless another pay run than this one has it. What comes
 * back each month ends with the last day.
 */
export function adjustmentsDue(person: Paid, start: Day, end: Day, payRunId?: string) {
  const last = lastDayOf(person)
  const isGone = last !== null && last < start
  return (person.adjustments ?? []).filter(
    (one) =>
      one.day <= end &&
      !(isGone && one.is_recurring) &&
      (!one.pay_run_id || one.pay_run_id === payRunId),
  )
}

/**
 * What a pay run in a currency makes of the adjustments that are due, on top of what was earned or off it. A correction may
 * be below nothing, and a deduction is one with or without a minus. A percentage is one of what was earned, in whatever
 * currency that is; where nothing was, it waits.
 */
export function periodAdjustments(
  adjustments: readonly PayAdjustment[],
  currency: string,
  earned: number,
) {
  const due = adjustments.filter((one) =>
    one.percentage == null ? one.currency === currency : earned > 0,
  )
  const worth = ({ percentage, amount }: PayAdjustment) =>
    roundTo(percentage == null ? Number(amount) : (earned * Number(percentage)) / 100, 2)
  const isOff = ({ kind }: PayAdjustment) => kind === 'deduction'
  const extra = (isUntaxed: boolean) =>
    exactSum(due.filter((one) => !isOff(one) && Boolean(one.is_untaxed) === isUntaxed).map(worth))
  const [taxed, untaxed] = [extra(false), extra(true)]
  const off = due.filter(isOff).map((one) => Math.abs(worth(one)))
  return {
    bonus: Math.max(0, taxed),
    untaxed_pay: Math.max(0, untaxed),
    other_deductions: exactSum([...off, Math.max(0, -taxed), Math.max(0, -untaxed)]),
    adjustment_ids: due.map(({ id }) => id),
  }
}
