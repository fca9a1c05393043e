import { useQuery } from '@tanstack/react-query'
import { ChartNoAxesColumn, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'
import { addDays, type Day, utcToday } from '#lib/day.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { shareFigures } from './chatLinks.ts'

interface ShareAnalyticsPanelProps {
  shareId: string
  /** Shown while no figures could be read. */
  fallbackViewCount?: number
}

/** How often a shared chat is read. */
export function ShareAnalyticsPanel({ shareId, fallbackViewCount }: ShareAnalyticsPanelProps) {
  const [isOpen, setOpen] = useState(false)
  const { data, error, isFetching, refetch } = useQuery({
    ...shareFigures(shareId),
    enabled: isOpen,
  })
  if (!isOpen) {
    return (
      <Button variant="outline" className="w-fit" onClick={() => setOpen(true)}>
        <ChartNoAxesColumn aria-hidden /> Show analytics
      </Button>
    )
  }
  return (
    <section className="flex flex-col gap-3 rounded-lg border p-3">
      <header className="flex items-center justify-between">
        <h3 className="font-medium">Analytics</h3>
        <IconButton
          icon={RefreshCw}
          size="icon-sm"
          label="Refresh analytics"
          busy={isFetching}
          onClick={() => refetch()}
        />
      </header>
      {isFetching && !data ? (
        <div className="grid h-32 place-items-center">
          <Spinner />
        </div>
      ) : (
        <>
          <dl className="grid grid-cols-3 gap-2">
            <Figure name="Total" value={data?.totalViews ?? fallbackViewCount ?? '–'} />
            <Figure name="Unique" value={data?.uniqueViewers ?? '–'} />
            <Figure name="Last view" value={data ? lastView(data.lastViewedAt) : '–'} />
          </dl>
          {error && !data && (
            <p role="alert" className="text-muted-foreground">
              The figures could not be read. Refresh to try again.
            </p>
          )}
          {data && <DailyViews daily={data.daily} />}
          <p className="text-muted-foreground text-xs">
            Unique viewers are approximated from anonymised, hashed IPs collected in the last 24
            hours of activity.
          </p>
        </>
      )}
    </section>
  )
}

const lastView = (at: string | undefined) => (at ? timeAgo(at, new Date()) : 'never')

const Figure = ({ name, value }: { name: string; value: string | number }) => (
  <div>
    <dt className="text-muted-foreground text-xs">{name}</dt>
    <dd className="truncate font-medium tabular-nums">{value}</dd>
  </div>
)

function DailyViews({ daily }: { daily: Record<string, unknown> }) {
  // The server counts days in UTC.
  const today = utcToday() as Day
  const days = Array.from({ length: 30 }, (_, i) => {
    const day = addDays(today, i - 29)
    return { day, views: Number(daily[day] ?? 0) }
  })
  const most = Math.max(1, ...days.map(({ views }) => views))
  return (
    <figure aria-label="Views per day, last 30 days">
      <div className="flex h-16 items-end gap-px">
        {days.map(({ day, views }) => (
          <span
            key={day}
            title={`${day} · ${views} view${views === 1 ? '' : 's'}`}
            style={{ height: `${Math.max(4, (views / most) * 100)}%` }}
            className="flex-1 rounded-t-xs bg-primary/60 hover:bg-primary"
          />
        ))}
      </div>
      <figcaption className="mt-1 flex justify-between text-muted-foreground text-xs">
        <span>30 days ago</span>
        <span>Today</span>
      </figcaption>
    </figure>
  )
}
