/**
 * Thresholds run from high to low because the first one reached wins: a rate of 35 misses 50 and
 * stops at 20.
 */
const tones = [
  { from: 50, bar: 'bg-success', ink: 'text-success' },
  { from: 20, bar: 'bg-chart-1', ink: 'text-foreground' },
  { from: 5, bar: 'bg-warning', ink: 'text-warning' },
  { from: 0, bar: 'bg-destructive', ink: 'text-destructive' },
]

/** A conversion rate in per cent, as a short bar with its figure. */
export function AutomationRateBar({ rate }: { rate: number }) {
  // A negative rate reaches no threshold and takes the last tone. The bar is capped at 100, while
  // the figure beside it is not.
  const tone = tones.find(({ from }) => rate >= from) ?? tones.at(-1)!
  return (
    <span className="inline-flex items-center justify-end gap-2">
      <span aria-hidden className="h-1.5 w-20 overflow-hidden rounded-full bg-accent">
        <span
          className={`block h-full rounded-full ${tone.bar}`}
          style={{ width: Math.min(rate, 100) * 0.8 }}
        />
      </span>
      <span className={`w-12 text-right tabular-nums ${tone.ink}`}>{rate}%</span>
    </span>
  )
}
