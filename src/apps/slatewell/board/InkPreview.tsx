/*
 * Previews on the board what the pointer is drawing. The shared ink value decides which shape
 * appears: a line, an arrow, a box, a stroke, a lasso or a connector. With no ink but the arrow
 * tool in hand, it marks the element under the pointer at which an arrow would hold. Nothing here
 * writes to the board.
 */
import { useEffect, useState } from 'react'
import { ArrowMarker } from '#core/stage/ArrowMarker.tsx'
import { useValue } from '#core/stage/value.ts'
import { toBoard } from '#core/stage/view.ts'
import { middleOf, type Point } from '#lib/shapes/box.ts'
import {
  computeConnectorPath,
  facing,
  type Port,
  portPoint,
  ports,
} from '#lib/shapes/connectorPath.ts'
import { smoothStrokePath, strokePath } from '#lib/shapes/strokes.ts'
import { cssColor } from '../elements/colors.ts'
import { arrowHead } from '../elements/LineElement.tsx'
import type { BoardElement } from '../records/elements.ts'
import { useBoard } from './boardContext.ts'
import type { Ink } from './boardControl.ts'
import { joinedAt } from './ConnectMarks.tsx'
import { type Hold, holderAt } from './heldEnds.ts'

/**
 * Keeps outlines and dashes the same thickness on screen at any zoom. The freehand stroke does
 * without it, so its width grows with the board.
 */
const pixels = { vectorEffect: 'non-scaling-stroke', fill: 'none' } as const

/** What is being drawn, before it is an element. */
export function InkPreview() {
  const board = useBoard()
  const ink = useValue(board.ink)
  const isArrow = useValue(board.tool) === 'arrow'
  if (!ink && !isArrow) return null
  return (
    <svg
      aria-hidden
      className="pointer-events-none absolute size-px overflow-visible stroke-primary"
    >
      {ink ? <InkShape ink={ink} /> : <HolderBelow />}
    </svg>
  )
}

/** With the arrow in hand: the element at which a press would hold. */
function HolderBelow() {
  const { stage, lists } = useBoard()
  const [id, setId] = useState<string>()
  useEffect(() => {
    const follow = (event: PointerEvent) => {
      const ground = event.target instanceof Element && event.target.closest('[data-stage]')
      // Off the stage there is nothing to hold, and a finger does not hover before it presses;
      // both clear the mark.
      if (!ground || event.pointerType === 'touch') return setId(undefined)
      // The pointer is measured from the window, so the stage's own corner is taken off before the
      // view turns it into a place on the board.
      const { left, top } = ground.getBoundingClientRect()
      const view = stage.view.get()
      const at = toBoard(view, { x: event.clientX - left, y: event.clientY - top })
      // With Ctrl or the Meta key down, no element is marked.
      const isFree = event.ctrlKey || event.metaKey
      setId(isFree ? undefined : holderAt(lists().elements, at, view.zoom)?.id)
    }
    // Listens on the window, so that leaving the stage is noticed too and the mark goes away.
    addEventListener('pointermove', follow)
    return () => removeEventListener('pointermove', follow)
  }, [stage, lists])
  const element = stage.element(id ?? '')
  return element ? <HolderMark element={element} /> : null
}

function InkShape({ ink }: { ink: Ink }) {
  const board = useBoard()
  switch (ink.kind) {
    case 'line':
      return <LineDrawPreview {...ink} />
    case 'arrow': {
      const [start, end] = ink.ends
      // Ends that hold nothing, or whose element is gone, drop out of the list.
      const holders = ink.ends.flatMap(
        ({ hold }) => board.stage.element(hold?.elementId ?? '') ?? [],
      )
      // Two held ends are previewed as a connector; with one or none held it stays a straight
      // arrow.
      return (
        <g>
          {holders.map((element) => (
            <HolderMark key={element.id} element={element} />
          ))}
          {start.hold && end.hold ? (
            <ConnectorPreview start={start.at} end={end.at} from={start.hold} to={end.hold} />
          ) : (
            <LineDrawPreview from={start.at} to={end.at} isArrow />
          )}
        </g>
      )
    }
    case 'box':
      return (
        <g>
          <rect
            x={ink.x}
            y={ink.y}
            width={ink.width}
            height={ink.height}
            rx={4}
            strokeDasharray="4 3"
            {...pixels}
          />
          <SizeLabel
            x={ink.x + ink.width / 2}
            y={ink.y + ink.height}
            text={`${Math.round(ink.width)} × ${Math.round(ink.height)}`}
          />
        </g>
      )
    case 'stroke':
      return (
        <path
          d={smoothStrokePath(ink.points)}
          fill="none"
          strokeWidth={ink.width}
          strokeLinecap="round"
          strokeLinejoin="round"
          opacity={ink.opacity}
          style={{ stroke: cssColor(ink.color) }}
        />
      )
    case 'lasso':
      return (
        <path className="lasso-rect" d={strokePath(ink.points)} strokeDasharray="4 3" {...pixels} />
      )
    case 'connector': {
      const from = board.stage.element(ink.from.elementId)
      // The element it starts from can be gone while the ink is still there.
      if (!from) return null
      const start = portPoint(from, ink.from.port)
      const joined = joinedAt(board, ink.from, ink.to)
      const target = joined?.target
      const end = joined ? portPoint(joined.target, joined.port) : ink.to
      // Over a free place there is no port, so the path enters from the side that looks back at
      // the start: from x 100 to 250 it enters at the left, from 100 to 40 at the right.
      const into = joined?.port ?? (end.x > start.x ? 'left' : 'right')
      return (
        <g>
          {target && <HolderMark element={target} />}
          <path
            d={computeConnectorPath(start, end, ink.from.port, into)}
            strokeWidth={2}
            strokeDasharray="6 4"
            {...pixels}
          />
        </g>
      )
    }
  }
}

/** An element at which an arrow holds, with the places where it can. */
export function HolderMark({ element }: { element: BoardElement }) {
  const { x, y, width, height, rotation } = element
  const middle = middleOf(element)
  return (
    <g>
      <rect
        x={x}
        y={y}
        width={width}
        height={height}
        rx={6}
        transform={rotation ? `rotate(${rotation} ${middle.x} ${middle.y})` : undefined}
        strokeWidth={2}
        {...pixels}
      />
      {ports.map((port) => {
        // The circles are outside the rectangle's `transform`; their places come from `portPoint`
        // alone.
        const at = portPoint(element, port)
        return (
          <circle
            key={port}
            cx={at.x}
            cy={at.y}
            strokeWidth={1.5}
            vectorEffect="non-scaling-stroke"
            style={{ r: 'calc(var(--px) * 4)', fill: 'var(--background)' }}
          />
        )
      })}
    </g>
  )
}

/** The connector as it will be. */
function ConnectorPreview({
  start,
  end,
  from,
  to,
}: {
  start: Point
  end: Point
  from: Hold
  to: Hold
}) {
  const { element } = useBoard().stage
  // A port names a side of the unrotated element, so it is turned with the element to get the
  // direction in which the path leaves or enters. The cast is needed because `map` returns an
  // array, not a pair.
  const [out, into] = [from, to].map(({ elementId, port }) =>
    facing(port, element(elementId)?.rotation),
  ) as [Port, Port]
  return (
    <g>
      <defs>
        <ArrowMarker id="connector-preview" style="filled" color="var(--primary)" />
      </defs>
      <path
        d={computeConnectorPath(start, end, out, into)}
        fill="none"
        strokeWidth={2}
        markerEnd="url(#connector-preview)"
      />
    </g>
  )
}

/**
 * Size and offset are multiples of `--px`, so the text keeps pace with that unit rather than with
 * the board; it sits 18 of them below the given point.
 */
const SizeLabel = ({ x, y, text }: { x: number; y: number; text: string }) => (
  <text
    x={x}
    y={y}
    className="fill-primary stroke-none tabular-nums"
    style={{ fontSize: 'calc(var(--px) * 11)', translate: '0 calc(var(--px) * 18)' }}
    textAnchor="middle"
  >
    {text}
  </text>
)

function LineDrawPreview({ from, to, isArrow }: Omit<Extract<Ink, { kind: 'line' }>, 'kind'>) {
  const [dx, dy] = [to.x - from.x, to.y - from.y]
  const length = Math.hypot(dx, dy)
  // Hides the first tremble of a press, and keeps the divisions by `length` below away from zero.
  if (length < 2) return null
  // The y axis points down, so positive angles turn clockwise: from 0, 0 to 30, 40 gives a length
  // of 50 and 53°.
  const angle = Math.round((Math.atan2(dy, dx) * 180) / Math.PI)
  const head = arrowHead(
    [
      [from.x, from.y],
      [to.x, to.y],
    ],
    12,
  )
  // The label appears beyond a length of 20 and is pushed 14 units past the end along the line.
  // For the line from 0, 0 to 30, 40 that adds 8.4 and 11.2, so it is placed from 38.4, 51.2.
  return (
    <g>
      <circle cx={from.x} cy={from.y} r={4} className="fill-primary" />
      <path d={`M ${from.x} ${from.y} L ${to.x} ${to.y}`} strokeWidth={2} strokeLinecap="round" />
      {isArrow && <polygon points={head.join(' ')} className="fill-primary" />}
      <circle cx={to.x} cy={to.y} r={8} fill="none">
        <animate attributeName="r" values="6;12;6" dur="1.4s" repeatCount="indefinite" />
        <animate attributeName="opacity" values="0.6;0.1;0.6" dur="1.4s" repeatCount="indefinite" />
      </circle>
      {length > 20 && (
        <SizeLabel
          x={to.x + (14 * dx) / length}
          y={to.y + (14 * dy) / length}
          text={`${Math.round(length)}px · ${angle}°`}
        />
      )}
    </g>
  )
}
