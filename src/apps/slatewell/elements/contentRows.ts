import { isObject, readList, readNumber, readText } from '#lib/read.ts'

export type ContentRow = Record<string, unknown>

/** The rows under a key of an element's content. */
export const rowsIn = (content: Record<string, unknown>, key: string): ContentRow[] =>
  readList(content[key]).filter(isObject)

export const textsIn = (content: Record<string, unknown>, key: string): string[] =>
  readList(content[key]).map((item) =>
    typeof item === 'string' ? item : readText((item as ContentRow)?.text, ''),
  )

/**
 * A list of texts, with one that was written in a place of it. `seen` is what stood there when the writing began, where
 * a colleague has written in that place since: both texts stay.
 */
export function withText(
  items: readonly string[],
  at: number,
  text: string,
  seen?: string,
): string[] {
  if (seen === undefined) return items.toSpliced(at, 1, text)
  const moved = items.indexOf(seen)
  if (moved >= 0) return items.toSpliced(moved, 1, text)
  return items.includes(text) ? [...items] : items.toSpliced(at + 1, 0, text)
}

export const textOf = (row: ContentRow, key: string): string => readText(row[key], '')
export const numberOf = (row: ContentRow, key: string, fallback = 0): number => {
  const value = typeof row[key] === 'string' ? Number(row[key]) : row[key]
  return readNumber(value, fallback)
}

/** A name for each row, so that two people who fill in one list are merged row by row. */
export const newId = (): string => crypto.randomUUID().slice(0, 8)

/** A checklist's rows say "checked", and "done" where a new one was made in a hurry. */
export const isChecked = ({ checked, done }: ContentRow): boolean => Boolean(checked ?? done)
