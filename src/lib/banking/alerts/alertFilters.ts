import { addDays, type Day, monthNames } from '../../day.ts'
import { readObject, readOneOf, readText } from '../../read.ts'
import {
  type ArchiveAlert,
  alertSeverities,
  alertStatuses,
  slaStateOf,
  slaStates,
} from './archiveAlerts.ts'

export const datePresets = {
  today: 'Today',
  yesterday: 'Yesterday',
  last7: 'Last 7 days',
  last30: 'Last 30 days',
  this_month: 'This month',
  last_month: 'Last month',
  ytd: 'This year',
}
export type DatePreset = keyof typeof datePresets
const presetIds = Object.keys(datePresets) as DatePreset[]

export interface AlertFilters {
  status: string
  severity: string
  sla: string
  search: string
  fromDate: Day | null
  toDate: Day | null
  datePreset: DatePreset | null
}

export const noAlertFilters: AlertFilters = {
  status: 'all',
  severity: 'all',
  sla: 'all',
  search: '',
  fromDate: null,
  toDate: null,
  datePreset: null,
}

const utcDay = (moment: Date): Day => moment.toISOString().slice(0, 10)

export function resolveDatePreset(preset: DatePreset, now = new Date()) {
  const today = utcDay(now)
  const month = `${today.slice(0, 7)}-01`
  const endOfLastMonth = addDays(month, -1)
  const ranges: Record<DatePreset, [Day, Day]> = {
    today: [today, today],
    yesterday: [addDays(today, -1), addDays(today, -1)],
    last7: [addDays(today, -6), today],
    last30: [addDays(today, -29), today],
    this_month: [month, today],
    last_month: [`${endOfLastMonth.slice(0, 7)}-01`, endOfLastMonth],
    ytd: [`${today.slice(0, 4)}-01-01`, today],
  }
  const [fromDate, toDate] = ranges[preset]
  return { fromDate, toDate }
}

const isDayText = (value: unknown): value is Day =>
  typeof value === 'string' && /^\d{4}-\d{2}-\d{2}$/.test(value)

/** The days that count, the earlier one first. */
function rangeOf({ fromDate, toDate, datePreset }: AlertFilters, now: Date) {
  const given = datePreset ? resolveDatePreset(datePreset, now) : { fromDate, toDate }
  const from = isDayText(given.fromDate) ? given.fromDate : null
  const to = isDayText(given.toDate) ? given.toDate : null
  return from && to && from > to ? { from: to, to: from } : { from, to }
}

export function filterArchiveAlerts<Alert extends ArchiveAlert>(
  alerts: readonly Alert[],
  filters: AlertFilters,
  now = new Date(),
): Alert[] {
  const sought = filters.search.trim().toLowerCase()
  const { from, to } = rangeOf(filters, now)
  return alerts.filter((alert) => {
    const day = utcDay(new Date(Date.parse(alert.created_at) || 0))
    return (
      (filters.status === 'all' || filters.status === alert.status) &&
      (filters.severity === 'all' || filters.severity === alert.severity) &&
      `${alert.message} ${alert.resolution_note ?? ''}`.toLowerCase().includes(sought) &&
      (!from || day >= from) &&
      (!to || day <= to) &&
      (!filters.sla || filters.sla === 'all' || filters.sla === slaStateOf(alert, now))
    )
  })
}

export function summarizeArchiveAlerts(alerts: readonly ArchiveAlert[], now = new Date()) {
  const count = (test: (alert: ArchiveAlert) => boolean) => alerts.filter(test).length
  const states = alerts.map((alert) => slaStateOf(alert, now))
  return {
    total: alerts.length,
    open: count(({ status }) => status === 'open'),
    acknowledged: count(({ status }) => status === 'acknowledged'),
    autoHealed: count(({ status }) => status === 'auto_healed'),
    resolved: count(({ status }) => status === 'resolved'),
    critical: count(({ severity }) => severity === 'critical'),
    slaBreached: states.filter((state) => state === 'breached').length,
    slaPending: states.filter((state) => state === 'pending').length,
    slaMet: states.filter((state) => state === 'met').length,
  }
}

/** Valid filters out of whatever was stored. */
export function sanitizeAlertFilters(stored: unknown): AlertFilters {
  const from = readObject(stored)
  const day = (value: unknown) => (isDayText(value) ? value : null)
  return {
    status: readOneOf(from.status, ['all', ...alertStatuses], 'all'),
    severity: readOneOf(from.severity, ['all', ...alertSeverities], 'all'),
    sla: readOneOf(from.sla, ['all', ...slaStates], 'all'),
    search: readText(from.search, '').slice(0, 200),
    fromDate: day(from.fromDate),
    toDate: day(from.toDate),
    datePreset: presetIds.find((id) => id === from.datePreset) ?? null,
  }
}

function dayText(day: Day): string {
  const [year, month, date] = day.split('-')
  return `${monthNames[Number(month) - 1]?.slice(0, 3)} ${Number(date)}, ${year}`
}

export function describeDateRange(filters: AlertFilters, now = new Date()) {
  const { from: fromDate, to: toDate } = rangeOf(filters, now)
  const presetId = filters.datePreset
  const [from, to] = [fromDate && dayText(fromDate), toDate && dayText(toDate)]
  const summary =
    from && to
      ? from === to
        ? from
        : `${from} – ${to}`
      : from
        ? `From ${from}`
        : to
          ? `Through ${to}`
          : null
  return { fromDate, toDate, presetId, presetLabel: presetId && datePresets[presetId], summary }
}

/** The filters that leave something out, by name. */
export function activeFilters(filters: AlertFilters, now?: Date) {
  const { presetLabel, summary } = describeDateRange(filters, now)
  const search = filters.search.trim()
  return [
    ...(['status', 'severity', 'sla'] as const).flatMap((key) =>
      filters[key] && filters[key] !== 'all' ? [`${key}=${filters[key]}`] : [],
    ),
    ...(search ? [`search="${search}"`] : []),
    ...(presetLabel || summary ? [`date=${presetLabel ?? summary}`] : []),
  ]
}

export function buildFilterSummaryText({
  companyName,
  filters,
  totalRows,
  filteredRows,
  generatedAt,
}: {
  companyName: string
  filters: AlertFilters
  totalRows: number
  filteredRows: number
  generatedAt: Date
}): string {
  const active = activeFilters(filters, generatedAt)
  const { summary, presetLabel } = describeDateRange(filters, generatedAt)
  return [
    `Fiscora Archive Alerts — ${companyName.trim() || '(unknown company)'}`,
    `Generated: ${generatedAt.toISOString()}`,
    `Showing ${filteredRows} of ${totalRows} ${totalRows === 1 ? 'alert' : 'alerts'}`,
    active.length === 0 ? 'Filters: none' : `Filters (${active.length}): ${active.join(', ')}`,
    ...(active.length > 0 && summary && presetLabel ? [`Window: ${summary}`] : []),
  ].join('\n')
}
