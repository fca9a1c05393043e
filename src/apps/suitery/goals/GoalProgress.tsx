/*
 * Draws how far a goal is, as a bar or a ring, and how confident its people are, as a badge.
 * Colours and tones come from goalLooks, so a status looks the same in either shape.
 */
import { Badge } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { Ring } from '#core/ui/Ring.tsx'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { confidenceOf, lookOfStatus } from './goalLooks.ts'

interface ProgressProps {
  /**
   * A percentage and not a fraction: 45 is written as 45% and divided by 100 for drawing, which
   * gives 0.45.
   */
  progress: number
  status: string
}

export const GoalProgressBar = ({
  progress,
  status,
  showLabel,
}: ProgressProps & { showLabel?: boolean }) => (
  <span className="flex items-center gap-2">
    <Bar fraction={progress / 100} color={lookOfStatus(status).color} className="h-1.5" />
    {showLabel && <span className="w-9 text-right text-xs tabular-nums">{progress}%</span>}
  </span>
)

export const GoalProgressRing = ({
  progress,
  status,
  size = 48,
}: ProgressProps & { size?: number }) => (
  <Ring
    label={`${progress}% done`}
    fraction={progress / 100}
    size={size}
    strokeWidth={4}
    color={lookOfStatus(status).color}
  >
    {progress}%
  </Ring>
)

/**
 * Null is passed on to confidenceOf like any other value, so a goal without a stated confidence
 * gets a badge too.
 */
export function ConfidenceBadge({ confidence }: { confidence: string | null }) {
  const { label, tone, icon: Icon, description } = confidenceOf(confidence)
  return (
    <Tooltip content={description}>
      <span>
        <Badge tone={tone}>
          <Icon aria-hidden className="size-3" /> {label}
        </Badge>
      </span>
    </Tooltip>
  )
}
