/*
 * Draws a shape element by the lightest means that can show it. Shape types with an entry in
 * dataVisuals go to that drawing alone; the rest get an outline and, unless they are lines, a
 * label above it. The outline is a CSS box when there is neither a path nor a pattern, an SVG in
 * the element's own units when an open path carries arrowheads, and otherwise an SVG stretched
 * from a box of 100 by 100. The label passes its text to WrittenText, which shows it or lets
 * somebody write in it.
 */
import { fontFamily } from '#core/fonts/fonts.ts'
import { readNumber, readText } from '#lib/read.ts'
import { parsePathData, serializePathCommands } from '../model/pathData.ts'
import { colorOf } from '../model/plainStyle.ts'
import { isLineShape, shapePath } from '../model/shapes.ts'
import type { SlideElement } from '../model/slide.ts'
import { HeadedLine } from './connectors.tsx'
import { dataVisuals } from './dataVisuals.tsx'
import { boxFill, fillOf, patternTypes } from './fills.tsx'
import { fontOf } from './textStyle.ts'
import { WrittenText } from './WrittenText.tsx'
import { useWriting } from './writing.ts'

/** A shape with its outline, its fill and its label. */
export function ShapeDrawing({ element }: { element: SlideElement }) {
  const { content, style } = element
  const shapeType = readText(content.shapeType, 'rectangle')
  const Visual = dataVisuals[shapeType]
  if (Visual) return <Visual element={element} />
  return (
    <>
      <Outline element={element} shapeType={shapeType} />
      {!isLineShape(shapeType) && <Label element={element} style={style} />}
    </>
  )
}

function Outline({ element, shapeType }: { element: SlideElement; shapeType: string }) {
  const { style, content } = element
  const path = shapePath(element)
  const width = readNumber(style.borderWidth ?? style.strokeWidth, 0)
  const stroke = colorOf(style.borderColor ?? style.stroke, 'transparent')
  const hasPattern = patternTypes.includes(style.patternType as 'dots')
  // Without a path or a pattern a styled span is enough, and CSS then takes border and corner
  // radius in plain pixels. A pattern falls through even for a simple box, since its defs need an
  // SVG to stand in.
  if (!path && !hasPattern) {
    const dash = { dashed: 'dashed', dotted: 'dotted' }[readText(style.strokeDash, '')] ?? 'solid'
    const borderRadius = shapeType === 'circle' ? '50%' : readNumber(style.borderRadius, 0)
    return (
      <span
        className="absolute inset-0"
        style={{
          background: boxFill(style.fill ?? style.backgroundColor ?? content.fill, '#3B82F6'),
          borderRadius,
          border: width ? `${width}px ${dash} ${stroke}` : undefined,
        }}
      />
    )
  }
  const { fill, defs } = fillOf(element)
  const isLine = isLineShape(shapeType)
  const isOpen = shapeType === 'freeform' && content.isClosed !== true
  // The first of these is the start and the second the end. HeadedLine reads the start from the
  // style itself, so only the second is passed on.
  const ends = [style.startArrow, style.endArrow].map((end) => readText(end, 'none'))
  // Heads need a path with loose ends: a line, or a freeform whose isClosed is not exactly true.
  if (path && (isLine || isOpen) && ends.some((end) => end !== 'none')) {
    // The path is written for a box of 100 by 100, and stretching the SVG would distort the heads.
    // So the points are scaled instead: in an element of 400 by 200, the point 25, 50 becomes 100,
    // 100.
    const [sx, sy] = [element.width / 100, element.height / 100]
    const commands = parsePathData(path).map(({ type, points }) => ({
      type,
      points: points.map(({ x, y }) => ({ x: x * sx, y: y * sy })),
    }))
    return (
      <svg aria-hidden className="absolute inset-0 size-full overflow-visible">
        <HeadedLine
          element={element}
          d={serializePathCommands(commands)}
          color={isLine ? colorOf(style.borderColor, colorOf(style.fill, '#3B82F6')) : stroke}
          width={isLine ? width || 4 : width}
          end={ends[1]!}
        />
      </svg>
    )
  }
  // The radius is stored in pixels but the rect is 100 units wide, so 10 pixels on a width of 200
  // become 5 units. Math.max keeps a width of zero from dividing by zero.
  const round = (100 * readNumber(style.borderRadius, 0)) / Math.max(1, element.width)
  // Lines and open freeforms get no fill, or SVG would close the path and fill the area between
  // its ends. A line without a width is drawn 4 wide, as it has nothing else to show. The
  // non-scaling stroke keeps its width although the viewBox is stretched unevenly.
  const look = {
    fill: isLine || isOpen || style.fill === 'none' ? 'none' : fill,
    stroke: isLine ? colorOf(style.borderColor, colorOf(style.fill, '#3B82F6')) : stroke,
    strokeWidth: isLine ? width || 4 : width,
    strokeDasharray: { dashed: '12 8', dotted: '2 8' }[readText(style.strokeDash, '')],
    strokeLinecap: 'round',
    strokeLinejoin: 'round',
    vectorEffect: 'non-scaling-stroke',
  } as const
  return (
    <svg
      aria-hidden
      viewBox="0 0 100 100"
      preserveAspectRatio="none"
      className="absolute inset-0 size-full overflow-visible"
    >
      {defs && <defs>{defs}</defs>}
      {path ? (
        <path d={path} {...look} />
      ) : shapeType === 'circle' ? (
        <ellipse cx={50} cy={50} rx={50} ry={50} {...look} />
      ) : (
        <rect width={100} height={100} rx={round} {...look} />
      )}
    </svg>
  )
}

function Label({ element, style }: { element: SlideElement; style: SlideElement['style'] }) {
  const isWritten = useWriting() !== undefined
  // While somebody writes, the label must stand even without text, or there would be no field for
  // the first letter.
  if (!isWritten && !readText(element.content.text, '')) return null
  return (
    <span className="absolute inset-0 flex items-center justify-center p-2 text-center">
      <WrittenText
        element={element}
        className="max-w-full"
        style={{
          fontFamily: fontFamily(fontOf(style)),
          fontSize: readNumber(style.shapeTextSize, 18),
          fontWeight: readText(style.shapeTextWeight, 'normal'),
          color: colorOf(style.shapeTextColor, '#ffffff'),
          lineHeight: 1.3,
        }}
      />
    </span>
  )
}
