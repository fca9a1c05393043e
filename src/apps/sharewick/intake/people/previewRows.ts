import { writeFigure } from '#core/ui/notation.ts'
import { isEmail, normalizeEmail } from '#lib/email.ts'
import { readFilled, readList, readObject } from '#lib/read.ts'
import { currencyOfSign, currencySignOf } from '#lib/tables/amountCurrency.ts'
import { type Cell, textOf } from '#lib/tables/cells.ts'
import { readNumber } from '#lib/tables/numberText.ts'
import { nameKey } from '#lib/text.ts'
import type { ShareClass } from '../../records/shareClasses.ts'
import type { Shareholder } from '../../records/shareholders.ts'
import { recordedHoldingFinder, shareClassFinder } from '../sameHolding.ts'
import {
  guessStakeholderType,
  isStakeholderType,
  type StakeholderType,
} from '../stakeholderTypes.ts'
import { isTotalLine, refusedCount, withoutShareWord } from '../tableLimits.ts'
import type { RosterClass } from './newClasses.ts'
import type { RosterSource } from './rosterSource.ts'

export interface RosterPreviewRow {
  id: string
  selected: boolean
  name: string
  email: string
  type: StakeholderType
  /** False where the file names a type. */
  type_auto: boolean
  /** Plain numbers as text, or what the file holds where that is none. */
  shares: string
  invested: string
  /** Empty or "none" for no class. */
  share_class_id: string
  /** The class was given by default, not read from the row or chosen. */
  share_class_auto: boolean
  /** The file it came from. */
  source: string
  /** The holder that the row updates. */
  matchedId: string | null
  rowAction: 'create' | 'update' | 'skip'
  /** Nobody has said yet whether the row is this holder. */
  maybeId?: string
  /** A model says so, and the document doesn't. */
  isUnproven?: boolean
  /** The company has put this holder away, so it is left for people to tick. */
  wasArchived?: boolean
}

export interface FieldChange {
  field: 'name' | 'email' | 'type' | 'shares' | 'share_class_id' | 'invested_amount'
  label: string
  before: string
  after: string
}

type Holder = Pick<
  Shareholder,
  'id' | 'name' | 'email' | 'type' | 'shares' | 'share_class_id' | 'invested_amount' | 'archived_at'
>

export const classIdOf = ({ share_class_id: id }: Pick<RosterPreviewRow, 'share_class_id'>) =>
  id && id !== 'none' ? id : null

/** The currency of an amount that isn't in the company's own: it stays in the text until somebody converts it. */
export const foreignIn = (text: string): string | undefined => /^[A-Z]{3}(?= )/.exec(text)?.[0]

/** The standard's code for none. */
const unknownCurrency = 'XXX'

/** The number in a preview row's text; an empty one counts as 0. */
export const numberIn = (text: string): number =>
  foreignIn(text) ? 0 : (readNumber(text, '.') ?? 0)

const newRow = { selected: true, matchedId: null, rowAction: 'create' } as const

/** Lists call most of their holders investors, which says nothing more of them. */
function typeIn(label: string | undefined): StakeholderType {
  const type = guessStakeholderType(label)
  return type === 'founder' && /invest/i.test(label ?? '') && !/found/i.test(label ?? '')
    ? 'angel'
    : type
}

let counter = 0
const nextId = (fileName: string, index: number) => {
  counter += 1
  return `${fileName}-${index}-${counter}`
}

export function buildPreviewRowsFromMapping(
  { fileName, rows, mapping, conventions }: RosterSource,
  shareClasses: readonly RosterClass[],
  defaultClassId: string,
  /** The company's. */
  currency = '',
  idOf: (fileName: string, index: number) => string = nextId,
): RosterPreviewRow[] {
  const classOf = shareClassFinder(shareClasses)
  // What can't be read stays as it is, for the check of the row to find.
  const figure = (cell: Cell) => {
    const value = readNumber(cell, conventions.decimal)
    return value === undefined ? textOf(cell) : (value?.toString() ?? '')
  }
  const amount = (cell: Cell) => {
    const sign = currencySignOf(textOf(cell))
    if (!sign || !currency) return figure(cell)
    const meant = currencyOfSign(sign, currency) ?? unknownCurrency
    return meant === currency ? figure(cell) : `${meant} ${figure(cell)}`
  }
  return rows.flatMap((record, index) => {
    const cellOf = (field: keyof typeof mapping) => record[mapping[field] ?? ''] ?? ''
    const name = textOf(cellOf('name'))
    if (!name) return []
    const type = textOf(cellOf('type'))
    const classId = classOf(textOf(cellOf('share_class')))
    return {
      ...newRow,
      id: idOf(fileName, index),
      // Imported as a holder, the last line of many lists would double the company.
      selected: !isTotalLine(name),
      name,
      email: textOf(cellOf('email')),
      type: typeIn(type),
      type_auto: !type,
      shares: figure(withoutShareWord(cellOf('shares'))),
      invested: amount(cellOf('invested')),
      share_class_id: classId ?? defaultClassId,
      share_class_auto: !classId,
      source: fileName,
    }
  })
}

/** The whole numbers in a text, however it parts their thousands. */
const countsIn = (text: string): string[] =>
  (text.match(/\d{1,3}([.,'’\s])\d{3}(?:\1\d{3})*(?!\d)|\d+/g) ?? []).map((found) =>
    found.replace(/\D/g, ''),
  )

/**
 * The holders that a document was found to name. One whose quotation the document doesn't hold, or whose shares
 * the quotation doesn't, is left for people to tick.
 */
export function buildPreviewRowsFromExtraction(
  founders: unknown,
  fileName: string,
  classId: string,
  idOf = (index: number) =>
    `${fileName}-ai-${index}-${Math.random().toString(36).slice(2, 8).padEnd(6, '0')}`,
): RosterPreviewRow[] {
  return readList(founders).flatMap((entry, index) => {
    const founder = readObject(entry)
    const name = readFilled(founder.name)
    if (!name) return []
    const type = readFilled(founder.type)
    const shares = String(founder.shares ?? '').replace(/[, ]/g, '')
    const quotation = readFilled(founder.source_snippet)
    const isUnproven = !quotation || (shares !== '' && !countsIn(quotation).includes(shares))
    return {
      ...newRow,
      selected: !isUnproven,
      ...(isUnproven && { isUnproven }),
      id: idOf(index),
      name,
      email: readFilled(founder.email) ?? '',
      type: type && isStakeholderType(type) ? type : typeIn(type),
      type_auto: !type,
      shares,
      invested: '',
      share_class_id: classId,
      share_class_auto: true,
      source: fileName,
    }
  })
}

/**
 * Makes a row an update of a holder. What the file doesn't say stays as it is stored: a list of names
 * alone must not take anyone's shares.
 */
export const asUpdateOf = (row: RosterPreviewRow, holder: Holder): RosterPreviewRow => ({
  ...row,
  rowAction: 'update',
  matchedId: holder.id,
  maybeId: undefined,
  email: row.email || (holder.email ?? ''),
  type: row.type_auto ? (holder.type as StakeholderType) : row.type,
  shares: row.shares || String(holder.shares),
  invested: row.invested || (holder.invested_amount?.toString() ?? ''),
  ...(row.share_class_auto && { share_class_id: holder.share_class_id ?? '' }),
})

/** Finds the rows that are holders of the company already, or may be. */
export function matchHolders(
  rows: readonly RosterPreviewRow[],
  shareholders: readonly Holder[],
): RosterPreviewRow[] {
  const find = recordedHoldingFinder(shareholders)
  const taken = new Set<string>()
  return rows.map((row) => {
    const classId = row.share_class_auto ? undefined : classIdOf(row)
    const found = find({ name: row.name, email: row.email, classId }, numberIn(row.shares))
    if (found.is === 'unsure' && found.holding.archived_at) {
      return { ...row, selected: false, wasArchived: true }
    }
    // Two rows can't both update one holder: the second would undo the first.
    if (found.is === 'new' || taken.has(found.holding.id)) return row
    if (found.is === 'unsure') return { ...row, maybeId: found.holding.id }
    taken.add(found.holding.id)
    return asUpdateOf(row, found.holding)
  })
}

/** Names and addresses that stand in several rows of one class, in lower case. */
export function findDuplicates(rows: readonly RosterPreviewRow[]) {
  const repeated = (keyOf: (row: RosterPreviewRow) => string) => {
    const seen = new Set<string>()
    const twice = new Set<string>()
    for (const row of rows) {
      const key = keyOf(row)
      if (!key || !row.selected || row.rowAction === 'skip') continue
      const holding = `${key}|${classIdOf(row)}`
      if (seen.has(holding)) twice.add(key)
      seen.add(holding)
    }
    return twice
  }
  return {
    names: repeated(({ name }) => nameKey(name)),
    emails: repeated(({ email }) => normalizeEmail(email)),
  }
}

/** Errors must be mended before the rows are written; warnings only tell. */
export function validatePreviewRow(
  row: RosterPreviewRow,
  duplicates: ReturnType<typeof findDuplicates>,
  isClassRequired = false,
): { errors: string[]; warnings: string[] } {
  const errors: (string | false | undefined)[] = []
  const name = row.name.trim()
  const email = row.email.trim()
  const isNew = row.rowAction === 'create'

  errors.push(!name ? 'Name is required' : name.length > 200 && 'Name is too long (max 200)')
  errors.push(email !== '' && !isEmail(email) && 'Email is not a valid address')
  for (const [label, text] of [
    ['Shares', row.shares],
    ['Invested', row.invested],
  ] as const) {
    const value = readNumber(text, '.')
    const foreign = foreignIn(text)
    if (foreign) {
      const named = foreign === unknownCurrency ? 'another currency' : foreign
      errors.push(`${label} is in ${named}, not in the company’s`)
    } else if (value === undefined) errors.push(`${label} must be a number`)
    else if (value !== null && value < 0) errors.push(`${label} cannot be negative`)
    else if (value !== null && value > Number.MAX_SAFE_INTEGER) errors.push(`${label} is too large`)
    else if (label === 'Shares' && value !== null && refusedCount(value))
      errors.push('Shares must be a whole number')
  }
  errors.push(isClassRequired && isNew && !classIdOf(row) && 'Share class is required')

  const isSkipped = row.rowAction === 'skip'
  const warnings = [
    !isSkipped && duplicates.names.has(nameKey(name)) && 'Duplicate name in this import batch',
    !isSkipped &&
      duplicates.emails.has(normalizeEmail(email)) &&
      'Duplicate email in this import batch',
    isNew && !row.shares.trim() && !row.invested.trim() && 'No shares or invested amount provided',
    row.isUnproven && 'Not in the document',
    row.wasArchived && 'Archived in this company: added again, the shares would count again',
    isTotalLine(name) && 'Looks like a total, not a holder',
  ]
  const texts = (list: (string | false | undefined)[]) =>
    list.filter((text): text is string => Boolean(text))
  return { errors: texts(errors), warnings: texts(warnings) }
}

/** What an update would change in the stored holder. */
export function diffRowWithShareholder(
  row: RosterPreviewRow,
  holder: Holder | undefined,
  shareClasses: readonly Pick<ShareClass, 'id' | 'name'>[],
): FieldChange[] {
  if (!holder) return []
  const className = (id: string | null) => shareClasses.find((each) => each.id === id)?.name ?? '—'
  const written = (value: number) => writeFigure(value)
  const changes: FieldChange[] = []
  const compare = <Value>(
    field: FieldChange['field'],
    label: string,
    [before, after]: [Value, Value],
    write: (value: Value) => string,
  ) => {
    if (before !== after) changes.push({ field, label, before: write(before), after: write(after) })
  }
  const orDash = (text: string) => text || '—'

  if (row.name.trim()) compare('name', 'Name', [holder.name, row.name.trim()], orDash)
  compare('email', 'Email', [holder.email?.trim() ?? '', row.email.trim()], orDash)
  compare('type', 'Type', [holder.type, row.type as string], String)
  compare('shares', 'Shares', [Number(holder.shares ?? 0), numberIn(row.shares)], written)
  compare('share_class_id', 'Share class', [holder.share_class_id, classIdOf(row)], className)
  compare(
    'invested_amount',
    'Invested',
    [Number(holder.invested_amount ?? 0), numberIn(row.invested)],
    written,
  )
  return changes
}
