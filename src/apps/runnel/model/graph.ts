/*
 * Works out things about a workflow's graph: what is wrong with it, where its nodes should stand,
 * in which order they run and how two versions differ. The functions are pure and return new
 * arrays or maps, leaving their input as it was. Layout and run order both follow the connections
 * through the same successor lists, and both cope with cycles and with nodes nothing leads to.
 */
import { isTrigger, type RunnelConnection, type RunnelNode, snap } from './workflow.ts'

type Nodes = readonly RunnelNode[]
type Connections = readonly RunnelConnection[]

/**
 * Without a nodeId the issue concerns the whole workflow.
 */
export interface RunnelValidationIssue {
  type: 'error' | 'warning'
  nodeId?: string
  message: string
}

/** Cards that no line touches, once there is more than one. */
export const findUnconnectedNodes = (nodes: Nodes, connections: Connections): string[] =>
  nodes.length < 2
    ? []
    : nodes
        .map(({ id }) => id)
        .filter((id) => !connections.some((each) => each.sourceId === id || each.targetId === id))

/**
 * An empty workflow has no issues, and a single node is not reported as unconnected. One node can
 * bring several warnings.
 */
export function validateWorkflow(nodes: Nodes, connections: Connections): RunnelValidationIssue[] {
  const warning = ({ id, label }: RunnelNode, what: string): RunnelValidationIssue => ({
    type: 'warning',
    nodeId: id,
    message: `"${label}" ${what}`,
  })
  return [
    ...(nodes.length > 0 && !nodes.some(isTrigger)
      ? [{ type: 'error' as const, message: 'Workflow has no trigger node' }]
      : []),
    ...nodes
      .filter(({ isConfigured }) => !isConfigured)
      .map((node) => warning(node, 'needs configuration')),
    ...findUnconnectedNodes(nodes, connections).flatMap((id) => {
      const node = nodes.find((each) => each.id === id)
      return node ? [warning(node, 'is not connected')] : []
    }),
  ]
}

/**
 * Targets keep the order of the connections, which settles the order within a column and within a
 * level of the run.
 */
function successorsOf(connections: Connections): Map<string, string[]> {
  const successors = new Map<string, string[]>()
  for (const { sourceId, targetId } of connections)
    successors.set(sourceId, [...(successors.get(sourceId) ?? []), targetId])
  return successors
}

/** Arranges the nodes in columns by how far they are from the beginning. */
export function autoLayoutWorkflow(nodes: Nodes, connections: Connections): RunnelNode[] {
  if (nodes.length === 0) return []
  // Counts the lines into each node that have not been followed yet. A node is placed once its
  // count reaches zero, so it stands to the right of all that lead to it: with a to b, a to c and
  // b to c, c waits for b and takes the third column.
  const left = new Map(nodes.map(({ id }) => [id, 0]))
  for (const { targetId } of connections)
    if (left.has(targetId)) left.set(targetId, left.get(targetId)! + 1)
  const successors = successorsOf(connections)
  const placed = new Set<string>()
  const columns: string[][] = []
  let column = nodes.flatMap(({ id }) => (left.get(id) === 0 ? id : []))
  // Every node has a line coming in, so there is a cycle and no natural beginning; the first node
  // serves as one.
  if (column.length === 0) column = [nodes[0]!.id]
  while (column.length > 0) {
    columns.push(column)
    for (const id of column) placed.add(id)
    const next: string[] = []
    for (const id of column) {
      for (const target of successors.get(id) ?? []) {
        // Skipping placed nodes ends a cycle, and lines to unknown ids are passed over.
        if (placed.has(target) || !left.has(target)) continue
        const remaining = (left.get(target) || 1) - 1
        left.set(target, remaining)
        if (remaining <= 0 && !next.includes(target)) next.push(target)
      }
    }
    column = next
  }
  // Nodes in a cycle that never got down to zero, and those behind it, share one last column.
  // Every node therefore has a place when the result is built.
  const rest = nodes.flatMap(({ id }) => (placed.has(id) ? [] : id))
  if (rest.length > 0) columns.push(rest)

  const places = new Map(
    columns.flatMap((ids, c) => {
      // Rows are 140 apart and columns 340. A column is centred on y 300 but starts no higher than
      // 100: two nodes are 240 high and start at 180, four are 520 high and would start at 40, so
      // they start at 100.
      const height = 100 * ids.length + 40 * (ids.length - 1)
      const top = Math.max(100, 300 - height / 2)
      return ids.map((id, r) => [id, { x: snap(100 + 340 * c), y: snap(top + 140 * r) }] as const)
    }),
  )
  return nodes.map((node) => ({ ...node, position: places.get(node.id)! }))
}

/** The order in which a test run takes the nodes: from the triggers on, level by level. */
export function computeExecutionOrder(nodes: Nodes, connections: Connections): Map<string, number> {
  const order = new Map<string, number>()
  const successors = successorsOf(connections)
  const triggers = nodes.filter(isTrigger)
  // Without a trigger the first node begins; with no nodes the queue is empty.
  const queue = (triggers.length > 0 ? triggers : nodes.slice(0, 1)).map(({ id }) => id)
  // The queue grows while it is read, which gives the level by level order. A node reached twice
  // keeps its first number, and that also ends cycles.
  for (let at = 0; at < queue.length; at++) {
    const id = queue[at]!
    if (order.has(id)) continue
    order.set(id, order.size + 1)
    queue.push(...(successors.get(id) ?? []))
  }
  // Nodes that were not reached follow in list order, so each has a number.
  for (const { id } of nodes) if (!order.has(id)) order.set(id, order.size + 1)
  return order
}

export type Alignment = 'horizontal' | 'vertical' | 'distribute-h' | 'distribute-v'

/** Puts the chosen nodes in line, or the same distance apart. */
export function alignNodes(
  nodes: Nodes,
  chosen: ReadonlySet<string>,
  mode: Alignment,
): RunnelNode[] {
  const own = nodes.filter(({ id }) => chosen.has(id))
  // Nodes in a vertical line share their x, while spreading them horizontally changes x too, so
  // these two modes go together.
  const axis = mode === 'vertical' || mode === 'distribute-h' ? 'x' : 'y'
  const values = own.map(({ position }) => position[axis])
  const places = new Map<string, number>()
  if (mode === 'horizontal' || mode === 'vertical') {
    const mean = snap(values.reduce((a, b) => a + b, 0) / own.length)
    for (const { id } of own) places.set(id, mean)
  } else {
    // The outermost nodes set the span and the others are spaced evenly by their corners. This
    // needs at least two nodes, since one would divide zero by zero.
    const [first, last] = [Math.min(...values), Math.max(...values)]
    const sorted = own.toSorted((a, b) => a.position[axis] - b.position[axis])
    sorted.forEach(({ id }, i) => {
      places.set(id, snap(first + (i * (last - first)) / (own.length - 1)))
    })
  }
  return nodes.map((node) => {
    const place = places.get(node.id)
    return place === undefined ? node : { ...node, position: { ...node.position, [axis]: place } }
  })
}

interface Drawing {
  nodes: Nodes
  connections: Connections
}

/** What differs between two versions. Where things stand doesn't count. */
export function diffWorkflows(current: Drawing, previous: Drawing) {
  // Compares by id alone, so a node removed and drawn again counts as one removed and one added.
  const missing = <Item extends { id: string }>(from: readonly Item[], other: readonly Item[]) =>
    from.filter(({ id }) => !other.some((each) => each.id === id))
  return {
    addedNodes: missing(current.nodes, previous.nodes),
    removedNodes: missing(previous.nodes, current.nodes),
    addedConns: missing(current.connections, previous.connections),
    removedConns: missing(previous.connections, current.connections),
    modifiedNodes: current.nodes.filter((node) => {
      const before = previous.nodes.find(({ id }) => id === node.id)
      return (
        before !== undefined &&
        (before.label !== node.label ||
          JSON.stringify(before.config) !== JSON.stringify(node.config))
      )
    }),
  }
}
