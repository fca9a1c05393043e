/*
 * Lists the alerts of the current round as cards, each with a button that opens the place where
 * the matter is handled. `computeWarRoomAlerts` decides which alerts there are and in what order;
 * this component only adds the destination, which it looks up by the alert's id. With no alerts, a
 * note stands in place of the list.
 */
import { CircleCheck } from 'lucide-react'
import { useMemo } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useFundraiseState } from '../records/fundraise.ts'
import { computeWarRoomAlerts } from './computeWarRoomAlerts.ts'

/** Where each alert is dealt with. */
const places: Record<string, [place: string, label: string]> = {
  stale: ['health/relationships', 'See who'],
  'no-ts': ['pipeline/board', 'Open the board'],
  close: ['closing/round_close_ops', 'Open the checklist'],
  pipeline: ['pipeline/investors', 'Open the list'],
  dd: ['dataroom/dd_center', 'Open the answers'],
}

/** What the round needs somebody to look at. */
export default function WarRoom() {
  // Only open investors are passed on, so somebody who has passed neither goes cold nor fills the
  // pipeline.
  const { openInvestors, progressPercent, now } = useFundraiseState()
  const { open } = useFrame()
  // `now` is a dependency because the result changes with time alone: an investor can go cold
  // without any row being touched.
  const alerts = useMemo(
    () => computeWarRoomAlerts(openInvestors, progressPercent, now),
    [openInvestors, progressPercent, now],
  )
  if (alerts.length === 0) {
    return (
      <EmptyState
        icon={CircleCheck}
        title="Nothing needs you"
        description="Investors going cold, a thin pipeline and a close at hand are told here."
        className="m-auto"
      />
    )
  }
  // The `after:` classes on the button stretch its clickable area beyond its label, over the
  // nearest positioned ancestor. The `relative` on the list item bounds that area to one entry;
  // without it, a button could reach over the others.
  return (
    <ul className="flex max-w-3xl flex-col gap-3">
      {alerts.map(({ id, icon: Icon, title, desc, level, color }) => {
        // The keys of `places` have to match the ids given out by `computeWarRoomAlerts`. All five
        // have an entry today, so the fallback to the dashboard only matters for an id that is
        // added there and not here.
        const [place, label] = places[id] ?? ['dashboard', 'Open']
        return (
          <li key={id} className="relative">
            <Card interactive className="flex items-center gap-4">
              <Icon aria-hidden className={cn('size-5 shrink-0', color)} />
              <div className="min-w-0 flex-1">
                <h2 className="font-medium">{title}</h2>
                <p className="text-muted-foreground">{desc}</p>
              </div>
              {level === 'warning' && <Badge tone="warning">Needs you</Badge>}
              <button
                type="button"
                className="shrink-0 text-primary text-xs after:absolute after:inset-0 after:rounded-lg"
                onClick={() => open(place)}
              >
                {label}
              </button>
            </Card>
          </li>
        )
      })}
    </ul>
  )
}
