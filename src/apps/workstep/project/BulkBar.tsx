/*
 * Offers commands for the selected tasks in a bar that sticks to the bottom of the list. The
 * selection comes from the parent, and the tasks, sections and changes come from the project's
 * context. Each command works on the ids that are both selected and shown, and the bar disappears
 * when none are left or the reader may not edit. Commands that delete or move also call for the
 * selection to be cleared, while the others leave it for a further change.
 */
import { CheckCheck, Flag, FolderInput, Trash2, UserRound } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { counted } from '#core/ui/notation.ts'
import { SelectionBar } from '#core/ui/SelectionBar.tsx'
import { useTeam } from '../parts/useTeam.ts'
import { priorityOptions } from '../records/configs.ts'
import { useProject } from './projectTasks.ts'

interface BulkBarProps {
  selectedIds: ReadonlySet<string>
  onClear: () => void
}

/** What can be done at once with the selected tasks that a search or a filter shows. */
export function BulkBar({ selectedIds, onClear }: BulkBarProps) {
  const { canEdit, shown, sections, updateTasks, moveTasks, deleteTasks } = useProject()
  // The ids come out in the order of the view, not in that of selection. With 1, 2 and 3 shown and
  // 3, 1 and 9 selected, the result is 1, 3: a task that a filter hides is left untouched,
  // although it is still in the selection.
  const ids = shown.flatMap(({ id }) => (selectedIds.has(id) ? [id] : []))
  const people = useTeam()
  // Stands below the hooks, since React needs them to run in the same order on every render.
  if (ids.length === 0 || !canEdit) return null
  const many = counted(ids.length, 'task')
  // The three menus differ only in icon, label and entries. They open upwards because the bar sits
  // at the lower edge.
  const menu = (icon: ReactNode, label: string, items: ReactNode) => (
    <DropdownMenu
      side="top"
      trigger={
        <Button size="sm" variant="ghost">
          {icon} {label}
        </Button>
      }
    >
      {items}
    </DropdownMenu>
  )
  return (
    <div className="sticky bottom-0 z-10 mx-auto mt-2 w-fit max-w-full overflow-hidden rounded-lg border bg-popover shadow-popover [&>[role=toolbar]]:border-t-0">
      <SelectionBar
        count={ids.length}
        onClear={onClear}
        commands={[
          {
            id: 'tasks.complete',
            label: 'Complete',
            icon: CheckCheck,
            run: () => updateTasks(ids, `Completed ${many}`, { is_completed: true }),
          },
          {
            id: 'tasks.delete',
            label: 'Delete',
            icon: Trash2,
            run: () => {
              deleteTasks(ids)
              onClear()
            },
          },
        ]}
      >
        {menu(
          <FolderInput aria-hidden />,
          'Move',
          [...sections, { id: null, name: 'No section' }].map(({ id, name }) => (
            <MenuItem
              key={id ?? ''}
              onClick={() => {
                // The entry "No section" passes null here, which takes the tasks out of their
                // section.
                moveTasks(ids, id)
                onClear()
              }}
            >
              {name}
            </MenuItem>
          )),
        )}
        {menu(
          <Flag aria-hidden />,
          'Priority',
          priorityOptions.map(({ value, label }) => (
            <MenuItem
              key={value}
              onClick={() => updateTasks(ids, `Changed ${many}`, { priority: value })}
            >
              {label}
            </MenuItem>
          )),
        )}
        {menu(
          <UserRound aria-hidden />,
          'Assign',
          [{ userId: null, name: 'Nobody' }, ...people].map(({ userId, name }) => (
            <MenuItem
              key={userId ?? ''}
              onClick={() => updateTasks(ids, `Assigned ${many}`, { assignee_id: userId })}
            >
              {name}
            </MenuItem>
          )),
        )}
      </SelectionBar>
    </div>
  )
}
