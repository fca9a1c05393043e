/*
 * Flattens the grouped tasks of a project into one array of lines and renders only those near the
 * visible part of the scroller. Folding, dragging, keys and selection all work on that array or on
 * the task ids drawn from it, so what they act on matches what is on screen. Changes go out
 * through the functions of useProject, and the lines are rebuilt when its data changes. Focus
 * needs two steps, because a line that is scrolled far away has no element yet: its id is noted
 * first and focused once it has been rendered.
 */
import { useVirtualizer } from '@tanstack/react-virtual'
import { ListTodo } from 'lucide-react'
import { type KeyboardEvent, useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { counted } from '#core/ui/notation.ts'
import { DragGhost, useDrag } from '#core/ui/useDrag.tsx'
import { cardWithKeys, focusCard } from '#core/views/cardFocus.ts'
import { useRowSelection } from '#core/views/useRowSelection.ts'
import { readList } from '#lib/read.ts'
import { placeOnDrop } from '#lib/tasks/places.ts'
import { byPlace, type WorkstepTask } from '#lib/tasks/task.ts'
import { useConfetti } from '../parts/confetti.tsx'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { askToDelete } from '../project/askToDelete.ts'
import { BulkBar } from '../project/BulkBar.tsx'
import { groupTasks, type TaskGroup } from '../project/groupTasks.ts'
import { useProject } from '../project/projectTasks.ts'
import { useTaskMenu } from '../project/useTaskMenu.tsx'
import { AddSection } from './AddSection.tsx'
import { AddTaskLine } from './AddTaskLine.tsx'
import { SectionHeader } from './SectionHeader.tsx'
import { TaskLine } from './TaskLine.tsx'

/**
 * Everything that takes up a row. The ids serve as React keys, virtualizer keys and drop targets,
 * so they must be unique in the list: head and add lines put a prefix before the group's id, while
 * a task line uses the task's bare id, which lets `order` and `data-card` share it.
 */
type Line =
  | { kind: 'head'; id: string; group: TaskGroup }
  | { kind: 'task'; id: string; task: WorkstepTask; group: TaskGroup }
  | { kind: 'add'; id: string; group: TaskGroup }

/**
 * Pixel heights that must fit what each kind renders. Rows are never measured, so the estimate is
 * the final size: an open, editable group with two tasks takes 44 + 37 + 37 + 40 = 158.
 */
const heights = { head: 44, task: 37, add: 40 }

/** A project's tasks below the names of their sections. */
export default function TaskList() {
  const { openTask, labels } = useWorkstepApp()
  const open = useProject()
  const { projectId, canEdit, shown, tasks, sections, settings, isPlaced, subtasksOf } = open
  const { toggleComplete, taskOf, personOf } = open
  // Ids of the folded groups, kept under a key of its own for each project. Toggling a header adds
  // or removes the group's id here.
  const [stored, setFolded] = useStoredValue(`workstep-folded-${projectId}`, readList)
  const folded = useMemo(() => new Set(stored), [stored])
  const { selectedIds, handleSelect, clearSelection } = useRowSelection()
  const { openMenu, menu } = useTaskMenu()
  const { fire } = useConfetti()
  const byStatus = settings.groupBy === 'status'

  const groups = useMemo(
    () => groupTasks(shown, sections, settings.groupBy),
    [shown, sections, settings.groupBy],
  )

  // An open group gives its head, its tasks and, for editors, an add line; a folded one gives its
  // head alone. With three tasks that makes five lines for an editor, four for a reader and one
  // when folded.
  const lines = useMemo(
    () =>
      groups.flatMap((group): Line[] => [
        { kind: 'head', id: `head-${group.id}`, group },
        ...(folded.has(group.id)
          ? []
          : [
              ...group.tasks.map((task): Line => ({ kind: 'task', id: task.id, task, group })),
              ...(canEdit ? [{ kind: 'add' as const, id: `add-${group.id}`, group }] : []),
            ]),
      ]),
    [groups, folded, canEdit],
  )

  const scroller = useRef<HTMLDivElement>(null)
  // All lines are measured anew whenever their keys come from another function.
  const virtualizer = useVirtualizer({
    count: lines.length,
    getScrollElement: () => scroller.current,
    getItemKey: useCallback((index: number) => lines[index]!.id, [lines]),
    estimateSize: (index) => heights[lines[index]!.kind],
    overscan: 12,
  })

  // ---------------------------------------------------------------- moving

  const canMove = canEdit && isPlaced && !byStatus
  // The dragged item is a task's id, and a place is the id of the line under the pointer, of
  // whatever kind.
  const { drag, press, ghost, pointer } = useDrag<string, { line: string }>({
    placeAt: ({ x, y }, id) => {
      // The elements come topmost first, and those outside a line, such as an overlay, yield
      // undefined, so `find(Boolean)` takes the first that belongs to one.
      const line = document
        .elementsFromPoint(x, y)
        .map((element) => element.closest<HTMLElement>('[data-line]')?.dataset.line)
        .find(Boolean)
      // A task's own line is no target, so letting go there moves nothing.
      return line && line !== id ? { line } : undefined
    },
    // On another task the dragged one takes a place relative to it. On a head or add line it goes
    // to that group's section, with null for tasks that have none; a head also passes 0 as the
    // position, an add line leaves it undefined. If the line is gone by now, neither branch runs.
    onDrop: (id, { line: lineId }) => {
      const line = lines.find((each) => each.id === lineId)
      if (line?.kind === 'task') {
        // Reckoned from all tasks rather than from the shown ones, so those a filter hides are
        // taken into account.
        const place = placeOnDrop(tasks, id, line.id)
        if (place) open.placeTask(id, place)
      } else if (line) {
        open.moveTask(
          id,
          line.group.fields.section_id ?? null,
          line.kind === 'head' ? 0 : undefined,
        )
      }
    },
  })
  // Within one section a task dragged downwards lands below its target, and one dragged upwards
  // above it. Dragging the first over the third gives 'below', the third over the first 'above'.
  // Coming from another section it is 'above'. Heads and add lines show no edge.
  const edgeOf = (line: Line): 'above' | 'below' | undefined => {
    if (line.kind !== 'task' || drag?.place?.line !== line.id) return undefined
    const dragged = taskOf(drag.item)
    const isDown = dragged?.section_id === line.task.section_id && byPlace(dragged, line.task) < 0
    return isDown ? 'below' : 'above'
  }

  // ---------------------------------------------------------------- keys

  const [active, setActive] = useState<string>()
  // Id of the task to focus as soon as its line exists. It is a ref because setting it need not
  // cause a render.
  const wanted = useRef<string>(undefined)
  // Has no dependency list on purpose of timing: it must run after every render, since the
  // virtualizer may need several before the wanted line is in the DOM. The id is cleared only once
  // found, so focus is moved once and not pulled back later.
  useEffect(() => {
    if (!wanted.current) return
    const line = scroller.current?.querySelector(`[data-card="${wanted.current}"]`)
    if (!line) return
    wanted.current = undefined
    focusCard(line)
  })
  // Ids of the tasks in open groups, from top to bottom. Arrow keys, range selection and the tab
  // stop follow it, so they pass over heads, add lines and folded groups.
  const order = useMemo(
    () => lines.flatMap((line) => (line.kind === 'task' ? line.id : [])),
    [lines],
  )
  // Does nothing without an id, so an arrow key at either end leaves the focus where it is.
  const goTo = (id: string | undefined) => {
    if (!id) return
    wanted.current = id
    setActive(id)
    // The index must come from `lines`, as the virtualizer counts heads and add lines too; an
    // index into `order` would be too small.
    virtualizer.scrollToIndex(lines.findIndex((line) => line.id === id))
  }
  // One handler for all lines, on the scroller. Keys from a target that yields no card id, or an
  // id without a task, are left alone.
  const followKeys = async (event: KeyboardEvent) => {
    const id = cardWithKeys(event.target)
    const task = taskOf(id)
    if (!id || !task) return
    const at = order.indexOf(id)
    // Undefined for any key but the two arrows, which makes it the test for them as well.
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key]
    const isHeld = event.ctrlKey || event.metaKey
    // Where moving is not possible, Ctrl or Cmd with an arrow falls through to the next branch and
    // just moves the focus.
    if (step && isHeld && canMove) {
      event.preventDefault()
      // Past the next one that can be seen, whatever a filter hides between them.
      const siblings = shown.filter(({ section_id }) => section_id === task.section_id)
      const place = placeOnDrop(tasks, id, siblings[siblings.indexOf(task) + step]?.id)
      if (!place) return
      // The moved line may be rendered at another spot, so focus is asked for again before the
      // change goes out.
      wanted.current = id
      open.placeTask(id, place)
    } else if (step) {
      event.preventDefault()
      const next = order[at + step]
      if (event.shiftKey && next) {
        // The current task is selected first, so that the range the next call extends with Shift
        // has a start.
        if (!selectedIds.has(id)) handleSelect(id, order)
        handleSelect(next, order, event)
      }
      goTo(next)
    } else if (event.key === 'Enter') {
      event.preventDefault()
      openTask({ id, projectId })
    } else if (event.key === ' ' && canEdit) {
      event.preventDefault()
      toggleComplete(id)
    } else if (event.key === 'Escape') {
      clearSelection()
    } else if (['Delete', 'Backspace'].includes(event.key) && canEdit && !isHeld) {
      // Has to come before the await, as the browser does not wait for the answer before it acts
      // on the key.
      event.preventDefault()
      if (await askToDelete(task)) {
        open.deleteTasks([id])
        // `order` is still the one from the key press, so `at + 1` is the task after the deleted
        // one. In [a, b, c], deleting c finds nothing at 3 and goes to b; deleting the only task
        // goes nowhere.
        goTo(order[at + 1] ?? order[at - 1])
      }
    }
  }

  // With a modifier key a click selects, without one it opens the task. useCallback keeps the
  // function the same between renders, or every memoized TaskLine would render again.
  const show = useCallback(
    (id: string, keys: { shiftKey: boolean; ctrlKey: boolean; metaKey: boolean }) => {
      if (keys.shiftKey || keys.ctrlKey || keys.metaKey) handleSelect(id, order, keys)
      else openTask({ id, projectId })
    },
    [handleSelect, order, openTask, projectId],
  )
  // `tasks` is the list as of this render, where the toggled task still has its old state; that is
  // why it is let through by its id.
  const toggle = useCallback(
    (id: string) => {
      // Worth it for the last one only.
      if (toggleComplete(id) && tasks.every((task) => task.id === id || task.is_completed)) fire()
    },
    [toggleComplete, tasks, fire],
  )

  const removeSection = async ({ id, name, tasks: held }: TaskGroup) => {
    const isSure = await confirm({
      title: `Delete the section “${name}”?`,
      description: held.length
        ? `Its ${counted(held.length, 'task')} will stand without a section.`
        : undefined,
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (isSure) open.deleteSection(id)
  }
  // Two of five done gives "2/5". Being a string, it compares by value and does not defeat the
  // memo of TaskLine.
  const partsOf = (id: string) => {
    const parts = subtasksOf(id)
    return parts.length
      ? `${parts.filter(({ is_completed }) => is_completed).length}/${parts.length}`
      : undefined
  }

  // Stands below all hooks, whose number and order must not change between renders. Editors go on
  // to the list even when it is empty, as they need its means of adding.
  if (tasks.length === 0 && sections.length === 0 && !canEdit) {
    return <EmptyState icon={ListTodo} title="No tasks yet" />
  }
  // Falls back to the first task when the active one was deleted, filtered out or folded away;
  // otherwise Tab could no longer reach the list.
  const tabStop = active && order.includes(active) ? active : order[0]
  return (
    <div className="flex min-h-0 flex-1 flex-col">
      {/* biome-ignore lint/a11y/noStaticElementInteractions: has the keys of all lines. */}
      <div
        ref={scroller}
        data-drag-scroll
        onKeyDown={followKeys}
        className="-mx-2 min-h-0 flex-1 overflow-y-auto px-2"
      >
        <div className="relative" style={{ height: virtualizer.getTotalSize() }}>
          {virtualizer.getVirtualItems().map(({ index, start, size }) => {
            const line = lines[index]!
            const { group } = line
            // `data-line` is on each kind of line, since placeAt looks for it and heads and add
            // lines take drops too. The rows are positioned absolutely at the virtualizer's
            // offsets, inside a box as high as all lines together. For added tasks the group's
            // fields are spread last, so they win over the same fields of the task.
            return (
              <div
                key={line.id}
                data-line={line.id}
                style={{ height: size, transform: `translateY(${start}px)` }}
                className="absolute inset-x-0 top-0"
              >
                {line.kind === 'head' ? (
                  <SectionHeader
                    label={group.name}
                    taskCount={group.tasks.length}
                    completedCount={group.tasks.filter((task) => task.is_completed).length}
                    isCollapsed={folded.has(group.id)}
                    isEditable={canEdit && group.isSection}
                    onToggle={() =>
                      setFolded(
                        folded.has(group.id)
                          ? stored.filter((id) => id !== group.id)
                          : [...stored, group.id],
                      )
                    }
                    onRename={(name) => open.renameSection(group.id, name)}
                    status={open.sections.find(({ id }) => id === group.id)?.status ?? null}
                    onStatus={(status) => open.nameSectionStatus(group.id, status)}
                    onDelete={() => void removeSection(group)}
                  />
                ) : line.kind === 'add' ? (
                  <AddTaskLine
                    onAdd={(added) =>
                      open.addTasks(added.map((task) => ({ ...task, ...group.fields })))
                    }
                  />
                ) : (
                  <TaskLine
                    task={line.task}
                    labels={labels}
                    person={personOf(line.task.assignee_id)}
                    parts={partsOf(line.id)}
                    isBlocked={open.isBlocked(line.id)}
                    isSelected={selectedIds.has(line.id)}
                    isTabStop={line.id === tabStop}
                    edge={edgeOf(line)}
                    isDragged={drag?.item === line.id}
                    showsStatus={!byStatus && open.hasOwnStatus(line.task)}
                    onOpen={show}
                    onToggle={canEdit ? toggle : undefined}
                    onMenu={openMenu}
                    onFocus={setActive}
                    onPress={canMove ? press : undefined}
                  />
                )}
              </div>
            )
          })}
        </div>
        {canEdit && !byStatus && (
          <div className="py-3">
            <AddSection onAdd={open.addSection} />
          </div>
        )}
      </div>
      <BulkBar selectedIds={selectedIds} onClear={clearSelection} />
      {menu}
      {drag && (
        <DragGhost ghost={ghost} pointer={pointer} width={280}>
          <div className="truncate px-3 py-2">{taskOf(drag.item)?.title}</div>
        </DragGhost>
      )}
    </div>
  )
}
