import type { StoredEntry } from './timeEntries.ts'

/** An entry's own word for where it stands: billed goes before approved. */
export const entryStatus = (entry: StoredEntry): string =>
  entry.invoice_id ? 'billed' : entry.timer_started_at ? 'running' : entry.approval_status
