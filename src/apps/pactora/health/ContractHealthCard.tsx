/*
 * Shows the judged health of one contract as a folded line with grade, score and number of issues,
 * and its factors once unfolded. The scores arrive ready in `health`; what happens here is the
 * choice of icon and colour and the count of factors that are not good. The looks of the grades
 * are exported so that an overview can draw them in the same colours.
 */
import { CircleAlert, CircleCheck, CircleX, TriangleAlert } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Collapsible } from '#core/ui/Collapsible.tsx'
import { cn } from '#core/ui/cn.ts'
import type { ContractHealth, HealthFactor } from './contractHealth.ts'

/**
 * Keyed by the severity of a factor. HealthFactorRow destructures the entry without a fallback, so
 * a new severity needs a line here.
 */
const severities = {
  good: { icon: CircleCheck, ink: 'text-success' },
  warning: { icon: TriangleAlert, ink: 'text-warning' },
  danger: { icon: CircleX, ink: 'text-destructive' },
}

/**
 * `tile` holds classes for the square with the letter, `color` a plain value for drawn bars. The
 * order of the keys matters where the grades are listed from this object.
 */
export const gradeLooks: Record<string, { tile: string; color: string }> = {
  A: { tile: 'bg-success-tint text-success', color: '#10b981' },
  B: { tile: 'bg-success-tint text-success', color: '#84cc16' },
  C: { tile: 'bg-warning-tint text-warning', color: '#f59e0b' },
  D: { tile: 'bg-warning-tint text-warning', color: '#f97316' },
  F: { tile: 'bg-destructive-tint text-destructive', color: '#ef4444' },
}

/**
 * Scores run to 100 while Bar takes a fraction, so 72 fills 0.72 of it. The message may be cut off
 * and is repeated whole in the title.
 */
export function HealthFactorRow({ factor }: { factor: HealthFactor }) {
  const { icon: Icon, ink } = severities[factor.severity]
  return (
    <li className="flex items-center gap-2">
      <Icon aria-hidden className={cn('size-4 shrink-0', ink)} />
      <span className="w-24 shrink-0">{factor.label}</span>
      <span className="min-w-0 flex-1 truncate text-muted-foreground" title={factor.message}>
        {factor.message}
      </span>
      <Bar fraction={factor.score / 100} className="w-16 shrink-0" />
      <span className="w-7 text-right tabular-nums">{factor.score}</span>
    </li>
  )
}

interface ContractHealthCardProps {
  health: ContractHealth
  onOpen: () => void
}

export function ContractHealthCard({ health, onOpen }: ContractHealthCardProps) {
  const { contract, overallScore, grade, factors } = health
  // Warnings and dangers count alike; with none, the badge is left out.
  const issues = factors.filter(({ severity }) => severity !== 'good').length
  // A grade without a look of its own borrows that of C, though its letter is still shown.
  return (
    <Collapsible
      className="rounded-lg border bg-card px-3 py-2"
      title={
        <span className="flex min-w-0 flex-1 items-center gap-3 font-normal">
          <span
            className={cn(
              'flex size-9 shrink-0 items-center justify-center rounded-md font-semibold text-base',
              (gradeLooks[grade] ?? gradeLooks.C!).tile,
            )}
          >
            {grade}
          </span>
          <span className="flex min-w-0 flex-1 flex-col gap-1">
            <span className="truncate font-medium">{contract.title}</span>
            <span className="flex items-center gap-2 text-muted-foreground text-xs">
              Score: {overallScore}/100
              <Bar fraction={overallScore / 100} className="max-w-40 flex-1" />
            </span>
          </span>
          {issues > 0 && (
            <Badge>
              <CircleAlert aria-hidden className="size-3" />
              {issues}
            </Badge>
          )}
        </span>
      }
    >
      <ul className="flex flex-col gap-1.5 border-t pt-3">
        {factors.map((factor) => (
          <HealthFactorRow key={factor.factor} factor={factor} />
        ))}
      </ul>
      <Button variant="ghost" size="sm" className="mt-2" onClick={onOpen}>
        Open the contract
      </Button>
    </Collapsible>
  )
}
