/*
 * Draws the shapes that show a percentage or a row of labelled parts: ring, arc and bar, funnel
 * and pyramid, and the process diagram. The first three share readFigure, which reads the number,
 * its label and the colours; funnel and pyramid share Bands. Colours that are not stored come from
 * the palettes by position. The table at the end ties each shape type to its component, and that
 * is how other code reaches them. Drawings whose SVG is stretched to the box set their text with
 * that in mind, some as HTML above it.
 */
import type { ReactNode } from 'react'
import { isObject, readList, readNumber, readText } from '#lib/read.ts'
import { isDark } from '../model/colors.ts'
import { colorOf } from '../model/plainStyle.ts'
import type { SlideElement } from '../model/slide.ts'

// Shapes that show a figure or a row of steps. Each fills its element's box.

export const segmentPalette = ['#3B82F6', '#6366F1', '#8B5CF6', '#A855F7', '#D946EF', '#EC4899']
export const stepPalette = ['#3B82F6', '#0D9488', '#8B5CF6', '#D97706', '#DB2777', '#4F46E5']

interface VisualProps {
  /**
   * Only these four fields are needed, so something that is no full slide element can be drawn as
   * well.
   */
  element: Pick<SlideElement, 'content' | 'style' | 'width' | 'height'>
}

const fill = 'absolute inset-0 size-full'
const eased = { transition: 'all 0.3s ease' }

function readFigure({ content, style, width, height }: VisualProps['element']) {
  // The label is rounded but the drawing is not: 33.4 reads 33% and still fills 33.4 hundredths.
  // Only a showLabel of exactly false hides the label. The shorter side, least, sets the size of
  // the text, so that it fits wide and tall boxes alike.
  const percentage = readNumber(content.percentage, 50)
  return {
    percentage,
    label: content.showLabel === false ? undefined : `${Math.round(percentage)}%`,
    ringWidth: readNumber(style.ringWidth, 10),
    track: colorOf(style.trackColor, '#e2e8f0'),
    color: colorOf(style.fill, '#3B82F6'),
    least: Math.min(width, height),
  }
}

function ProgressRing({ element }: VisualProps) {
  const { percentage, label, ringWidth, track, color, least } = readFigure(element)
  // The length of the circle, about 251.3 for a radius of 40. One dash of that length is pushed
  // back by the part that is not reached: at 25 percent the offset is about 188.5, which leaves
  // 62.8 to be seen. The turn by -90 degrees makes it begin at the top instead of the right.
  const around = 2 * Math.PI * 40
  const circle = { cx: 50, cy: 50, r: 40, fill: 'none', strokeWidth: ringWidth }
  return (
    <>
      <svg aria-hidden viewBox="0 0 100 100" className={fill}>
        <circle {...circle} stroke={track} />
        <circle
          {...circle}
          stroke={color}
          strokeLinecap="round"
          strokeDasharray={around}
          strokeDashoffset={around - (percentage / 100) * around}
          transform="rotate(-90 50 50)"
          style={eased}
        />
      </svg>
      {label && (
        <span
          className="absolute inset-0 grid place-items-center font-bold"
          style={{ fontSize: 0.18 * least, color }}
        >
          {label}
        </span>
      )}
    </>
  )
}

/** The upper half of a circle, from the left, as far as an angle goes. */
export function arcPath(sweep: number): string {
  // The angle is taken from the left end, and y is subtracted because it grows downwards. A sweep
  // of half π ends at the top, 50, 10; a full π ends at the right, 90, 50.
  const x = 50 + 40 * Math.cos(Math.PI - sweep)
  const y = 50 - 40 * Math.sin(Math.PI - sweep)
  return `M 10 50 A 40 40 0 ${sweep > Math.PI ? 1 : 0} 1 ${x} ${y}`
}

function ProgressArc({ element }: VisualProps) {
  const { percentage, label, ringWidth, track, color, least } = readFigure(element)
  const line = { fill: 'none', strokeWidth: ringWidth, strokeLinecap: 'round' } as const
  // The arc lies between 10 and 50, so a viewBox 70 high leaves out most of the empty lower half.
  // The drawing keeps its proportions and rests on the bottom of the box.
  return (
    <>
      <svg aria-hidden viewBox="0 0 100 70" preserveAspectRatio="xMidYMax meet" className={fill}>
        <path d={arcPath(Math.PI)} stroke={track} {...line} />
        <path
          d={arcPath((Math.PI * percentage) / 100)}
          stroke={color}
          {...line}
          style={{ transition: 'd 0.3s ease' }}
        />
      </svg>
      {label && (
        <span
          className="absolute inset-x-0 text-center font-bold leading-none"
          style={{ bottom: '10%', fontSize: 0.15 * least, color }}
        >
          {label}
        </span>
      )}
    </>
  )
}

function ProgressBar({ element }: VisualProps) {
  const { percentage, label, track, color, least } = readFigure(element)
  const borderRadius = readNumber(element.style.borderRadius, 8)
  // The label is made by a function because it is drawn twice in the same place, once in the bar's
  // colour and once in an ink that reads well on the bar. Without a label both come to nothing.
  const figure = (ink: string) =>
    label && (
      <span
        className="absolute inset-y-0 right-4 flex items-center font-semibold"
        style={{ fontSize: 0.22 * least, color: ink }}
      >
        {label}
      </span>
    )
  // Where the filled part ends, in pixels from the left of the element. The track is inset by 8 on
  // each side: a width of 316 at 50 percent gives 8 + 150 = 158. The second label is clipped
  // there, so it shows only over the filled part, and its number must agree with the inset of the
  // track.
  const filled = 8 + ((element.width - 16) * percentage) / 100
  return (
    <>
      <span className="absolute inset-2 flex items-center">
        <span className="h-3/5 w-full overflow-hidden" style={{ background: track, borderRadius }}>
          <span
            className="block h-full"
            style={{ width: `${percentage}%`, background: color, borderRadius, ...eased }}
          />
        </span>
      </span>
      {figure(color)}
      {/* Where the bar has come below it, the figure would lose its first digit. */}
      <span
        aria-hidden
        className="absolute inset-0"
        style={{ clipPath: `inset(0 ${element.width - filled}px 0 0)` }}
      >
        {figure(isDark(color) ? '#ffffff' : '#0F172A')}
      </span>
    </>
  )
}

interface Segment {
  label: string
  color: string
}
/**
 * A segment may be stored as an object or as a bare label. Its colour is empty where none is
 * given, which leaves the choice to whoever draws it. The usual labels stand in only when no list
 * is stored; an empty list stays empty.
 */
export function readSegments(stored: unknown, usual: readonly string[]): Segment[] {
  if (!Array.isArray(stored)) return usual.map((label) => ({ label, color: '' }))
  return stored.map((segment) => {
    const { label, color } = isObject(segment) ? segment : { label: segment, color: '' }
    return { label: readText(label, ''), color: readText(color, '') }
  })
}
export const usualSegments: Record<string, readonly string[]> = {
  funnel: ['Awareness', 'Interest', 'Decision', 'Action'],
  pyramid: ['Top', 'Middle', 'Foundation'],
  process: ['Step 1', 'Step 2', 'Step 3'],
}

function Bands({ element, isPyramid }: VisualProps & { isPyramid: boolean }) {
  const kind = isPyramid ? 'pyramid' : 'funnel'
  const segments = readSegments(element.content.segments, usualSegments[kind]!)
  const n = segments.length
  // The width at the upper edge of band i, in hundredths of the box. A funnel of four goes 100,
  // 80, 60, 40 and ends at 20; a pyramid of three goes 6, 36, 66 and ends at 96. Asking for i + 1
  // gives the lower edge, so neighbouring bands meet without a step.
  const wide = (i: number) => (isPyramid ? (90 * (i + 0.2)) / n : 100 - (80 * i) / n)
  // Text takes four tenths of a band's height, kept between 8 and 16: four bands in a height of
  // 100 give 10. A stored font size goes before this.
  const size = Math.min(16, Math.max(8, (0.4 * element.height) / Math.max(1, n)))
  // The SVG is stretched to the box without regard to proportions, which would distort letters, so
  // the labels are spans laid over it at the middle of each band.
  return (
    <>
      <svg aria-hidden viewBox="0 0 100 100" preserveAspectRatio="none" className={fill}>
        {segments.map(({ color }, i) => {
          const [top, bottom] = [wide(i) / 2, wide(i + 1) / 2]
          const [from, to] = [(100 * i) / n, (100 * (i + 1)) / n]
          // A pyramid counts its colours from the base, so the first of the palette goes to the
          // lowest band; a funnel counts from the top. Past the end of the palette the colours
          // begin again.
          const usual = segmentPalette[(isPyramid ? n - 1 - i : i) % segmentPalette.length]!
          return (
            <polygon
              // biome-ignore lint/suspicious/noArrayIndexKey: segments have an order and no names of their own
              key={i}
              points={`${50 - top},${from} ${50 + top},${from} ${50 + bottom},${to} ${50 - bottom},${to}`}
              fill={colorOf(color, usual)}
              opacity={0.9}
            />
          )
        })}
      </svg>
      {segments.map(({ label }, i) => (
        <span
          // biome-ignore lint/suspicious/noArrayIndexKey: segments have an order and no names of their own
          key={i}
          className="pointer-events-none absolute left-1/2 whitespace-nowrap font-semibold text-white"
          style={{
            top: `${(100 * (i + 0.5)) / n}%`,
            transform: 'translate(-50%, -50%)',
            fontSize: readNumber(element.style.fontSize, size),
            textShadow: '0 1px 2px rgba(0,0,0,0.3)',
          }}
        >
          {label}
        </span>
      ))}
    </>
  )
}

/**
 * The ellipsis comes on top of the limit: a label cut at 12 is 13 characters long.
 */
const cut = (text: string, most: number) => (text.length > most ? `${text.slice(0, most)}…` : text)

/** One step with its label, in the units of its drawing. */
export function processItemShape(
  x: number,
  y: number,
  width: number,
  height: number,
  label: string,
  color: string,
  shape: string,
): ReactNode {
  const [cx, cy] = [x + width / 2, y + height / 2]
  // The size follows the step's width between 2.5 and 6 units: a width of 28 gives 3.36, while 10
  // would give 1.2 and is raised to 2.5. A diamond takes four fifths of it, having less room
  // beside its middle.
  const size = Math.min(6, Math.max(2.5, 0.12 * width))
  const look = { fill: color, opacity: 0.9 }
  return (
    <g key={`${x} ${y}`}>
      {shape === 'circle' ? (
        <circle cx={cx} cy={cy} r={Math.min(width, height) / 2} {...look} />
      ) : shape === 'diamond' ? (
        <polygon
          points={`${cx},${y} ${x + width},${cy} ${cx},${y + height} ${x},${cy}`}
          {...look}
        />
      ) : (
        <rect {...{ x, y, width, height }} rx={Math.min(3, 0.08 * width)} {...look} />
      )}
      <text
        x={cx}
        y={cy}
        fill="#fff"
        fontWeight="600"
        fontSize={shape === 'diamond' ? 0.8 * size : size}
        textAnchor="middle"
        dominantBaseline="central"
      >
        {cut(label, 12)}
      </text>
    </g>
  )
}

const lineColor = '#94A3B8'
/**
 * The point given is the middle of the head: its base lies 2 units before and its tip 2 units
 * beyond, downwards or to the right.
 */
const headOf = (x: number, y: number, isDown: boolean) =>
  isDown
    ? `M ${x - 2} ${y - 2} L ${x + 2} ${y - 2} L ${x} ${y + 2} Z`
    : `M ${x - 2} ${y - 2} L ${x + 2} ${y} L ${x - 2} ${y + 2} Z`

function ProcessDiagram({ element }: VisualProps) {
  const { content } = element
  // An item may be an object with a label or the bare label. The usual steps appear only when no
  // list is stored.
  const items = Array.isArray(content.items)
    ? readList(content.items).map((item) => readText(isObject(item) ? item.label : item, ''))
    : usualSegments.process!
  const layout = readText(content.layoutStyle, 'linear')
  const shape = readText(content.itemShape, 'rect')
  const n = items.length
  const colorAt = (i: number) => stepPalette[i % stepPalette.length]!
  if (layout === 'radial') {
    // The diameter of each step on the ring. Up to three steps get 18; from there it shrinks with
    // their number, so that six get 10.
    const wide = Math.min(18, 60 / Math.max(1, n))
    return (
      <svg aria-hidden viewBox="0 0 100 100" className={fill}>
        <circle
          cx={50}
          cy={50}
          r={35}
          fill="none"
          stroke="#e2e8f0"
          strokeWidth={0.8}
          strokeDasharray="3 2"
        />
        {items.map((label, i) => {
          // The quarter turn taken off puts the first step at the top, and the others follow
          // clockwise. Of four steps, the second stands at the right, at 85, 50.
          const angle = (2 * Math.PI * i) / n - Math.PI / 2
          const [cx, cy] = [50 + 35 * Math.cos(angle), 50 + 35 * Math.sin(angle)]
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: steps have an order and no names of their own
            <g key={i}>
              <circle cx={cx} cy={cy} r={wide / 2} fill={colorAt(i)} opacity={0.9} />
              <text
                x={cx}
                y={cy}
                fill="#fff"
                fontWeight="600"
                fontSize={0.28 * wide}
                textAnchor="middle"
                dominantBaseline="central"
              >
                {cut(label, 8)}
              </text>
            </g>
          )
        })}
      </svg>
    )
  }
  const isDown = layout === 'vertical'
  // What the gaps leave of 100 units is shared out evenly. Three steps going down get (100 - 16) /
  // 3 = 28 each and start at 0, 36 and 72, so the last ends at 100. The upper limits matter for a
  // single step, which would otherwise fill the whole length.
  const size = isDown
    ? Math.min(60, (100 - 8 * (n - 1)) / n)
    : Math.min(80, (100 - 6 * (n - 1)) / n)
  // Across, the gap is worked out again from the size, so that the row ends at 100; a single step
  // has no gap, which also avoids a division by zero.
  const gap = isDown ? 8 : n > 1 ? (100 - n * size) / (n - 1) : 0
  return (
    <svg aria-hidden viewBox="0 0 100 100" preserveAspectRatio="none" className={fill}>
      {items.map((label, i) => {
        const at = i * (size + gap)
        // Where the line stops and the middle of its head lies. Going down, that is 6 into a gap
        // of 8, so the tip just touches the next step.
        const end = at + size + (isDown ? 6 : 0.7 * gap)
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: steps have an order and no names of their own
          <g key={i}>
            {isDown
              ? processItemShape(25, at, 50, size, label, colorAt(i), shape)
              : processItemShape(at, 25, size, 50, label, colorAt(i), shape)}
            {i < n - 1 && (
              <>
                <line
                  {...(isDown
                    ? { x1: 50, y1: at + size, x2: 50, y2: end }
                    : { x1: at + size, y1: 50, x2: end, y2: 50 })}
                  stroke={lineColor}
                  strokeWidth={1.2}
                />
                <path d={headOf(isDown ? 50 : end, isDown ? end : 50, isDown)} fill={lineColor} />
              </>
            )}
          </g>
        )
      })}
    </svg>
  )
}

/** The drawings by the kind of shape that has them. */
export const dataVisuals: Readonly<Record<string, (props: VisualProps) => ReactNode>> = {
  'progress-ring': ProgressRing,
  'progress-arc': ProgressArc,
  'progress-bar': ProgressBar,
  // These wrappers are made once with the table. Made anew while rendering, they would be a new
  // component to React each time, and the drawing would be mounted again.
  funnel: (props) => <Bands {...props} isPyramid={false} />,
  pyramid: (props) => <Bands {...props} isPyramid />,
  process: ProcessDiagram,
}
