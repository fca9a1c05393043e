/*
 * Lays a dark sheet over a container and cuts a round hole in it with an SVG mask. The hole
 * follows `at` when that is given; otherwise pointer moves on the container set its centre, and
 * the wheel with Ctrl or Cmd sets its radius. Those listeners exist only while the overlay is
 * active and has no `at`.
 */
import { type RefObject, useEffect, useId, useRef, useState } from 'react'

interface SpotlightOverlayProps {
  active: boolean
  containerRef: RefObject<HTMLElement | null>
  /** Where somebody else holds it. */
  at?: { x: number; y: number }
}

/** Darkens everything but what is around the pointer. */
export function SpotlightOverlay({ active, containerRef, at }: SpotlightOverlayProps) {
  const [center, setCenter] = useState({ x: 0, y: 0 })
  const [radius, setRadius] = useState(180)
  const frame = useRef(0)
  // An id of its own keeps two overlays on one page from cutting each other's mask.
  const mask = useId()
  const isOwn = active && !at
  useEffect(() => {
    const container = containerRef.current
    if (!isOwn || !container) return
    const move = ({ clientX, clientY }: PointerEvent) => {
      // Several moves within one frame leave only the last, so the container is measured and the
      // state set once per frame.
      cancelAnimationFrame(frame.current)
      frame.current = requestAnimationFrame(() => {
        const { left, top } = container.getBoundingClientRect()
        setCenter({ x: clientX - left, y: clientY - top })
      })
    }
    const turn = (event: WheelEvent) => {
      if (!event.ctrlKey && !event.metaKey) return
      event.preventDefault()
      event.stopPropagation()
      // Scrolling down shrinks the hole: from 180, a `deltaY` of 100 gives 130. The result stays
      // within 60 and 500.
      setRadius((held) => Math.min(500, Math.max(60, held - event.deltaY * 0.5)))
    }
    container.addEventListener('pointermove', move)
    // `preventDefault` works only in a listener that isn't passive, and capture lets this one stop
    // the event before it reaches elements inside the container.
    container.addEventListener('wheel', turn, { passive: false, capture: true })
    return () => {
      cancelAnimationFrame(frame.current)
      container.removeEventListener('pointermove', move)
      container.removeEventListener('wheel', turn, true)
    }
  }, [isOwn, containerRef])
  const { x, y } = at ?? center
  return (
    <svg
      aria-hidden
      className="pointer-events-none absolute inset-0 z-40 size-full transition-opacity duration-300"
      style={{ opacity: active ? 1 : 0 }}
    >
      <mask id={mask}>
        <rect width="100%" height="100%" fill="white" />
        <circle cx={x} cy={y} r={radius} fill="black" />
      </mask>
      <rect width="100%" height="100%" fill="black" opacity={0.7} mask={`url(#${mask})`} />
      <circle cx={x} cy={y} r={radius} fill="none" stroke="white" strokeWidth={2} opacity={0.08} />
      {isOwn && (
        <text
          x="50%"
          y="100%"
          dy={-20}
          textAnchor="middle"
          fill="white"
          fontSize={12}
          opacity={0.8}
        >
          Ctrl+Scroll to resize · Esc to exit spotlight
        </text>
      )}
    </svg>
  )
}
