import { scaled } from './number.ts'

/** A quotient of whole numbers, for shares and money that floating point would get wrong by one. */
export interface Fraction {
  readonly over: bigint
  readonly under: bigint
}

export function exact(value: number): Fraction {
  const [over, digits] = scaled(value)
  return { over, under: 10n ** BigInt(digits) }
}

export const plus = (a: Fraction, b: Fraction): Fraction =>
  a.under === b.under
    ? { over: a.over + b.over, under: a.under }
    : { over: a.over * b.under + b.over * a.under, under: a.under * b.under }

export const minus = (a: Fraction, b: Fraction): Fraction =>
  plus(a, { over: -b.over, under: b.under })

export const times = (a: Fraction, b: Fraction): Fraction => ({
  over: a.over * b.over,
  under: a.under * b.under,
})

/** The divisor is above 0. */
export const dividedBy = (a: Fraction, b: Fraction): Fraction => ({
  over: a.over * b.under,
  under: a.under * b.over,
})

export const isAbove = (a: Fraction, b: Fraction): boolean => a.over * b.under > b.over * a.under

/** Whole units that fit into a fraction of 0 or more. */
export const wholePart = (value: Fraction): number => Number(value.over / value.under)

/** The nearest decimal of a fraction of 0 or more, halves up. */
export function toDecimal({ over, under }: Fraction, digits = 20): number {
  const shifted = (2n * over * 10n ** BigInt(digits) + under) / (2n * under)
  return Number(`${shifted}e-${digits}`)
}

/** What a number of shares costs, to the cent. */
export const costOf = (shares: number, price: number): number =>
  toDecimal(times(exact(shares), exact(price)), 2)
