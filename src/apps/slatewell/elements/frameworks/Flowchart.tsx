/*
 * Draws a flowchart as SVG from two lists in the element's content, the nodes and the edges.
 * Levels are worked out from the edges, each level becomes a row, each step gets its centre, and
 * edges and shapes are then drawn from these places. Nothing is written back. The heights in
 * offsetOf repeat the factors with which the shapes are drawn, so both have to change together, or
 * arrows end inside a step or short of it.
 */
import type { BoardElement } from '../../records/elements.ts'
import { cssColor, legible } from '../colors.ts'
import { type ContentRow, rowsIn, textOf } from '../contentRows.ts'
import type { DrawnProps } from '../elementKind.ts'
import { WidgetCard } from '../WidgetCard.tsx'
import { FittedText } from './FittedText.tsx'

/**
 * The centre of a step in viewBox units. The level stays with it so that an edge can tell whether
 * both its ends are in one row.
 */
interface Place {
  x: number
  y: number
  level: number
}

/** Steps on levels below each other, each under those that lead to it. What goes back up changes nothing. */
export function flowLevels(
  nodes: readonly ContentRow[],
  edges: readonly ContentRow[],
): Map<string, number> {
  const ids = nodes.map((node) => textOf(node, 'id'))
  const levels = new Map<string, number>()
  const targets = new Set(edges.map((edge) => textOf(edge, 'to')))
  // Goes depth first and keeps the deepest level found. With edges A to C, A to B and B to C, C
  // first gets 1, then 2 by way of B, and whatever follows C is visited again one level further
  // down.
  const visit = (id: string, level: number, path: readonly string[]) => {
    // Stops at a step already on this route, at an id without a node, and at a step that stands as
    // deep or deeper. Without the look at the path, a loop would push its own steps down without
    // end.
    if (path.includes(id) || !ids.includes(id) || (levels.get(id) ?? -1) >= level) return
    levels.set(id, level)
    for (const edge of edges)
      if (textOf(edge, 'from') === id) visit(textOf(edge, 'to'), level + 1, [...path, id])
  }
  for (const id of ids) if (!targets.has(id)) visit(id, 0, [])
  // In a loop that nothing leads into, every step is a target, so the pass above misses it. For A
  // to B and back to A, the one listed first gets 0 and the other 1.
  for (const id of ids) if (!levels.has(id)) visit(id, 0, [])
  return levels
}

function layOut(element: BoardElement, nodes: readonly ContentRow[], edges: readonly ContentRow[]) {
  const [w, h] = [element.width - 26, element.height - 58]
  const levels = flowLevels(nodes, edges)
  const rows = Map.groupBy(levels.keys(), (id) => levels.get(id)!)
  const across = Math.max(1, ...[...rows.values()].map(({ length }) => length))
  // With 400 by 200 to draw in, three levels and at most two steps in a row, a step is min(130,
  // 160) = 130 wide and min(40, 33.3) = 33.3 high.
  const size = {
    w: Math.min(130, (w / across) * 0.8),
    h: Math.min(40, (h / Math.max(1, rows.size)) * 0.5),
  }
  const places = new Map<string, Place>()
  for (const [level, ids] of rows) {
    for (const [i, id] of ids.entries()) {
      places.set(id, { x: ((i + 0.5) * w) / ids.length, y: ((level + 0.5) * h) / rows.size, level })
    }
  }
  return { w, h, size, places }
}

const offsetOf = (shape: string, h: number) =>
  shape === 'diamond' ? 0.7 * h : shape === 'oval' ? 0.42 * h : h / 2

/** Steps and decisions, drawn from their list. */
export function Flowchart({ element }: DrawnProps) {
  const nodes = rowsIn(element.content, 'nodes')
  const edges = rowsIn(element.content, 'edges')
  const { w, h, size, places } = layOut(element, nodes, edges)
  const shapeOf = new Map(nodes.map((node) => [textOf(node, 'id'), textOf(node, 'shape')]))
  // A url(#…) is looked up in the whole page, so the element's id keeps the arrowheads of several
  // charts apart.
  const marker = `fc-arrow-${element.id}`
  return (
    <WidgetCard element={element} title="Flowchart">
      <svg viewBox={`0 0 ${w} ${h}`} className="size-full overflow-visible" aria-hidden>
        <defs>
          <marker id={marker} markerWidth={8} markerHeight={6} refX={8} refY={3} orient="auto">
            <path d="M 0 0 L 8 3 L 0 6 Z" style={{ fill: 'var(--muted-foreground)' }} />
          </marker>
        </defs>
        {edges.map((edge, i) => {
          const [from, to] = [textOf(edge, 'from'), textOf(edge, 'to')]
          const [a, b] = [places.get(from), places.get(to)]
          // An edge that names an unknown step is left out. Past this line both ids belong to
          // nodes, which is what the assertions on shapeOf rely on.
          if (!a || !b) return null
          const isDecision = shapeOf.get(from) === 'diamond'
          const isLevel = a.level === b.level
          let start = { x: a.x, y: a.y + offsetOf(shapeOf.get(from)!, size.h) }
          let end = { x: b.x, y: b.y - offsetOf(shapeOf.get(to)!, size.h) }
          if (isDecision && isLevel) {
            start = { x: a.x + 0.55 * size.w, y: a.y }
            end = { x: b.x - size.w / 2, y: b.y }
          } else if (isDecision && b.x !== a.x) {
            start = { x: a.x + (b.x > a.x ? 0.55 : -0.55) * size.w, y: a.y }
          }
          const middle = (start.y + end.y) / 2
          const d = isLevel
            ? `M ${start.x} ${start.y} L ${end.x} ${end.y}`
            : `M ${start.x} ${start.y} L ${start.x} ${middle} L ${end.x} ${middle} L ${end.x} ${end.y}`
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: old rows have no names
            <g key={i}>
              <path
                d={d}
                fill="none"
                style={{ stroke: 'var(--muted-foreground)' }}
                strokeWidth={1.2}
                markerEnd={`url(#${marker})`}
              />
              <text
                x={(start.x + end.x) / 2 + 4}
                y={middle - 4}
                fontSize={9}
                style={{ fill: 'var(--muted-foreground)' }}
              >
                {textOf(edge, 'label')}
              </text>
            </g>
          )
        })}
        {nodes.map((node, i) => {
          const place = places.get(textOf(node, 'id'))
          if (!place) return null
          const { x, y } = place
          const color = cssColor(node.color, 'hsl(210 70% 55%)')
          const look = {
            style: { fill: color, stroke: color },
            fillOpacity: 0.12,
            strokeWidth: 1.5,
          }
          // Any other shape is drawn as a rectangle. Label lines of size 10 stand 11.5 apart, so a
          // step 40 high has room for floor(40 / 12) = 3.
          const shape = textOf(node, 'shape')
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: old rows have no names
            <g key={i}>
              {shape === 'diamond' ? (
                <polygon
                  points={`${x},${y - 0.7 * size.h} ${x + 0.55 * size.w},${y} ${x},${y + 0.7 * size.h} ${x - 0.55 * size.w},${y}`}
                  {...look}
                />
              ) : shape === 'oval' ? (
                <ellipse cx={x} cy={y} rx={0.42 * size.w} ry={0.42 * size.h} {...look} />
              ) : (
                <rect
                  x={x - size.w / 2}
                  y={y - size.h / 2}
                  width={size.w}
                  height={size.h}
                  rx={6}
                  {...look}
                />
              )}
              <FittedText
                text={textOf(node, 'label')}
                x={x}
                y={y}
                // Towards its upper and lower corner a diamond is narrow.
                width={size.w * (shape === 'diamond' ? 0.78 : shape === 'oval' ? 0.74 : 0.94)}
                most={Math.max(1, Math.floor(size.h / 12))}
                fontSize={10}
                fontWeight={600}
                textAnchor="middle"
                style={{ fill: legible(color) }}
              />
            </g>
          )
        })}
      </svg>
    </WidgetCard>
  )
}
