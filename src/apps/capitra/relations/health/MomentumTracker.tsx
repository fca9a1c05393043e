/*
 * Shows how much moved in each of six weeks as stacked bars, with figures for the latest week
 * above them. The open investors and the present time come from the fundraise state,
 * computeWeeklyMomentum sorts them into week buckets, and each bucket becomes one row. Bars and
 * totals read the same list of segments, and one scale spans the rows so that their lengths can be
 * compared.
 */
import { useMemo } from 'react'
import { Legend } from '#core/ui/Bar.tsx'
import { cn } from '#core/ui/cn.ts'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { Panel } from '#core/ui/Panel.tsx'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { useFundraiseState } from '../../records/fundraise.ts'
import { NoInvestors } from '../NoInvestors.tsx'
import { computeWeeklyMomentum, type WeekBucket } from './computeWeeklyMomentum.ts'

/**
 * Sets the stacking order from left to right as well as the order of the legend. Each id must name
 * a counter of WeekBucket, since totals and bar widths look the count up by it.
 */
const segments = [
  { id: 'outreach', label: 'Outreach', color: '#3b82f6' },
  { id: 'meetings', label: 'Meetings', color: '#f59e0b' },
  { id: 'advanced', label: 'Advanced', color: '#10b981' },
  { id: 'committed', label: 'Committed', color: '#a855f7' },
] as const

/**
 * Adds up the four segments alone: `wired` and `newInvestors` stay out of the total and are shown
 * as figures of their own.
 */
const totalOf = (week: WeekBucket) => segments.reduce((sum, { id }) => sum + week[id], 0)

/** How much moved in each of the last six weeks. */
export default function MomentumTracker() {
  const { openInvestors, now } = useFundraiseState()
  const weeks = useMemo(() => computeWeeklyMomentum(openInvestors, now), [openInvestors, now])
  if (openInvestors.length === 0) {
    return <NoInvestors>How much moves from week to week shows here.</NoInvestors>
  }
  // The busiest week fills its track, and the floor of 1 avoids a division by zero when no week
  // has a count. With a busiest week of 8, three meetings make a segment 37.5% wide.
  const scale = Math.max(1, ...weeks.map(totalOf))
  // The buckets come oldest first and there are six whatever the input, so the last two are last
  // week and this week, and the cast holds.
  const [before, current] = weeks.slice(-2) as [WeekBucket, WeekBucket]
  const change = totalOf(current) - totalOf(before)
  return (
    <>
      <FigureRow>
        <Figure
          label="This week"
          value={totalOf(current)}
          detail={`${change >= 0 ? '+' : ''}${change} on last week`}
        />
        <Figure label="Meetings" value={current.meetings} detail={`${before.meetings} last week`} />
        <Figure label="New targets" value={current.newInvestors} detail="Touched this week" />
        <Figure label="Wired" value={current.wired} detail="Investors in touch this week" />
      </FigureRow>
      <Panel title="Week by week">
        <ul className="flex flex-col gap-2">
          {weeks.map((week, i) => (
            <MomentumWeekRow
              key={week.label}
              bucket={week}
              isCurrentWeek={i === weeks.length - 1}
              scale={scale}
            />
          ))}
        </ul>
        <Legend parts={segments.map((segment) => ({ ...segment, value: 0 }))} />
        <p className="text-muted-foreground text-xs">
          Everyone counts once, in the week of their last contact, by where they stand now.
        </p>
      </Panel>
    </>
  )
}

interface MomentumWeekRowProps {
  bucket: WeekBucket
  isCurrentWeek: boolean
  /** The count that fills the whole track. */
  scale: number
}

const MomentumWeekRow = ({ bucket, isCurrentWeek, scale }: MomentumWeekRowProps) => (
  <li className="grid grid-cols-[5.5rem_1fr_2rem] items-center gap-3">
    <span className={cn('text-right', isCurrentWeek ? 'font-medium' : 'text-muted-foreground')}>
      {bucket.label}
    </span>
    <span className="flex h-6 overflow-hidden rounded-md bg-accent">
      {segments.map(
        ({ id, label, color }) =>
          bucket[id] > 0 && (
            <Tooltip key={id} content={`${label}: ${bucket[id]}`} delay={0}>
              <span style={{ width: `${(bucket[id] / scale) * 100}%`, background: color }} />
            </Tooltip>
          ),
      )}
    </span>
    <span className="text-right font-medium tabular-nums">{totalOf(bucket)}</span>
  </li>
)
