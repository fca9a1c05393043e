/*
 * Sets the figures of one month beside those of the month before, with arrows to step back through
 * the past. The state `back` picks the month; from it, one memo derives the snapshot of that
 * month, the three figures it is compared with, and its name. The running month is measured only
 * up to now, and the won and created counts before it are cut to the same length. The differences
 * go to DeltaIndicator, which colours them as good or bad.
 */
import {
  ChevronLeft,
  ChevronRight,
  CircleAlert,
  CircleCheck,
  type LucideIcon,
  Minus,
  Plus,
  TrendingDown,
  TrendingUp,
  Trophy,
} from 'lucide-react'
import { memo, type ReactNode, useMemo, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { StatCard } from '#core/ui/StatCard.tsx'
import { type Activity, byDeal, type Deal, percentOf } from '#lib/deals/deal.ts'
import {
  type Clock,
  closedIn,
  computeMonthSnapshot,
  isAtRiskDeal,
  isIn,
  isWon,
  monthText,
  standingAt,
  timesOf,
} from '#lib/deals/figures.ts'
import { capitalize } from '#lib/text.ts'
import { monthsAround } from '#lib/zone.ts'
import { useShortMoney } from '../parts/money.ts'
import { Panel } from './Panel.tsx'

interface MonthSnapshotPanelProps {
  deals: readonly Deal[]
  activities: readonly Activity[]
  clock: Clock
}

/** One month beside the one before it. */
export const MonthSnapshotPanel = memo(function MonthSnapshotPanel({
  deals,
  activities,
  clock,
}: MonthSnapshotPanelProps) {
  // Months back from the current one, 0 being the current. The two buttons keep it between 0 and
  // 23.
  const [back, setBack] = useState(0)
  const money = useShortMoney()
  // Keeps the activities of the given deals only. A deal without any adds an empty list and so
  // vanishes from the result.
  const own = useMemo(() => {
    const held = byDeal(activities)
    return deals.flatMap(({ id }) => held.get(id) ?? [])
  }, [deals, activities])
  const { month, before, name } = useMemo(() => {
    // The first two entries are read as the month before and the chosen one, in that order;
    // swapping them would turn every comparison around.
    const [former, chosen] = monthsAround(clock.zone, clock.now, back + 1)
    // A past month is looked at as of its last moment.
    const at = (to: number) => new Date(Math.min(clock.now.getTime(), to - 1))
    // On the second of a month, all of the month before would make every team look lazy.
    const elapsed = Math.min(clock.now.getTime(), chosen!.to) - chosen!.from
    // `to` is the first moment after a month, hence `to - 1` above for its last one. At noon on 10
    // March 9.5 days have passed, so February counts until noon on the 10th. On 31 March more time
    // has passed than February has, and the outer minimum stops at its end. A past month is set
    // against the whole month before it.
    const to = back > 0 ? former!.to : Math.min(former!.to, former!.from + elapsed)
    const stretch = { from: former!.from, to }
    // Won and created are counted over `stretch`, but deals at risk are a state and not a sum:
    // they are taken as the month before ended, even while the current month is still running.
    return {
      month: computeMonthSnapshot(deals, own, at(chosen!.to), clock.zone),
      before: {
        won: closedIn(deals, stretch).filter(isWon).length,
        created: deals.filter((deal) => isIn(stretch, timesOf(deal).created)).length,
        atRisk: standingAt(deals, at(former!.to).getTime()).filter((deal) =>
          isAtRiskDeal(deal, at(former!.to)),
        ).length,
      },
      name: monthText(chosen!.key),
    }
  }, [deals, own, clock, back])
  return (
    <Panel
      title={name}
      actions={
        <>
          <IconButton
            icon={ChevronLeft}
            size="icon-sm"
            label="Month before"
            disabled={back >= 23}
            onClick={() => setBack(back + 1)}
          />
          <IconButton
            icon={ChevronRight}
            size="icon-sm"
            label="Month after"
            disabled={back === 0}
            onClick={() => setBack(back - 1)}
          />
        </>
      }
    >
      <div className="grid grid-cols-2 gap-4 @2xl/view:grid-cols-4">
        <SnapshotStatTile
          icon={Trophy}
          label="Won"
          value={money(month.monthWonRevenue)}
          ink="text-success"
          subtext={
            <>
              {month.monthWonCount} deals{' '}
              <DeltaIndicator value={month.monthWonCount - before.won} />
            </>
          }
        />
        <SnapshotStatTile
          icon={Plus}
          label="New deals"
          value={writeFigure(month.monthCreatedCount)}
          ink="text-primary"
          subtext={<DeltaIndicator value={month.monthCreatedCount - before.created} />}
        />
        <SnapshotStatTile
          icon={CircleAlert}
          label="Deals at risk"
          value={writeFigure(month.atRiskCount)}
          ink="text-warning"
          subtext={
            <>
              {money(month.atRiskValue)}{' '}
              <DeltaIndicator value={month.atRiskCount - before.atRisk} invert />
            </>
          }
        />
        <SnapshotStatTile
          icon={CircleCheck}
          label="Activities done"
          value={`${percentOf(month.completedActivities, month.totalActivities)}%`}
          ink="text-foreground"
          subtext={`${writeFigure(month.completedActivities)} of ${writeFigure(month.totalActivities)}, all time`}
        />
      </div>
      <div className="grid grid-cols-2 gap-x-8 border-t pt-2 @2xl/view:grid-cols-4">
        {Object.entries(month.byPriority).map(([priority, count]) => (
          <SnapshotRow
            key={priority}
            label={`${capitalize(priority)} priority, open`}
            value={count}
          />
        ))}
      </div>
    </Panel>
  )
})

interface SnapshotStatTileProps {
  icon: LucideIcon
  label: string
  value: ReactNode
  /** The icon's colour. */
  ink: string
  subtext?: ReactNode
}

/**
 * Strips StatCard of its border, background and padding, because the tiles already stand inside a
 * Panel.
 */
const SnapshotStatTile = ({ subtext, ...props }: SnapshotStatTileProps) => (
  <StatCard {...props} detail={subtext} className="border-0 bg-transparent p-0" />
)

const SnapshotRow = ({ label, value }: { label: string; value: ReactNode }) => (
  <p className="flex justify-between gap-2 py-1 text-xs">
    <span className="truncate text-muted-foreground">{label}</span>
    <span className="tabular-nums">{value}</span>
  </p>
)

interface DeltaIndicatorProps {
  value: number
  suffix?: string
  /** Less is better. */
  invert?: boolean
}

/** A change against the month before, good or bad. This month is compared as far as it has come. */
export function DeltaIndicator({ value, suffix = '', invert }: DeltaIndicatorProps) {
  // Zero is neither good nor bad and is handled apart below. With `invert`, a change of -2 is
  // good, as for deals at risk.
  const isGood = invert ? value < 0 : value > 0
  // The arrow follows good or bad, not the sign: an inverted -2 gets the rising arrow in green
  // beside the text "-2".
  const Icon = value === 0 ? Minus : isGood ? TrendingUp : TrendingDown
  const ink = value === 0 ? 'text-muted-foreground' : isGood ? 'text-success' : 'text-destructive'
  // Only a plus has to be added by hand; a negative number brings its own minus, and zero has
  // neither.
  return (
    <span
      title="Against the month before, up to the same day"
      className={cn('inline-flex items-center gap-0.5 tabular-nums', ink)}
    >
      <Icon aria-hidden className="size-3" />
      {value > 0 && '+'}
      {value}
      {suffix}
    </span>
  )
}
