/*
 * Defines for each type of column how a stored cell becomes a value for formulas, a text for
 * people, and how typed text becomes a cell again. The table of types holds these functions, and
 * `cellValue`, `cellText` and `readCell` pick the entry by the column's type and pass the cell
 * through it. When reading, null clears a cell while undefined means the text wasn't understood,
 * and the helpers keep the two apart. Dates that were written out are remembered in one map for
 * the whole module.
 */
import { format } from 'date-fns/format'
import {
  calendarOf,
  dateFromDay,
  dateOf,
  dayOfDate,
  type FormulaDate,
  type FormulaValue,
  formulaError,
  isFormulaDate,
  isFormulaError,
  readClock,
  readDate,
  toText,
} from '#lib/formula/values.ts'
import { clamp } from '#lib/number.ts'
import { pageFigures, writePageDay } from '#lib/pageNotation.ts'
import { readList, readNumber as readStoredNumber, readText } from '#lib/read.ts'
import type { Conventions } from '#lib/tables/conventions.ts'
import { readCellDay } from '#lib/tables/dayText.ts'
import { latinDigits, readNumber } from '#lib/tables/numberText.ts'
import { cellWords } from './cellReading.ts'
import { formatNumberValue, numberFormat } from './formatNumber.ts'
import {
  type DatabaseProperty,
  findOption,
  isEmptyCell,
  type LinkedTable,
  type LinkedTables,
  optionOf,
  rowTitle,
  selectOptions,
} from './model.ts'

/**
 * Columns differ in their options, so the functions get the property along with the cell. `linked`
 * serves relations, whose cells hold ids of rows in another table.
 */
export interface PropertyType {
  label: string
  /** The filter operators offered for it; the first is the one that a new filter begins with. */
  operators: readonly string[]
  /** A cell as formulas, sorts and groups work with it. */
  value: (cell: unknown, property: DatabaseProperty, linked?: LinkedTables) => FormulaValue
  /** A cell as people read it. */
  text: (cell: unknown, property: DatabaseProperty, linked?: LinkedTables) => string
  /** What someone typed or pasted, as it is stored; nothing where it can't be read. Null clears the cell. */
  read?: (text: string, property: DatabaseProperty, how: Conventions) => unknown
}

const emptiness = ['is_empty', 'is_not_empty']
const textOperators = [
  'contains',
  'not_contains',
  'equals',
  'not_equals',
  'starts_with',
  'ends_with',
  ...emptiness,
]
const numberOperators = [
  'equals',
  'not_equals',
  'greater_than',
  'less_than',
  'greater_equal',
  'less_equal',
  ...emptiness,
]
const dateOperators = [
  'is',
  'is_not',
  'before',
  'after',
  'on_or_before',
  'on_or_after',
  ...emptiness,
]

const plainText = {
  operators: textOperators,
  // Empty cells become null here, so formulas can tell them from a text.
  value: (cell: unknown) => (isEmptyCell(cell) ? null : cellWords(cell)),
  text: cellWords,
}

/** Links, addresses and numbers to call: an emptied one is no value. */
const contact = { ...plainText, read: (text: string) => text.trim() || null }

/**
 * NaN and the infinities count as no value, so they don't spread through sums and sorts.
 */
const numeric = (cell: unknown): FormulaValue => {
  if (typeof cell === 'number') return Number.isFinite(cell) ? cell : null
  // A column that held texts before keeps them until someone changes them.
  return isEmptyCell(cell) ? null : cellWords(cell)
}

const typedNumber = (text: string, how: Conventions) => readNumber(text, how.decimal)

/**
 * Null and undefined pass through untouched, so a cleared field and an unreadable one stay
 * distinct after limiting.
 */
const within = (least: number, most: number) => (number: number | null | undefined) =>
  typeof number === 'number' ? clamp(number, least, most) : number

/**
 * The limit stored with the column, or 5 where none can be read.
 */
const maxRating = (property: DatabaseProperty) =>
  readStoredNumber(optionOf(property, 'maxRating'), 5)

const allDigits = pageFigures({ maximumFractionDigits: 15 })

/** Numbers without a chosen number of places show all their digits. */
function numberText(cell: unknown, property: DatabaseProperty): string {
  if (typeof cell !== 'number') return cellWords(cell)
  const settings = numberFormat(property.options)
  // Currency goes to the shared formatter even without chosen places; other formats go there only
  // once places are chosen.
  if (settings.format === 'currency' || settings.decimalPlaces !== undefined) {
    return formatNumberValue(cell, settings)
  }
  const text = allDigits(cell)
  // The sign is only appended, nothing is multiplied: a stored 12.5 shows as 12.5%.
  return settings.format === 'percent' ? `${text}%` : text
}

/**
 * Gives null for an empty cell, the text itself where it is no date, and otherwise a date. Callers
 * must check which they got, as `dateText` does.
 */
function dateValue(cell: unknown, property: DatabaseProperty): FormulaValue {
  if (isEmptyCell(cell)) return null
  const text = cellWords(cell)
  const date = readDate(text)
  if (!date) return text
  // An older cell holds the moment at which its day began.
  const hasTime = optionOf(property, 'includeTime') === true
  // Whole serials are days and the fraction is the time, so 46000.75 becomes 46000 in a column
  // without times.
  return hasTime ? date : dateOf(Math.floor(date.serial))
}

/** date-fns reads the clock on the wall, so the date is moved there. */
function localDate(date: FormulaDate): Date {
  // The calendar fields are read in UTC and set again as local ones, so the formatter shows the
  // same day and hour in every time zone. Seconds are dropped.
  const moment = calendarOf(date)
  const local = new Date(2000, 0, 1, moment.getUTCHours(), moment.getUTCMinutes())
  // The year is set separately because the Date constructor takes years 0 to 99 as 1900 to 1999.
  // Setting all three parts at once also keeps a day such as the 31st from spilling over in a
  // shorter month.
  local.setFullYear(moment.getUTCFullYear(), moment.getUTCMonth(), moment.getUTCDate())
  return local
}

const written = new Map<string, string>()

/** A search writes every date of a table at each key, and most of them occur more than once. */
function writeDate(date: FormulaDate, pattern: string): string {
  // The pattern belongs in the key, since columns may show the same date differently.
  const key = `${date.serial} ${pattern}`
  const known = written.get(key)
  if (known !== undefined) return known
  // Emptying the whole map keeps it from growing without end; at worst, dates are formatted once
  // more.
  if (written.size > 20_000) written.clear()
  const text = format(localDate(date), pattern)
  written.set(key, text)
  return text
}

function dateText(cell: unknown, property: DatabaseProperty): string {
  const date = dateValue(cell, property)
  if (!isFormulaDate(date)) return ''
  const pattern = readText(optionOf(property, 'dateFormat'), 'yyyy-MM-dd')
  const time = optionOf(property, 'includeTime') === true ? ' h:mm a' : ''
  try {
    // The time is part of the pattern, so it also falls under the catch: date-fns throws on
    // letters it doesn't know.
    return writeDate(date, pattern + time)
  } catch {
    // A pattern that came from elsewhere may hold letters that mean nothing.
    return toText(date)
  }
}

/**
 * Reads the day first, by the order of day and month in `how`. Without a day, or in a column
 * without times, that answer is final; otherwise a time is looked for.
 */
function typedDate(text: string, property: DatabaseProperty, how: Conventions) {
  const day = readCellDay(text, how.dayOrder)
  if (!day || optionOf(property, 'includeTime') !== true) return day
  // A whole serial, which is midnight, is stored as a bare day, and any other as a moment in UTC,
  // taken from the clock of this machine.
  const stored = (date: FormulaDate) =>
    Number.isInteger(date.serial) ? dayOfDate(date) : localDate(date).toISOString()
  // As other programs write it, perhaps with its zone.
  const moment = readDate(text)
  if (moment) return stored(moment)
  // Takes everything from the first clock onwards, so "3/4/2027 9:30 pm" leaves "9:30 pm". With no
  // clock the time is 0, and the day is stored alone.
  const [time] = /\d{1,2}:\d.*$/.exec(latinDigits(text)) ?? []
  const clock = time === undefined ? dateOf(0) : readClock(time)
  return clock && stored(dateOf(dateFromDay(day).serial + clock.serial))
}

/**
 * Ids whose option is gone are left out rather than shown as blanks.
 */
const optionNames = (cell: unknown, property: DatabaseProperty) =>
  readList(cell).flatMap((id) => findOption(property, id)?.name ?? [])

/**
 * Ignores case and outer spaces. Of options with the same name the first wins, and undefined says
 * that none fits.
 */
const optionNamed = (text: string, property: DatabaseProperty) => {
  const name = text.trim().toLowerCase()
  return selectOptions(property).find((option) => option.name.toLowerCase() === name)?.id
}

/**
 * Undefined while the table isn't loaded, which callers must tell apart from a relation without
 * links.
 */
const linkedTable = (property: DatabaseProperty, linked: LinkedTables | undefined) =>
  linked?.get(readText(optionOf(property, 'relatedDatabaseId'), ''))

const titles = (cell: unknown, table: LinkedTable) =>
  readList(cell)
    .map((id) => rowTitle(table, String(id)))
    .join(', ')

export const notLoaded = formulaError('#N/A', 'The linked table is not loaded')

/** Results are values already; lists of them, as rollups show them, become one text. */
const result = (cell: unknown): FormulaValue => {
  // Dates and errors are objects too, so they must be let through before anything is turned into
  // words.
  if (isFormulaDate(cell) || isFormulaError(cell) || typeof cell === 'boolean') return cell
  if (typeof cell === 'number') return cell
  // Blank items vanish: ['a', '', 'b'] becomes "a, b".
  if (Array.isArray(cell)) return cell.map(cellWords).filter(Boolean).join(', ')
  return isEmptyCell(cell) ? null : cellWords(cell)
}

/** A formula's result by the kind that its column asks for. */
function resultText(cell: unknown, property: DatabaseProperty): string {
  // The wish counts only if the result is of that kind. A text in a column that asks for numbers
  // is shown as it is.
  const wanted = optionOf(property, 'formulaResultType')
  if (wanted === 'number' && typeof cell === 'number') {
    return formatNumberValue(cell, numberFormat(property.options))
  }
  if (wanted === 'date' && isFormulaDate(cell)) return writePageDay(dayOfDate(cell))
  return toText(result(cell))
}

const types = {
  title: { ...plainText, label: 'Title', read: (text) => text },
  text: { ...plainText, label: 'Text', read: (text) => text },
  number: {
    label: 'Number',
    operators: numberOperators,
    value: numeric,
    text: numberText,
    read: (text, _, how) => typedNumber(text, how),
  },
  select: {
    label: 'Select',
    operators: ['is', 'is_not', ...emptiness],
    // An id without an option is no value for formulas and an empty text for people.
    value: (cell, property) => findOption(property, cell)?.name ?? null,
    text: (cell, property) => findOption(property, cell)?.name ?? '',
    // Blank text clears the cell, while an unknown name gives undefined and creates no option.
    read: (text, property) => (text.trim() ? optionNamed(text, property) : null),
  },
  multiselect: {
    label: 'Multi-select',
    operators: ['contains_any', 'contains_all', ...emptiness],
    value: (cell, property) => optionNames(cell, property).join(', ') || null,
    text: (cell, property) => optionNames(cell, property).join(', '),
    // Blank parts are skipped and repeated names are stored once, but a single unknown name
    // rejects the whole text, so nothing is lost unnoticed.
    read: (text, property) => {
      const names = text.split(',').filter((name) => name.trim())
      const ids = names.map((name) => optionNamed(name, property))
      return ids.includes(undefined) ? undefined : [...new Set(ids)]
    },
  },
  date: {
    label: 'Date',
    operators: dateOperators,
    value: dateValue,
    text: dateText,
    read: typedDate,
  },
  checkbox: {
    label: 'Checkbox',
    operators: ['is_checked', 'is_not_checked'],
    // Only a stored true is checked; the text "true" or a 1 is not.
    value: (cell) => cell === true,
    text: (cell) => (cell === true ? 'Yes' : 'No'),
    read: (text) => {
      if (/^(?:true|yes|x|1|✓|✔)$/i.test(text.trim())) return true
      // The empty alternative at the end makes blank text mean unchecked, so this type never
      // answers null.
      return /^(?:false|no|0|)$/i.test(text.trim()) ? false : undefined
    },
  },
  relation: {
    label: 'Relation',
    operators: emptiness,
    value: (cell, property, linked) => {
      // Comes before the lookup so that a cell without links stays empty, not an error, while its
      // table is loading.
      if (!readList(cell).length) return null
      const table = linkedTable(property, linked)
      return table ? titles(cell, table) : notLoaded
    },
    text: (cell, property, linked) => {
      const table = linkedTable(property, linked)
      // People see nothing until the table is there; formulas get the #N/A error instead.
      return table ? titles(cell, table) : ''
    },
  },
  rollup: {
    label: 'Rollup',
    operators: numberOperators,
    value: result,
    text: (cell, property) => {
      if (typeof cell !== 'number') return toText(result(cell))
      // Such shares are already counted in hundredths: 40 shows as 40%.
      const isShare = readText(optionOf(property, 'aggregation'), '').startsWith('percent')
      return isShare ? `${cell}%` : allDigits(cell)
    },
  },
  formula: {
    label: 'Formula',
    operators: [...new Set([...textOperators, ...numberOperators, ...dateOperators.slice(2)])],
    value: result,
    text: resultText,
  },
  url: { ...contact, label: 'URL' },
  email: { ...contact, label: 'Email' },
  phone: { ...contact, label: 'Phone' },
  rating: {
    label: 'Rating',
    operators: numberOperators,
    value: numeric,
    text: cellWords,
    read: (text, property, how) => {
      const stars = within(0, maxRating(property))(typedNumber(text, how))
      // The check passes 0, null and undefined on as they are. With a limit of 5, a typed 9
      // becomes 5 and 3.6 becomes 4.
      return stars && Math.round(stars)
    },
  },
  progress: {
    label: 'Progress',
    operators: numberOperators,
    value: numeric,
    // Only the shown text is limited and rounded, while formulas and sorts get the stored number,
    // so 62.5 appears as 63%.
    text: (cell) => (typeof cell === 'number' ? `${Math.round(clamp(cell, 0, 100))}%` : ''),
    read: (text, _, how) => within(0, 100)(typedNumber(text, how)),
  },
  attachment: {
    label: 'Files',
    operators: emptiness,
    // No files give an empty text, which becomes null so that formulas see no value.
    value: (cell) => readList(cell).map(cellWords).join(', ') || null,
    text: (cell) => readList(cell).map(cellWords).join(', '),
  },
} satisfies Record<string, PropertyType>

export type PropertyTypeName = keyof typeof types

/** Every type of column, in the order of the type menu. */
export const propertyTypes: Readonly<Record<PropertyTypeName, PropertyType>> = types

/** A type that this version doesn't know is shown as text. */
export const typeOf = ({ type }: DatabaseProperty): PropertyType =>
  Object.hasOwn(types, type) ? propertyTypes[type as PropertyTypeName] : propertyTypes.text

/**
 * Relations need `linked` here; without it, a cell with links yields the error of an unloaded
 * table.
 */
export const cellValue = (
  property: DatabaseProperty,
  cell: unknown,
  linked?: LinkedTables,
): FormulaValue => typeOf(property).value(cell, property, linked)

export const cellText = (
  property: DatabaseProperty,
  cell: unknown,
  linked?: LinkedTables,
): string => typeOf(property).text(cell, property, linked)

/** The usual way of writing, where no file or company says otherwise. */
const usual: Conventions = { decimal: '.', dayOrder: 'month-first' }

/**
 * Types without a `read`, such as formulas and relations, answer undefined, just as for text that
 * can't be read. Callers must not store that as a cleared cell.
 */
export const readCell = (
  property: DatabaseProperty,
  text: string,
  how: Conventions = usual,
): unknown => typeOf(property).read?.(text, property, how)
