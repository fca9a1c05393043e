/*
 * Draws one variant of an A/B test: its share of traffic, four figures and, once it has views, its
 * average time and its lift over the control. It holds no state and doesn't know the other
 * variants. The caller passes the best rate and the control's rate, so the cards of one test are
 * measured against the same two numbers.
 */
import {
  ArrowDown,
  ArrowUp,
  Award,
  Eye,
  LogOut,
  Minus,
  MousePointerClick,
  Percent,
} from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { useNotation } from '#core/ui/notation.ts'
import { type ABVariant, liftOf } from '#lib/forms/abTests.ts'

interface ABVariantCardProps {
  variant: ABVariant
  /**
   * Compared with the variant's own rate by strict equality, so it has to be passed unrounded.
   */
  bestRate: number
  controlRate: number
  status: string
}

/**
 * Expects whole seconds, as the remainder is printed as it is: 59 gives “59 s”, 60 gives “1 min 0
 * s” and 125 gives “2 min 5 s”.
 */
const clock = (seconds: number) =>
  seconds < 60 ? `${seconds} s` : `${Math.floor(seconds / 60)} min ${seconds % 60} s`

/** One variant of a test, beside the others. */
export function ABVariantCard({ variant, bestRate, controlRate, status }: ABVariantCardProps) {
  const { figure } = useNotation()
  const { name, description, trafficPercent, views, submissions, conversionRate, bounceRate } =
    variant
  const { avgCompletionTime, isControl, isWinner } = variant
  // Variants that tie for the best rate all count as leading. The check on views keeps a variant
  // that nobody has seen from leading when the best rate is 0.
  const isLeading = conversionRate === bestRate && views > 0
  // A tone is applied only when there are views, or a new variant would be praised for a bounce
  // rate of 0. A bounce rate of 29 is green and one of 30 is red. The rate has a tone only while
  // leading; otherwise the value is false, which adds no class.
  const facts = [
    { label: 'Views', icon: Eye, text: figure(views) },
    { label: 'Conversions', icon: MousePointerClick, text: figure(submissions) },
    {
      label: 'Rate',
      icon: Percent,
      text: `${figure(conversionRate, 1)}%`,
      tone: isLeading && 'text-success',
    },
    {
      label: 'Bounce',
      icon: LogOut,
      text: `${figure(bounceRate)}%`,
      tone: bounceRate < 30 ? 'text-success' : 'text-destructive',
    },
  ]
  const lift = liftOf(conversionRate, controlRate)
  // The arrow carries the direction, so the number beside it is drawn without its sign: a lift of
  // -12.5 becomes a down arrow with 12.5. A lift of exactly 0 gets the dash and no colour.
  const Arrow = lift > 0 ? ArrowUp : lift < 0 ? ArrowDown : Minus
  // The winner's border goes before the leader's, and the leader's appears only while the test is
  // running. A paused test therefore has no green border, though the leading rate stays green.
  return (
    <Card
      className={cn(
        'relative',
        isWinner
          ? 'border-warning ring-1 ring-warning'
          : status === 'running' && isLeading && 'border-success',
      )}
    >
      {isWinner && (
        <Badge tone="warning" className="absolute -top-2.5 right-3">
          <Award aria-hidden className="size-3" /> WINNER
        </Badge>
      )}
      <div className="flex items-start gap-3">
        <span className="grid h-8 min-w-8 shrink-0 place-items-center rounded-md bg-primary-tint px-1.5 font-medium text-primary">
          {isControl ? 'C' : name.replace('Variant ', '')}
        </span>
        <div className="min-w-0 flex-1">
          <p className="flex flex-wrap items-center gap-1.5 font-medium">
            {name}
            {isControl && <Badge>Control</Badge>}
          </p>
          <p className="text-muted-foreground text-xs">{description}</p>
        </div>
        <Badge tone="outline">{trafficPercent}% traffic</Badge>
      </div>
      <dl className="mt-4 grid grid-cols-4 gap-2">
        {facts.map(({ label, icon: Icon, text, tone }) => (
          <div key={label} className="min-w-0">
            <dt className="flex items-center gap-1 truncate text-muted-foreground text-xs">
              <Icon aria-hidden className="size-3" /> {label}
            </dt>
            <dd className={cn('font-medium tabular-nums', views > 0 && tone)}>{text}</dd>
          </div>
        ))}
      </dl>
      {views > 0 && (
        <p className="mt-3 flex justify-between gap-3 border-t pt-2 text-muted-foreground text-xs">
          <span>Avg: {clock(avgCompletionTime)}</span>
          {!isControl && (
            <span
              className={cn(
                'flex items-center gap-0.5',
                lift > 0 && 'text-success',
                lift < 0 && 'text-destructive',
              )}
            >
              <Arrow aria-hidden className="size-3" />
              {figure(Math.abs(lift), 1)}% vs control
            </span>
          )}
        </p>
      )}
    </Card>
  )
}
