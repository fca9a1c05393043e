import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { boundsOf, grown } from '#lib/shapes/box.ts'
import { computeConnectorPath, portPoint } from '#lib/shapes/connectorPath.ts'
import { strokePath } from '#lib/shapes/strokes.ts'
import { cssColor } from '../elements/colors.ts'
import { pointsOf } from '../elements/LineElement.tsx'
import { lookOf } from '../elements/look.ts'
import { isShape, shapeParts } from '../elements/shapeParts.ts'
import { toConnectorView } from '../records/connectors.ts'
import type { BoardElement } from '../records/elements.ts'

const elementsOf = (boardId: string) =>
  tableQuery({
    key: ['slatewell-preview-elements', boardId],
    tables: ['slatewell_elements'],
    staleTime: 30_000,
    read: async (signal) =>
      dataOf(
        await supabase
          .from('slatewell_elements')
          .select('id, type, x, y, width, height, rotation, style, content')
          .eq('board_id', boardId)
          .order('z_index')
          .order('id')
          .limit(50)
          .abortSignal(signal),
      ) as unknown as BoardElement[],
  })

const connectorsOf = (boardId: string) =>
  tableQuery({
    key: ['slatewell-preview-connectors', boardId],
    tables: ['slatewell_connectors'],
    staleTime: 30_000,
    read: async (signal) =>
      dataOf(
        await supabase
          .from('slatewell_connectors')
          .select()
          .eq('board_id', boardId)
          .order('created_at')
          .order('id')
          .limit(100)
          .abortSignal(signal),
      ) ?? [],
  })

/** What stands on a board, small. */
export function BoardPreview({
  boardId,
  canvasBgColor,
}: {
  boardId: string
  canvasBgColor?: string
}) {
  const { data: elements = [] } = useQuery(elementsOf(boardId))
  const { data: connectors = [] } = useQuery(connectorsOf(boardId))
  const bounds = boundsOf(elements.map(({ x, y, width, height }) => ({ x, y, width, height })))
  if (!bounds) return null
  const box = { ...bounds, width: bounds.width || 1, height: bounds.height || 1 }
  const view = grown(box, 0.1 * Math.max(box.width, box.height))
  const byId = new Map(elements.map((element) => [element.id, element]))
  const marker = `arrow-${boardId}`
  return (
    <svg
      aria-hidden
      viewBox={`${view.x} ${view.y} ${view.width} ${view.height}`}
      className="size-full"
    >
      <defs>
        <marker id={marker} markerWidth={8} markerHeight={6} refX={8} refY={3} orient="auto">
          <path d="M 0 0 L 8 3 L 0 6 Z" className="fill-primary" />
        </marker>
      </defs>
      {canvasBgColor && <rect {...view} style={{ fill: canvasBgColor }} />}
      {elements.map((element) => (
        <SmallElement key={element.id} element={element} />
      ))}
      {connectors.map((row) => {
        const {
          id,
          fromElementId,
          fromPort,
          toElementId,
          toPort,
          style,
          color,
          strokeWidth,
          endArrow,
        } = toConnectorView(row)
        const [from, to] = [byId.get(fromElementId), byId.get(toElementId)]
        if (!from || !to) return null
        return (
          <path
            key={id}
            d={computeConnectorPath(
              portPoint(from, fromPort),
              portPoint(to, toPort),
              fromPort,
              toPort,
              style,
            )}
            fill="none"
            style={{ stroke: cssColor(color) }}
            strokeWidth={strokeWidth}
            markerEnd={endArrow === 'none' ? undefined : `url(#${marker})`}
          />
        )
      })}
    </svg>
  )
}

function SmallElement({ element }: { element: BoardElement }) {
  const { type, x, y, width, height, rotation } = element
  const look = lookOf(element)
  const place = `translate(${x} ${y}) rotate(${rotation} ${width / 2} ${height / 2})`
  if (type === 'line' || type === 'arrow' || type === 'pen') {
    return (
      <path
        transform={place}
        d={strokePath(pointsOf(element))}
        fill="none"
        style={{ stroke: look.stroke }}
        strokeWidth={look.strokeWidth}
      />
    )
  }
  if (isShape(type)) {
    return (
      <g transform={place}>
        {shapeParts(type, element, look).map(({ d, isFilled, width: line }, i) => (
          <path
            // biome-ignore lint/suspicious/noArrayIndexKey: a shape's lines have an order and no names
            key={i}
            d={d}
            style={{ fill: isFilled ? look.fill : 'none', stroke: line ? look.stroke : 'none' }}
            strokeWidth={line}
          />
        ))}
      </g>
    )
  }
  if (type === 'text')
    return (
      <rect
        transform={place}
        y={height * 0.3}
        width={width * 0.8}
        height={height * 0.4}
        rx={3}
        style={{ fill: 'var(--border)' }}
      />
    )
  const ground = type === 'sticky' ? look.fill : cssColor(element.style.fill, 'var(--card)')
  return (
    <rect
      transform={place}
      width={width}
      height={height}
      rx={6}
      style={{ fill: ground, stroke: type === 'sticky' ? 'none' : 'var(--border)' }}
    />
  )
}
