/*
 * Turns delivery figures and log rows into short notes for people. The order is fixed: success
 * rate, response time, worst address, then waiting deliveries. The rate line is always there once
 * figures exist; the others appear only past their thresholds.
 */
import type { WebhookLog, WebhookLogStats } from './webhooks.ts'

export interface HealthNote {
  text: string
  tone: 'success' | 'warning' | 'info'
}

/**
 * Text that doesn't parse as a URL is shown as it stands, where `new URL` would throw.
 */
const hostOf = (url: string) => (URL.canParse(url) ? new URL(url).hostname : url)

/** What stands out in the deliveries of a workspace. */
export function webhookHealthNotes(
  logs: readonly Pick<WebhookLog, 'status' | 'request_url'>[],
  stats: WebhookLogStats | undefined,
): HealthNote[] {
  if (!stats) return []
  const { total, success, avgResponseMs, pending } = stats
  // An empty log counts as 100%, which also avoids dividing by zero. Of 500 attempts, 490
  // successes give 98 and the success note, 489 give 97.8 and a warning.
  const rate = total ? (success / total) * 100 : 100
  const shown = rate.toFixed(1)
  const notes: HealthNote[] = [
    rate >= 98
      ? {
          tone: 'success',
          text: `Excellent delivery rate: ${shown}% of webhooks delivered successfully.`,
        }
      : {
          tone: 'warning',
          text:
            rate >= 90
              ? `Webhook success rate is ${shown}%. Some deliveries are failing — check endpoint health.`
              : `⚠️ Low success rate: ${shown}%. Multiple endpoints may be down or misconfigured.`,
        },
  ]
  // Exactly 5000 still gets the neutral note; 0, which also stands for no measured times, gets
  // none.
  if (avgResponseMs > 5000) {
    const text = `Average response time is ${avgResponseMs}ms — endpoints are slow. Consider async processing.`
    notes.push({ tone: 'warning', text })
  } else if (avgResponseMs > 0) {
    notes.push({ tone: 'info', text: `Average response time: ${avgResponseMs}ms.` })
  }

  const failures = new Map<string, number>()
  // Counted by full address, so two paths on one host are two entries, though the note names just
  // the host.
  for (const { status, request_url } of logs) {
    if (status === 'failed') failures.set(request_url, (failures.get(request_url) ?? 0) + 1)
  }
  // Of equals the first one stays in front.
  const [worst] = [...failures].sort(([, a], [, b]) => b - a)
  // `worst` is undefined when nothing failed.
  if (worst && worst[1] >= 3) {
    const text = `${hostOf(worst[0])} has ${worst[1]} failures — consider disabling or debugging this endpoint.`
    notes.push({ tone: 'warning', text })
  }
  if (pending > 0)
    notes.push({ tone: 'info', text: `${pending} events pending delivery or retry.` })
  return notes
}
