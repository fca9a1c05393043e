import { define, type FunctionTable, fail, figuresOf, many, numberOf, overCells } from './define.ts'

/** What payments at the end of each period, or at its beginning, come to after all periods. */
const grown = (rate: number, periods: number, isEarly: boolean) => {
  if (rate === 0) return periods
  return (((1 + rate) ** periods - 1) / rate) * (isEarly ? 1 + rate : 1)
}

const presentValue = (rate: number, amounts: readonly number[]) =>
  amounts.reduceRight((later, amount) => amount + later / (1 + rate), 0)

/** The rate at which what comes in is worth what went out: halved down from a range that holds it. */
function innerRate(amounts: readonly number[]): number | undefined {
  if (!amounts.some((amount) => amount > 0) || !amounts.some((amount) => amount < 0)) {
    return undefined
  }
  const worth = (rate: number) => presentValue(rate, amounts)
  let [low, high] = [-0.99, 0.1]
  while (worth(low) * worth(high) > 0 && high < 1e6) high = high * 2 + 1
  if (worth(low) * worth(high) > 0) return undefined
  for (let step = 0; step < 200; step += 1) {
    const middle = (low + high) / 2
    if (worth(low) * worth(middle) > 0) low = middle
    else high = middle
  }
  return (low + high) / 2
}

/** Loans and investments. Money that goes out is negative, money that comes in is positive. */
export const moneyFunctions = {
  PMT: define(3, 5, (args) => {
    const [rate, periods, present, future, early] = args.map((arg) => numberOf(arg)) as number[]
    const owed = present! * (1 + rate!) ** periods! + (future ?? 0)
    return -owed / grown(rate!, periods!, Boolean(early))
  }),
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
    return presentValue(by ?? 0, [0, ...numbers])
  }),
  IRR: overCells(
    1,
    2,
    ([amounts]) =>
      innerRate(figuresOf([amounts!]).numbers) ??
      fail('#VALUE!', 'There is no such rate: amounts must go out as well as come in'),
  ),
} satisfies FunctionTable
