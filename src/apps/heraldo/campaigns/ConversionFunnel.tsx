/*
 * Draws four send counts as bars, each measured against the number sent, with the loss since the
 * stage before written above it.
 */
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import type { SendCounts } from '#lib/marketing/rates.ts'

/** From sent to clicked, and what was lost on the way. */
export function ConversionFunnel({ counts }: { counts: SendCounts }) {
  const stages = [
    { label: 'Sent', value: counts.sent },
    { label: 'Delivered', value: counts.delivered },
    { label: 'Opened', value: counts.opened },
    { label: 'Clicked', value: counts.clicked },
  ]
  // With nothing sent the base becomes 1, so the shares read 0.0% instead of dividing by zero.
  const base = counts.sent || 1
  return (
    <Card className="flex flex-col gap-2">
      <h2 className="font-medium">From sent to clicked</h2>
      {stages.map(({ label, value }, place) => {
        // The first stage has nothing before it and so no loss. With 200 sent and 190 delivered,
        // 10 are lost, a 5.0% drop-off. A stage larger than the one before shows no loss line.
        // Shares use the base instead: 4 clicks of 200 read 2.0%, but the bar is drawn at 0.08 to
        // stay visible, while a zero stays empty.
        const before = stages[place - 1]?.value
        const lost = before === undefined ? 0 : before - value
        return (
          <div key={label}>
            {lost > 0 && before !== undefined && (
              <p className="pb-1 text-muted-foreground text-xs">
                ↓ {((lost / before) * 100).toFixed(1)}% drop-off ({lost.toLocaleString('en')} lost)
              </p>
            )}
            <p className="mb-1 flex justify-between">
              <span>{label}</span>
              <span className="tabular-nums">
                {value.toLocaleString('en')} · {((value / base) * 100).toFixed(1)}%
              </span>
            </p>
            <Bar fraction={value && Math.max(value / base, 0.08)} />
          </div>
        )
      })}
    </Card>
  )
}
