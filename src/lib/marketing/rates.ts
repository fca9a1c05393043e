/** What became of the mails of a campaign, a list of them or a span of time. */
export interface SendCounts {
  sent: number
  delivered: number
  opened: number
  clicked: number
  bounced: number
  unsubscribed: number
  complained: number
}

export const noSends: SendCounts = {
  sent: 0,
  delivered: 0,
  opened: 0,
  clicked: 0,
  bounced: 0,
  unsubscribed: 0,
  complained: 0,
}

/** Until when mails were sent whose opens and clicks can be compared. Alerts wait as long. */
export const settledUntil = (now = Date.now()): string =>
  new Date(now - 6 * 3_600_000).toISOString()

/** A share in percent with one decimal, halves up. */
export const percent = (part: number, whole: number): number =>
  Math.round((part / Math.max(whole, 1)) * 1000) / 10

export const sendRates = (counts: SendCounts) => ({
  openRate: percent(counts.opened, counts.delivered),
  clickRate: percent(counts.clicked, counts.delivered),
  bounceRate: percent(counts.bounced, counts.sent),
  unsubscribeRate: percent(counts.unsubscribed, counts.sent),
  clickToOpenRate: percent(counts.clicked, counts.opened),
})

export const sumCounts = (all: readonly SendCounts[]): SendCounts =>
  all.reduce(
    (sum, counts) => ({
      sent: sum.sent + counts.sent,
      delivered: sum.delivered + counts.delivered,
      opened: sum.opened + counts.opened,
      clicked: sum.clicked + counts.clicked,
      bounced: sum.bounced + counts.bounced,
      unsubscribed: sum.unsubscribed + counts.unsubscribed,
      complained: sum.complained + counts.complained,
    }),
    noSends,
  )
