/*
 * Lists the option grants of a company with their vesting figures, and below them a timeline of
 * cliffs and final vesting days. WithEquity supplies the cap table; grantsOf and milestonesOf turn
 * it into plain rows, so the markup does little besides formatting. Current values come from the
 * cap table as it stands, projected ones from the capital that useSoldRound gives. The rest of the
 * pool that nobody was granted travels in the same list with the status 'reserved', which head and
 * body treat apart.
 */
import { Award, CircleDashed, Flag, Milestone, UserRound } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { cn } from '#core/ui/cn.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { withoutEmptyDecimals } from '#lib/money.ts'
import { OpenRows } from '../../parts/OpenRows.tsx'
import { RowHead } from '../../parts/RowHead.tsx'
import type { RoundEquity } from '../equity/roundEquity.ts'
import { WithEquity } from '../equity/WithEquity.tsx'
import { useSoldRound } from '../sale/useSoldRound.ts'
import { type FundraiseEquityGrant, grantsOf, milestonesOf } from './vestingLines.ts'

/** Whose options vest, and when. */
export default function EquityVesting() {
  // Grants is a component of its own because it calls hooks that need the equity, and hooks can't
  // be called inside this render callback.
  return <WithEquity>{(equity) => <Grants equity={equity} />}</WithEquity>
}

function Grants({ equity }: { equity: RoundEquity }) {
  const { figure, day, money } = useNotation()
  const sold = useSoldRound(equity)
  // Without a sold round the second argument is undefined, and each projected value ends up as a
  // dash.
  const grants = grantsOf(equity, sold?.capital)
  // The section for these is left out when none falls in the window that milestonesOf keeps, even
  // if there are grants above it.
  const milestones = milestonesOf(equity)
  // The rest of the pool counts as a row, so this is reached only when there are neither
  // outstanding grants nor reserved shares. The early return must stay below the hook calls, whose
  // order React needs to be the same on each render.
  if (grants.length === 0) {
    return (
      <EmptyState
        icon={Award}
        title="No options granted yet"
        description="Grants that you record with your cap table stand here with what has vested."
        className="m-auto"
      />
    )
  }
  // Tests for undefined, not for falsiness: options whose strike price is above the share price
  // are worth 0 and show as that amount, while a dash means that there is no price to value them
  // with. Amounts are in the company's currency, not the round's.
  const whole = (amount: number | undefined) =>
    amount === undefined ? '—' : withoutEmptyDecimals(money(amount, equity.currency))
  // A missing or empty date becomes a dash before day gets to format it.
  const dayText = (text: string | undefined) => (text ? day(text) : '—')
  // The label is also the React key of its cell, so no two may be the same. Vested and unvested
  // shares are split as of today, while both values cover the whole grant: 240,000 shares at a
  // strike price of 0.4 and a share price of 2.5 are worth 2.1 × 240,000 = 504,000.
  const figures = (grant: FundraiseEquityGrant) => [
    ['Vesting Start', dayText(grant.vestingStart)],
    ['Cliff End', dayText(grant.cliffEnd)],
    ['Fully Vested', dayText(grant.vestingEnd)],
    ['Acceleration', grant.acceleration],
    ['Vested Shares', figure(grant.vestedShares)],
    ['Unvested Shares', figure(grant.unvestedShares)],
    ['Current Value', whole(grant.currentValue)],
    ['Projected Value', whole(grant.projectedValue)],
  ]
  return (
    <>
      <Section
        title="Grants"
        description="Values are what the shares are worth above their strike price."
      >
        <OpenRows
          groups={[{ key: '', rows: grants }]}
          head={(grant) => {
            // The rest of the pool has no person, dates or strike price. It gets a muted icon and
            // no bar here, and body returns false for it, so no figures are rendered.
            const isReserved = grant.status === 'reserved'
            const Icon = isReserved ? CircleDashed : UserRound
            return (
              <RowHead
                lead={
                  <span
                    className={cn(
                      'flex size-8 shrink-0 items-center justify-center rounded-full',
                      isReserved
                        ? 'bg-accent text-muted-foreground'
                        : 'bg-success-tint text-success',
                    )}
                  >
                    <Icon aria-hidden className="size-4" />
                  </span>
                }
                title={grant.holder}
                detail={[
                  grant.schedule,
                  grant.strikePrice && `strike price ${whole(grant.strikePrice)}`,
                ]
                  .filter(Boolean)
                  .join(' · ')}
              >
                {!isReserved && (
                  <Bar
                    fraction={grant.percentVested / 100}
                    color="var(--success)"
                    className="@max-2xl/view:hidden w-24"
                  />
                )}
                <span className="min-w-18 text-right tabular-nums">
                  {figure(grant.totalShares)}
                  <span className="block font-normal text-muted-foreground text-xs">
                    {grant.percentVested}% vested
                  </span>
                </span>
              </RowHead>
            )
          }}
          body={(grant) =>
            grant.status !== 'reserved' && (
              <dl className="grid grid-cols-2 gap-3 @2xl/view:grid-cols-4">
                {figures(grant).map(([label, value]) => (
                  <div key={label}>
                    <dt className="text-muted-foreground text-xs">{label}</dt>
                    <dd className="tabular-nums">{value}</dd>
                  </div>
                ))}
                {grant.status === 'active' && (
                  <div className="col-span-full">
                    <dt className="flex justify-between text-muted-foreground text-xs">
                      Vesting Progress
                      <span className="tabular-nums">
                        {figure(grant.vestedShares)} / {figure(grant.totalShares)}
                      </span>
                    </dt>
                    <dd>
                      <Bar
                        fraction={grant.percentVested / 100}
                        color="var(--success)"
                        className="mt-1.5 h-2"
                      />
                    </dd>
                  </div>
                )}
              </dl>
            )
          }
        />
      </Section>
      {milestones.length > 0 && (
        <Section title="What vests next, and what did last">
          <ol className="flex flex-col gap-4 border-l pl-6">
            {milestones.map((milestone) => {
              // The icon follows the type of the milestone, while the colour of its ring and the
              // badge follow isCompleted.
              const Icon = milestone.type === 'cliff' ? Flag : Milestone
              return (
                <li key={milestone.id} className="relative flex items-center gap-3">
                  <span
                    className={cn(
                      'absolute -left-6 flex size-6 -translate-x-1/2 items-center justify-center rounded-full border bg-card',
                      milestone.isCompleted
                        ? 'border-success text-success'
                        : 'text-muted-foreground',
                    )}
                  >
                    <Icon aria-hidden className="size-3" />
                  </span>
                  <div className="min-w-0 flex-1">
                    <p className="truncate">{milestone.event}</p>
                    <p className="text-muted-foreground text-xs">{day(milestone.date)}</p>
                  </div>
                  <span className="tabular-nums">{figure(milestone.shares)}</span>
                  <Badge tone={milestone.isCompleted ? 'success' : 'neutral'}>
                    {milestone.isCompleted ? 'Completed' : 'Upcoming'}
                  </Badge>
                </li>
              )
            })}
          </ol>
        </Section>
      )}
    </>
  )
}
