/*
 * Draws tasks as boxes and their dependencies as arrows on a canvas that scrolls and zooms. The
 * shown tasks are split into those with a dependency and loose ones, layoutDependencyGraph places
 * them, and what it leaves out is added below the last column. The arrows and the canvas size are
 * then derived from these placed nodes, so all of them share one set of unscaled coordinates. Zoom
 * is applied last, as a CSS scale, and never changes the layout.
 */
import { Minus, Plus, Waypoints } from 'lucide-react'
import { useEffect, useMemo, useRef, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { layoutDependencyGraph, nodeHeight, nodeWidth } from '#lib/tasks/dependencyGraph.ts'
import type { WorkstepTask } from '#lib/tasks/task.ts'
import { CompletionMark, DueLabel, PriorityDot, StatusPill } from '../parts/TaskBits.tsx'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { useProject } from '../project/projectTasks.ts'

/**
 * In ascending order, and zoom must be one of these values: the buttons find the next step by its
 * index. They are disabled at both ends, where the step would fall outside the list.
 */
const zooms = [0.5, 0.75, 1, 1.25]
/** More boxes than these say nothing, and take long to draw. */
const mostLoose = 200

/** What has to be done before what, from left to right. */
export default function WorkstepDependencyGraphView() {
  const { openTask } = useWorkstepApp()
  const { projectId, shown, dependencies, isBlocked } = useProject()
  const [showsLoose, setShowsLoose] = useState(false)
  const [zoom, setZoom] = useState(1)
  // The layout is computed again only when the tasks, the dependencies or the switch change, not
  // on zooming.
  const nodes = useMemo(() => {
    // Both ends count as bound, the task that waits and the one it waits for.
    const bound = new Set(
      dependencies.flatMap(({ task_id, depends_on_task_id }) => [task_id, depends_on_task_id]),
    )
    // Only the loose boxes are capped; tasks with a dependency are all drawn. A task whose partner
    // is not among the shown ones still counts as bound, and so appears without the switch.
    const loose = showsLoose ? shown.filter(({ id }) => !bound.has(id)).slice(0, mostLoose) : []
    const tasks = [...shown.filter(({ id }) => bound.has(id)), ...loose]
    const placed = layoutDependencyGraph(tasks, dependencies)
    // A circle that nothing leads into has no place of its own; it stands below the last column.
    const known = new Set(placed.map(({ id }) => id))
    // Compares what went in with what came out, so that no task is lost from the view without a
    // trace.
    const missing = tasks.filter(({ id }) => !known.has(id))
    // The column furthest right, or 40 when nothing was placed at all.
    const x = Math.max(40, ...placed.map((node) => node.x))
    // The lowest box in that column. The -64 serves the empty case: the first missing task then
    // stands at -64 + 104 = 40. If the lowest box is at 144, the missing ones follow at 248, 352
    // and so on.
    const y = Math.max(-64, ...placed.filter((node) => node.x === x).map((node) => node.y))
    return [
      ...placed,
      ...missing.map((task, i) => ({ id: task.id, task, x, y: y + 104 * (i + 1) })),
    ]
  }, [shown, dependencies, showsLoose])
  const canvas = useRef<HTMLDivElement>(null)
  // Runs after the new nodes are in the page, so scrollWidth already includes them. Without any
  // nodes there is no canvas, and nothing scrolls.
  useEffect(() => {
    // They stand in the last column, which may be far away.
    if (showsLoose) canvas.current?.scrollTo({ left: canvas.current.scrollWidth })
  }, [showsLoose])
  const byId = new Map(nodes.map((node) => [node.id, node]))
  // Positions are the top left corners, so the size of a box is added, and 40 more as a margin.
  // The 0 keeps the maximum finite when there are no nodes.
  const width = Math.max(0, ...nodes.map(({ x }) => x)) + nodeWidth + 40
  const height = Math.max(0, ...nodes.map(({ y }) => y)) + nodeHeight + 40

  // A CSS transform doesn't change the room an element takes. The outer box therefore gets the
  // scaled size, so that the scrollbars fit: a canvas 1000 wide at zoom 0.5 takes up 500. The
  // inner box keeps its full size and shrinks towards its top left corner.
  return (
    <div className="flex min-h-0 flex-1 flex-col gap-2">
      <div className="flex items-center gap-2">
        <Switch
          label="Tasks without dependencies"
          checked={showsLoose}
          onCheckedChange={setShowsLoose}
        />
        <IconButton
          icon={Minus}
          size="icon-sm"
          label="Smaller"
          className="ml-auto"
          disabled={zoom === zooms[0]}
          onClick={() => setZoom(zooms[zooms.indexOf(zoom) - 1]!)}
        />
        <span className="w-10 text-center text-xs tabular-nums">{zoom * 100}%</span>
        <IconButton
          icon={Plus}
          size="icon-sm"
          label="Larger"
          disabled={zoom === zooms.at(-1)}
          onClick={() => setZoom(zooms[zooms.indexOf(zoom) + 1]!)}
        />
      </div>
      {nodes.length === 0 ? (
        <EmptyState
          icon={Waypoints}
          title="No dependencies yet"
          description="Open a task and say what it waits for."
        />
      ) : (
        <div ref={canvas} className="min-h-0 flex-1 overflow-auto rounded-lg border bg-muted/40">
          <div style={{ width: width * zoom, height: height * zoom }}>
            <div
              className="relative origin-top-left"
              style={{ width, height, transform: `scale(${zoom})` }}
            >
              <svg aria-hidden width={width} height={height} className="absolute inset-0">
                <defs>
                  <marker
                    id="dependency-end"
                    viewBox="0 0 8 8"
                    refX="7"
                    refY="4"
                    markerWidth="7"
                    markerHeight="7"
                    orient="auto"
                  >
                    <path d="M0 0 8 4 0 8z" fill="var(--muted-foreground)" />
                  </marker>
                </defs>
                {dependencies.map(({ id, task_id, depends_on_task_id }) => {
                  // The arrow runs from the task that is waited for to the one that waits.
                  const from = byId.get(depends_on_task_id)
                  const to = byId.get(task_id)
                  // Dependencies are not filtered like the tasks, so either end may have no box
                  // here. Such an arrow is left out.
                  if (!from || !to) return null
                  // Leaves at the middle of the right edge and arrives at the middle of the left
                  // edge.
                  const [x1, y1] = [from.x + nodeWidth, from.y + nodeHeight / 2]
                  const [x2, y2] = [to.x, to.y + nodeHeight / 2]
                  // Half the gap, but at least 40. From x 200 to x 400 the bend is 100. If the
                  // target stands further left, as in a circle, the arrow still leaves to the
                  // right and comes in from the left.
                  const bend = Math.max(40, (x2 - x1) / 2)
                  // The arrow turns pale once the task it starts from is completed, as that one no
                  // longer holds anything up.
                  return (
                    <path
                      key={id}
                      d={`M${x1} ${y1}C${x1 + bend} ${y1} ${x2 - bend} ${y2} ${x2} ${y2}`}
                      fill="none"
                      stroke={from.task.is_completed ? 'var(--border)' : 'var(--muted-foreground)'}
                      strokeWidth={1.5}
                      markerEnd="url(#dependency-end)"
                    />
                  )
                })}
              </svg>
              {nodes.map(({ id, task, x, y }) => (
                <TaskNode
                  key={id}
                  task={task}
                  isBlocked={isBlocked(id)}
                  style={{ left: x, top: y, width: nodeWidth, height: nodeHeight }}
                  onOpen={() => openTask({ id, projectId })}
                />
              ))}
            </div>
          </div>
        </div>
      )}
    </div>
  )
}

interface TaskNodeProps {
  task: WorkstepTask
  isBlocked: boolean
  /**
   * Carries the place and size from the layout. The button is positioned absolutely, so without it
   * the boxes would lie on top of each other.
   */
  style: React.CSSProperties
  onOpen: () => void
}

/**
 * The warning border is only for blocked tasks that are still open; a completed one is faded
 * instead, even if isBlocked holds.
 */
const TaskNode = ({ task, isBlocked, style, onOpen }: TaskNodeProps) => (
  <button
    type="button"
    onClick={onOpen}
    style={style}
    className={cn(
      'absolute flex flex-col justify-center gap-1 rounded-md border bg-card px-2.5 text-left hover:border-input',
      isBlocked && !task.is_completed && 'border-warning',
      task.is_completed && 'opacity-70',
    )}
  >
    <span className="flex w-full items-center gap-1.5">
      <CompletionMark task={task} />
      <span
        className={cn('min-w-0 flex-1 truncate font-medium', task.is_completed && 'line-through')}
      >
        {task.title}
      </span>
      <PriorityDot priority={task.priority} />
    </span>
    <span className="flex w-full items-center gap-2">
      <StatusPill status={task.status} />
      <DueLabel task={task} className="ml-auto" />
    </span>
  </button>
)
