/*
 * Turns the list of suppressed addresses and domains into a CSV and back, and sums it up in
 * sentences. Reading has two ways in, and the first row decides: with the exact header that the
 * writer uses, each row speaks for itself, otherwise the whole text is taken as pasted values.
 */
import { readCsv, writeCsv } from '#lib/csv.ts'
import type { Suppression } from '../records/audiences.ts'

export const suppressionReasons: Record<string, string> = {
  manual: 'Added by hand',
  unsubscribed: 'Unsubscribed',
  complaint: 'Reported as spam',
  hard_bounce: 'Doesn’t exist',
  legal: 'Asked to be forgotten',
}

/** Addresses or domains as they were pasted, each once. */
const readEntries = (text: string): string[] => [
  ...new Set(text.split(/[\n,;]+/).flatMap((value) => value.trim().toLowerCase() || [])),
]

/**
 * Shared by writing and reading, and the rows are read by position. Changing a name or the order
 * here makes files written before count as pasted text.
 */
const columns = ['type', 'value', 'reason', 'notes', 'created_at']

export const suppressionFile = (rows: readonly Suppression[]): string =>
  writeCsv([
    columns,
    ...rows.map((row) => [row.entry_type, row.value, row.reason, row.notes, row.created_at]),
  ])

/** What was pasted, of one type and for one reason, or a file of ours, whose entries each say their own. */
export function readSuppressions(text: string, entry_type: string, reason: string) {
  const [header = [], ...rows] = readCsv(text.trim(), ',')
  if (header.join() !== columns.join()) {
    return readEntries(text).map((value) => ({ entry_type, value, reason, notes: null }))
  }
  // The `reason` of the row hides the parameter of the same name, so what was chosen for a paste
  // has no effect on a file. Rows without a value are dropped and empty notes become null.
  return rows.flatMap(([entry_type = '', value = '', reason = '', notes]) =>
    value ? { entry_type, value, reason, notes: notes || null } : [],
  )
}

interface Entry {
  entry_type: string
  value: string
  reason: string
  created_at: string
}

const roles = /^(info|admin|support|sales|noreply|webmaster)@/

/** What the list as a whole has to say. */
export function suppressionInsights(entries: readonly Entry[], now = Date.now()): string[] {
  const count = (holds: (entry: Entry) => boolean) => entries.filter(holds).length
  const bounces = count(({ reason }) => reason === 'hard_bounce')
  const complaints = count(({ reason }) => reason === 'complaint')
  const domains = count(({ entry_type }) => entry_type === 'domain')
  const shared = count(({ entry_type, value }) => entry_type === 'email' && roles.test(value))
  // An entry whose date can't be parsed gives NaN, which is not below seven days, so it isn't
  // counted.
  const fresh = count(({ created_at }) => now - Date.parse(created_at) < 7 * 86_400_000)
  // The limits are exclusive: ten hard bounces say nothing, eleven do.
  const notes = [
    bounces > 10 &&
      `${bounces} hard bounce suppressions — consider reviewing your list acquisition sources.`,
    complaints > 5 &&
      `${complaints} complaint-based suppressions detected. Review content and frequency to reduce complaints.`,
    domains > 0 && `${domains} domain(s) blocked — all emails to these domains will be suppressed.`,
    shared > 0 && `${shared} role-based addresses suppressed — good practice for deliverability.`,
    fresh > 20 && `${fresh} entries added in the last 7 days — monitor for unusual patterns.`,
  ].filter((note) => note !== false)
  return notes.length ? notes : ['Suppression list is well-maintained. No issues detected.']
}
