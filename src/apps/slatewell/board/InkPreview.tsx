import { useValue } from '#core/stage/value.ts'
import { computeConnectorPath, portPoint } from '#lib/shapes/connectorPath.ts'
import { smoothStrokePath, strokePath } from '#lib/shapes/strokes.ts'
import { cssColor } from '../elements/colors.ts'
import { arrowHead } from '../elements/LineElement.tsx'
import { useBoard } from './boardContext.ts'
import type { Ink } from './boardControl.ts'
import { joinedAt } from './ConnectMarks.tsx'

const pixels = { vectorEffect: 'non-scaling-stroke', fill: 'none' } as const

/** What is being drawn, before it is an element. */
export function InkPreview() {
  const ink = useValue(useBoard().ink)
  if (!ink) return null
  return (
    <svg
      aria-hidden
      className="pointer-events-none absolute size-px overflow-visible stroke-primary"
    >
      <InkShape ink={ink} />
    </svg>
  )
}

function InkShape({ ink }: { ink: Ink }) {
  const board = useBoard()
  switch (ink.kind) {
    case 'line':
      return <LineDrawPreview {...ink} />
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
      if (!from) return null
      const start = portPoint(from, ink.from.port)
      const joined = joinedAt(board, ink.from, ink.to)
      const target = joined?.target
      const end = joined ? portPoint(joined.target, joined.port) : ink.to
      const into = joined?.port ?? (end.x > start.x ? 'left' : 'right')
      return (
        <g>
          {target && (
            <rect
              x={target.x}
              y={target.y}
              width={target.width}
              height={target.height}
              rx={6}
              strokeWidth={2}
              {...pixels}
            />
          )}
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

function LineDrawPreview({ from, to, isArrow }: Extract<Ink, { kind: 'line' }>) {
  const [dx, dy] = [to.x - from.x, to.y - from.y]
  const length = Math.hypot(dx, dy)
  if (length < 2) return null
  const angle = Math.round((Math.atan2(dy, dx) * 180) / Math.PI)
  const head = arrowHead(
    [
      [from.x, from.y],
      [to.x, to.y],
    ],
    12,
  )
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
