/*
 * Lists the fundraising rounds as cards, the active one first, and lets a press on a card make its
 * round the active one. List and cards read the same fundraise state: the list takes its order
 * from it, and a card hands its round's id to the setter there. The "Current" mark and the order
 * of the list therefore both follow from that one active round, and neither component holds state
 * of its own.
 */
import { CircleCheck, CircleDashed, type LucideIcon, Rocket } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { cn } from '#core/ui/cn.ts'
import { useNotation } from '#core/ui/notation.ts'
import { Panel } from '#core/ui/Panel.tsx'
import type { FundraiseRound } from '#lib/fundraising/records.ts'
import { withoutEmptyDecimals } from '#lib/money.ts'
import { percentOfWhole } from '#lib/number.ts'
import { useFundraiseState } from '../records/fundraise.ts'

/**
 * The keys are plain strings, so a status outside these three finds nothing here, and RoundCard
 * then falls back to the draft look.
 */
const statuses: Record<string, { icon: LucideIcon; color: string }> = {
  draft: { icon: CircleDashed, color: 'text-muted-foreground' },
  active: { icon: Rocket, color: 'text-success' },
  closed: { icon: CircleCheck, color: 'text-primary' },
}

/** All rounds of the company, each a press away. */
export function RoundHistory() {
  const { rounds, activeRound, isSample } = useFundraiseState()
  // The active round goes first and is filtered out of the rest, or it would appear twice under
  // one React key. With A, B, C and B active the order is B, A, C. A sample shows its active round
  // alone.
  const shown = isSample
    ? [activeRound]
    : [activeRound, ...rounds.filter(({ id }) => id !== activeRound.id)]
  return (
    <Panel title="Round History">
      <ul className="flex flex-col gap-2">
        {shown.map((round) => (
          <RoundCard key={round.id} round={round} />
        ))}
      </ul>
    </Panel>
  )
}

function RoundCard({ round }: { round: FundraiseRound }) {
  const { activeRound, setActiveRound } = useFundraiseState()
  const write = useNotation()
  // Each card writes amounts in its own round's currency, which may differ from that of the active
  // round.
  const short = (amount: number) => withoutEmptyDecimals(write.shortMoney(amount, round.currency))
  const { icon: Icon, color } = statuses[round.status] ?? statuses.draft!
  // A closed round gets neither ring nor badge, even while it is the active one.
  const isCurrent = round.id === activeRound.id && round.status !== 'closed'
  const { closedDate, startDate, preMoneyValuation } = round
  // Noon is added because a bare day such as 2025-03-01 is parsed as midnight UTC, which west of
  // Greenwich still falls in February.
  const month = (day: string) =>
    write.inWords(`${day}T12:00:00`, { month: 'short', year: 'numeric' })
  // The button's `after:inset-0` layer stretches over the `relative` list item, so the whole card
  // takes the press. The bar is capped: 3M raised of 2M is 150 percent, cut to 100 and passed as
  // 1. A closing date wins over a start date, and without either the last line is left out.
  return (
    <li
      className={cn(
        'relative flex flex-col gap-2 rounded-md border px-3 py-2.5 hover:bg-accent/60',
        isCurrent && 'ring-1 ring-success/40',
      )}
    >
      <p className="flex items-center gap-2">
        <Icon aria-hidden className={cn('size-4 shrink-0', color)} />
        <button
          type="button"
          className="truncate font-medium after:absolute after:inset-0"
          onClick={() => setActiveRound(round.id)}
        >
          {round.name}
        </button>
        {isCurrent && <Badge tone="success">Current</Badge>}
        <span className="ml-auto text-muted-foreground text-xs">{round.type}</span>
      </p>
      <p className="flex flex-wrap gap-x-3 text-xs tabular-nums">
        <span>Raised: {short(round.raisedAmount)}</span>
        <span className="text-muted-foreground">of {short(round.targetAmount)}</span>
        {preMoneyValuation !== undefined && (
          <span className="text-muted-foreground">{short(preMoneyValuation)} pre</span>
        )}
      </p>
      <Bar
        fraction={Math.min(100, percentOfWhole(round.raisedAmount, round.targetAmount)) / 100}
        color="var(--success)"
      />
      {(closedDate || startDate) && (
        <p className="text-muted-foreground text-xs">
          {closedDate ? `Closed: ${month(closedDate)}` : `Started: ${month(startDate ?? '')}`}
        </p>
      )}
    </li>
  )
}
