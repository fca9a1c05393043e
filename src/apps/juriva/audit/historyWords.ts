/*
 * Holds the words for a record's history: phrases that follow a person's name, and readable labels
 * for stored values. `writeHistory` ignores the field and looks only at the value; for one it
 * doesn't know it gives undefined, and `readAct` then writes the value itself.
 */
import { matterStatuses, practiceAreas } from '#lib/legal/practice.ts'

/** What somebody did, behind their name. */
export const historyWords: Readonly<Record<string, string>> = {
  opened: 'opened the matter',
  status_changed: 'changed the status of',
  assigned: 'handed over',
  noted: 'wrote a note in',
  added: 'entered the date',
  moved: 'moved the date',
  done: 'finished',
  reopened: 'reopened',
  found: 'found a conflict of',
  cleared: 'cleared the conflict of',
  waived: 'noted a waiver for',
  sent_to_sign: 'sent out to be signed',
  checked: 'checked',
  researched: 'asked the AI about',
  analysed: 'had the AI work on',
  reminded: 'sent a reminder of',
  written: 'wrote a message in',
  invoice_sent: 'sent an invoice for',
  invoice_credited: 'credited an invoice for',
  invoice_void: 'voided an invoice for',
  payment_received: 'entered a payment for',
}

/**
 * Statuses and practice areas share one table, so their keys must not overlap: on a clash the
 * practice area, spread last, would win.
 */
const labels: Record<string, string | undefined> = {
  ...Object.fromEntries(Object.entries(matterStatuses).map(([value, { label }]) => [value, label])),
  ...practiceAreas,
}

/** Statuses and practice areas as people know them; other values stand as they were stored. */
export const writeHistory = (_field: string, value: unknown): string | undefined =>
  typeof value === 'string' ? labels[value] : undefined
