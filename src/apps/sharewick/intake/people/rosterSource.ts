/*
 * Brings spreadsheets and pasted text into one form: a table keyed by header, with its columns
 * matched to the roster's fields and its number format settled. parsePastedTable and
 * readSpreadsheetFile build the table, and pastedSource and spreadsheetSource wrap it through
 * sourceOf. On that way first and last names are joined before the columns are matched. Rows carry
 * a value for each header, blank where the input had none, so later code can look up a mapped
 * column directly.
 */
import { readCsvLines } from '#lib/csv.ts'
import { sum } from '#lib/number.ts'
import { type Cell, isBlankRow, type TableFile, textOf } from '#lib/tables/cells.ts'
import {
  type Conventions,
  habitsBy,
  type SettledConventions,
  settleConventions,
} from '#lib/tables/conventions.ts'
import { findHeaderRow, matchColumns } from '#lib/tables/fields.ts'
import { plural } from '#lib/text.ts'
import { holderHeaders } from '../holderHeaders.ts'

/** What a roster is read for. Its columns are matched by these names. */
export const rosterFields = [
  { key: 'name', label: 'Name', required: true, headers: holderHeaders.name },
  {
    key: 'email',
    label: 'Email',
    headers: holderHeaders.email,
    help: 'Tells people of the same name apart.',
  },
  {
    key: 'type',
    label: 'Type',
    headers: holderHeaders.type,
    help: 'Founder, angel, VC, employee, advisor or entity.',
  },
  { key: 'shares', label: 'Shares', headers: [...holderHeaders.shares, 'Holding'] },
  { key: 'invested', label: 'Invested', headers: [...holderHeaders.invested, 'Capital'] },
  {
    key: 'share_class',
    label: 'Share class',
    headers: [...holderHeaders.shareClass, 'Security'],
    help: 'Rows without one get the class that you choose in the preview.',
  },
] as const

export type RosterField = (typeof rosterFields)[number]['key']

/** The column that fills each field; null where it isn't imported. */
export type RosterColumnMapping = Record<RosterField, string | null>

export interface RosterTable {
  headers: string[]
  rows: Record<string, Cell>[]
  /** What parts the cells of a pasted text. */
  delimiter?: string
}

/** One file or pasted text whose columns the user matches. */
export interface RosterSource extends RosterTable {
  id: string
  fileName: string
  mapping: RosterColumnMapping
  /** How the file writes its numbers. */
  settled: SettledConventions
  conventions: Conventions
}

/**
 * Characters from 0-9 and a-z. Together with the time they keep apart the ids of sources made in
 * the same millisecond.
 */
const randomPart = (length: number) =>
  Array.from({ length }, () => Math.floor(Math.random() * 36).toString(36)).join('')

function mappingOf(headers: readonly string[]): RosterColumnMapping {
  const match = matchColumns(headers, rosterFields)
  // A field without a match looks up index -1, which gives undefined and so null.
  return Object.fromEntries(
    rosterFields.map(({ key }) => [key, headers[match[key] ?? -1] ?? null]),
  ) as RosterColumnMapping
}

/** Lists from the HR department part people's names in two. */
function withFullNames({ headers, rows }: RosterTable): RosterTable {
  const find = (pattern: RegExp) => headers.find((header) => pattern.test(header.trim()))
  const first = find(/^(first|given)[ _-]?names?$/i)
  const last = find(/^(last|family)[ _-]?name$|^surname$/i)
  const name = 'Full name'
  // Both parts are needed, and an existing "Full name" column is left alone rather than
  // overwritten.
  if (!first || !last || headers.includes(name)) return { headers, rows }
  return {
    headers: [name, ...headers],
    rows: rows.map((row) => ({
      [name]: `${textOf(row[first])} ${textOf(row[last])}`.trim(),
      ...row,
    })),
  }
}

function sourceOf(
  table: RosterTable,
  { id, fileName }: Pick<RosterSource, 'id' | 'fileName'>,
  settled: SettledConventions,
): RosterSource {
  // Has to come before the matching, so that the joined column can be chosen for the name.
  const named = withFullNames(table)
  const mapping = mappingOf(named.headers)
  return { id, fileName, ...named, mapping, settled, conventions: settled }
}

/** The rows of all sheets, by the names of their columns. */
export function readSpreadsheetFile({ sheets }: Pick<TableFile, 'sheets'>): RosterTable {
  // Sheets may differ in their columns. The set joins them in the order in which they first
  // appear.
  const headers = new Set<string>()
  const rows = sheets.flatMap((sheet) => {
    const headerRow = findHeaderRow(sheet.rows, rosterFields)
    const names = sheet.rows[headerRow]?.map(textOf) ?? []
    // The headers Name, Shares, Shares become Name, Shares and "Shares 3"; a blank third header
    // becomes "Column 3".
    const columns = names.map((name, i) =>
      // A second column of the same name would hide the first one.
      !name || names.indexOf(name) < i ? `${name || 'Column'} ${i + 1}` : name,
    )
    for (const column of columns) headers.add(column)
    // What stands above the header, such as a title, is dropped, and so are cells to the right of
    // the last header.
    return sheet.rows
      .slice(headerRow + 1)
      .filter((row) => !isBlankRow(row))
      .map((row) => columns.map((column, i): [string, Cell] => [column, row[i] ?? '']))
  })
  const all = [...headers]
  // The blanks go in first and the row's own cells over them, so a row from one sheet also has the
  // columns of the others.
  return {
    headers: all,
    rows: rows.map((row) => ({
      ...Object.fromEntries(all.map((header) => [header, ''])),
      ...Object.fromEntries(row),
    })),
  }
}

export const spreadsheetSource = (
  file: TableFile & { conventions: SettledConventions },
): RosterSource =>
  sourceOf(
    readSpreadsheetFile(file),
    { id: `ss-${file.name}-${Date.now()}-${randomPart(4)}`, fileName: file.name },
    file.conventions,
  )

export function pastedSource(table: RosterTable): RosterSource {
  const fileName = `Pasted text (${plural(table.rows.length, 'row')})`
  // Just the data rows are judged, as the header has already been taken off.
  const cells = table.rows.map((row) => Object.values(row))
  const id = `paste-${Date.now()}-${randomPart(4)}`
  return sourceOf(table, { id, fileName }, settleConventions(cells, habitsBy(table.delimiter)))
}

const headerWords = ['name', 'email', 'share', 'type', 'invest', 'class', 'amount', 'id', 'note']

const knownHeaders = new Set<string>(Object.values(holderHeaders).flat())

/**
 * A header has no blank cell, none that begins with a digit and none with an @. It also needs one
 * cell containing a usual word, or two that exactly equal known headers, which covers lists in
 * other languages.
 */
const isHeader = (cells: readonly string[]): boolean =>
  cells.length > 1 &&
  cells.every((cell) => cell && !/^\d|@/.test(cell)) &&
  (cells.some((cell) => headerWords.some((word) => cell.toLowerCase().includes(word))) ||
    cells.filter((cell) => knownHeaders.has(cell)).length > 1)

/**
 * Two or three columns are taken to begin with the name; wider tables get numbered columns for the
 * user to match.
 */
function standardHeaders(count: number): string[] {
  if (count === 2) return ['Name', 'Notes']
  if (count === 3) return ['Name', 'Email', 'Notes']
  return Array.from({ length: count }, (_, i) => `Column ${i + 1}`)
}

/** Without the margin that all lines have. Tabs beyond it are empty cells: a row may begin with some. */
function withoutMargin(lines: readonly string[]): string[] {
  const tabs = lines.map((line) => /^\t*/.exec(line)![0].length)
  // The smallest number of leading tabs is what the lines have in common. With 0, 0 and 1 nothing
  // is cut, and the tab of the third line stays as an empty cell.
  const margin = tabs.reduce((least, count) => Math.min(least, count), Infinity)
  return lines.map((line) => line.slice(margin))
}

/** A list or table as people paste it, from a spreadsheet, a letter or a chat. */
export function parsePastedTable(text: string): RosterTable | undefined {
  // Blank lines go first, as one without tabs would bring the margin down to 0. Leading spaces are
  // removed but leading tabs kept, because they may stand for cells.
  const lines = withoutMargin(
    text
      .split(/\r\n|\r|\n/)
      .filter((line) => line.trim())
      .map((line) => line.trimEnd().replace(/^[^\S\t]+/, '')),
  )
  const sample = lines.slice(0, 5)
  const count = (mark: string) => sum(sample.map((line) => line.split(mark).length - 1))
  // Counted over the first five lines. A mark must occur more often to replace an earlier one, so
  // on a tie the order of this list decides.
  const delimiter = ['\t', ',', ';', '|'].reduce((best, mark) =>
    count(mark) > count(best) ? mark : best,
  )
  if (lines.length === 0) return undefined
  // With no separator each line is a name, the first one included.
  if (count(delimiter) === 0) return { headers: ['Name'], rows: lines.map((Name) => ({ Name })) }

  // Each line is parsed by itself, so a quoted cell can hold the separator but not a line break.
  const table = lines.map((line) =>
    readCsvLines(line.replace(/([,;|\t]) +"/g, '$1"'), delimiter)[0]!.map((cell) => cell.trim()),
  )
  const [first = []] = table
  const named = isHeader(first)
  const headers = named ? first : standardHeaders(first.length)
  // Short rows are filled up with blanks, and cells beyond the headers are dropped.
  const rows = table
    .slice(named ? 1 : 0)
    .filter((cells) => cells.some(Boolean))
    .map((cells) => Object.fromEntries(headers.map((header, i) => [header, cells[i] ?? ''])))
  return rows.length > 0 ? { headers, rows, delimiter } : undefined
}
