/**
 * Works out where each task's box stands in a drawing of what waits for what. Dependencies first
 * become a list of dependents for each blocker; a walk from the unblocked tasks then gives each
 * one it reaches a layer, and layers become columns, 300 pixels apart. Tasks keep a row by the
 * order in which the walk first met them.
 */
export interface Dependency {
  task_id: string
  depends_on_task_id: string
}

interface GraphNode<Task> {
  id: string
  task: Task
  x: number
  y: number
}

export const nodeWidth = 220
export const nodeHeight = 64
const columnStep = nodeWidth + 80
const rowStep = nodeHeight + 40
const margin = 40

/**
 * Places tasks in columns, blockers left of what they block. Those without any dependency stand in a last column.
 * A circle that nothing leads into has no place here.
 */
export function layoutDependencyGraph<Task extends { id: string }>(
  tasks: readonly Task[],
  dependencies: readonly Dependency[],
): GraphNode<Task>[] {
  const byId = new Map(tasks.map((task) => [task.id, task]))
  const blocked = new Set<string>()
  const dependents = new Map<string, string[]>()
  const involved = new Set<string>()
  for (const { task_id, depends_on_task_id } of dependencies) {
    // A task whose counterpart is not among the given tasks still counts as involved, so it starts
    // in the first column, not the last.
    for (const id of [task_id, depends_on_task_id]) if (byId.has(id)) involved.add(id)
    if (!byId.has(task_id) || !byId.has(depends_on_task_id)) continue
    blocked.add(task_id)
    const known = dependents.get(depends_on_task_id)
    if (known) known.push(task_id)
    else dependents.set(depends_on_task_id, [task_id])
  }

  const free = [...involved].filter((id) => !blocked.has(id))
  // Where every involved task is blocked, as when A and B wait for each other, the walk starts
  // from the first one.
  const roots = free.length ? free : [...involved].slice(0, 1)
  const layers = new Map<string, number>()
  const queue = roots.map((id) => ({ id, layer: 0 }))
  for (let at = 0; at < queue.length; at++) {
    const { id, layer } = queue[at]!
    const known = layers.get(id)
    layers.set(id, Math.max(known ?? 0, layer))
    // Dependents are queued at the first visit only; without this a circle would fill the queue
    // for ever.
    if (known !== undefined) continue
    for (const next of dependents.get(id) ?? []) queue.push({ id: next, layer: layer + 1 })
  }

  const place = (id: string, x: number, row: number) => ({
    id,
    task: byId.get(id)!,
    x,
    y: row * rowStep + margin,
  })
  const columns = Map.groupBy(layers.keys(), (id) => layers.get(id)!)
  const nodes = [...columns]
    .sort(([a], [b]) => a - b)
    .flatMap(([layer, ids]) => ids.map((id, row) => place(id, layer * columnStep + margin, row)))
  // The 0 keeps this finite when there are no layers.
  const last = Math.max(0, ...layers.values())
  const others = tasks.filter(({ id }) => !involved.has(id))
  return [
    ...nodes,
    ...others.map(({ id }, row) => place(id, (last + 1) * columnStep + 2 * margin, row)),
  ]
}
