/*
 * Draws the project's shown tasks as bars on the shared Timeline and turns a drag back into new
 * task dates. Tasks come from useProject and pass through barDates into items; a drag returns
 * through change, which works out the moved dates and gives them to updateTask. No position is
 * held here, so a bar's place follows from its task's dates.
 */
import { ChartGantt } from 'lucide-react'
import { useMemo } from 'react'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import type { SpanPart } from '#core/views/spans.ts'
import { Timeline, type TimelineItem } from '#core/views/Timeline.tsx'
import { type Day, localToday } from '#lib/day.ts'
import { barDates, draggedDates } from '#lib/tasks/timeline.ts'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { useProject } from '../project/projectTasks.ts'
import { useTaskMenu } from '../project/useTaskMenu.tsx'
import { priorityOf } from '../records/configs.ts'

/** A column is a day, a week or thirty days wide. */
const dayWidths = { day: 40, week: 120 / 7, month: 180 / 30 }
/**
 * Stands outside the component, like dayWidths, so that Timeline is given the same object on each
 * render.
 */
const lanes = { height: 36, names: 220 }

/** A project's tasks as bars over days. They are dragged as a whole, or pulled at their ends. */
export default function WorkstepTimelineView() {
  const { openTask } = useWorkstepApp()
  const { projectId, canEdit, shown, taskOf, updateTask } = useProject()
  const { openMenu, menu } = useTaskMenu()
  const today = localToday()
  const items = useMemo(
    () =>
      shown.map((task): TimelineItem => {
        const { start, end } = barDates(task, today)
        // A span has to run forwards. If barDates gives the 10th as start and the 8th as end, the
        // bar shrinks to the 10th alone. For the state, completion goes first, so a finished task
        // without dates is 'over' and not 'proposed'; otherwise one date is enough to leave the
        // state out, as spreading false adds nothing.
        return {
          id: task.id,
          title: task.title,
          span: end < start ? { start, end: start } : { start, end },
          color:
            task.priority === 'none'
              ? 'color-mix(in oklab, var(--primary) 60%, var(--card))'
              : priorityOf(task.priority)?.ink,
          isFilled: true,
          ...(task.is_completed
            ? { state: 'over' }
            : !task.start_date && !task.due_date && { state: 'proposed' }),
        }
      }),
    [shown, today],
  )
  // Starts from the task that taskOf finds now, not from the drawn span, which may have been
  // shortened above. An unknown id, or a drag for which draggedDates gives nothing, writes
  // nothing.
  const change = (id: string, part: SpanPart, days: number) => {
    const task = taskOf(id)
    const dates = task && draggedDates(task, part, days, localToday() as Day)
    if (dates) updateTask(id, dates)
  }
  if (items.length === 0) {
    return (
      <EmptyState
        icon={ChartGantt}
        title="No tasks to show"
        description="Each task is a bar from its start to its due date."
      />
    )
  }
  return (
    <>
      <Timeline
        label="Tasks over time"
        items={items}
        dayWidths={dayWidths}
        lanes={lanes}
        onOpen={(id) => openTask({ id, projectId })}
        onMenu={openMenu}
        onChange={canEdit ? change : undefined}
        className="min-h-0 flex-1"
      />
      {menu}
    </>
  )
}
