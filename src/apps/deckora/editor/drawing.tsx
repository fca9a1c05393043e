/*
 * Turns presses on the stage into freehand strokes or sweeps of the eraser. Mode, pen and current
 * path are shared values: the tool fills the path while the pointer moves, the preview draws it,
 * and at the end it is emptied and the points become an element or go to `erase`.
 */
import type { Tool } from '#core/stage/stage.ts'
import { openValue, useValue, type Value } from '#core/stage/value.ts'
import { readText } from '#lib/read.ts'
import { isWithin } from '#lib/shapes/box.ts'
import { type Pen, type PenPoint, strokeElement } from '../model/freehand.ts'
import type { NewElement } from '../model/slide.ts'

export type DrawMode = 'off' | 'pen' | 'marker' | 'eraser'

export interface Drawing {
  mode: Value<DrawMode>
  pen: Value<Pen>
  /** The stroke that is being drawn. */
  path: Value<readonly PenPoint[]>
}

export const openDrawing = (): Drawing => ({
  mode: openValue<DrawMode>('off'),
  pen: openValue<Pen>({ color: '#000000', width: 3, smoothing: true }),
  path: openValue<readonly PenPoint[]>([]),
})

/**
 * A marker is five times as wide as the pen, and 16 at least: a width of 3 gives 16, one of 4
 * gives 20.
 */
const inHand = ({ mode, pen }: Drawing): Pen => {
  const held = pen.get()
  return mode.get() === 'marker' ? { ...held, width: Math.max(16, 5 * held.width) } : held
}

interface DrawingMeans {
  insert: (element: NewElement) => void
  /** What was drawn by hand and lies below a point. */
  erase: (points: readonly PenPoint[]) => void
}

/** What a press does while something is drawn. */
export function drawingTool(drawing: Drawing, { insert, erase }: DrawingMeans): Tool | undefined {
  if (drawing.mode.get() === 'off') return undefined
  return (at, event) => {
    // A pressure of 0, as from a device that reports none, counts as a half. The path gets copies,
    // since `points` goes on growing.
    const points: PenPoint[] = [{ ...at, pressure: event.pressure || 0.5 }]
    drawing.path.set([...points])
    return {
      move(to, { pressure }) {
        points.push({ ...to, pressure: pressure || 0.5 })
        // Pens report more points than a screen has frames.
        if (points.length < 5 || points.length % 3 === 0) drawing.path.set([...points])
      },
      end() {
        // The preview goes first, whatever becomes of the points.
        drawing.path.set([])
        if (drawing.mode.get() === 'eraser') return erase(points)
        const pen = inHand(drawing)
        const element = strokeElement(points, pen)
        // Not every press makes a stroke; without an element nothing is put in.
        if (!element) return
        const isMarker = drawing.mode.get() === 'marker'
        // A marker's stroke stays an open line without a fill, and lets what is below show
        // through.
        insert(
          isMarker
            ? {
                ...element,
                style: { ...element.style, fill: 'none', opacity: 0.4 },
                content: { ...element.content, isClosed: false },
              }
            : element,
        )
      },
      cancel: () => drawing.path.set([]),
    }
  }
}

export const isDrawn = ({ content }: Pick<NewElement, 'content'>): boolean =>
  readText(content.shapeType, '') === 'freeform'

/** Whether a sweep of the eraser met an element. */
export const isMet = (element: NewElement, points: readonly PenPoint[]): boolean =>
  points.some((point) => isWithin(element, point, 4))

/** The stroke under the pen, before it is an element. */
export function InkPreview({ drawing }: { drawing: Drawing }) {
  const points = useValue(drawing.path)
  const mode = useValue(drawing.mode)
  // A line needs two points, so a mere press shows nothing yet.
  if (points.length < 2) return null
  const { color, width } = inHand(drawing)
  const isEraser = mode === 'eraser'
  return (
    <svg aria-hidden className="absolute size-px overflow-visible">
      <polyline
        points={points.map(({ x, y }) => `${x},${y}`).join(' ')}
        fill="none"
        stroke={isEraser ? '#94a3b8' : color}
        strokeWidth={isEraser ? 12 : width}
        strokeLinecap="round"
        strokeLinejoin="round"
        opacity={isEraser || mode === 'marker' ? 0.4 : 1}
      />
    </svg>
  )
}
