import { type RefObject, useEffect, useState } from 'react'

interface Sample {
  x: number
  y: number
  time: number
}

const life = 900
const interval = 12

/** A red light that follows the pointer, and fades behind it. */
export function LaserPointerTrail({
  active,
  containerRef,
}: {
  active: boolean
  containerRef: RefObject<HTMLElement | null>
}) {
  const [samples, setSamples] = useState<readonly Sample[]>([])
  useEffect(() => {
    const container = containerRef.current
    if (!active || !container) return
    let held: Sample[] = []
    const note = ({ clientX, clientY }: PointerEvent) => {
      const time = Date.now()
      if (time - (held.at(-1)?.time ?? 0) < interval) return
      const { left, top } = container.getBoundingClientRect()
      held.push({ x: clientX - left, y: clientY - top, time })
    }
    let frame = requestAnimationFrame(function go() {
      const since = Date.now() - life
      const isChanged = held.length > 0
      held = held.filter(({ time }) => time >= since)
      if (isChanged) setSamples([...held])
      frame = requestAnimationFrame(go)
    })
    container.addEventListener('pointermove', note)
    return () => {
      container.removeEventListener('pointermove', note)
      cancelAnimationFrame(frame)
      setSamples([])
    }
  }, [active, containerRef])
  if (!active || samples.length < 2) return null
  const now = Date.now()
  const head = samples.at(-1)!
  return (
    <svg aria-hidden className="pointer-events-none absolute inset-0 z-40 size-full">
      <defs>
        <filter
          id="laser-glow"
          x="-50%"
          y="-50%"
          width="200%"
          height="200%"
          filterUnits="userSpaceOnUse"
        >
          <feGaussianBlur stdDeviation="3" result="glow" />
          <feMerge>
            <feMergeNode in="glow" />
            <feMergeNode in="SourceGraphic" />
          </feMerge>
        </filter>
      </defs>
      <g stroke="hsl(0 100% 50%)" strokeWidth={3} strokeLinecap="round" filter="url(#laser-glow)">
        {samples.slice(1).map((sample, i) => {
          const from = samples[i]!
          return (
            <line
              key={sample.time}
              x1={from.x}
              y1={from.y}
              x2={sample.x}
              y2={sample.y}
              opacity={Math.max(0, 1 - (now - sample.time) / life)}
            />
          )
        })}
        <circle cx={head.x} cy={head.y} r={6} fill="hsl(0 100% 50%)" stroke="none" opacity={0.9} />
      </g>
    </svg>
  )
}
