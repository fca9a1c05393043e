/*
 * Draws a template as one small SVG, scaled by its viewBox to the room it gets. Connectors are
 * painted first, so that the shapes lie over their ends. Widgets are rendered by the board's own
 * `ElementView`, and the other shapes as bare SVG outlines without their words. The context around
 * it is set to undefined, so a widget in here finds no element actions to call.
 */
import { Fragment } from 'react'
import { readNumber, readText } from '#lib/read.ts'
import { boundsOf, grown } from '#lib/shapes/box.ts'
import { computeConnectorPath, portPoint } from '#lib/shapes/connectorPath.ts'
import { ElementView } from '../elements/ElementView.tsx'
import { ElementActionsContext } from '../elements/elementActions.ts'
import { widgetTypes } from '../elements/kinds.ts'
import type { BoardElement } from '../records/elements.ts'
import { fromTemplate } from './fromTemplate.ts'
import type { TemplateShape } from './templates.ts'

/**
 * Fields that a template doesn't carry but an element has. The cast hides what is still absent;
 * place, id, type, style and content are spread over it below.
 */
const blank = { rotation: 0, is_visible: true, is_locked: false } as BoardElement

/** A template, small. */
export function TemplateThumbnail({ elements }: { elements: readonly TemplateShape[] }) {
  // From the middle to the top left corner: a shape at dx 0, dy -270 of 170 by 64 begins at x -85,
  // y -302.
  const boxes = elements.map(({ dx, dy, width, height }) => ({
    x: dx - width / 2,
    y: dy - height / 2,
    width,
    height,
  }))
  // Without bounds there is no viewBox to draw in, so nothing is rendered.
  const bounds = boundsOf(boxes)
  if (!bounds) return null
  const { x, y, width, height } = grown(bounds, 6)
  // Placed around 0, 0, the elements have the same coordinates as `boxes`, and the connectors meet
  // the shapes drawn below.
  const { elements: placed, connectors } = fromTemplate(elements, { x: 0, y: 0 })
  return (
    <ElementActionsContext value={undefined}>
      <svg aria-hidden viewBox={`${x} ${y} ${width} ${height}`} className="h-15 w-full">
        {connectors.flatMap(({ fromElementId, fromPort, toElementId, toPort, style }) => {
          const [from, to] = [fromElementId, toElementId].map((id) =>
            placed.find((each) => each.id === id),
          )
          if (!from || !to) return []
          const ends = [portPoint(from, fromPort), portPoint(to, toPort)] as const
          return (
            <path
              key={`${fromElementId} ${toElementId}`}
              d={computeConnectorPath(...ends, fromPort, toPort, style)}
              fill="none"
              stroke="#94a3b8"
              strokeWidth={3}
            />
          )
        })}
        {elements.map(({ type, dx, dy, style = {}, content = {} }, i) => {
          const box = boxes[i]!
          // biome-ignore-start lint/suspicious/noArrayIndexKey: a template's shapes have an order and no names
          if (widgetTypes.has(type)) {
            return (
              <foreignObject key={i} {...box}>
                <ElementView
                  element={{ ...blank, ...box, id: `template ${i}`, type, style, content }}
                />
              </foreignObject>
            )
          }
          // Text and lines have no fill unless their style gives one, or they would show as grey
          // blocks.
          const look = {
            fill: readText(
              style.fill,
              type === 'text' || type === 'line' || type === 'arrow' ? 'none' : '#e2e8f0',
            ),
            stroke: readText(style.stroke, 'none'),
            strokeWidth: readNumber(style.strokeWidth, 1),
          }
          // Whatever is neither ellipse nor diamond becomes a rectangle, even an arrow, which is a
          // thin bar here. Corners are capped at 8, so a radius of 16 is drawn as 8.
          const shape =
            type === 'ellipse' ? (
              <ellipse cx={dx} cy={dy} rx={box.width / 2} ry={box.height / 2} {...look} />
            ) : type === 'diamond' ? (
              <polygon
                points={`${dx},${box.y} ${box.x + box.width},${dy} ${dx},${box.y + box.height} ${box.x},${dy}`}
                {...look}
              />
            ) : (
              <rect {...box} rx={Math.min(readNumber(style.borderRadius, 0), 8)} {...look} />
            )
          return <Fragment key={i}>{shape}</Fragment>
          // biome-ignore-end lint/suspicious/noArrayIndexKey: as above
        })}
      </svg>
    </ElementActionsContext>
  )
}
