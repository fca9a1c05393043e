import { type DatabaseProperty, optionOf, type SelectOption } from '#lib/databases/model.ts'
import { readCell } from '#lib/databases/propertyTypes.ts'
import { readNumber as readStoredNumber } from '#lib/read.ts'
import { type Cell, textOf } from '#lib/tables/cells.ts'
import type { Conventions } from '#lib/tables/conventions.ts'
import { readNumber } from '#lib/tables/numberText.ts'
import { readTags } from '#lib/tagText.ts'

export interface CoercedValue {
  isValid: boolean
  /** What is stored; null for an empty cell and for one that can't be read. */
  value: unknown
  error?: string
  suggestion?: string
  /** Taken, but worth a look. */
  warning?: string
}

const valid = (value: unknown): CoercedValue => ({ isValid: true, value })
const refused = (error: string, suggestion?: string): CoercedValue => ({
  isValid: false,
  value: null,
  error,
  ...(suggestion && { suggestion }),
})

/** A calendar day stays the day that the file shows; a time of day is kept where the column has one. */
export function coerceDateValue(
  cell: Cell,
  property: DatabaseProperty,
  how: Conventions,
): CoercedValue {
  const text = textOf(cell)
  const date = typeof cell === 'object' && 'date' in cell ? cell.date : text
  const value = readCell(property, date, how)
  return value === undefined
    ? refused('Invalid date format', `Convert "${text}" to YYYY-MM-DD format`)
    : valid(value)
}

/** A name that the column has, however it is written, or a new one. */
export function coerceSelectValue(text: string, names: readonly string[]): CoercedValue {
  const wanted = text.toLowerCase()
  const same = names.find((name) => name.toLowerCase() === wanted)
  if (same !== undefined) return valid(same)
  const near = names.find((name) => name.toLowerCase().includes(wanted.slice(0, 3)))
  const warning =
    near === undefined
      ? `Value "${text}" will be added as new option`
      : `Value "${text}" not in options, did you mean "${near}"?`
  return { ...valid(text), warning }
}

export function coerceProgressValue(text: string): CoercedValue {
  const isPercent = text.includes('%')
  const given = Number.parseFloat(text.replace('%', '').trim())
  if (Number.isNaN(given)) return refused('Progress must be a number')
  const value = !isPercent && given > 0 && given <= 1 ? given * 100 : given
  if (value < 0 || value > 100) {
    return refused('Progress must be 0-100', `Adjust value from ${given} to 0-100 range`)
  }
  // A percentage is written on purpose, to its last digit.
  return valid(isPercent ? value : Math.round(value))
}

function coerceNumber(cell: Cell, how: Conventions): CoercedValue {
  const value = readNumber(cell, how.decimal)
  return value === undefined ? refused('Not a number') : valid(value)
}

function coerceRating(cell: Cell, property: DatabaseProperty, how: Conventions): CoercedValue {
  const read = coerceNumber(cell, how)
  const most = readStoredNumber(optionOf(property, 'maxRating'), 5)
  if (typeof read.value !== 'number') return read
  return read.value < 0 || read.value > most
    ? refused(`Rating must be 0-${most}`)
    : valid(Math.round(read.value))
}

/** Puts the file's decimal mark aside, which a percentage may have as well. */
const progressText = (cell: Cell, how: Conventions) => {
  const text = textOf(cell)
  const number = readNumber(cell, how.decimal)
  return typeof number === 'number' ? `${number}${text.includes('%') ? '%' : ''}` : text
}

/** A cell of a file as a column stores it. Choices come as names; `optionFinder` makes options of them. */
export function coerceImportValue(
  cell: Cell,
  property: DatabaseProperty,
  how: Conventions,
): CoercedValue {
  const text = textOf(cell)
  if (!text) return valid(null)
  switch (property.type) {
    case 'number':
      return coerceNumber(cell, how)
    case 'rating':
      return coerceRating(cell, property, how)
    case 'progress':
      return coerceProgressValue(progressText(cell, how))
    case 'date':
      return coerceDateValue(cell, property, how)
    case 'checkbox': {
      const value = readCell(property, text, how)
      return value === undefined ? refused('Neither yes nor no') : valid(value)
    }
    case 'text':
    case 'title':
      // Blanks and line breaks at its ends belong to a text.
      return valid(typeof cell === 'object' ? cell.text : cell)
    default:
      return valid(text)
  }
}

const colors = ['blue', 'green', 'orange', 'purple', 'pink', 'yellow', 'red', 'brown', 'gray']

/** Finds the options of a column by name, and adds those that it lacks. */
export function optionFinder(options: readonly SelectOption[]) {
  const all = [...options]
  const byName = new Map(all.map((option) => [option.name.toLowerCase(), option]))
  const find = (name: string): string => {
    const key = name.toLowerCase()
    let option = byName.get(key)
    if (!option) {
      option = { id: crypto.randomUUID(), name, color: colors[all.length % colors.length]! }
      all.push(option)
      byName.set(key, option)
    }
    return option.id
  }
  return {
    find,
    /** Names parted by semicolons or commas, unless the whole text is one name. */
    findAll(text: string): string[] {
      if (byName.has(text.toLowerCase())) return [find(text)]
      const names = text.includes('"')
        ? readTags(text)
        : text.split(text.includes(';') ? ';' : ',').map((name) => name.trim())
      return [...new Set(names.filter(Boolean).map(find))]
    },
    all,
    hasNew: () => all.length > options.length,
  }
}
