import { TrendingDown, TrendingUp } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import type { KpiTrend, SigningAnalytics } from './signingAnalytics.ts'

/** An improvement is a rise for what should grow, and a fall for what should shrink. */
const signed = ({ value, up }: KpiTrend, isMoreBetter: boolean) =>
  `${up === isMoreBetter ? '+' : '-'}${value}%`

/** The six figures that say how signing goes. */
export function KpiRow({ figures }: { figures: SigningAnalytics }) {
  const { kpiTrends: trends, signedPdfRate } = figures
  const less = (trend: KpiTrend) => ({ ...trend, text: signed(trend, false) })
  const more = (trend: KpiTrend) => ({ ...trend, text: signed(trend, true) })
  const cards = [
    { label: 'Total Documents', value: figures.total, trend: more(trends.total) },
    {
      label: 'Completion Rate',
      value: `${figures.completionRate}%`,
      trend: more(trends.completionRate),
    },
    {
      label: 'Signed PDFs',
      value: figures.signedPdfCount,
      trend: { value: signedPdfRate, up: true, text: `${signedPdfRate}%` },
    },
    {
      label: 'Avg Turnaround',
      value: `${writeFigure(figures.avgTurnaround, 1)}d`,
      trend: less(trends.avgTurnaround),
    },
    { label: 'Pending', value: figures.pending, trend: less(trends.pending) },
    { label: 'Declined', value: figures.declined, trend: less(trends.declined) },
  ]
  return (
    <dl className="grid grid-cols-3 gap-3 xl:grid-cols-6">
      {cards.map(({ label, value, trend }, i) => {
        const TrendIcon = trend.up ? TrendingUp : TrendingDown
        return (
          <div
            key={label}
            className="animate-rise rounded-lg border bg-card px-4 py-3"
            style={{ animationDelay: `${i * 50}ms` }}
          >
            <dt className="truncate text-muted-foreground text-xs">{label}</dt>
            <dd className="mt-1 flex items-center justify-between gap-2">
              <span className="font-semibold text-xl tabular-nums tracking-tight">{value}</span>
              {trend.value > 0 && (
                <Badge tone={trend.up ? 'success' : 'destructive'}>
                  <TrendIcon aria-hidden className="size-3" />
                  {trend.text}
                </Badge>
              )}
            </dd>
          </div>
        )
      })}
    </dl>
  )
}
