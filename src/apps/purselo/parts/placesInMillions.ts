import { shiftPoint } from '#lib/number.ts'

/** Decimals of an amount in millions. $250,000 is "$0.25M": below a million, rounding would change what an amount says. */
export function placesInMillions(amount: number, usual: number): number {
  if (Math.abs(amount) >= 1_000_000) return usual
  const isExact = (places: number) => Number.isInteger(shiftPoint(amount, places - 6))
  return [usual, 1, 2].find((places) => places >= usual && isExact(places)) ?? 3
}
