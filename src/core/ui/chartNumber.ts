import { roundTo } from '#lib/number.ts'

/** 1,250,000 as "1.3M" and 12,345 as "12.3k", for the labels of a chart. */
export function compactNumber(value: number): string {
  const size = Math.abs(value)
  const shorten = (unit: number, sign: string) =>
    `${value < 0 ? '-' : ''}${roundTo(size / unit, 1).toFixed(1)}${sign}`
  if (size >= 1_000_000) return shorten(1_000_000, 'M')
  if (size >= 1_000) return shorten(1_000, 'k')
  return String(value)
}
