import {
  ChartNoAxesColumnIncreasing,
  Check,
  Flag,
  Handshake,
  type LucideIcon,
  Mountain,
  ShoppingBag,
} from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import { writeDay } from '#core/ui/dayText.ts'
import type { Day } from '#lib/day.ts'
import type { JourneyMilestone } from '#lib/grants/journey.ts'

const icons: Record<string, LucideIcon> = {
  grant_accepted: Handshake,
  cliff_passed: Mountain,
  fully_vested: Flag,
  first_exercise: ShoppingBag,
}

interface JourneyMilestonesProps {
  milestones: JourneyMilestone[]
  formatDate?: (day: Day) => string
}

/** The way from a grant to its first exercise, filled as far as the last thing reached. */
export function JourneyMilestones({ milestones, formatDate = writeDay }: JourneyMilestonesProps) {
  const last = milestones.findLastIndex(({ achieved }) => achieved)
  const filled = milestones.length > 1 && last > 0 ? last / (milestones.length - 1) : 0
  const half = `${50 / milestones.length}%`
  return (
    <div className="shrink-0 overflow-x-auto">
      <div className="relative min-w-160">
        <div
          aria-hidden
          className="absolute top-3.5 h-0.5 bg-accent"
          style={{ left: half, right: half }}
        >
          <div
            className="h-full origin-left animate-grow bg-primary [animation-duration:0.9s]"
            style={{ width: `${filled * 100}%` }}
          />
        </div>
        <ul aria-label="Equity journey milestones" className="relative flex">
          {milestones.map(({ id, label, achieved, date, detail }, i) => {
            const Icon = achieved ? Check : (icons[id] ?? ChartNoAxesColumnIncreasing)
            return (
              <li
                key={id}
                title={detail}
                style={{ animationDelay: `${i * 60}ms` }}
                className="flex flex-1 animate-appear flex-col items-center gap-1.5 text-center text-xs"
              >
                <span
                  className={cn(
                    'grid size-7 place-items-center rounded-full border bg-card text-muted-foreground',
                    achieved && 'border-primary bg-primary-fill text-white',
                  )}
                >
                  <Icon aria-hidden className="size-3.5" />
                </span>
                <span className={achieved ? 'font-medium' : 'text-muted-foreground'}>
                  {label}
                  {achieved && <span className="sr-only"> (reached)</span>}
                </span>
                {achieved && date && (
                  <span className="text-muted-foreground">{formatDate(date)}</span>
                )}
              </li>
            )
          })}
        </ul>
      </div>
    </div>
  )
}
