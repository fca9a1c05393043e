import { percentOfWhole } from '../../number.ts'
import type { Figures } from '../figures.ts'

export const metricCategories = {
  volume: 'Volume',
  performance: 'Performance',
  signers: 'Signers',
  compliance: 'Compliance',
} as const

export type MetricCategory = keyof typeof metricCategories

interface Metric {
  id: string
  label: string
  category: MetricCategory
  description: string
}

const metric = (
  id: string,
  label: string,
  category: MetricCategory,
  description: string,
): Metric => ({ id, label, category, description })

/** Everything that a report can tell, in the order in which it does. */
export const reportMetrics: readonly Metric[] = [
  metric('total_docs', 'Total Documents', 'volume', 'Count of all documents in period'),
  metric('docs_sent', 'Documents Sent', 'volume', 'Documents sent for signature'),
  metric('docs_completed', 'Documents Completed', 'volume', 'Successfully signed documents'),
  metric('signed_pdfs', 'Signed PDFs', 'volume', 'Completed documents with embedded signatures'),
  metric(
    'signed_pdf_rate',
    'Signed PDF Rate',
    'volume',
    'Percentage of completed docs with signed PDFs',
  ),
  metric('docs_declined', 'Documents Declined', 'volume', 'Declined or rejected documents'),
  metric('docs_expired', 'Documents Expired', 'volume', 'Documents past expiry'),
  metric('completion_rate', 'Completion Rate', 'performance', 'Percentage completed vs sent'),
  metric(
    'avg_turnaround',
    'Avg Turnaround Time',
    'performance',
    'Average days to complete signing',
  ),
  metric(
    'avg_response',
    'Avg Response Time',
    'performance',
    'Time from send to first signer action',
  ),
  metric('reminder_rate', 'Reminder Rate', 'performance', 'Average reminders per document'),
  metric('total_signers', 'Total Signers', 'signers', 'Unique signers in period'),
  metric(
    'signer_completion',
    'Signer Completion Rate',
    'signers',
    'Percentage of signers who completed',
  ),
  metric('top_signers', 'Top Signers', 'signers', 'Most active signers ranked'),
  metric('repeat_signers', 'Repeat Signers', 'signers', 'Signers with multiple documents'),
  metric('audit_events', 'Audit Events', 'compliance', 'Total audit trail events'),
  metric(
    'identity_verifications',
    'Identity Verifications',
    'compliance',
    'KBA and ID checks performed',
  ),
  metric('geo_distribution', 'Geographic Distribution', 'compliance', 'Signer locations breakdown'),
]

const percent = (part: number, whole: number) => `${percentOfWhole(part, whole).toFixed(1)}%`
const inDays = (days: number | null) => (days === null ? '—' : `${days.toFixed(1)} days`)

/** A metric's value over everything that the database has counted; a ranking has its own table. */
export function metricValue(id: string, figures: Figures): string | number {
  const { made, sent, statuses, signers, signedPdfs } = figures
  const completed = statuses.completed ?? 0
  const values: Record<string, string | number> = {
    total_docs: made,
    docs_sent: sent,
    docs_completed: completed,
    signed_pdfs: signedPdfs,
    signed_pdf_rate: percent(signedPdfs, completed),
    docs_declined: statuses.declined ?? 0,
    docs_expired: statuses.expired ?? 0,
    completion_rate: percent(figures.sentCompleted, sent),
    avg_turnaround: inDays(figures.turnaroundDays),
    avg_response: inDays(figures.firstActionDays),
    reminder_rate: (sent > 0 ? signers.reminders / sent : 0).toFixed(1),
    total_signers: figures.people,
    signer_completion: percent(signers.signed, signers.asked),
    top_signers: figures.topPeople[0]?.name ?? '—',
    repeat_signers: figures.repeatPeople,
    audit_events: figures.events,
    identity_verifications: figures.identityChecks,
    geo_distribution: Object.keys(figures.places).filter((place) => place !== 'Unknown').length,
  }
  return values[id] ?? '—'
}
