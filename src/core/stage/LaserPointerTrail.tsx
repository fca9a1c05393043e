import { type RefObject, useCallback, useEffect, useRef, useState } from 'react'

interface Sample {
  x: number
  y: number
  time: number
}

const life = 900
const interval = 12

interface LaserPointerTrailProps {
  active: boolean
  containerRef?: RefObject<HTMLElement | null>
  /** Where somebody else holds it. */
  at?: { x: number; y: number }
}

/** A red light that follows the pointer, and fades behind it. */
export function LaserPointerTrail({ active, containerRef, at }: LaserPointerTrailProps) {
  const [samples, setSamples] = useState<readonly Sample[]>([])
  const held = useRef<Sample[]>([])
  const note = useCallback((x: number, y: number) => {
    const time = Date.now()
    if (time - (held.current.at(-1)?.time ?? 0) >= interval) held.current.push({ x, y, time })
  }, [])
  const { x, y } = at ?? {}
  useEffect(() => {
    if (active && x !== undefined && y !== undefined) note(x, y)
  }, [active, x, y, note])
  useEffect(() => {
    if (!active) return
    const container = containerRef?.current
    const move = ({ clientX, clientY }: PointerEvent) => {
      const { left, top } = container!.getBoundingClientRect()
      note(clientX - left, clientY - top)
    }
    let frame = requestAnimationFrame(function go() {
      const since = Date.now() - life
      const isChanged = held.current.length > 0
      held.current = held.current.filter(({ time }) => time >= since)
      if (isChanged) setSamples([...held.current])
      frame = requestAnimationFrame(go)
    })
    container?.addEventListener('pointermove', move)
    return () => {
      container?.removeEventListener('pointermove', move)
      cancelAnimationFrame(frame)
      held.current = []
      setSamples([])
    }
  }, [active, containerRef, note])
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
