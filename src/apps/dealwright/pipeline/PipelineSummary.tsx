/*
 * Sums up the open deals among those it is given, above a bar that splits their total by stage.
 * One memo derives the figures and the bar's parts from the same deals, so they change together.
 * Deals without a rate count as open but add nothing to the money.
 */
import { useMemo } from 'react'
import { counted, writeFigure } from '#core/ui/notation.ts'
import { type Deal, sumOf } from '#lib/deals/deal.ts'
import { MissingRates } from '../parts/MissingRates.tsx'
import { useMoney } from '../parts/money.ts'
import { useCrm } from '../records/crm.ts'

/** What is open of these deals, in the workspace's currency, and in which stages it lies. */
export function PipelineSummary({ deals }: { deals: readonly Deal[] }) {
  const { stages, amountOf } = useCrm()
  const money = useMoney()
  const { open, total, valued, weighted, parts } = useMemo(() => {
    const open = deals.filter(({ outcome }) => outcome === 'open')
    const held = Map.groupBy(open, ({ stageId }) => stageId)
    // Weighs each amount by its probability in percent: 10,000 at 30 adds 3,000 and 5,000 at 80
    // adds 4,000, which makes 7,000.
    const weigh = (sum: number, deal: (typeof open)[number]) =>
      sum + ((amountOf(deal) ?? 0) * deal.probability) / 100
    return {
      open,
      total: sumOf(open, amountOf),
      // One without a rate adds nothing to the sum, and would pull the average down.
      valued: open.filter((deal) => amountOf(deal) !== undefined).length,
      weighted: open.reduce(weigh, 0),
      parts: stages
        .map((stage) => {
          // A stage without open deals has no group; its value of 0 then keeps it out of the bar.
          const deals = held.get(stage.id) ?? []
          return { stage, count: deals.length, value: sumOf(deals, amountOf) }
        })
        .filter(({ value }) => value > 0),
    }
  }, [deals, stages, amountOf])
  // Four open deals worth 9,000, one of them without a rate, average 3,000. With none valued the
  // average is 0 instead of a division by zero.
  const figures = [
    ['Pipeline', money(total)],
    ['Weighted', money(weighted)],
    ['Open', writeFigure(open.length)],
    ['Avg Size', money(valued ? total / valued : 0)],
  ]
  return (
    <div className="flex flex-col gap-2">
      <div className="flex flex-wrap items-baseline gap-x-6 gap-y-1">
        <dl className="contents">
          {figures.map(([label, value]) => (
            <div key={label} className="flex items-baseline gap-1.5">
              <dt className="text-muted-foreground text-xs">{label}</dt>
              <dd className="font-semibold tabular-nums">{value}</dd>
            </div>
          ))}
        </dl>
        <MissingRates isAlways />
      </div>
      <div className="flex h-1.5 overflow-hidden rounded-full bg-accent">
        {parts.map(({ stage, count, value }) => (
          <span
            key={stage.id}
            title={`${stage.name}: ${counted(count, 'deal')} · ${money(value)}`}
            style={{ width: `${(value / (total || 1)) * 100}%`, background: stage.color }}
          />
        ))}
      </div>
    </div>
  )
}
