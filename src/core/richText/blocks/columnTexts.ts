import { clamp } from '#lib/number.ts'
import { readList, readNumber } from '#lib/read.ts'

export const leastColumns = 2
export const mostColumns = 4

/** The texts that stand side by side, one for each column that there is. */
export function columnTexts(attributes: Record<string, unknown> | undefined): string[] {
  const texts = readList(attributes?.contents)
  const count = clamp(readNumber(attributes?.columnCount, 2), leastColumns, mostColumns)
  return Array.from({ length: count }, (_, at) => String(texts[at] ?? ''))
}
