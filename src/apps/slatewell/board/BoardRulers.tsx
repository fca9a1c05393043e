import { useEffect, useRef } from 'react'
import type { StageView } from '#core/stage/stageView.ts'

const thickness = 24

/** How far the large marks are apart, so that their numbers never touch. */
const spacingFor = (zoom: number) =>
  [10, 20, 50, 100, 200, 500, 1000, 2000].find((spacing) => spacing * zoom >= 60) ?? 5000

/** Paints a ruler along one side of a canvas that has its size. */
export function drawRuler(
  pen: CanvasRenderingContext2D,
  length: number,
  offset: number,
  zoom: number,
  isHorizontal: boolean,
  ratio: number,
): void {
  const isDark = document.documentElement.classList.contains('dark')
  const [wide, high] = isHorizontal ? [length, thickness] : [thickness, length]
  pen.clearRect(0, 0, wide * ratio, high * ratio)
  pen.fillStyle = isDark ? 'rgba(24,26,34,0.92)' : 'rgba(250,250,252,0.92)'
  pen.fillRect(0, 0, wide * ratio, high * ratio)
  const edge = (thickness - 0.5) * ratio
  pen.strokeStyle = isDark ? '#475569' : '#cbd5e1'
  pen.fillStyle = isDark ? '#94a3b8' : '#64748b'
  pen.lineWidth = ratio
  pen.font = `${9 * ratio}px monospace`
  const line = (x1: number, y1: number, x2: number, y2: number) => {
    pen.beginPath()
    pen.moveTo(x1, y1)
    pen.lineTo(x2, y2)
    pen.stroke()
  }
  if (isHorizontal) line(0, edge, length * ratio, edge)
  else line(edge, 0, edge, length * ratio)
  const spacing = spacingFor(zoom)
  const start = -offset / zoom
  const end = start + length / zoom
  for (
    let at = Math.floor(start / spacing) * spacing - spacing;
    at <= end + spacing;
    at += spacing
  ) {
    for (let i = 0; i < 5; i += 1) {
      const place = (at + (i * spacing) / 5 - start) * zoom * ratio
      const size = (i === 0 ? 0.55 : 0.25) * thickness * ratio
      if (isHorizontal) line(place, edge, place, edge - size)
      else line(edge, place, edge - size, place)
    }
    const place = (at - start) * zoom * ratio
    pen.textAlign = isHorizontal ? 'center' : 'left'
    pen.textBaseline = isHorizontal ? 'top' : 'middle'
    const text = String(Math.round(at))
    if (isHorizontal) pen.fillText(text, place, 2 * ratio)
    else pen.fillText(text, 2 * ratio, place)
  }
}

/** Where things stand, along the upper and the left edge. */
export function BoardRulers({ view }: { view: StageView }) {
  const across = useRef<HTMLCanvasElement>(null)
  const down = useRef<HTMLCanvasElement>(null)
  useEffect(() => {
    const draw = () => {
      const { x, y, zoom } = view.get()
      const { width, height } = view.size.get()
      const ratio = devicePixelRatio || 1
      const sides = [
        {
          canvas: across.current!,
          length: width - thickness,
          offset: x - thickness,
          isHorizontal: true,
        },
        {
          canvas: down.current!,
          length: height - thickness,
          offset: y - thickness,
          isHorizontal: false,
        },
      ]
      for (const { canvas, length, offset, isHorizontal } of sides) {
        const [wide, high] = isHorizontal ? [length, thickness] : [thickness, length]
        if (
          canvas.width !== Math.round(wide * ratio) ||
          canvas.height !== Math.round(high * ratio)
        ) {
          canvas.width = Math.round(wide * ratio)
          canvas.height = Math.round(high * ratio)
          canvas.style.width = `${wide}px`
          canvas.style.height = `${high}px`
        }
        drawRuler(canvas.getContext('2d')!, length, offset, zoom, isHorizontal, ratio)
      }
    }
    draw()
    const ends = [view.subscribe(draw), view.size.subscribe(draw)]
    return () => {
      for (const end of ends) end()
    }
  }, [view])
  return (
    <div aria-hidden className="canvas-rulers pointer-events-none absolute inset-0 z-10">
      <canvas ref={across} className="absolute top-0 left-6" />
      <canvas ref={down} className="absolute top-6 left-0" />
      <span className="absolute size-6 border-r border-b bg-muted" />
    </div>
  )
}
