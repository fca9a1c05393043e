import { LoaderCircle, Sparkles } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import { Tooltip } from '#core/ui/Tooltip.tsx'

export interface ScoreBreakdown {
  sector_momentum: number
  stage_fit: number
  valuation_signals: number
  deal_quality: number
}

const parts: [keyof ScoreBreakdown, string][] = [
  ['sector_momentum', 'Sector Momentum'],
  ['stage_fit', 'Stage Fit'],
  ['valuation_signals', 'Valuation'],
  ['deal_quality', 'Deal Quality'],
]

interface AiScoreBadgeProps {
  score?: number
  isLoading?: boolean
  breakdown?: Partial<ScoreBreakdown>
  reasoning?: string
  size?: 'sm' | 'md'
  onClick?: () => void
}

const bandClass = (score: number) =>
  score >= 70
    ? 'border-success/40 bg-success-tint text-success'
    : score >= 40
      ? 'border-warning/40 bg-warning-tint text-warning'
      : 'border-destructive/40 bg-destructive-tint text-destructive'

/** What a model makes of a deal, from 0 to 100; its reasons are one hover away. */
export function AiScoreBadge({
  score,
  isLoading,
  breakdown,
  reasoning,
  size = 'sm',
  onClick,
}: AiScoreBadgeProps) {
  if (isLoading) {
    return (
      <span className="inline-flex animate-pulse items-center gap-1 text-primary text-xs">
        <LoaderCircle aria-hidden className="size-3 animate-spin" /> Scoring…
      </span>
    )
  }
  if (score === undefined) return null
  const className = cn(
    'inline-flex shrink-0 items-center gap-1 rounded-sm border px-1 font-medium tabular-nums',
    size === 'sm' ? 'text-xs [&_svg]:size-3' : 'px-2 py-0.5 text-sm [&_svg]:size-3.5',
    bandClass(score),
    onClick && 'cursor-pointer hover:shadow-sm',
  )
  const content = (
    <>
      <Sparkles aria-hidden /> {score}
    </>
  )
  const badge = onClick ? (
    <button type="button" aria-label={`AI score ${score}`} className={className} onClick={onClick}>
      {content}
    </button>
  ) : (
    // Also on cards and in rows, which are pressed themselves.
    <span className={className}>{content}</span>
  )
  if (!breakdown && !reasoning) return badge
  return (
    <Tooltip
      side="bottom"
      content={
        <div className="max-w-64">
          {breakdown && (
            <dl className="grid grid-cols-[1fr_auto] gap-x-4 gap-y-0.5">
              {parts.map(([key, label]) => (
                <div key={key} className="contents">
                  <dt>{label}</dt>
                  <dd className="text-right tabular-nums">{breakdown[key] ?? 0}/25</dd>
                </div>
              ))}
            </dl>
          )}
          {reasoning && (
            <p className={cn(breakdown && 'mt-1.5 border-t border-t-current/20 pt-1.5')}>
              {reasoning}
            </p>
          )}
        </div>
      }
    >
      {badge}
    </Tooltip>
  )
}
