/*
 * Keeps one menu for a whole view: `openMenu` notes the task's id and the place, and the returned
 * `menu` is drawn by the view. Changes go to the open project's store, and selecting a task opens
 * it.
 */
import { useCallback, useRef, useState } from 'react'
import { MenuAt } from '#core/ui/Menu.tsx'
import type { MenuAnchor } from '#core/views/Board.tsx'
import type { WorkstepTask } from '#lib/tasks/task.ts'
import { TaskMenu } from '../parts/TaskMenu.tsx'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { useProject } from './projectTasks.ts'

/** The menu that a view opens at a task's button, or where it was pressed with the right one. */
export function useTaskMenu(useSections = true) {
  const { openTask } = useWorkstepApp()
  const open = useProject()
  const { projectId, canEdit, sections, taskOf, updateTask, moveTask, deleteTasks } = open
  const [at, setAt] = useState<{ id: string; anchor: MenuAnchor }>()
  const returnTo = useRef<HTMLElement>(null)
  const openMenu = useCallback((id: string, anchor: MenuAnchor) => {
    // Has to be noted before the menu opens and takes the focus, so that closing can give it back.
    returnTo.current = document.activeElement as HTMLElement | null
    setAt({ id, anchor })
  }, [])
  // Looked up by id at each render, so the menu shows the task as it is now and goes away when the
  // task does.
  const task = taskOf(at?.id)
  const show = ({ id }: WorkstepTask) => openTask({ id, projectId })
  const menu = at && task && (
    <MenuAt open anchor={at.anchor} onClose={() => setAt(undefined)} returnFocus={returnTo}>
      <TaskMenu
        task={task}
        sections={sections}
        useSections={useSections}
        onSelectTask={show}
        {...(canEdit && {
          onUpdateTask: updateTask,
          onMove: moveTask,
          onDelete: (id: string) => deleteTasks([id]),
          // The copy is opened once it exists.
          onDuplicate: async (each: WorkstepTask) => show(await open.duplicateTask(each)),
        })}
      />
    </MenuAt>
  )
  return { openMenu, menu }
}
