/*
 * Draws a connection as a curve between two node cards, coloured by selection or by a test run. A
 * second, invisible and wider path on top of it takes the presses: one removes the line, two ask
 * for its name. Because a double press begins with a single one, removal waits for a moment and
 * can be called off.
 */
import { memo, useRef } from 'react'
import { outputLabel } from '../model/nodeCatalogue.ts'
import { heightOf, type RunnelConnection, type RunnelNode } from '../model/workflow.ts'

interface WorkflowEdgeProps {
  conn: RunnelConnection
  source: RunnelNode
  target: RunnelNode
  outputIndex: number
  isHighlighted: boolean
  /** During a test run. */
  simColor?: string
  animateConnections: boolean
  onDelete: (id: string) => void
  onDoubleClick: (id: string) => void
}

/**
 * Looked up by the type of the node the line leaves; other types get a solid line.
 */
const dashes: Record<string, string | undefined> = {
  'logic-condition': '8 4',
  'logic-switch': '8 4',
  'logic-loop': '3 3',
}

/** One line from an output to an input. */
export const WorkflowEdge = memo(function WorkflowEdge({
  conn,
  source,
  target,
  outputIndex,
  isHighlighted,
  simColor,
  animateConnections,
  onDelete,
  onDoubleClick,
}: WorkflowEdgeProps) {
  // From the middle of the source's right side to 12 units before the target's left side.
  const start = { x: source.position.x + 224, y: source.position.y + heightOf(source) / 2 }
  const end = { x: target.position.x - 12, y: target.position.y + heightOf(target) / 2 }
  const middle = (start.x + end.x) / 2
  // Both control points lie at the middle x, so the curve leaves and arrives horizontally. With
  // nodes at x 0 and 400, start is 224, end 388 and middle 306.
  const path = `M ${start.x} ${start.y} C ${middle} ${start.y}, ${middle} ${end.y}, ${end.x} ${end.y}`
  // The state of a run wins over the selection.
  const color = simColor ?? (isHighlighted ? 'var(--primary)' : 'var(--input)')
  const isLively = isHighlighted || simColor !== undefined
  // Falls back only when there is no label at all. An empty one is kept, and then no text is
  // drawn.
  const label = conn.label ?? outputLabel(source, outputIndex)
  // The waiting timer, in a ref so that it outlasts renders between two presses.
  const removal = useRef<number>(undefined)
  return (
    <g>
      <path
        d={path}
        fill="none"
        stroke={color}
        strokeWidth={isLively ? 2.5 : 2}
        strokeDasharray={dashes[source.type]}
        markerEnd={isHighlighted ? 'url(#runnel-arrow-active)' : 'url(#runnel-arrow)'}
      />
      {animateConnections && isLively && (
        <circle r={3} fill={color}>
          <animateMotion path={path} dur={simColor ? '1s' : '2s'} repeatCount="indefinite" />
        </circle>
      )}
      {label && (
        <text
          x={middle}
          y={(start.y + end.y) / 2 - 10}
          textAnchor="middle"
          fontSize={10}
          fontWeight={500}
          className="pointer-events-none fill-muted-foreground"
        >
          {label}
        </text>
      )}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: lines are also removed with their nodes, by keyboard. */}
      <path
        d={path}
        fill="none"
        stroke="transparent"
        strokeWidth={12}
        className="pointer-events-auto cursor-pointer"
        onClick={({ detail }) => {
          // Gone at once, the line could never be pressed twice.
          if (detail === 1) removal.current = window.setTimeout(onDelete, 300, conn.id)
        }}
        onDoubleClick={(event) => {
          // By now the first click has started the 300 ms timer, and the second, with detail 2,
          // started none. Clearing it here keeps the line.
          event.stopPropagation()
          clearTimeout(removal.current)
          onDoubleClick(conn.id)
        }}
      >
        <title>Press to remove this line, twice to name it</title>
      </path>
    </g>
  )
})
