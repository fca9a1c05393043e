/** Numeric columns may arrive as text; what can't be read counts as 0. */
export function toNumber(value: unknown): number {
  const number = typeof value === 'string' ? Number.parseFloat(value) : value
  return typeof number === 'number' && Number.isFinite(number) ? number : 0
}

/** A stored figure as a form holds it: none is an empty text. */
export const numberText = (value: number | null | undefined): string => value?.toString() ?? ''

/** The figure that was typed into a form, or none where the field was left empty. */
export const typedNumber = (text: string): number | null => (text.trim() ? toNumber(text) : null)

export function clamp(value: number, least: number, most: number): number {
  return Math.min(Math.max(value, least), most)
}

export const sum = (numbers: readonly number[]): number => numbers.reduce((a, b) => a + b, 0)

/** The average; 0 of none. */
export const mean = (numbers: readonly number[]): number =>
  numbers.length ? sum(numbers) / numbers.length : 0

/** Divided once, at the end: 1,234,565 of 10,000,000 is 12.34565 and not a trifle less, which rounds down. */
export const percentOfWhole = (part: number, whole: number): number =>
  whole > 0 ? (part * 100) / whole : 0

/** Rounds halves up, on the decimal digits that people see: 1.005 to two digits is 1.01. */
export function roundTo(value: number, digits = 0): number {
  const shifted = shiftPoint(value, digits)
  return Number.isFinite(shifted) ? shiftPoint(Math.round(shifted), -digits) : value
}

/** Moves the decimal point without the error that multiplying by a power of ten brings. */
export function shiftPoint(value: number, digits: number): number {
  const [figures, exponent = '0'] = String(value).split('e')
  return Number(`${figures}e${Number(exponent) + digits}`)
}

/** A decimal as a whole number and the power of ten it was scaled by. */
export function scaled(value: number): [bigint, number] {
  const [digits = '0', exponent = '0'] = value.toExponential().split('e')
  const [whole = '0', fraction = ''] = digits.split('.')
  const scale = fraction.length - Number(exponent)
  const number = BigInt(whole + fraction)
  return scale < 0 ? [number * 10n ** BigInt(-scale), 0] : [number, scale]
}

/** Without the last digits, which only binary fractions have: 0.1 + 0.2 is 0.3. */
export const tidy = (value: number): number =>
  Number.isInteger(value) ? value : Number(value.toPrecision(15))

const mostPlaces = 9

/** How many decimal places a number has; more than `mostPlaces` for one that is no short decimal. */
function placesOf(value: number): number {
  let places = 0
  while (places <= mostPlaces && Math.round(value * 10 ** places) / 10 ** places !== value) {
    places += 1
  }
  return places
}

/** The sum of amounts as people add them: 50 - 49.9 + 0.2 is 0.3. Quick enough for 100,000 of them. */
export function exactSum(numbers: readonly number[]): number {
  const places = numbers.reduce((most, value) => Math.max(most, placesOf(value)), 0)
  if (places > mostPlaces) return tidy(sum(numbers))
  const unit = 10 ** places
  let total = 0
  let size = 0
  for (const value of numbers) {
    const units = Math.round(value * unit)
    total += units
    size += Math.abs(units)
  }
  return size <= Number.MAX_SAFE_INTEGER ? total / unit : tidy(sum(numbers))
}

/**
 * How many whole shares an amount buys. Exact: 0.3 at 0.1 a share is 3, where floating-point
 * division says 2.
 */
export function wholeShares(amount: number, price: number): number {
  if (!(amount > 0) || !(price > 0) || !Number.isFinite(amount / price)) return 0
  const [a, aScale] = scaled(amount)
  const [p, pScale] = scaled(price)
  return Number((a * 10n ** BigInt(pScale)) / (p * 10n ** BigInt(aScale)))
}

/** Splits a whole number by weights so that the parts add up to it; the largest remainders get the rest. */
export function splitWhole(total: number, weights: readonly number[]): number[] {
  const whole = sum(weights)
  if (!(whole > 0)) return weights.map(() => 0)
  const exact = weights.map((weight) => (total * weight) / whole)
  const parts = exact.map(Math.floor)
  const remainders = Float64Array.from(exact, (value, i) => value - parts[i]!)
  let rest = total - sum(parts)
  // Plain numbers sort many times faster than the parts themselves would.
  const least = remainders.toSorted()[Math.max(0, remainders.length - rest)] ?? 1
  const give = (deserves: (remainder: number) => boolean) => {
    for (let i = 0; i < parts.length && rest > 0; i++) {
      if (!deserves(remainders[i]!)) continue
      parts[i]! += 1
      rest -= 1
    }
  }
  give((remainder) => remainder > least)
  give((remainder) => remainder === least)
  return parts
}
