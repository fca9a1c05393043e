/*
 * Works out where connectors run and draws them with their heads. For each connector,
 * ConnectorDrawings looks up the two elements it joins, connectorWay finds their anchor points and
 * the path between them, and ConnectorLine passes that path with its style to HeadedLine.
 * HeadedLine serves other lines with heads too, so it takes finished path data and knows nothing
 * of anchors. Everything is in slide units, without a viewBox that would stretch it.
 */
import type { ReactNode } from 'react'
import { readNumber, readText } from '#lib/read.ts'
import type { Point } from '#lib/shapes/box.ts'
import { type Port, portPoint, ports, pushed } from '#lib/shapes/connectorPath.ts'
import { colorOf } from '../model/plainStyle.ts'
import { type SlideElement, standingById } from '../model/slide.ts'

/** Where a connector can hold on to an element. */
export const connectorAnchors = ports
export const anchorPoint = portPoint
export const anchorOffsetPoint = (at: Point, anchor: Port, by: number): Point =>
  pushed(at, anchor, by)

const isUpright = (anchor: Port) => anchor === 'top' || anchor === 'bottom'

/** The way between two anchor points, as path data. */
export function connectorPath(
  from: Point,
  to: Point,
  fromAnchor: Port,
  toAnchor: Port,
  lineType: string,
): string {
  const [start, end] = [`M ${from.x} ${from.y}`, `L ${to.x} ${to.y}`]
  if (lineType === 'straight') return `${start} ${end}`
  if (lineType === 'elbow') {
    // Two bends halfway between the ends. From 100, 100 to 300, 200 with both anchors at the
    // sides, the line runs over 200, 100 and 200, 200; with both upright it turns at half the
    // height instead, over 100, 150 and 300, 150.
    const middle = { x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 }
    const [down, falls] = [isUpright(fromAnchor), isUpright(toAnchor)]
    if (down && falls) return `${start} L ${from.x} ${middle.y} L ${to.x} ${middle.y} ${end}`
    if (!down && !falls) return `${start} L ${middle.x} ${from.y} L ${middle.x} ${to.y} ${end}`
    // With one upright anchor and one at the side a single corner is enough. It is set so that the
    // line leaves and arrives along the direction of each anchor.
    return down ? `${start} L ${from.x} ${to.y} ${end}` : `${start} L ${to.x} ${from.y} ${end}`
  }
  // Any other line type is drawn as a curve. Its two control points are the ends pushed by 80
  // according to their anchors, however near the ends are to each other.
  const out = anchorOffsetPoint(from, fromAnchor, 80)
  const into = anchorOffsetPoint(to, toAnchor, 80)
  return `${start} C ${out.x} ${out.y}, ${into.x} ${into.y}, ${to.x} ${to.y}`
}

/**
 * A missing or unknown anchor gives the usual one, so what is stored needs no check before.
 */
const anchorOf = (value: unknown, usual: Port) => ports.find((port) => port === value) ?? usual

/** Where a connector runs between its two elements as they stand. */
export function connectorWay(
  { content }: SlideElement,
  source: SlideElement,
  target: SlideElement,
) {
  const from = anchorOf(content.sourceAnchor, 'right')
  const to = anchorOf(content.targetAnchor, 'left')
  const [start, end] = [anchorPoint(source, from), anchorPoint(target, to)]
  const d = connectorPath(start, end, from, to, readText(content.lineType, 'straight'))
  return { start, end, d }
}

/**
 * Solid has no entry, and neither has an unknown name; the line then gets no dash pattern at all.
 */
const dashes: Record<string, string> = { dashed: '8 4', dotted: '2 4' }

function Head({
  id,
  head,
  color,
  isStart,
}: Record<'id' | 'head' | 'color', string> & { isStart: boolean }) {
  // The reference point is the spot of the figure that lies on the end of the line. Marker sizes
  // count in stroke widths by default, so a head 10 wide on a line of 2 measures 20.
  const marker = (box: [number, number], at: [number, number], figure: ReactNode) => (
    <marker
      id={id}
      viewBox={`0 0 ${box.join(' ')}`}
      markerWidth={box[0]}
      markerHeight={box[1]}
      refX={at[0]}
      refY={at[1]}
      orient="auto"
    >
      {figure}
    </marker>
  )
  // With orient set to auto a marker at the start also points along the line, that is into it. So
  // the start has an arrow of its own, drawn backwards, and in both the tip is what touches the
  // end.
  if (head === 'arrow') {
    return isStart
      ? marker([10, 8], [0, 4], <path d="M 10 0 L 0 4 L 10 8 Z" fill={color} />)
      : marker([10, 8], [10, 4], <path d="M 0 0 L 10 4 L 0 8 Z" fill={color} />)
  }
  if (head === 'circle') return marker([8, 8], [4, 4], <circle cx={4} cy={4} r={3} fill={color} />)
  if (head === 'diamond') {
    return marker([10, 10], [5, 5], <path d="M 5 0 L 10 5 L 5 10 L 0 5 Z" fill={color} />)
  }
  return null
}

/** A connector's line with its heads. */
export function ConnectorLine({ connector, d }: { connector: SlideElement; d: string }) {
  const { style } = connector
  return (
    <HeadedLine
      element={connector}
      d={d}
      color={colorOf(style.strokeColor, '#64748b')}
      width={readNumber(style.strokeWidth, 2)}
      end={readText(style.endArrow, 'arrow')}
      opacity={readNumber(style.opacity, 1)}
    />
  )
}

interface HeadedLineProps {
  element: SlideElement
  d: string
  color: string
  width: number
  end: string
  opacity?: number
}

/** A line with what stands at its ends, in units of the slide: stretched, its heads would lose their form. */
export function HeadedLine({ element, d, color, width, end, opacity }: HeadedLineProps) {
  // Marker ids hold for the whole document and each marker carries its line's colour, so the
  // element's id goes into them to keep lines apart.
  const { id, style } = element
  // The start is read here because no head is usual for every line. The end comes from outside,
  // since connectors have an arrow there by default and shapes have none.
  const start = readText(style.startArrow, 'none')
  return (
    <>
      <defs>
        <Head id={`marker-${id}`} head={end} color={color} isStart={false} />
        <Head id={`marker-start-${id}`} head={start} color={color} isStart />
      </defs>
      <path
        d={d}
        fill="none"
        stroke={color}
        strokeWidth={width}
        strokeDasharray={dashes[readText(style.strokeDash, 'solid')]}
        opacity={opacity}
        markerEnd={end === 'none' ? undefined : `url(#marker-${id})`}
        markerStart={start === 'none' ? undefined : `url(#marker-start-${id})`}
      />
    </>
  )
}

export const connectorLayerClass = 'pointer-events-none absolute top-0 left-0 overflow-visible'

/** All connectors of a slide as they stand, to be looked at. */
export function ConnectorDrawings({ elements }: { elements: readonly SlideElement[] }) {
  const connectors = elements.filter(({ type }) => type === 'connector')
  if (!connectors.length) return null
  const byId = standingById(elements)
  return (
    <svg aria-hidden width={1920} height={1080} className={connectorLayerClass}>
      {connectors.map((connector) => {
        const source = byId.get(readText(connector.content.sourceId, ''))
        const target = byId.get(readText(connector.content.targetId, ''))
        // A connector that has lost either of its elements has nowhere to run, and is left out
        // without a trace.
        return source && target ? (
          <ConnectorLine
            key={connector.id}
            connector={connector}
            d={connectorWay(connector, source, target).d}
          />
        ) : null
      })}
    </svg>
  )
}
