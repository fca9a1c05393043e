import { Badge } from '#core/ui/Badge.tsx'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { type MetricBenchmark, positionOf } from './benchmarks.ts'

/** On which side of the market's median a figure stands. */
export function PositionBadge({ label, position }: MetricBenchmark) {
  const { label: text, tone } = positionOf(position)
  return (
    <Tooltip content={`Your ${label.toLowerCase()} is ${position} the market median`}>
      <Badge tone={tone}>{text}</Badge>
    </Tooltip>
  )
}
