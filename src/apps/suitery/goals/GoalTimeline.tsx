/*
 * Draws the objectives and their key results as bars on one time axis, each filled as far as its
 * progress goes. The selected cycle and the zoom set the axis, which begins on the first of a
 * month and spans the zoom's number of months. placeOf turns a day into a percentage of that axis;
 * spanOf uses it for both ends of a bar, and so does the line that marks today. As positions are
 * percentages, they hold at any width.
 */
import { CalendarRange } from 'lucide-react'
import { useState } from 'react'
import { Card } from '#core/ui/Card.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { addMonths, type Day, dayOf, daysBetween, localToday } from '#lib/day.ts'
import { clamp } from '#lib/number.ts'
import type { Goal } from '../records/goals.ts'
import { CycleSelector } from './CycleSelector.tsx'
import { lookOfStatus, timelineZoomLevels } from './goalLooks.ts'
import { useGoalPlace } from './useGoalPlace.ts'

/**
 * Taken from the keys of timelineZoomLevels, so a level added there appears in the zoom control
 * without a change here.
 */
type Zoom = keyof typeof timelineZoomLevels

/** When goals begin and end, and how far each is. */
export default function GoalTimeline() {
  const place = useGoalPlace()
  const { goals, selectedCycle } = place
  const [zoom, setZoom] = useState<Zoom>('quarter')
  // colWidth is the least width of a month in pixels. Together with 240 for the column of names,
  // which matches its w-60 class, it gives the width below which the card scrolls sideways: 3
  // months of 100 would need 540.
  const { months, colWidth } = timelineZoomLevels[zoom]
  const today = localToday()
  // Cuts the day down to year and month and adds the 1st, so a cycle that begins on the 17th still
  // gets an axis that starts with a full month. Days are strings with the year first, which is why
  // they can be compared as text further down.
  const first: Day = `${(selectedCycle?.start_date ?? today).slice(0, 7)}-01`
  // The first day after the axis, not the last one on it; today therefore has to be before it for
  // its line to be drawn.
  const end = addMonths(first, months)
  const whole = daysBetween(first, end)
  // Clamped, so a day outside the axis sits on its edge and nothing is drawn beyond it. On an axis
  // of 90 days, day 45 gives 50, day 120 gives 100 and any day before the first gives 0.
  const placeOf = (day: Day) => clamp(daysBetween(first, day) / whole, 0, 1) * 100
  const spanOf = (goal: Goal) => {
    // With a cycle selected, all bars begin where it begins, even for a goal created halfway
    // through; otherwise a bar begins on the day its goal was created.
    const start = selectedCycle?.start_date ?? dayOf(new Date(goal.created_at))
    // A goal without a due date runs to the end of the cycle or, with no cycle selected, to the
    // right edge of the axis.
    const due = goal.due_date ?? selectedCycle?.end_date ?? end
    // A goal can be due before its start. With the start at 60 and the due date at 40, both ends
    // become 40, so the width is 0 and not negative; drawing then raises it to 1% to keep the bar
    // visible.
    return { left: Math.min(placeOf(start), placeOf(due)), right: placeOf(due) }
  }
  return (
    <>
      <Toolbar>
        <CycleSelector place={place} />
        <SegmentedControl
          label="Zoom"
          value={zoom}
          onValueChange={setZoom}
          options={(Object.keys(timelineZoomLevels) as Zoom[]).map((value) => ({
            value,
            label: timelineZoomLevels[value].label,
          }))}
        />
      </Toolbar>
      <QueryView query={place.query} isEmpty={() => false} failure="The goals could not be loaded.">
        {() =>
          goals.length === 0 ? (
            <EmptyState
              icon={CalendarRange}
              title="Nothing to show yet"
              description="Goals with a due date stand here side by side."
            />
          ) : (
            <Card className="overflow-x-auto p-0">
              <div style={{ minWidth: 240 + months * colWidth }}>
                <div className="flex border-b text-muted-foreground text-xs">
                  <span className="w-60 shrink-0 px-4 py-2">Goal</span>
                  {Array.from({ length: months }, (_, i) => {
                    // Formatted from noon local time. A bare date would be read as midnight UTC,
                    // which west of Greenwich still belongs to the day before, so each heading
                    // there would name the previous month. Only the first heading carries the
                    // year.
                    const month = addMonths(first, i)
                    return (
                      <span key={month} className="flex-1 border-l px-2 py-2">
                        {new Date(`${month}T12:00`).toLocaleDateString('en-US', {
                          month: 'short',
                          ...(i === 0 && { year: 'numeric' }),
                        })}
                      </span>
                    )
                  })}
                </div>
                {goals
                  .flatMap((goal) => [goal, ...goal.key_results])
                  .map((goal) => {
                    // The pale bar shows the whole span and the solid one inside it the progress,
                    // as a share of that bar and not of the axis: at 40% progress, a bar that
                    // covers 30% of the axis is solid over 12% of it.
                    const { left, right } = spanOf(goal)
                    const { color, label } = lookOfStatus(goal.status)
                    return (
                      <div key={goal.id} className="flex items-center border-b last:border-0">
                        <span
                          title={goal.title}
                          className={`w-60 shrink-0 truncate px-4 py-2 ${goal.parent_goal_id ? 'pl-8 text-muted-foreground' : 'font-medium'}`}
                        >
                          {goal.title}
                        </span>
                        <span className="relative h-6 flex-1">
                          {today >= first && today < end && (
                            <span
                              aria-hidden
                              className="absolute -inset-y-2 w-px bg-destructive/50"
                              style={{ left: `${placeOf(today)}%` }}
                            />
                          )}
                          <span
                            title={`${label}, ${goal.progress}%`}
                            className="absolute inset-y-1 overflow-hidden rounded-sm"
                            style={{
                              left: `${left}%`,
                              width: `${Math.max(right - left, 1)}%`,
                              background: `color-mix(in srgb, ${color} 15%, transparent)`,
                            }}
                          >
                            <span
                              className="block h-full"
                              style={{ width: `${goal.progress}%`, background: color }}
                            />
                          </span>
                        </span>
                      </div>
                    )
                  })}
              </div>
            </Card>
          )
        }
      </QueryView>
    </>
  )
}
