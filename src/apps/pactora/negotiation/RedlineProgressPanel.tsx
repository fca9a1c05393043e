/*
 * Shows how far a negotiation round has come, from counts the caller has already made. The counts
 * become two whole percentages and a list of chart slices, which then fill three panels side by
 * side: a ring with its legend, the share of redlines resolved, and the share of resolved ones
 * that were accepted. Nothing is fetched or kept here, so the panels change only when new stats
 * are passed in.
 */
import type { ReactNode } from 'react'
import { Pie, PieChart, Tooltip } from 'recharts'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import type { RedlineStats } from './negotiation.ts'

const Panel = ({ title, children }: { title: string; children: ReactNode }) => (
  <Card className="flex min-w-0 flex-col gap-2">
    <h3 className="text-muted-foreground text-xs">{title}</h3>
    {children}
  </Card>
)

/**
 * The number must already be a whole percentage, as only the sign is added here. The caller also
 * picks the ink, because the two rates are judged by different rules.
 */
const Rate = ({ value, ink, detail }: { value: number; ink: string; detail: string }) => (
  <div>
    <p className={cn('font-semibold text-2xl tabular-nums', ink)}>{value}%</p>
    <p className="text-muted-foreground text-xs">{detail}</p>
  </div>
)

/** How far a round has come. */
export function RedlineProgressPanel({ stats }: { stats: RedlineStats }) {
  const { total, accepted, rejected, pending } = stats
  // Resolved means decided either way, so a rejected redline counts towards progress just as an
  // accepted one does.
  const resolved = accepted + rejected
  // With 3 accepted, 1 rejected and 4 pending, 4 of 8 are resolved, which gives 50 and so the
  // warning ink. The check on total keeps an empty round at 0 instead of NaN.
  const resolution = total > 0 ? Math.round((resolved / total) * 100) : 0
  // Measured against resolved redlines, not all of them: 3 accepted and 1 rejected give 75,
  // however many are still pending.
  const acceptance = resolved > 0 ? Math.round((accepted / resolved) * 100) : 0
  // Ring and legend both read this list, so their colours agree and a count of zero appears in
  // neither.
  const slices = [
    { name: 'Accepted', value: accepted, color: '#10b981' },
    { name: 'Rejected', value: rejected, color: '#ef4444' },
    { name: 'Pending', value: pending, color: '#f59e0b' },
  ].filter(({ value }) => value > 0)
  return (
    <div className="grid gap-3 @lg/view:grid-cols-3">
      <Panel title="Resolution Status">
        <div className="flex items-center gap-4">
          <PieChart width={60} height={60} accessibilityLayer={false}>
            <Pie
              data={slices.map((slice) => ({ ...slice, fill: slice.color }))}
              dataKey="value"
              innerRadius={16}
              outerRadius={28}
              stroke="var(--card)"
              isAnimationActive={false}
              rootTabIndex={-1}
            />
            <Tooltip wrapperClassName="text-xs" />
          </PieChart>
          <ul className="flex flex-col gap-0.5 text-xs">
            {slices.map(({ name, value, color }) => (
              <li key={name} className="flex items-center gap-1.5">
                <span
                  aria-hidden
                  className="size-2 rounded-full"
                  style={{ backgroundColor: color }}
                />
                {name}
                <span className="text-muted-foreground tabular-nums">{value}</span>
              </li>
            ))}
          </ul>
        </div>
      </Panel>
      <Panel title="Resolution Rate">
        <Rate
          value={resolution}
          ink={
            resolution >= 80
              ? 'text-success'
              : resolution >= 50
                ? 'text-warning'
                : 'text-muted-foreground'
          }
          detail={`${resolved} of ${total} resolved`}
        />
      </Panel>
      <Panel title="Acceptance Rate">
        <Rate
          value={acceptance}
          ink={accepted > rejected ? 'text-success' : 'text-destructive'}
          detail={`${accepted} accepted / ${rejected} rejected`}
        />
      </Panel>
    </div>
  )
}
