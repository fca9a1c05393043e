/*
 * Builds the items of a task's menu, without the menu around them, so that the caller decides how
 * it opens. Which actions appear follows from the callbacks passed in; the items hold no state and
 * only report the choice with the task or its id. Opening and copying the link are there for
 * everybody, as they change nothing. Each further group brings its own separator, so leaving one
 * out leaves no stray line behind.
 */
import { CopyPlus, Flag, FolderInput, Link2, Pencil, Trash2 } from 'lucide-react'
import { publicLink } from '#core/data/pageSettings.ts'
import { cn } from '#core/ui/cn.ts'
import { copyText } from '#core/ui/copyText.ts'
import { MenuItem, MenuSeparator, Submenu } from '#core/ui/Menu.tsx'
import { priorities, type WorkstepTask } from '#lib/tasks/task.ts'
import { workstepPriorityConfig } from '../records/configs.ts'
import type { WorkstepSection } from '../records/useWorkstepTasks.ts'

/** Opens the task on anyone's machine. */
export async function copyTaskLink(taskId: string): Promise<void> {
  // The address carries only the task's id, so the link names neither its project nor its section.
  await copyText(publicLink(`/workstep?task=${taskId}`), 'Link copied')
}

interface TaskMenuProps {
  task: WorkstepTask
  sections: readonly WorkstepSection[]
  onSelectTask: (task: WorkstepTask) => void
  /** Without these, the task can only be read. */
  onUpdateTask?: (id: string, changed: Partial<WorkstepTask>) => void
  /**
   * Has an effect only together with useSections and more than one section; otherwise there is
   * nowhere to move to, or the columns stand for something else.
   */
  onMove?: (id: string, sectionId: string) => void
  onDelete?: (id: string) => void
  /**
   * Gets the whole task, unlike onDelete and onMove, which get its id.
   */
  onDuplicate?: (task: WorkstepTask) => void
  /** True where the columns are the project's sections. */
  useSections: boolean
}

/** What can be done with one task, wherever it stands. */
export function TaskMenu({
  task,
  sections,
  onSelectTask,
  onUpdateTask,
  onMove,
  onDelete,
  onDuplicate,
  useSections,
}: TaskMenuProps) {
  // The section that the task is in is no target. Of three sections two are offered, and all three
  // if the task is in none of them.
  const others = sections.filter(({ id }) => id !== task.section_id)
  return (
    <>
      <MenuItem icon={Pencil} onClick={() => onSelectTask(task)}>
        Edit
      </MenuItem>
      {onDuplicate && (
        <MenuItem icon={CopyPlus} onClick={() => onDuplicate(task)}>
          Duplicate
        </MenuItem>
      )}
      <MenuItem icon={Link2} onClick={() => void copyTaskLink(task.id)}>
        Copy link
      </MenuItem>
      {useSections && sections.length > 1 && onMove && (
        <>
          <MenuSeparator />
          <Submenu icon={FolderInput} label="Move to section">
            {others.map(({ id, name, color }) => (
              <MenuItem key={id} onClick={() => onMove(task.id, id)}>
                <span className="flex items-center gap-2">
                  <span
                    aria-hidden
                    className="size-2 shrink-0 rounded-full"
                    style={{ background: color ?? 'var(--muted-foreground)' }}
                  />
                  {name}
                </span>
              </MenuItem>
            ))}
          </Submenu>
        </>
      )}
      {onUpdateTask && (
        <>
          <MenuSeparator />
          <Submenu icon={Flag} label="Set priority">
            {priorities.map((priority) => (
              <MenuItem key={priority} onClick={() => onUpdateTask(task.id, { priority })}>
                <span className="flex items-center gap-2">
                  <Flag
                    aria-hidden
                    className={cn('size-3.5', workstepPriorityConfig[priority].color)}
                  />
                  <span className="flex-1">{workstepPriorityConfig[priority].label}</span>
                  {task.priority === priority && <span>✓</span>}
                </span>
              </MenuItem>
            ))}
          </Submenu>
        </>
      )}
      {onDelete && (
        <>
          <MenuSeparator />
          <MenuItem icon={Trash2} destructive onClick={() => onDelete(task.id)}>
            Delete
          </MenuItem>
        </>
      )}
    </>
  )
}
