/*
 * Draws a board's connectors as SVG paths between pairs of elements. The layer looks up both
 * elements of a connector, leaves it out when the box round them does not meet the given area, and
 * hands the rest to a memoised line. That line lays live changes over the stored values before it
 * computes the path, so a drag shows without a change to the records. The drawing itself takes
 * plain values and knows nothing of the stage or the pointer.
 */
import { memo, useState } from 'react'
import { ArrowMarker } from '#core/stage/ArrowMarker.tsx'
import { usePatched, useShown } from '#core/stage/live.ts'
import type { StageControl } from '#core/stage/stage.ts'
import { type Box, meets, type Point } from '#lib/shapes/box.ts'
import {
  computeConnectorPath,
  connectorMiddle,
  facing,
  portPoint,
} from '#lib/shapes/connectorPath.ts'
import { cssColor } from '../elements/colors.ts'
import type { ConnectorView } from '../records/connectors.ts'
import type { BoardElement } from '../records/elements.ts'

/** Where a connector runs between two elements as they stand now. */
export function connectorWay(line: ConnectorView, from: BoardElement, to: BoardElement) {
  // The ends are taken from the elements exactly as passed in, so a caller whose line must follow
  // a drag has to pass the shown elements, not the stored ones.
  const [start, end] = [portPoint(from, line.fromPort), portPoint(to, line.toPort)]
  // One tuple feeds both calls below, so path and middle come from the same values. Without `as
  // const` it would be a plain array, which cannot be spread into fixed parameters.
  const way = [
    start,
    end,
    facing(line.fromPort, from.rotation),
    facing(line.toPort, to.rotation),
    line.style,
    line.waypoints,
  ] as const
  return { d: computeConnectorPath(...way), middle: connectorMiddle(...way), start, end }
}

/** Its lines alone, from their values: on the canvas, on slides, by link and in pictures. */
export function ConnectorDrawing({
  line,
  d,
  middle,
}: {
  line: ConnectorView
  d: string
  middle: Point
}) {
  const color = cssColor(line.color, 'var(--primary)')
  // The id becomes part of the marker names because `url(#...)` finds a marker by its id in the
  // document; connectors with different arrows or colours must not share one.
  const { id, startArrow, endArrow, strokeWidth, label, showLabel } = line
  return (
    <g>
      <defs>
        <ArrowMarker id={`start-${id}`} style={startArrow} color={color} />
        <ArrowMarker id={`end-${id}`} style={endArrow} color={color} />
      </defs>
      <path
        d={d}
        fill="none"
        style={{ stroke: color }}
        strokeWidth={strokeWidth}
        strokeLinejoin="round"
        markerStart={startArrow === 'none' ? undefined : `url(#start-${id})`}
        markerEnd={endArrow === 'none' ? undefined : `url(#end-${id})`}
      />
      {label && showLabel && <ConnectorLabel text={label} at={middle} />}
    </g>
  )
}

/**
 * Assumed width of one letter at the label's font size of 11; the text itself is not measured.
 */
const letter = 6.4

function ConnectorLabel({ text, at }: { text: string; at: Point }) {
  // Leaves 6 units on either side: "approve" has 7 letters, so 7 × 6.4 + 12 = 56.8, and the box
  // starts 28.4 left of the middle.
  const width = text.length * letter + 12
  return (
    <g>
      <rect
        x={at.x - width / 2}
        y={at.y - 10}
        width={width}
        height={20}
        rx={4}
        style={{ fill: 'var(--card)', stroke: 'var(--border)' }}
      />
      <text
        x={at.x}
        y={at.y + 4}
        fontSize={11}
        textAnchor="middle"
        style={{ fill: 'var(--foreground)' }}
      >
        {text}
      </text>
    </g>
  )
}

interface ConnectorLineProps {
  stage: StageControl<BoardElement>
  line: ConnectorView
  from: BoardElement
  to: BoardElement
  isSelected: boolean
  onSelect?: (id: string) => void
  onOpen?: (id: string) => void
}

const ConnectorLine = memo(function ConnectorLine({
  stage,
  line: stored,
  from,
  to,
  isSelected,
  onSelect,
  onOpen,
}: ConnectorLineProps) {
  const line = usePatched(stage.live, stored)
  const way = connectorWay(line, useShown(stage.live, from), useShown(stage.live, to))
  const [isHovered, setHovered] = useState(false)
  // Later SVG siblings lie on top, so the halo comes first and the transparent path that takes the
  // pointer comes last. That path is at least 12 wide to be easy to hit: a line of 2 gets 12, a
  // line of 6 gets 14. Without `onSelect` it is left out and the line takes no presses.
  return (
    <g>
      {(isSelected || isHovered) && (
        <path
          d={way.d}
          fill="none"
          className="stroke-primary"
          strokeWidth={line.strokeWidth + 6}
          strokeLinecap="round"
          opacity={isSelected ? 0.3 : 0.12}
        />
      )}
      <ConnectorDrawing line={line} {...way} />
      {onSelect && (
        // biome-ignore lint/a11y/noStaticElementInteractions: connectors are reached from the elements that they join
        <path
          data-stage-own
          d={way.d}
          fill="none"
          stroke="transparent"
          strokeWidth={Math.max(12, line.strokeWidth + 8)}
          className="pointer-events-[stroke] cursor-pointer"
          style={{ pointerEvents: 'stroke' }}
          onPointerDown={() => onSelect(line.id)}
          onDoubleClick={() => onOpen?.(line.id)}
          onPointerEnter={() => setHovered(true)}
          onPointerLeave={() => setHovered(false)}
        />
      )}
    </g>
  )
})

interface ConnectorLayerProps {
  stage: StageControl<BoardElement>
  connectors: readonly ConnectorView[]
  /** The part of the board that is near the view. */
  area: Box
  selectedId?: string
  onSelect?: (id: string) => void
  onOpen?: (id: string) => void
}

/** All connectors in view. They follow their elements while these are dragged. */
export function ConnectorLayer({ stage, connectors, area, ...more }: ConnectorLayerProps) {
  // `selectedId` is held back from the spread so that a line receives just a boolean. A new
  // selection then changes this prop for the old and the new line, and `memo` can skip the others.
  const { selectedId, ...handlers } = more
  return (
    <svg aria-hidden className="pointer-events-none absolute size-px overflow-visible">
      {connectors.map((line) => {
        const [from, to] = [stage.element(line.fromElementId), stage.element(line.toElementId)]
        // A connector whose element is gone from the stage has no end to run to.
        if (!from || !to) return null
        // Smallest box round both rectangles: with x 0, width 100 and x 300, width 50, it starts
        // at 0 and is 350 wide.
        const box = {
          x: Math.min(from.x, to.x),
          y: Math.min(from.y, to.y),
          width: Math.max(from.x + from.width, to.x + to.width) - Math.min(from.x, to.x),
          height: Math.max(from.y + from.height, to.y + to.height) - Math.min(from.y, to.y),
        }
        if (!meets(box, area)) return null
        return (
          <ConnectorLine
            key={line.id}
            {...{ stage, line, from, to, ...handlers }}
            isSelected={line.id === selectedId}
          />
        )
      })}
    </svg>
  )
}
