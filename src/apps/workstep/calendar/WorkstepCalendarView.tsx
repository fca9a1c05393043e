/*
 * Shows tasks on a calendar and writes a drag back as new dates. spanOf turns the start and due
 * date into one span, used both to draw a task and as the base of a drag, so what is moved is what
 * was seen. shiftSpan shifts that span, and updateTask gets the result. A task with neither date
 * has no span and does not appear.
 */
import { useMemo, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Input } from '#core/ui/Input.tsx'
import type { CalendarItem } from '#core/views/CalendarEventCard.tsx'
import { CalendarView } from '#core/views/CalendarView.tsx'
import { shiftSpan } from '#core/views/spans.ts'
import type { Day } from '#lib/day.ts'
import type { WorkstepTask } from '#lib/tasks/task.ts'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { useProject } from '../project/projectTasks.ts'
import { useTaskMenu } from '../project/useTaskMenu.tsx'
import { priorityOf } from '../records/configs.ts'

/** A task lies on its due day, or from its start to there. */
const spanOf = ({ start_date, due_date }: WorkstepTask) => {
  // With only a start the task lies on that one day. Start 3 and due 7 give 3 to 7, while start 9
  // and due 7 give just 7, so a span does not begin after its end.
  const end = due_date ?? start_date
  return end ? { start: start_date && start_date < end ? start_date : end, end } : undefined
}

/** A project's tasks on their days. One that is dragged gets other ones. */
export default function WorkstepCalendarView() {
  const { openTask } = useWorkstepApp()
  const { projectId, canEdit, shown, taskOf, updateTask, addTasks, sections } = useProject()
  const { openMenu, menu } = useTaskMenu()
  const items = useMemo(
    () =>
      shown.flatMap((task): CalendarItem[] => {
        // flatMap lets a task without dates add an empty list and so no item.
        const span = spanOf(task)
        return span
          ? [
              {
                ...span,
                id: task.id,
                isNamedEachWeek: true,
                title: task.is_completed ? `✓ ${task.title}` : task.title,
                color: task.is_completed
                  ? 'var(--muted-foreground)'
                  : priorityOf(task.priority)?.ink,
              },
            ]
          : []
      }),
    [shown],
  )
  // Serves moving and resizing alike; part says which end shifts, and days by how much. An id
  // without a task or dates changes nothing.
  const change = (id: string, part: 'whole' | 'start' | 'end', days: number) => {
    const task = taskOf(id)
    const span = task && spanOf(task)
    if (!span) return
    const next = shiftSpan(span, part, days)
    // Only dates that the task already has are written. One with just due date 5, moved by two
    // days, becomes due on 7 and gets no start.
    updateTask(id, {
      ...(task.start_date && { start_date: next.start }),
      ...(task.due_date && { due_date: next.end }),
    })
  }
  return (
    <>
      <CalendarView
        label="Tasks by day"
        items={items}
        onOpen={(id) => openTask({ id, projectId })}
        onMenu={openMenu}
        {...(canEdit && {
          onMove: (id, days) => change(id, 'whole', days),
          onResize: change,
          renderAdd: (day: Day, close: () => void) => (
            <AddOnDay
              onAdd={(title) => {
                // The new task goes into the first section, or into none if the project has no
                // sections.
                addTasks([{ title, due_date: day, section_id: sections[0]?.id ?? null }])
                close()
              }}
            />
          ),
        })}
      />
      {menu}
    </>
  )
}

function AddOnDay({ onAdd }: { onAdd: (title: string) => void }) {
  const [title, setTitle] = useState('')
  return (
    <form
      className="flex gap-2"
      onSubmit={(event) => {
        // Keeps the browser from submitting the form itself, which would load the page anew.
        event.preventDefault()
        // The title is passed on trimmed, and one of spaces alone is not passed on at all.
        if (title.trim()) onAdd(title.trim())
      }}
    >
      <Input
        autoFocus
        aria-label="New task"
        placeholder="New task"
        value={title}
        maxLength={1000}
        onChange={(event) => setTitle(event.target.value)}
      />
      <Button type="submit" disabled={!title.trim()}>
        Add
      </Button>
    </form>
  )
}
