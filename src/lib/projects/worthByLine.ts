import { bookedDigits } from '../currency.ts'
import { exactSum, roundTo } from '../number.ts'

/**
 * What hours come to on an invoice, before tax. It rounds each of its lines and not their sum; hours of one rate
 * share a line, unless `partOf` tells them apart.
 */
export function worthByLine<Entry extends { rate: number }>(
  entries: readonly Entry[],
  currency: string,
  worthOf: (entry: Entry) => number,
  partOf: (entry: Entry) => string | null | undefined,
): number {
  const lines = Map.groupBy(entries, (entry) => `${entry.rate} ${partOf(entry) ?? ''}`)
  const digits = bookedDigits(currency)
  return exactSum([...lines.values()].map((line) => roundTo(exactSum(line.map(worthOf)), digits)))
}
