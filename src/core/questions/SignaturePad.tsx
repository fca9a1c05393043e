/*
 * Records a signature as strokes of points and draws them on a canvas. The stroke under way lives
 * here; once the pointer lifts, leaves or is cancelled, it is added to the parent's value through
 * onChange. An effect draws everything anew after a change of either, and when the window is
 * resized.
 */
import { type PointerEvent, useEffect, useRef, useState } from 'react'
import { OutsideButton } from '#core/outside/OutsideButton.tsx'

/**
 * In CSS pixels from the top left corner of the canvas, whatever the density of the screen.
 */
export interface Point {
  x: number
  y: number
}
export type Stroke = readonly Point[]

interface SignaturePadProps {
  value: readonly Stroke[]
  onChange: (strokes: readonly Stroke[]) => void
  words?: { signHere: string; clear: string; undo: string }
}

/**
 * Sets both the style of the canvas and its count of pixels; if the two differed, strokes would
 * look stretched.
 */
const height = 160
const usualWords = { signHere: 'Sign here', clear: 'Clear', undo: 'Undo' }

/** Draws strokes in the colour of the texts around. */
export function drawStrokes(canvas: HTMLCanvasElement, strokes: readonly Stroke[]): void {
  const pen = canvas.getContext('2d')
  if (!pen) return
  const { width } = canvas.getBoundingClientRect()
  const ratio = Math.max(1, window.devicePixelRatio || 1)
  // Setting the size empties the canvas and resets its pen, so it has to come before the scale and
  // the styles. At a ratio of 2, a width of 300 becomes 600 by 320 pixels, and a point at 10, 10
  // lands on 20, 20.
  canvas.width = Math.round(width * ratio)
  canvas.height = Math.round(height * ratio)
  pen.scale(ratio, ratio)
  pen.lineCap = 'round'
  pen.lineJoin = 'round'
  pen.lineWidth = 2.5
  pen.strokeStyle = getComputedStyle(canvas).color
  for (const [first, ...rest] of strokes) {
    // The stroke under way is passed in even while it is empty.
    if (!first) continue
    pen.beginPath()
    pen.moveTo(first.x, first.y)
    // A tap leaves a dot.
    for (const { x, y } of rest.length ? rest : [{ x: first.x + 0.01, y: first.y + 0.01 }]) {
      pen.lineTo(x, y)
    }
    pen.stroke()
  }
}

/** A signature by finger, pen or mouse. */
export function SignaturePad({ value, onChange, words = usualWords }: SignaturePadProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const [stroke, setStroke] = useState<Stroke>([])
  // Two moves may come before the next drawing.
  const current = useRef<Stroke>([])
  // The ref gives handlers the newest points at once; the state brings about the drawing.
  const draw = (points: Stroke) => {
    current.current = points
    setStroke(points)
  }
  const pointOf = ({ clientX, clientY, currentTarget }: PointerEvent): Point => {
    const { left, top } = currentTarget.getBoundingClientRect()
    return { x: clientX - left, y: clientY - top }
  }
  // One lift can bring both an up and a leave event. The first empties the ref, so the second
  // returns early and the stroke isn't added twice.
  const finish = (...last: Stroke) => {
    if (current.current.length === 0) return
    onChange([...value, [...current.current, ...last]])
    draw([])
  }
  useEffect(() => {
    const surface = canvas.current
    if (!surface) return
    const redraw = () => drawStrokes(surface, [...value, stroke])
    redraw()
    window.addEventListener('resize', redraw)
    return () => window.removeEventListener('resize', redraw)
  }, [value, stroke])
  const isEmpty = value.length === 0 && stroke.length === 0

  return (
    <div>
      <div className="relative rounded-lg border border-input bg-field">
        <canvas
          ref={canvas}
          aria-label={words.signHere}
          className="block w-full touch-none text-foreground"
          style={{ height }}
          onPointerDown={(event) => {
            // Moves keep coming to the canvas even when the pointer slips over its edge.
            event.currentTarget.setPointerCapture(event.pointerId)
            draw([pointOf(event)])
          }}
          onPointerMove={(event) =>
            current.current.length > 0 && draw([...current.current, pointOf(event)])
          }
          onPointerUp={(event) => finish(pointOf(event))}
          onPointerCancel={() => finish()}
          onPointerLeave={() => finish()}
        />
        {isEmpty && (
          <span className="pointer-events-none absolute inset-0 grid place-items-center text-lg text-muted-foreground">
            {words.signHere}
          </span>
        )}
      </div>
      <div className="mt-2 flex gap-2">
        <OutsideButton
          variant="plain"
          onClick={() => {
            draw([])
            onChange([])
          }}
        >
          {words.clear}
        </OutsideButton>
        <OutsideButton
          variant="plain"
          disabled={value.length === 0}
          onClick={() => onChange(value.slice(0, -1))}
        >
          {words.undo}
        </OutsideButton>
      </div>
    </div>
  )
}
