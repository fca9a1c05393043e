/*
 * Offers a list of tasks to pick one from by typing part of its title. The caller owns the search
 * text and hears of each change; the matching happens here, in the order the tasks came in, and
 * the id of the chosen one goes to onSelect.
 */
import { Command } from 'cmdk'
import { cn } from '#core/ui/cn.ts'
import type { WorkstepTask } from '#lib/tasks/task.ts'
import { CompletionMark } from '../parts/TaskBits.tsx'

interface TaskSearchListProps {
  search: string
  onSearchChange: (search: string) => void
  tasks: readonly WorkstepTask[]
  onSelect: (taskId: string) => void
}

/** Finds one task by its title. */
export function TaskSearchList({ search, onSearchChange, tasks, onSelect }: TaskSearchListProps) {
  // Upper and lower case are alike. An empty search is part of every title, so the first 20 tasks
  // show before anything is typed.
  const wanted = search.toLowerCase()
  const found: WorkstepTask[] = []
  for (const task of tasks) {
    if (task.title.toLowerCase().includes(wanted)) found.push(task)
    // Enough for a short list, and the rest need not be looked at.
    if (found.length === 20) break
  }
  // cmdk would filter by the value of an item, which is the task's id here, so its own filter is
  // off.
  return (
    <Command shouldFilter={false} label="Tasks">
      <Command.Input
        value={search}
        onValueChange={onSearchChange}
        placeholder="Search tasks..."
        className="mb-1 h-8 w-full rounded-md border bg-field px-2.5 outline-none focus-visible:border-ring"
      />
      <Command.List className="max-h-64 overflow-y-auto">
        <Command.Empty className="px-2 py-3 text-muted-foreground">No tasks found</Command.Empty>
        {found.map((task) => (
          <Command.Item
            key={task.id}
            value={task.id}
            onSelect={() => onSelect(task.id)}
            className="flex h-8 cursor-default items-center gap-2 rounded-md px-2 data-[selected=true]:bg-accent"
          >
            <CompletionMark task={task} />
            <span
              className={cn(
                'min-w-0 truncate',
                task.is_completed && 'text-muted-foreground line-through',
              )}
            >
              {task.title}
            </span>
          </Command.Item>
        ))}
      </Command.List>
    </Command>
  )
}
