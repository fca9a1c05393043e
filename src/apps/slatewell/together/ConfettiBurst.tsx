/*
 * Throws paper over the whole window on a canvas and calls `onEnd` when it is over. The effect
 * runs on mounting, makes the pieces and moves them on once per animation frame until the count is
 * reached. The canvas lets clicks through to what lies below.
 */
import { useEffect, useRef } from 'react'

const colors = [
  '#ef4444',
  '#f97316',
  '#eab308',
  '#22c55e',
  '#06b6d4',
  '#3b82f6',
  '#8b5cf6',
  '#ec4899',
]
/**
 * Counted in frames and not in time: two seconds at 60 frames a second.
 */
const frames = 120

const between = (least: number, most: number) => least + Math.random() * (most - least)

function particles(x: number, y: number) {
  return Array.from({ length: 80 }, () => {
    const angle = between(0, 2 * Math.PI)
    const speed = between(3, 9)
    return {
      x,
      y,
      dx: Math.cos(angle) * speed,
      dy: Math.sin(angle) * speed - 4,
      size: between(6, 12),
      rotation: between(0, 360),
      isRect: Math.random() > 0.5,
      color: colors[Math.floor(Math.random() * colors.length)]!,
    }
  })
}

/** Paper in the air, for two seconds. */
export function ConfettiBurst({ onEnd }: { onEnd: () => void }) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const done = useRef(onEnd)
  // The effect runs once, so it reads the newest `onEnd` from here.
  done.current = onEnd
  useEffect(() => {
    const sheet = canvas.current!
    sheet.width = innerWidth
    sheet.height = innerHeight
    const pen = sheet.getContext('2d')
    // Whoever wants less motion sees none, but `onEnd` is still called.
    if (!pen || matchMedia('(prefers-reduced-motion: reduce)').matches) return done.current()
    const all = particles(innerWidth / 2, innerHeight / 3)
    let count = 0
    let frame = requestAnimationFrame(function go() {
      count += 1
      pen.clearRect(0, 0, sheet.width, sheet.height)
      if (count > frames) return done.current()
      // Fades evenly: at frame 60 half is left.
      pen.globalAlpha = Math.max(0, 1 - count / frames)
      for (const each of all) {
        each.x += each.dx
        // Growing `dy` pulls a piece down after its first push upwards.
        each.dy += 0.15
        each.y += each.dy
        each.dx *= 0.98
        each.rotation += each.dx * 2
        pen.save()
        pen.translate(each.x, each.y)
        pen.rotate((each.rotation * Math.PI) / 180)
        pen.fillStyle = each.color
        if (each.isRect) pen.fillRect(-each.size / 2, -each.size / 4, each.size, each.size / 2)
        else {
          pen.beginPath()
          pen.arc(0, 0, each.size / 2, 0, 2 * Math.PI)
          pen.fill()
        }
        pen.restore()
      }
      frame = requestAnimationFrame(go)
    })
    // `frame` holds the latest request, so unmounting stops the loop.
    return () => cancelAnimationFrame(frame)
  }, [])
  return <canvas ref={canvas} aria-hidden className="pointer-events-none fixed inset-0 z-50" />
}
