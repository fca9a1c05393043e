/*
 * Draws a workflow as a small, decorative SVG: connections first as curves, then nodes as boxes
 * over them. Node positions set the viewBox, so the picture scales to hold every box, and the same
 * positions, looked up by id, give the curves their ends.
 */
import { memo } from 'react'
import { getNodeType } from '../model/nodeCatalogue.ts'
import type { RunnelConnection, RunnelNode } from '../model/workflow.ts'

interface WorkflowMinimapProps {
  nodes: readonly RunnelNode[]
  connections: readonly RunnelConnection[]
}

/** The whole drawing, small. */
export const WorkflowMinimap = memo(function WorkflowMinimap({
  nodes,
  connections,
}: WorkflowMinimapProps) {
  if (nodes.length === 0) return null
  const xs = nodes.map(({ position }) => position.x)
  const ys = nodes.map(({ position }) => position.y)
  // A position is a box's top left corner, so the far sides also need its 220 by 56 size. One node
  // at (100, 260) gives a view from (70, 245) to (350, 330).
  const [left, top] = [Math.min(...xs) - 30, Math.min(...ys) - 15]
  const [right, bottom] = [Math.max(...xs) + 250, Math.max(...ys) + 70]
  const byId = new Map(nodes.map((node) => [node.id, node.position]))
  // With 41 nodes or more the labels go and plain boxes get a stronger fill. Otherwise a label
  // over 18 characters is cut to 16 and an ellipsis.
  const isCrowded = nodes.length > 40
  return (
    <svg
      aria-hidden
      viewBox={`${left} ${top} ${right - left} ${bottom - top}`}
      className="h-28 w-44 rounded-md border bg-card/90"
    >
      {connections.map(({ id, sourceId, targetId }) => {
        const [s, t] = [byId.get(sourceId), byId.get(targetId)]
        // A line whose end is not among the nodes is left out.
        if (!s || !t) return null
        // Both control points share this x, so the curve leaves and arrives level: from x 100 to x
        // 440 it is (320 + 440) / 2 = 380.
        const middle = (s.x + 220 + t.x) / 2
        return (
          <path
            key={id}
            d={`M ${s.x + 220} ${s.y + 28} C ${middle} ${s.y + 28}, ${middle} ${t.y + 28}, ${t.x} ${t.y + 28}`}
            fill="none"
            stroke="var(--input)"
            strokeWidth={3}
          />
        )
      })}
      {nodes.map(({ id, type, label, position: { x, y } }) => {
        const isTrigger = getNodeType(type)?.category === 'trigger'
        return (
          <g key={id}>
            <rect
              x={x}
              y={y}
              width={220}
              height={56}
              rx={10}
              strokeWidth={2}
              className={
                isTrigger
                  ? 'fill-primary-tint stroke-primary'
                  : isCrowded
                    ? 'fill-muted-foreground'
                    : 'fill-muted stroke-input'
              }
            />
            {!isCrowded && (
              <text
                x={x + 110}
                y={y + 32}
                textAnchor="middle"
                fontSize={14}
                fontWeight={600}
                fill="currentColor"
              >
                {label.length > 18 ? `${label.slice(0, 16)}…` : label}
              </text>
            )}
          </g>
        )
      })}
    </svg>
  )
})
