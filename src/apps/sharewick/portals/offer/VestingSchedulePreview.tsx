import { Badge } from '#core/ui/Badge.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import type { OfferedGrant } from '#lib/grants/offer.ts'
import { capitalize } from '#lib/text.ts'
import { addMonths } from './addMonths.ts'

interface VestingSchedulePreviewProps {
  grant: OfferedGrant
  formatDate: (day: string) => string
}

/** How the shares become the recipient's over time, as a bar from the start to the last day. */
export function VestingSchedulePreview({ grant, formatDate }: VestingSchedulePreviewProps) {
  const start = grant.vesting_start_date
  const period = grant.vesting_period_months ?? 48
  const cliff = grant.cliff_months ?? 0
  const shares = grant.shares_granted ?? 0
  const schedule = grant.vesting_schedule || 'monthly'
  if (!start || period <= 0) return null
  const atCliff = cliff > 0 ? Math.floor((shares * cliff) / period) : 0
  const cliffPercent = Math.min(100, (cliff / period) * 100)
  return (
    <section className="flex flex-col gap-4 rounded-2xl border bg-card p-4">
      <div className="flex items-center justify-between gap-3">
        <h2 className="font-semibold text-lg">Vesting schedule preview</h2>
        <Badge tone="outline">{capitalize(schedule)}</Badge>
      </div>
      <div className="relative h-3 rounded-full bg-primary-tint">
        <div
          title="Cliff period"
          className="absolute inset-y-0 left-0 rounded-l-full bg-primary/40"
          style={{ width: `${cliffPercent}%` }}
        />
        <div
          className="absolute -inset-y-1 w-0.5 rounded-full bg-primary"
          style={{ left: `${cliffPercent}%` }}
        />
      </div>
      <dl className="grid grid-cols-[repeat(3,auto)] justify-between gap-x-2">
        <Milestone label="Start" date={formatDate(start)} shares={0} />
        {cliff > 0 && (
          <Milestone
            label={`Cliff (${cliff}mo)`}
            date={formatDate(addMonths(start, cliff))}
            shares={atCliff}
          />
        )}
        <Milestone
          label="Fully vested"
          date={formatDate(addMonths(start, period))}
          shares={shares}
          className={cliff > 0 ? 'text-right' : 'col-span-2 text-right'}
        />
      </dl>
      <p className="text-base text-muted-foreground">
        After the cliff, the remaining {writeFigure(shares - atCliff)} shares vest {schedule} over
        the next {Math.max(period - cliff, 0)} months.
      </p>
    </section>
  )
}

interface MilestoneProps {
  label: string
  date: string
  shares: number
  className?: string
}

function Milestone({ label, date, shares, className }: MilestoneProps) {
  return (
    <div className={className}>
      <dt className="text-muted-foreground text-sm">{label}</dt>
      <dd className="font-medium text-base">{date}</dd>
      <dd className="text-muted-foreground text-sm tabular-nums">{writeFigure(shares)} shares</dd>
    </div>
  )
}
