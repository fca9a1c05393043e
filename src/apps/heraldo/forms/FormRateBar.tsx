const tones = [
  { from: 15, bar: 'bg-success' },
  { from: 8, bar: 'bg-chart-1' },
  { from: 3, bar: 'bg-warning' },
  { from: 0, bar: 'bg-destructive' },
]

/** How many of a form's visitors sign up. A third of them fills the bar. */
export function FormRateBar({ rate }: { rate: number }) {
  const { bar } = tones.find(({ from }) => rate >= from) ?? tones.at(-1)!
  return (
    <span className="inline-flex items-center justify-end gap-2">
      <span aria-hidden className="h-1.5 w-20 overflow-hidden rounded-full bg-accent">
        <span
          className={`block h-full rounded-full ${bar}`}
          style={{ width: Math.min(rate * 3, 100) * 0.8 }}
        />
      </span>
      <span className="w-12 text-right tabular-nums">{rate}%</span>
    </span>
  )
}
