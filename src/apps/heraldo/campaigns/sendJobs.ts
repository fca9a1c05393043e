/**
 * Sums up send jobs in one pass: each known status is counted in one of five buckets, recipients
 * and results are added up, and running jobs add their speed. The delivery rate and the rounded
 * velocity follow once the totals are complete.
 */
interface Job {
  status: string
  total_recipients: number
  sent: number
  failed: number
  started_at: string | null
}

const buckets: Record<string, 'queued' | 'sending' | 'completed' | 'failed' | 'paused'> = {
  queued: 'queued',
  preparing: 'queued',
  sending: 'sending',
  completed: 'completed',
  failed: 'failed',
  cancelled: 'failed',
  paused: 'paused',
}

/** All sendings of a workspace in a few figures. */
export function summarizeSendJobs(jobs: readonly Job[], now = Date.now()) {
  const stats = {
    total: jobs.length,
    queued: 0,
    sending: 0,
    completed: 0,
    failed: 0,
    paused: 0,
    totalRecipients: 0,
    totalSent: 0,
    totalFailed: 0,
    avgDeliveryRate: 0,
    velocityPerMinute: 0,
  }
  let velocity = 0
  for (const { status, total_recipients, sent, failed, started_at } of jobs) {
    const bucket = buckets[status]
    // An unknown status counts in the total but in no bucket.
    if (bucket) stats[bucket] += 1
    stats.totalRecipients += total_recipients
    stats.totalSent += sent
    stats.totalFailed += failed
    const minutes = started_at ? (now - Date.parse(started_at)) / 60_000 : 0
    // A missing, present or future start is skipped, as dividing by it would give no usable speed.
    // 500 sent in 2 minutes adds 250.
    if (status === 'sending' && minutes > 0) velocity += sent / minutes
  }
  if (stats.totalRecipients > 0) {
    stats.avgDeliveryRate = (stats.totalSent / stats.totalRecipients) * 100
  }
  stats.velocityPerMinute = Math.round(velocity)
  return stats
}
