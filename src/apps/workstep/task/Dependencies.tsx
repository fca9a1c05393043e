/*
 * Shows both directions of a task's dependencies and lets editors add or remove them. Each edge
 * says that `task_id` waits for `depends_on_task_id`, and the same list of edges is filtered once
 * from either end. Both groups are drawn by `line`, which prefers the live task and falls back on
 * what the edge itself carries.
 */
import { Link2, Lock, Plus, X } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import type { WorkstepTask } from '#lib/tasks/task.ts'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { useProject } from '../project/projectTasks.ts'
import { addDependency, removeDependency } from '../records/dependencies.ts'
import { TaskSearchList } from './TaskSearchList.tsx'

/** What the task waits for, and what waits for it. */
export function Dependencies({ task }: { task: WorkstepTask }) {
  const { openTask } = useWorkstepApp()
  const { projectId, canEdit, allTasks, taskOf, dependencies } = useProject()
  const [isOpen, setOpen] = useState(false)
  // Kept here and not inside the popover, so it outlives closing; that is why choosing a task
  // clears it by hand.
  const [search, setSearch] = useState('')
  // Take an edge where A waits for B. On A's page it lands here and names B; on B's page it lands
  // in `waiting` and names A.
  const blockers = dependencies.filter(({ task_id }) => task_id === task.id)
  const waiting = dependencies.filter(({ depends_on_task_id }) => depends_on_task_id === task.id)
  if (!canEdit && blockers.length + waiting.length === 0) return null

  // `id` is the task at the other end, while `edgeId` is the link itself. Removing uses the edge,
  // so the task stays.
  const line = (edgeId: string, id: string, title: string, isOpenEdge: boolean) => {
    const known = taskOf(id)
    // A task that is known here decides by its own completion. For one that isn't, the edge has to
    // tell: a blocker passes its `is_open`, and a waiting task passes true, so it shows the lock.
    // An unknown task also keeps the edge's title, and its button is disabled as there is nothing
    // to open.
    const isDone = known ? known.is_completed : !isOpenEdge
    return (
      <li key={edgeId} className="flex min-h-7 items-center gap-2">
        {isDone ? (
          <Link2 aria-hidden className="size-3.5 shrink-0 text-muted-foreground" />
        ) : (
          <Lock aria-label="Open" className="size-3.5 shrink-0 text-warning" />
        )}
        <button
          type="button"
          disabled={!known}
          onClick={() => openTask({ id, projectId })}
          className={cn(
            'min-w-0 flex-1 truncate py-0.5 text-left enabled:hover:underline',
            isDone && 'text-muted-foreground line-through',
          )}
        >
          {known?.title ?? title}
        </button>
        {canEdit && (
          <IconButton
            icon={X}
            size="icon-sm"
            label={`Remove the dependency on ${title}`}
            onClick={() => removeDependency(edgeId)}
          />
        )}
      </li>
    )
  }
  return (
    <section aria-label="Dependencies" className="flex flex-col gap-1">
      <header className="flex min-h-7 items-center">
        <h3 className="font-medium">Dependencies</h3>
        {canEdit && (
          <Popover
            open={isOpen}
            onOpenChange={setOpen}
            align="end"
            title="Wait for another task"
            className="w-80"
            trigger={
              <Button size="sm" variant="ghost" className="ml-auto">
                <Plus aria-hidden /> Add
              </Button>
            }
          >
            <TaskSearchList
              search={search}
              onSearchChange={setSearch}
              tasks={allTasks.filter(({ id }) => id !== task.id)}
              onSelect={(blockerId) => {
                // The popover closes and the search empties at once, without waiting for the new
                // link to be stored. The task itself was filtered out of the choices, so it can't
                // be made to wait for itself.
                setOpen(false)
                setSearch('')
                void addDependency(task.id, blockerId)
              }}
            />
          </Popover>
        )}
      </header>
      {blockers.length > 0 && (
        <>
          <h4 className="text-muted-foreground text-xs">Waits for</h4>
          <ul>
            {blockers.map((edge) =>
              line(edge.id, edge.depends_on_task_id, edge.blocker_title, edge.is_open),
            )}
          </ul>
        </>
      )}
      {waiting.length > 0 && (
        <>
          <h4 className="text-muted-foreground text-xs">Blocks</h4>
          <ul>{waiting.map((edge) => line(edge.id, edge.task_id, edge.waiting_title, true))}</ul>
        </>
      )}
    </section>
  )
}
