import type { DatabaseProperty } from '#lib/databases/model.ts'
import { readCell } from '#lib/databases/propertyTypes.ts'
import type { Conventions } from '#lib/tables/conventions.ts'

const conventionsOf = (locale?: string): Conventions => {
  const signs = new Intl.NumberFormat(locale).formatToParts(1.5)
  const parts = new Intl.DateTimeFormat(locale).formatToParts()
  const isComma = signs.some(({ type, value }) => type === 'decimal' && value === ',')
  const first = parts.find(({ type }) => type === 'day' || type === 'month')
  return {
    decimal: isComma ? ',' : '.',
    dayOrder: first?.type === 'day' ? 'day-first' : 'month-first',
  }
}

/** Reads what people type and paste as they write it, which is also how their cells show it. */
export function writingOf(locale?: string) {
  const own = conventionsOf(locale)
  const others: Conventions = {
    decimal: own.decimal === ',' ? '.' : ',',
    dayOrder: own.dayOrder === 'day-first' ? 'month-first' : 'day-first',
  }
  return {
    /** What can only be meant in the other way is read so, such as 12.5 beside a decimal comma. */
    read: (property: DatabaseProperty, text: string): unknown =>
      readCell(property, text, own) ?? readCell(property, text, others),
    /** A number as a field begins with it, without grouping. */
    plainNumber: (value: number) => String(value).replace('.', own.decimal),
  }
}

export const ownWriting = writingOf()
