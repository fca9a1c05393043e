/*
 * Shows how far the active round has come, as a stacked bar with a scale, a legend of amounts and
 * the sum still to raise. All of it derives from three figures of the fundraising state: the
 * target, the committed total and the wired total.
 */
import { cn } from '#core/ui/cn.ts'
import { Panel } from '#core/ui/Panel.tsx'
import { clamp, percentOfWhole } from '#lib/number.ts'
import { useMoney } from '../parts/money.ts'
import { useFundraiseState } from '../records/fundraise.ts'

/**
 * Percentages of the target. Each gets a label, but only the first three get a dashed line, as 100
 * is the bar's own edge.
 */
const marks = [25, 50, 75, 100]

/** The target as a bar: what arrived, what was promised, and what is open. */
export function RaiseProgressCard() {
  const { activeRound, totalCommitted: committed, totalWired: wired } = useFundraiseState()
  const { short, money } = useMoney()
  const target = activeRound.targetAmount
  // The committed total includes wired money, so the second part covers only the difference. With
  // a target of 1,000,000, 500,000 committed and 200,000 wired, the parts are 20% and 30%. A share
  // of zero or less isn't drawn.
  const parts = [
    { label: 'Wired', share: percentOfWhole(wired, target), color: 'var(--success)' },
    {
      label: 'Committed',
      share: percentOfWhole(committed - wired, target),
      color: 'color-mix(in oklab, var(--success) 45%, var(--card))',
    },
  ]
  // Lists the full committed total, not the difference drawn in the bar. Colours are taken from
  // `parts` by position, so the order there matters.
  const legend = [
    ['Wired', wired, parts[0]?.color],
    ['Committed', committed, parts[1]?.color],
    ['Target', target, 'var(--accent)'],
  ] as const
  // The bar is hidden from assistive technology, while the legend carries the amounts as text. A
  // part names itself only above 10%, and the remainder stops at zero once commitments pass the
  // target.
  return (
    <Panel title="Raise Progress">
      <div aria-hidden>
        <div className="relative flex h-7 overflow-hidden rounded-md bg-accent">
          {parts.map(({ label, share, color }) =>
            share > 0 ? (
              <span
                key={label}
                className={cn(
                  'flex items-center justify-center overflow-hidden font-medium text-2xs',
                  label === 'Wired' ? 'text-background' : 'text-foreground',
                )}
                style={{ width: `${clamp(share, 0, 100)}%`, background: color }}
              >
                {share > 10 && label}
              </span>
            ) : null,
          )}
          {marks.slice(0, 3).map((mark) => (
            <span
              key={mark}
              className="absolute inset-y-0 border-foreground/25 border-l border-dashed"
              style={{ left: `${mark}%` }}
            />
          ))}
        </div>
        <div className="relative mt-1 h-4 text-2xs text-muted-foreground tabular-nums">
          {marks.map((mark) => (
            <span
              key={mark}
              className="absolute -translate-x-1/2 last:-translate-x-full"
              style={{ left: `${mark}%` }}
            >
              {mark}%
            </span>
          ))}
        </div>
      </div>
      <dl className="flex flex-wrap gap-x-5 gap-y-1">
        {legend.map(([label, amount, color]) => (
          <div key={label} className="flex items-center gap-1.5">
            <span aria-hidden className="size-2.5 rounded-sm" style={{ background: color }} />
            <dt className="text-muted-foreground">{label}</dt>
            <dd className="font-medium tabular-nums" title={money(amount)}>
              {short(amount)}
            </dd>
          </div>
        ))}
      </dl>
      <p className="flex justify-between border-t pt-3">
        <span className="text-muted-foreground">Remaining to raise</span>
        <span className="font-semibold tabular-nums" title={money(Math.max(0, target - committed))}>
          {short(Math.max(0, target - committed))}
        </span>
      </p>
    </Panel>
  )
}
