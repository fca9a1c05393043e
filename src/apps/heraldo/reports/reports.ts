/*
 * Defines, generates, saves and reads newsletter reports. A report's `config` holds the widgets it
 * shows, while its figures are worked out by a database function. Both are untyped here, so
 * `readWidgets` and `readSnapshot` turn them into complete shapes, with a default for what is
 * missing. `metricText` then takes such a snapshot and writes one figure of it as text. Saving
 * goes the other way: `saveReport` merges the edited widgets into those stored at that moment.
 */
import type { Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { writeFigure, writeMoney } from '#core/ui/notation.ts'
import { mergeBlocks } from '#lib/marketing/mergeBlocks.ts'
import { percent, type SendCounts } from '#lib/marketing/rates.ts'
import { isObject, readList, readNumber, readObject, readText } from '#lib/read.ts'
import { saveOver } from '../records/saveOver.ts'

export type Report = Row<'heraldo_reports'>

export const reports = defineRecords({
  table: 'heraldo_reports',
  key: 'heraldo-reports',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
  messages: { added: 'Report created', updated: 'Report saved', removed: 'Report deleted' },
})

/**
 * The figures are worked out inside the database, so only the id is sent. `changes` names the
 * table whose rows are different afterwards.
 */
export const generateReport = (id: string) =>
  write({
    run: () => callDatabase('heraldo_generate_report', { p_id: id }),
    changes: ['heraldo_reports'],
    success: 'Report data generated',
  })

/** When a report's figures are renewed, by the workspace's clock. */
export const schedules = [
  { value: '0 8 * * *', label: 'Each morning' },
  { value: '0 8 * * 1', label: 'Each Monday' },
  { value: '0 8 1 * *', label: 'On the first of a month' },
]

/**
 * Each value is also a key of `texts` in `metricText`. One that is added here alone would be shown
 * as “—”.
 */
export const metrics = [
  { value: 'total_sent', label: 'Sent' },
  { value: 'delivered', label: 'Delivered' },
  { value: 'open_rate', label: 'Open rate' },
  { value: 'click_rate', label: 'Click rate' },
  { value: 'bounce_rate', label: 'Bounce rate' },
  { value: 'unsubscribe_rate', label: 'Unsubscribe rate' },
  { value: 'campaigns_sent', label: 'Campaigns sent' },
  { value: 'subscribers', label: 'Readers' },
  { value: 'engagement_score', label: 'Engagement score' },
  { value: 'revenue', label: 'Earned' },
]

/**
 * These values are stored in a report's config, and `readWidgets` passes a stored type on without
 * comparing it with this list. Renaming one therefore leaves saved widgets with a type that is no
 * longer listed.
 */
export const widgetTypes = [
  { value: 'kpi', label: 'Figure', description: 'One metric, large' },
  { value: 'bar_chart', label: 'Bar Chart', description: 'Opens of each campaign' },
  { value: 'line_chart', label: 'Line Chart', description: 'Open and click rates in time' },
  { value: 'pie_chart', label: 'Distribution', description: 'Mails by campaign' },
  { value: 'table', label: 'Campaign Table', description: 'Every campaign in a row' },
  { value: 'funnel', label: 'Conversion Funnel', description: 'From sent to clicked' },
]

export const widgetSizes = [
  { value: 'sm', label: 'Small (1 col)' },
  { value: 'md', label: 'Medium (2 cols)' },
  { value: 'lg', label: 'Large (3 cols)' },
  { value: 'full', label: 'Full Width (4 cols)' },
]

export interface Widget {
  id: string
  type: string
  title: string
  /**
   * One of the values in `metrics`. The charts and the table of the standard set leave it empty;
   * their figures name one.
   */
  metric: string
  size: string
}

/** What a report begins with. */
const standard: Widget[] = [
  ...['total_sent', 'open_rate', 'click_rate', 'bounce_rate'].map((metric) => ({
    id: metric,
    type: 'kpi',
    title: '',
    metric,
    size: 'sm',
  })),
  { id: 'line', type: 'line_chart', title: '', metric: '', size: 'md' },
  { id: 'funnel', type: 'funnel', title: '', metric: '', size: 'md' },
  { id: 'table', type: 'table', title: '', metric: '', size: 'full' },
]

/**
 * Entries that aren't objects are dropped before places are counted, so a widget without an id
 * gets its place among the remaining ones: in [null, {}] the second entry becomes “0”. Such an id
 * holds only while the order stays the same.
 */
export function readWidgets(config: unknown): Widget[] {
  const stored = readList(readObject(config).widgets)
    .filter(isObject)
    .map((widget, place) => ({
      id: readText(widget.id, String(place)),
      type: readText(widget.type, ''),
      title: readText(widget.title, ''),
      metric: readText(widget.metric, 'total_sent'),
      size: readText(widget.size, 'md'),
    }))
  // An empty list counts as nothing built. A report saved without widgets therefore opens with the
  // standard ones again.
  return stored.length ? stored : standard
}

/** Saves how a report looks, together with what colleagues changed in it since its widgets were `opened`. */
export const saveReport = (
  { id }: Report,
  opened: readonly Widget[],
  widgets: readonly Widget[],
  schedule: string,
) =>
  write({
    // `config` comes from `saveOver`, not from the report that was passed in. `readWidgets` gives
    // it the shape that `opened` and `widgets` have, so that the merge compares like with like. An
    // empty schedule turns renewal off and stores null; '0 8 * * 1' turns it on.
    run: () =>
      saveOver('heraldo_reports', id, ({ config }) => ({
        config: { widgets: mergeBlocks(opened, widgets, readWidgets(config)).blocks } as never,
        is_scheduled: schedule !== '',
        schedule_cron: schedule || null,
      })),
    changes: ['heraldo_reports'],
    success: 'Report saved',
  })

/**
 * Serves a single campaign as well as the totals, since both carry the same keys. Anything that
 * isn't an object, or lacks a key, ends up as zeros. Complaints aren't read from the data and are
 * set to 0 to complete `SendCounts`.
 */
const readCounts = (value: unknown): SendCounts => {
  const of = (key: string) => readNumber(readObject(value)[key], 0)
  return {
    sent: of('sent'),
    delivered: of('delivered'),
    opened: of('opened'),
    clicked: of('clicked'),
    bounced: of('bounced'),
    unsubscribed: of('unsubscribed'),
    complained: 0,
  }
}

export interface ReportRow extends SendCounts {
  id: string
  name: string
  status: string
  sentAt: string
  openRate: number
  clickRate: number
}

export interface Snapshot {
  rows: ReportRow[]
  totals: SendCounts
  /**
   * Stays unread until `metricText` picks a value, because there a missing figure must differ from
   * a zero.
   */
  readers: Record<string, unknown>
  /**
   * A list and not one sum, since amounts in different currencies can't be added up.
   */
  revenue: { currency: string; amount: number }[]
}

/** A report's figures as they were when they were written. */
export function readSnapshot(data: unknown): Snapshot | undefined {
  // Without an object there are no figures at all, which callers can tell from a snapshot whose
  // counts are 0.
  if (!isObject(data)) return undefined
  const rows = readList(data.campaigns)
    .filter(isObject)
    .map((row) => ({
      id: readText(row.id, ''),
      name: readText(row.name, ''),
      status: readText(row.status, ''),
      sentAt: readText(row.sent_at, ''),
      openRate: readNumber(row.open_rate, 0),
      clickRate: readNumber(row.click_rate, 0),
      ...readCounts(row),
    }))
  const revenue = readList(data.revenue)
    .filter(isObject)
    .map(({ currency, amount }) => ({
      currency: readText(currency, ''),
      amount: readNumber(amount, 0),
    }))
  return { rows, totals: readCounts(data.totals), readers: readObject(data.readers), revenue }
}

/** A metric of a report as people read it. */
export function metricText(metric: string, { rows, totals, readers, revenue }: Snapshot): string {
  // A 0 is a real figure and is written as one; a null, a text or a missing value becomes a dash.
  const known = (value: unknown) => (typeof value === 'number' ? writeFigure(value) : '—')
  const { sent, delivered, opened, clicked, bounced, unsubscribed } = totals
  // Opens and clicks are measured against delivered mails, bounces and unsubscribes against sent
  // ones. With 200 sent, 160 delivered, 40 opened and 10 bounced, the open rate is 40 of 160 and
  // the bounce rate 10 of 200. Campaigns count as sent once at least one mail has left.
  const texts: Record<string, string> = {
    total_sent: writeFigure(sent),
    delivered: writeFigure(delivered),
    open_rate: `${percent(opened, delivered)}%`,
    click_rate: `${percent(clicked, delivered)}%`,
    bounce_rate: `${percent(bounced, sent)}%`,
    unsubscribe_rate: `${percent(unsubscribed, sent)}%`,
    campaigns_sent: String(rows.filter((row) => row.sent > 0).length),
    subscribers: known(readers.subscribers),
    engagement_score: known(readers.engagement_score),
    revenue: revenue.map(({ currency, amount }) => writeMoney(amount, currency)).join(' · '),
  }
  // `||` and not `??`, because a report without revenue joins to an empty text, which should also
  // be a dash. A count of 0 is the text “0” here and passes.
  return texts[metric] || '—'
}
