import { chartColor } from '#core/ui/chartColor.ts'
import { percentOfWhole } from '#lib/number.ts'
import type { Figures } from '#lib/signing/figures.ts'
import { capitalize } from '#lib/text.ts'
import { documentStatusLook } from '../records/looks.ts'

export interface Slice {
  name: string
  value: number
  color: string
}

export interface KpiTrend {
  /** How much it has changed, in percent without a sign. */
  value: number
  /** Whether that is an improvement. */
  up: boolean
}

/** The chosen period in the words of its cards. */
export interface SigningAnalytics {
  total: number
  completed: number
  completionRate: number
  signedPdfCount: number
  signedPdfRate: number
  pending: number
  declined: number
  expired: number
  drafts: number
  avgTurnaround: number
  totalSigners: number
  signedSigners: number
  signerCompletionRate: number
  /** A text with one decimal. */
  avgReminders: string
  statusDistribution: Slice[]
  typeDistribution: Slice[]
  kpiTrends: Record<'total' | 'completionRate' | 'avgTurnaround' | 'pending' | 'declined', KpiTrend>
}

const slicesOf = (counts: Record<string, number>, label: (key: string) => string): Slice[] =>
  Object.entries(counts)
    .sort(([, a], [, b]) => b - a)
    .map(([key, value], i) => ({ name: label(key), value, color: chartColor(i) }))

/** Without anything to compare with, there is no trend. */
function trend(now: number, before: number, isMoreBetter: boolean): KpiTrend {
  const value = before > 0 ? Math.round((Math.abs(now - before) / before) * 100) : 0
  return { value, up: now > before === isMoreBetter }
}

/** Waiting for someone's signature, whether or not the first one has signed. */
export const pendingOf = ({ statuses }: Figures): number =>
  (statuses.sent ?? 0) + (statuses.pending ?? 0) + (statuses.in_progress ?? 0)

/** What a period says, compared with the one before. */
export function toSigningAnalytics(figures: Figures, before: Figures): SigningAnalytics {
  const { statuses, signers, signedPdfs, turnaroundDays } = figures
  const completed = statuses.completed ?? 0
  const rateOf = (each: Figures) => Math.round(percentOfWhole(each.sentCompleted, each.sent))
  return {
    total: figures.made,
    completed,
    completionRate: rateOf(figures),
    signedPdfCount: signedPdfs,
    signedPdfRate: Math.round(percentOfWhole(signedPdfs, completed)),
    pending: pendingOf(figures),
    declined: statuses.declined ?? 0,
    expired: statuses.expired ?? 0,
    drafts: statuses.draft ?? 0,
    avgTurnaround: turnaroundDays ?? 0,
    totalSigners: signers.asked,
    signedSigners: signers.signed,
    signerCompletionRate: Math.round(percentOfWhole(signers.signed, signers.asked)),
    avgReminders: (signers.asked > 0 ? signers.reminders / signers.asked : 0).toFixed(1),
    statusDistribution: slicesOf(statuses, (status) => documentStatusLook(status).label),
    typeDistribution: slicesOf(figures.types, (type) => capitalize(type.replaceAll('_', ' '))),
    kpiTrends: {
      total: trend(figures.made, before.made, true),
      completionRate: trend(rateOf(figures), rateOf(before), true),
      // Nothing completed yet is no fast turnaround.
      avgTurnaround: trend(
        turnaroundDays ?? 0,
        turnaroundDays ? (before.turnaroundDays ?? 0) : 0,
        false,
      ),
      pending: trend(pendingOf(figures), pendingOf(before), false),
      declined: trend(statuses.declined ?? 0, before.statuses.declined ?? 0, false),
    },
  }
}
