/*
 * Shows how the raise is doing as one overall number and a grid of cards, one per area.
 * healthAreas works the areas out from the shared fundraise state, and the overall number is their
 * plain mean, rounded. HealthScore remembers which area is open, so at most one card shows its
 * details and recommendations; AreaCard draws what it is given and reports the press.
 */
import { ArrowDown, ArrowRight, ArrowUp } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { mean } from '#lib/number.ts'
import { useFundraiseState } from '../../records/fundraise.ts'
import { NoInvestors } from '../NoInvestors.tsx'
import { type HealthScoreCategory, healthAreas, healthStatuses } from './healthAreas.ts'

/** How the raise is doing, area by area. */
export default function HealthScore() {
  const state = useFundraiseState()
  // Worked out before the check for an empty list, because hooks must not stand behind an early
  // return; healthAreas therefore also runs with no open investors.
  const areas = useMemo(() => healthAreas(state), [state])
  // Holds an id and not the area itself, so an open card shows fresh figures when the areas are
  // worked out anew under the same ids. Opening another card replaces the id; pressing the open
  // one sets it to undefined.
  const [open, setOpen] = useState<string>()
  if (state.openInvestors.length === 0) {
    return <NoInvestors>How healthy your raise is gets worked out from them.</NoInvestors>
  }
  return (
    <>
      <p className="flex items-baseline gap-2">
        <span className="font-semibold text-4xl tabular-nums">
          {Math.round(mean(areas.map(({ score }) => score)))}
        </span>
        <span className="text-muted-foreground">of 100, over all areas</span>
      </p>
      <ul className="grid grid-cols-1 gap-4 @2xl/view:grid-cols-2 @5xl/view:grid-cols-3">
        {areas.map((area) => (
          <li
            key={area.id}
            className={cn(area.id === open && '@2xl/view:col-span-2 @5xl/view:col-span-3')}
          >
            <AreaCard
              area={area}
              isOpen={area.id === open}
              onToggle={() => setOpen(area.id === open ? undefined : area.id)}
            />
          </li>
        ))}
      </ul>
    </>
  )
}

interface AreaCardProps {
  area: HealthScoreCategory
  isOpen: boolean
  onToggle: () => void
}

/**
 * The button's after layer is stretched over the whole card, so a press anywhere on it toggles,
 * the open details included. That needs the card's relative class: without it the layer would fill
 * some outer positioned element instead.
 */
function AreaCard({ area, isOpen, onToggle }: AreaCardProps) {
  // Metric labels and recommendation texts serve as React keys, so each must be unique within its
  // area.
  const { label, icon: Icon, status, grade, score, metrics, details, recommendations } = area
  // The status decides colour, tint and wording. Grade and score come ready from the area; the bar
  // alone needs a fraction, so a score of 73 becomes 0.73.
  const { color, tint, label: statusLabel } = healthStatuses[status]
  return (
    <Card
      interactive={!isOpen}
      className={cn('relative flex h-full flex-col gap-3', isOpen && 'ring-1')}
    >
      <header className="flex items-center gap-3">
        <span className={cn('flex size-9 items-center justify-center rounded-md', color, tint)}>
          <Icon aria-hidden className="size-4" />
        </span>
        <div className="min-w-0 flex-1">
          <button
            type="button"
            aria-expanded={isOpen}
            className="font-medium after:absolute after:inset-0 after:rounded-lg"
            onClick={onToggle}
          >
            {label}
          </button>
          <p className={cn('text-xs', color)}>{statusLabel}</p>
        </div>
        <p className="text-right">
          <span className={cn('font-semibold text-2xl', color)}>{grade}</span>
          <span className="block text-muted-foreground text-xs tabular-nums">{score}/100</span>
        </p>
      </header>
      <Bar fraction={score / 100} />
      <dl className="grid grid-cols-3 gap-2">
        {metrics.map(({ label: name, value, trend }) => (
          <div key={name}>
            <dt className="truncate text-muted-foreground text-xs">{name}</dt>
            <dd className="flex items-center gap-1 font-semibold tabular-nums">
              {value}
              {trend === 'up' && <ArrowUp aria-label="Rising" className="size-3.5 text-success" />}
              {trend === 'down' && (
                <ArrowDown aria-label="Falling" className="size-3.5 text-destructive" />
              )}
            </dd>
          </div>
        ))}
      </dl>
      {isOpen && (
        <>
          <p className="text-muted-foreground">{details}</p>
          {recommendations.length > 0 && (
            <section>
              <h2 className="font-medium">Recommendations</h2>
              <ul className="mt-1 flex flex-col gap-1">
                {recommendations.map((text) => (
                  <li key={text} className="flex items-center gap-2">
                    <ArrowRight aria-hidden className={cn('size-3.5', color)} />
                    {text}
                  </li>
                ))}
              </ul>
            </section>
          )}
        </>
      )}
    </Card>
  )
}
