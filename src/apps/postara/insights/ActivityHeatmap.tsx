/*
 * Shows how much mail each day saw as a grid of coloured cells, with totals above it and a colour
 * scale below. In demo mode the figures come from demoFigures, otherwise from figuresQuery, and
 * activityOf arranges them by weekday row and week column. The arrays days and values share the
 * same row and column indexes, which is how a cell's description finds the date that belongs to
 * its count.
 */
import { useQuery } from '@tanstack/react-query'
import { Card } from '#core/ui/Card.tsx'
import { HeatGrid } from '#core/ui/HeatGrid.tsx'
import { type Day, localToday } from '#lib/day.ts'
import { demoFigures } from '../demo/demoFigures.ts'
import { useMailAccounts } from '../records/accounts.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { activityOf } from './activity.ts'
import { figuresQuery } from './figures.ts'

/** How much mail each day of the last weeks brought and took. */
export function ActivityHeatmap() {
  const { t, locale } = useMailLocale()
  const { accountId, isOwn, demoMode } = useMailAccounts()
  // The span is fixed at 90 days, whatever period MailAnalytics has picked. The hook also runs in
  // demo mode, since hooks must be called in the same order on every render.
  const { data } = useQuery(figuresQuery(isOwn ? accountId : null, 90))
  const figures = demoMode ? demoFigures(90) : data
  // Nothing is drawn while the figures load or when they could not be fetched, so no message
  // appears here in either case.
  if (!figures) return null
  const { days, values, total, activeDays, busiest } = activityOf(figures.days, localToday())
  // A bare date would be parsed as UTC and could come out as the day before in zones west of it.
  // With a time and no zone it is read as local, and noon keeps clear of clock changes around
  // midnight.
  const write = (day: Day, options: Intl.DateTimeFormatOptions) =>
    new Date(`${day}T12:00:00`).toLocaleDateString(locale, options)
  const short = (day: Day) => write(day, { month: 'short', day: 'numeric' })
  // A month is named above the first week that begins in it.
  const months = days[0]!.map((day) => write(day, { month: 'short' }))
  // Each column is labelled only where its month differs from the one before: Jan, Jan, Feb gives
  // "Jan", "", "Feb". The first column has no predecessor, so it is labelled too.
  return (
    <Card className="grid gap-2 overflow-x-auto p-4">
      <h2 className="flex flex-wrap items-baseline gap-x-3 font-medium">
        {t('activity.heading')}
        <span className="ms-auto font-normal text-muted-foreground text-xs">
          {t('activity.total', { count: total })} · {t('activity.days', { count: activeDays })}
        </span>
      </h2>
      <HeatGrid
        label={t('activity.heading')}
        columns={months.map((month, at) => (month === months[at - 1] ? '' : month))}
        rows={values.map((row, at) => ({
          label: write(days[at]![0]!, { weekday: 'short' }),
          values: row,
        }))}
        describe={(row, column) =>
          `${short(days[row]![column]!)}: ${t('activity.total', { count: values[row]![column] ?? 0 })}`
        }
      />
      <p className="flex items-center gap-1 text-muted-foreground text-xs">
        <span className="me-auto">
          {t('activity.busiest', {
            day: busiest ? `${short(busiest.day)} (${busiest.count})` : '-',
          })}
        </span>
        {t('activity.less')}
        {[0, 30, 60, 100].map((share) => (
          <span
            key={share}
            aria-hidden
            className="size-3 rounded-sm"
            style={{ background: `color-mix(in oklab, var(--primary) ${share}%, var(--accent))` }}
          />
        ))}
        {t('activity.more')}
      </p>
    </Card>
  )
}
