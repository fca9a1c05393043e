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

/** What becomes of the part of a decimal that is cut off. */
export type Rounding = 'half_up' | 'half_even' | 'down' | 'up'

/** The nearest decimal of a fraction of 0 or more, halves up unless asked otherwise. */
export function toDecimal(
  { over, under }: Fraction,
  digits = 20,
  rounding: Rounding = 'half_up',
): number {
  const shifted = over * 10n ** BigInt(digits)
  const [whole, rest] = [shifted / under, shifted % under]
  const half = 2n * rest - under
  const isUp = {
    half_up: half >= 0n,
    half_even: half > 0n || (half === 0n && whole % 2n === 1n),
    down: false,
    up: rest > 0n,
  }[rounding]
  return Number(`${isUp ? whole + 1n : whole}e-${digits}`)
}

/** What a number of shares costs, to the cent, or to the smallest unit of a currency with other decimals. */
export const costOf = (shares: number, price: number, digits = 2): number =>
  toDecimal(times(exact(shares), exact(price)), digits)
