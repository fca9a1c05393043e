/*
 * Financial functions for formulas, gathered in one table. PMT and its kin rest on a single
 * balance: the present amount grown over all periods, plus the grown payments, plus the future
 * amount, comes to zero. Each solves it for another unknown. Where a rate is wanted, a function
 * from rate to worth goes to a search by halving, which closes in on its zero.
 */
import { sum } from '#lib/number.ts'
import type { Operand } from '../values.ts'
import { define, type FunctionTable, fail, figuresOf, many, numberOf, overCells } from './define.ts'

/** What payments at the end of each period, or at its beginning, come to after all periods. */
const grown = (rate: number, periods: number, isEarly: boolean) => {
  // The formula below would divide zero by zero here. Without interest 12 payments of 1 come to
  // 12.
  if (rate === 0) return periods
  return (((1 + rate) ** periods - 1) / rate) * (isEarly ? 1 + rate : 1)
}

/**
 * Folding from the last amount back discounts each amount once per place, and the first not at
 * all: at 10%, [-100, 110] gives -100 + 110 / 1.1 = 0.
 */
const presentValue = (rate: number, amounts: readonly number[]) =>
  amounts.reduceRight((later, amount) => amount + later / (1 + rate), 0)

/** The rate at which what comes in is worth what went out: halved down from a range that holds it. */
function rateOf(worth: (rate: number) => number): number | undefined {
  // The low end stays above -1, where 1 + rate would be zero and discounting would divide by it.
  let [low, high] = [-0.99, 0.1]
  while (worth(low) * worth(high) > 0 && high < 1e6) high = high * 2 + 1
  if (worth(low) * worth(high) > 0) return undefined
  for (let step = 0; step < 200; step += 1) {
    const middle = (low + high) / 2
    // The zero stays between the ends: low moves only while the middle has its sign.
    if (worth(low) * worth(middle) > 0) low = middle
    else high = middle
  }
  return (low + high) / 2
}

const noRate = () =>
  fail('#VALUE!', 'There is no such rate: amounts must go out as well as come in')

function innerRate(amounts: readonly number[], worth: (rate: number) => number): number {
  const hasBothWays = amounts.some((amount) => amount > 0) && amounts.some((amount) => amount < 0)
  return (hasBothWays ? rateOf(worth) : undefined) ?? noRate()
}

/** What amounts of certain days are worth on the first of them. */
function datedAmounts(values: Operand | undefined, days: Operand | undefined) {
  const [amounts, dates] = [figuresOf([values!]).numbers, figuresOf([days!]).numbers]
  if (amounts.length !== dates.length) fail('#VALUE!', 'Each amount needs its day')
  return {
    amounts,
    // Years have 365 days, so an amount 365 days after the first is divided by 1 + rate once.
    worth: (rate: number) =>
      sum(amounts.map((amount, i) => amount / (1 + rate) ** ((dates[i]! - dates[0]!) / 365))),
  }
}

type Loan = [rate: number, periods: number, present: number, future?: number, early?: number]

const payment = ([rate, periods, present, future = 0, early = 0]: Loan) =>
  -(present * (1 + rate) ** periods + future) / grown(rate, periods, Boolean(early))

/** The interest in one of the payments. */
function interest(period: number, loan: Loan): number {
  const [rate, periods, present, , early] = loan
  if (period < 1 || period > periods) return fail('#VALUE!', 'There is no such period')
  if (early && period === 1) return 0
  const paid = payment(loan) * grown(rate, period - 1, Boolean(early))
  // What is still owed after the earlier payments: for 1000 at 10%, the first period has none, so
  // its interest is -100.
  const owed = -(paid + present * (1 + rate) ** (period - 1)) * rate
  // With early payments the balance already holds the last period's interest: at 10%, 110 contains
  // 10, which is 11 / 1.1.
  return early ? owed / (1 + rate) : owed
}

const loanOf = (args: readonly Operand[]) => args.map((arg) => numberOf(arg)) as Loan

/** Loans and investments. Money that goes out is negative, money that comes in is positive. */
export const moneyFunctions = {
  PMT: define(3, 5, (args) => payment(loanOf(args))),
  IPMT: define(4, 6, ([rate, period, ...loan]) =>
    interest(numberOf(period), loanOf([rate!, ...loan])),
  ),
  PPMT: define(4, 6, ([rate, period, ...rest]) => {
    const loan = loanOf([rate!, ...rest])
    return payment(loan) - interest(numberOf(period), loan)
  }),
  NPER: define(3, 5, (args) => {
    // The tuple only carries the numbers here: its second place holds the payment, not the
    // periods.
    const [rate, paid, present, future = 0, early = 0] = loanOf(args)
    if (rate === 0) return -(present + future) / paid
    const each = paid * (early ? 1 + rate : 1)
    // The balance solved for the periods: at 10%, -110 paid for 100 gives log(-110 / -100) /
    // log(1.1) = 1.
    return Math.log((each - future * rate) / (each + present * rate)) / Math.log(1 + rate)
  }),
  RATE: define(3, 6, (args) => {
    const [periods, paid, present, future = 0, early = 0] = loanOf(args)
    const owed = (rate: number) =>
      present * (1 + rate) ** periods + paid * grown(rate, periods, Boolean(early)) + future
    return rateOf(owed) ?? noRate()
  }),
  SLN: define(3, 3, ([cost, rest, life]) => (numberOf(cost) - numberOf(rest)) / numberOf(life)),
  PV: define(3, 5, (args) => {
    const [rate, periods, payment, future, early] = args.map((arg) => numberOf(arg)) as number[]
    const paid = payment! * grown(rate!, periods!, Boolean(early))
    return -(paid + (future ?? 0)) / (1 + rate!) ** periods!
  }),
  FV: define(3, 5, (args) => {
    const [rate, periods, payment, present, early] = args.map((arg) => numberOf(arg)) as number[]
    const paid = payment! * grown(rate!, periods!, Boolean(early))
    return -(paid + (present ?? 0) * (1 + rate!) ** periods!)
  }),
  NPV: overCells(2, many, ([rate, ...amounts]) => {
    const { numbers } = figuresOf(amounts)
    const [by] = figuresOf([rate!]).numbers
    // The leading zero moves the first amount one period on, so 110 at 10% is worth 100. IRR
    // discounts its first amount not at all.
    return presentValue(by ?? 0, [0, ...numbers])
  }),
  IRR: overCells(1, 2, ([amounts]) => {
    const { numbers } = figuresOf([amounts!])
    return innerRate(numbers, (rate) => presentValue(rate, numbers))
  }),
  XNPV: overCells(3, 3, ([rate, values, days]) =>
    datedAmounts(values, days).worth(figuresOf([rate!]).numbers[0] ?? 0),
  ),
  XIRR: overCells(2, 3, ([values, days]) => {
    const { amounts, worth } = datedAmounts(values, days)
    return innerRate(amounts, worth)
  }),
} satisfies FunctionTable
