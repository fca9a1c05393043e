import { writeCsv } from '#lib/csv.ts'
import { matchesSearch } from '#lib/text.ts'

export interface AuditEvent {
  created_at: string
  /** Who did it. */
  user: string
  action: string
  entity_type: string
  changes: unknown
}

/** The audit trail as a file, with the export itself as its first event. */
export function auditFile(events: readonly AuditEvent[], filter: string, now: string): string {
  const rows = events
    .map(({ created_at, user, action, entity_type, changes }) => [
      created_at,
      user,
      action,
      entity_type,
      JSON.stringify(changes ?? {}),
    ])
    .filter((row) => matchesSearch(filter, row))
  return writeCsv(
    [
      ['timestamp', 'user', 'action', 'entity', 'summary'],
      [now, 'system', 'export.requested', 'audit_trail', `filter=${filter.trim() || '*'}`],
      ...rows,
    ],
    { quoteAll: true },
  )
}
