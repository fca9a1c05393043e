import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import type { EquityLevel } from '#lib/grants/journey.ts'

interface EquityLevelCardProps {
  score: EquityLevel
  milestonesAchieved: number
  milestonesTotal: number
}

export function EquityLevelCard({
  score,
  milestonesAchieved,
  milestonesTotal,
}: EquityLevelCardProps) {
  const percent = Math.round(score.progressToNext * 100)
  return (
    <Card className="flex flex-col gap-2">
      <h3 className="text-muted-foreground text-xs">Equity level</h3>
      <p className="flex items-center gap-2 font-medium">
        <span className="grid size-6 place-items-center rounded-full bg-primary-tint text-primary text-xs tabular-nums">
          {score.level}
        </span>
        {score.title}
      </p>
      <div role="img" aria-label={`${percent}% to the next level`}>
        <Bar fraction={percent / 100} />
      </div>
      <p className="text-muted-foreground text-xs">
        {milestonesAchieved} of {milestonesTotal} milestones
      </p>
    </Card>
  )
}
