import { conventionsOf, type Notation } from '#lib/notation.ts'
import { pageNotation } from '#lib/pageNotation.ts'
import { readText } from '#lib/read.ts'
import { type Conventions, settleConventions } from '#lib/tables/conventions.ts'
import type { DayOrder } from '#lib/tables/dayText.ts'
import { couldBeThousands } from '#lib/tables/numberText.ts'
import { type DatabaseProperty, optionOf } from './model.ts'
import { cellText, readCell } from './propertyTypes.ts'

/** Whether a column's own dates begin with the day or the month; nothing where they can't be mistaken. */
function shownOrder(property: DatabaseProperty): DayOrder | undefined {
  const pattern = readText(optionOf(property, 'dateFormat'), '')
  if (/^d{1,2}\W+M{1,2}\b/.test(pattern)) return 'day-first'
  return /^M{1,2}\W+d/.test(pattern) ? 'month-first' : undefined
}

type Read = (property: DatabaseProperty, text: string) => unknown

/** What can only be meant in the other way is read so, such as 12.5 beside a decimal comma. */
function readerOf(how: Conventions, isProven = false): Read {
  return (property, text) => {
    const shown = isProven ? undefined : shownOrder(property)
    const first = shown ? { ...how, dayOrder: shown } : how
    const others: Conventions = {
      decimal: first.decimal === ',' ? '.' : ',',
      dayOrder: first.dayOrder === 'day-first' ? 'month-first' : 'day-first',
    }
    const own = readCell(property, text, first)
    return own !== undefined || couldBeThousands(text) ? own : readCell(property, text, others)
  }
}

/** Reads what people type and paste as they write it, and as their cells show it. */
export function writingOf(notation: Notation) {
  const own = conventionsOf(notation)
  /** A number as a field begins with it, without grouping. */
  const plainNumber = (value: number) => String(value).replace('.', own.decimal)
  return {
    decimal: own.decimal,
    read: readerOf(own),
    /**
     * Reads texts that were written together. One that can be meant in a single way settles the others:
     * beside 13/04/2027, 05/04/2027 is in April as well.
     */
    readerFor(lines: Iterable<readonly string[]>): Read {
      const { evidence, ...settled } = settleConventions(lines, own)
      return readerOf(settled, evidence.dayOrder.proof !== undefined)
    },
    /** How texts that were written together are meant. */
    conventionsOf: (lines: Iterable<readonly string[]>): Conventions =>
      settleConventions(lines, own),
    plainNumber,
    /** What a cell's field begins with: a number without units or grouping. */
    plainText: (property: DatabaseProperty, value: unknown) =>
      typeof value === 'number' ? plainNumber(value) : cellText(property, value),
  }
}

type Writing = ReturnType<typeof writingOf>

let known: { notation: Notation; writing: Writing } | undefined

function pageWriting(): Writing {
  const notation = pageNotation()
  if (known?.notation !== notation) known = { notation, writing: writingOf(notation) }
  return known.writing
}

/** As the workspace of this page writes. */
export const ownWriting: Omit<Writing, 'decimal'> = {
  read: (...typed) => pageWriting().read(...typed),
  readerFor: (lines) => pageWriting().readerFor(lines),
  conventionsOf: (lines) => pageWriting().conventionsOf(lines),
  plainNumber: (value) => pageWriting().plainNumber(value),
  plainText: (...cell) => pageWriting().plainText(...cell),
}
