/*
 * Turns a pasted list of holders into typed rows and a list of issues, and checks and sums up the
 * figures for the import. parseRosterPaste finds the separator and the header, settles one decimal
 * mark for the list and then reads line by line, using parseImportAmount for the figures. Problems
 * are collected rather than thrown: a small mistake leaves the field null and keeps the row, while
 * a missing name or a duplicate drops it. checkRowNumbers applies the limits of the company's
 * tables to a row's figures, and formatImportSummary words the final counts.
 */
import { detectDelimiter, readCsvLines } from '#lib/csv.ts'
import { isEmail, normalizeEmail } from '#lib/email.ts'
import { habitsBy, settleConventions } from '#lib/tables/conventions.ts'
import { type DecimalMark, provenDecimalMark, readNumber } from '#lib/tables/numberText.ts'
import { nameKey } from '#lib/text.ts'
import { holderHeaders } from '../holderHeaders.ts'
import { isStakeholderType, type StakeholderType } from '../stakeholderTypes.ts'
import { isTotalLine, refusedAmount, refusedCount, withoutShareWord } from '../tableLimits.ts'

export interface PasteImportRow {
  /** Of the data lines, the first being 1. */
  line: number
  name: string
  /**
   * Null also where the address was invalid; the issue list then holds its text.
   */
  email: string | null
  /** Null where the list names none that is known. */
  type: StakeholderType | null
  /**
   * Null if the cell was blank or unreadable, which differs from a stated 0.
   */
  shares: number | null
  invested_amount: number | null
  ownership_percent: null
  share_class: null
  notes: string | null
}

type RosterKey = 'name' | 'email' | 'type' | 'shares' | 'invested_amount'

export interface ImportIssue {
  line: number
  /** What the row looks like. */
  raw: string
  reason: string
  /**
   * Missing where the issue concerns the whole line, as with a duplicate or empty input.
   */
  field?: RosterKey
}

const fixedOrder = ['name', 'email', 'type', 'shares', 'invested_amount', 'notes']

const lowered = (headers: readonly string[]) => headers.map((header) => header.toLowerCase())

/**
 * Kept in lower case because the header cells are lowered before they are looked up.
 */
const synonyms: Record<string, string[]> = {
  name: ['name', ...lowered(holderHeaders.name)],
  email: ['email', 'e-mail', ...lowered(holderHeaders.email)],
  type: ['type', ...lowered(holderHeaders.type)],
  shares: ['shares', ...lowered(holderHeaders.shares)],
  invested_amount: ['invested_amount', 'invested', ...lowered(holderHeaders.invested)],
  notes: ['notes', 'note', 'comment', 'comments'],
}

/**
 * An unknown header stays as it is, so that it still holds its place and the columns after it
 * don't shift.
 */
const keyOfHeader = (header: string) =>
  Object.entries(synonyms).find(([, texts]) => texts.includes(header))?.[0] ?? header

/** An amount as people write it. Nothing is an empty one, and what is unclear or below zero an error. */
export function parseImportAmount(
  text: string,
  decimal?: DecimalMark,
): { value: number | null; error?: string } {
  const trimmed = text.trim()
  const proven = provenDecimalMark(trimmed)
  // The list's own mark goes first. Without one, a comma counts as decimal only if the text proves
  // it, as in "1.000,50"; otherwise the point does.
  const value = readNumber(trimmed, decimal ?? (proven === ',' ? ',' : '.'))
  // Undefined means unreadable, whereas null means blank and is passed on without an error.
  if (value === undefined) return { value: null, error: `not a valid number ("${trimmed}")` }
  if (value !== null && value < 0) {
    return { value: null, error: `negative value not allowed ("${trimmed}")` }
  }
  return { value }
}

export function parseRosterPaste(text: string): {
  rows: PasteImportRow[]
  errors: ImportIssue[]
  headers: string[]
} {
  const lines = text.trimEnd().split(/\r?\n/)
  if (!text.trim()) {
    return { rows: [], errors: [{ line: 0, raw: '', reason: 'Empty input' }], headers: [] }
  }
  const delimiter = detectDelimiter(text)
  // People put a blank before a quote, where files don't.
  const cellsOf = (line: string) =>
    (readCsvLines(line.replace(/([,;|\t]) +"/g, '$1"'), delimiter)[0] ?? []).map((cell) =>
      cell.trim(),
    )

  const first = cellsOf(lines[0] ?? '').map((cell) => cell.toLowerCase())
  // A first line is a header only if one of its cells means the name. Otherwise it is read as a
  // holder.
  const hasHeader = first.map(keyOfHeader).includes('name')
  const headers = hasHeader ? first.map(keyOfHeader) : fixedOrder
  const data = (hasHeader ? lines.slice(1) : lines).map((line) => ({ line, cells: cellsOf(line) }))
  // Settled over the data lines together, with the separator as a hint, since a lone "1.500" could
  // be read either way.
  const { decimal } = settleConventions(
    data.map(({ cells }) => cells),
    habitsBy(delimiter),
  )

  const rows: PasteImportRow[] = []
  const errors: ImportIssue[] = []
  const seen = new Set<string>()
  for (const [index, { line, cells }] of data.entries()) {
    // Skipped without an issue, but the index goes on counting, so the reported numbers still fit
    // the user's list.
    if (!cells.some(Boolean)) continue
    const raw = line.length > 120 ? `${line.slice(0, 117)}…` : line
    const complain = (reason: string, field?: RosterKey) =>
      errors.push({ line: index + 1, raw, reason, ...(field && { field }) })
    // A column that the list lacks has index -1 and reads as blank, as does a cell beyond the end
    // of a short line.
    const cell = (key: string) => cells[headers.indexOf(key)] ?? ''
    const amount = (key: 'shares' | 'invested_amount', label: string) => {
      const text = key === 'shares' ? withoutShareWord(cell(key)) : cell(key)
      const { value, error } = parseImportAmount(text, decimal)
      if (error) complain(`${label} ${error}`, key)
      return value
    }

    const name = cell('name')
    if (!name) {
      complain('Missing name', 'name')
      continue
    }
    const email = cell('email')
    const hasEmail = isEmail(email)
    if (email && !hasEmail) complain(`Invalid email "${email}"`, 'email')
    const type = cell('type').toLowerCase()
    if (type && !isStakeholderType(type)) {
      complain(`Unknown type "${type}" — falling back to inferred`, 'type')
    }
    // Imported as a holder, the last line of many lists would double the company.
    if (isTotalLine(name)) complain('Looks like a total, not a holder', 'name')
    const shares = amount('shares', 'Shares')
    const invested = amount('invested_amount', 'Invested')

    // The same name with two valid addresses makes two people. An invalid address counts as none,
    // so "Ada" with "ada" as address and a bare "ada" share one key.
    const key = `${nameKey(name)}|${hasEmail ? normalizeEmail(email) : ''}`
    if (seen.has(key)) {
      complain('Duplicate of an earlier row in this file')
      continue
    }
    seen.add(key)
    rows.push({
      line: index + 1,
      name,
      email: hasEmail ? email : null,
      type: isStakeholderType(type) ? type : null,
      shares,
      invested_amount: invested,
      ownership_percent: null,
      share_class: null,
      notes: cell('notes') || null,
    })
  }
  return { rows, errors, headers }
}

/** The figures to write; what the company's tables would refuse is a mistake in its row. */
export function checkRowNumbers(
  row: Pick<PasteImportRow, 'shares' | 'invested_amount'>,
  line: number,
  raw: string,
): { ok: boolean; sharesNum: number; investedNum: number; errors: ImportIssue[] } {
  // Blank figures are written as 0.
  const [sharesNum, investedNum] = [row.shares ?? 0, row.invested_amount ?? 0]
  const issue = (field: RosterKey, reason: string): ImportIssue => ({ line, raw, field, reason })
  // Reports the first mistake found, shares before the invested amount. The limits are looked at
  // only once both figures are known to be finite.
  const mistake = !Number.isFinite(sharesNum)
    ? issue('shares', 'Shares is not a number')
    : !Number.isFinite(investedNum)
      ? issue('invested_amount', 'Invested amount is not a number')
      : refusedCount(sharesNum)
        ? issue('shares', `Shares: ${refusedCount(sharesNum)}`)
        : refusedAmount(investedNum)
          ? issue('invested_amount', `Invested amount: ${refusedAmount(investedNum)}`)
          : undefined
  return { ok: !mistake, sharesNum, investedNum, errors: mistake ? [mistake] : [] }
}

export interface ImportCounts {
  created: number
  updated: number
  skippedNoChange: number
  skippedUnnamed: number
  failed: number
}

export function formatImportSummary(counts: ImportCounts): string {
  // With 3 created and 1 failed this gives "3 added · 1 failed".
  const parts = [
    [counts.created, 'added'],
    [counts.updated, 'merged'],
    [counts.skippedNoChange, 'unchanged'],
    [counts.skippedUnnamed, 'unnamed'],
    [counts.failed, 'failed'],
  ].flatMap(([count, word]) => (count ? [`${count} ${word}`] : []))
  return parts.join(' · ') || 'no changes'
}
