/*
 * Draws one investor's momentum as a card: the figures, a strip of fourteen days and the next
 * thing to do. The row arrives ready from momentumOf; only the next action is worked out here, by
 * computeRelationshipHealth from the investor and the current time. A click anywhere on the card
 * selects the investor in the shared fundraise state.
 */
import type { LucideIcon } from 'lucide-react'
import { ArrowRight, Minus, TrendingDown, TrendingUp, TriangleAlert } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { useNotation } from '#core/ui/notation.ts'
import { stageLabel } from '#lib/fundraising/records.ts'
import { looksOf } from '../../parts/looks.ts'
import { LookBadge } from '../../parts/marks.tsx'
import { useFundraiseState } from '../../records/fundraise.ts'
import { computeRelationshipHealth } from '../health/computeRelationshipHealth.ts'
import type { InvestorMomentumRow } from './investorMomentum.ts'

/**
 * One look for each value momentumOf can give.
 */
export const MOMENTUM_LEVELS = looksOf<InvestorMomentumRow['momentum'], { icon: LucideIcon }>({
  rising: { label: 'Rising', hue: 'emerald', icon: TrendingUp },
  stable: { label: 'Stable', hue: 'blue', icon: Minus },
  cooling: { label: 'Cooling', hue: 'rose', icon: TrendingDown },
})

export function MomentumCard({ row }: { row: InvestorMomentumRow }) {
  const { now, setSelectedInvestorId } = useFundraiseState()
  const { shortDay } = useNotation()
  // The momentum compares the contacts of the last 14 days with those of the 14 before: 3 against
  // 1 is rising, 1 against 3 is cooling, and none in both is cooling too. The strip begins with
  // today, so the card reads from now into the past.
  const { investor, touchpoints, lastContact, daysSilent, momentum, strip } = row
  // The warning starts on the fourth day; three days of silence pass without one. It sets both the
  // badge and the color of the figure.
  const isSilent = daysSilent > 3
  // The third place is a class and may be missing or false, which cn leaves out.
  const figures = [
    ['Touchpoints', touchpoints],
    ['Last Contact', shortDay(lastContact)],
    ['Days Silent', `${daysSilent}d`, isSilent && 'text-warning'],
  ] as const
  // The button holds only the name, but its `after` layer is stretched over the card, so the whole
  // card can be clicked while a screen reader hears a short label. `relative` gives that layer a
  // box to fill.
  return (
    <li className="relative">
      <Card interactive className="flex h-full flex-col gap-3">
        <header className="flex items-start gap-2">
          <div className="min-w-0 flex-1">
            <button
              type="button"
              className="max-w-full truncate font-medium after:absolute after:inset-0 after:rounded-lg"
              onClick={() => setSelectedInvestorId(investor.id)}
            >
              {investor.name}
            </button>
            <p className="truncate text-muted-foreground text-xs">
              {[investor.firm, stageLabel(investor.stage)].filter(Boolean).join(' · ')}
            </p>
          </div>
          {isSilent && (
            <Badge tone="warning">
              <TriangleAlert aria-hidden className="size-3" />
              {daysSilent}d silent
            </Badge>
          )}
          <LookBadge look={MOMENTUM_LEVELS[momentum]} />
        </header>
        <dl className="grid grid-cols-3 gap-2">
          {figures.map(([label, value, look]) => (
            <div key={label}>
              <dt className="text-muted-foreground text-xs">{label}</dt>
              <dd className={cn('font-medium tabular-nums', look)}>{value}</dd>
            </div>
          ))}
        </dl>
        <div className="flex items-center gap-0.5">
          {strip.map(({ day, isTouched }) => (
            <span
              key={day}
              title={shortDay(day)}
              className={cn('h-3 flex-1 rounded-xs', isTouched ? 'bg-success' : 'bg-accent')}
            />
          ))}
          <span className="ml-1.5 text-2xs text-muted-foreground">14d</span>
        </div>
        <p className="mt-auto flex items-center gap-2 rounded-md bg-success-tint px-2 py-1.5 text-xs">
          <ArrowRight aria-hidden className="size-3.5 shrink-0 text-success" />
          {computeRelationshipHealth(investor, now).nextAction}
        </p>
      </Card>
    </li>
  )
}
