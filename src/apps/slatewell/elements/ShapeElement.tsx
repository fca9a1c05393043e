/*
 * Draws a shape in layers: its outline and fill as SVG paths, the picture if it is an ellipse, and
 * on top the box with icon and text. The sketchy context decides whether the paths come from
 * sketchParts or shapeParts; both feed the same loop. Fill and dash are worked out once and shared
 * by all the paths.
 */
import { useContext } from 'react'
import { ElementText } from './ElementText.tsx'
import { EllipseImage } from './EllipseImage.tsx'
import type { DrawnProps } from './elementKind.ts'
import { fillPatternFor, gradientDefinition } from './fills.tsx'
import { lookOf } from './look.ts'
import { ShapeIcon } from './ShapeIcon.tsx'
import { shapeParts, sketchParts, textInset } from './shapeParts.ts'
import { SketchContext } from './sketchContext.ts'

const dashOf = { solid: undefined, dashed: '6 4', dotted: '2 3' }
/** These are drawn with one line, whatever the style says. */
const alwaysSolid = [
  'document',
  'cylinder',
  'predefined',
  'delay',
  'parallelogram',
  'trapezoid',
  'cross',
  'callout',
]

/** A shape with an outline, filled or hatched, plain or as if drawn by hand, and its text. */
export function ShapeElement({ element }: DrawnProps) {
  const isSketchy = useContext(SketchContext)
  const { id, type, content } = element
  const look = lookOf(element)
  const parts = isSketchy ? sketchParts(type, element, look) : shapeParts(type, element, look)
  // The hatching has a single colour, so a shape with a gradient lends it the first one.
  const color = look.fillType === 'solid' ? look.fill : look.gradientFrom
  const { patternDef, fillValue } = fillPatternFor(look.fillPattern, color, id, look.roughness)
  // url(#…) is looked up in the whole page, so the id has to differ from element to element.
  const gradientId = `gradient-${id}`
  // A pattern wins over a gradient, and where there is neither, fillValue is used as it came.
  const gradient = patternDef ? null : gradientDefinition(gradientId, look)
  const fill = gradient ? `url(#${gradientId})` : fillValue
  // Strokes drawn by hand are never dashed, whatever the style says.
  const dash = isSketchy || alwaysSolid.includes(type) ? undefined : dashOf[look.strokeDash]
  // Padding in pixels that keeps the text within the outline. heightFor in ElementText uses the
  // same insets to work out how far a shape must grow, so the two have to agree.
  const { top, right, bottom, left } = textInset(type, element)
  // The order of the siblings is their order on the screen. ElementText finds the box around it by
  // data-text-box and compares its scroll height with its visible height; without that attribute a
  // shape would not grow while somebody types.
  return (
    <>
      <svg
        aria-hidden
        className="pointer-events-none absolute inset-0 size-full overflow-visible"
        style={{ filter: look.shadow ? `drop-shadow(${look.shadow})` : undefined }}
      >
        {(gradient || patternDef) && (
          <defs>
            {gradient}
            {patternDef}
          </defs>
        )}
        {parts.map(({ d, isFilled, width: wide }, i) => (
          <path
            // biome-ignore lint/suspicious/noArrayIndexKey: a shape's lines have an order and no names
            key={i}
            d={d}
            style={{ fill: isFilled ? fill : 'none', stroke: wide ? look.stroke : 'none' }}
            strokeWidth={wide}
            strokeDasharray={dash}
            strokeLinejoin="round"
            strokeLinecap={isSketchy ? 'round' : undefined}
          />
        ))}
      </svg>
      {type === 'ellipse' && (
        <EllipseImage
          content={content}
          inset={look.stroke === 'transparent' ? 0 : look.strokeWidth}
        />
      )}
      <div
        data-text-box
        className="absolute inset-0 overflow-hidden"
        style={{ padding: `${top}px ${right}px ${bottom}px ${left}px` }}
      >
        <ShapeIcon element={element} look={look}>
          <ElementText element={element} look={look} />
        </ShapeIcon>
      </div>
    </>
  )
}
