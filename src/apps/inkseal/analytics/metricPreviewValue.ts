import { writeFigure } from '#core/ui/notation.ts'
import type { SigningAuditEntry } from '../records/audit.ts'
import type { SigningDocument } from '../records/documents.ts'

type Dated = Pick<SigningDocument, 'status' | 'created_at' | 'completed_at'>

/**
 * A metric at a glance, from what the page holds anyway; "—" for those that only the database can count. The
 * finished report has them all.
 */
export function metricPreviewValue(
  id: string,
  agreements: readonly Dated[],
  entries: readonly Pick<SigningAuditEntry, 'id'>[],
): string {
  const count = (status: string) => agreements.filter((one) => one.status === status).length
  const sent = agreements.length - count('draft')
  switch (id) {
    case 'total_docs':
      return String(agreements.length)
    case 'docs_sent':
      return String(sent)
    case 'docs_completed':
      return String(count('completed'))
    case 'docs_declined':
      return String(count('declined'))
    case 'docs_expired':
      return String(count('expired'))
    case 'completion_rate':
      return sent > 0 ? `${((count('completed') / sent) * 100).toFixed(1)}%` : '0%'
    case 'avg_turnaround': {
      const days = agreements.flatMap(({ created_at, completed_at }) =>
        completed_at ? [(Date.parse(completed_at) - Date.parse(created_at)) / 86_400_000] : [],
      )
      const mean = days.reduce((sum, each) => sum + each, 0) / days.length
      return `${days.length > 0 ? mean.toFixed(1) : '—'} days`
    }
    case 'audit_events':
      return writeFigure(entries.length)
    default:
      return '—'
  }
}
