import { useEffect, useRef, useState } from 'react'
import type { DrawnSlide } from '../elements/SlideDrawing.tsx'
import { ShownSlide } from './ShownSlide.tsx'
import type { Show } from './useShow.ts'

/** Where the pointer is, in pixels of what lies below the tool; it may be in another window. */
function usePointerAt() {
  const box = useRef<HTMLDivElement>(null)
  const [at, setAt] = useState({ x: -1000, y: -1000 })
  useEffect(() => {
    const screen = box.current?.parentElement
    if (!screen) return
    const move = ({ clientX, clientY }: PointerEvent) => {
      const { left, top } = screen.getBoundingClientRect()
      setAt({ x: clientX - left, y: clientY - top })
    }
    screen.addEventListener('pointermove', move)
    return () => screen.removeEventListener('pointermove', move)
  }, [])
  return { box, at }
}

const over = 'pointer-events-none absolute inset-0'

/** Leaves light around the pointer alone. */
export function Spotlight({ size }: { size: number }) {
  const { box, at } = usePointerAt()
  return (
    <div
      ref={box}
      className={over}
      style={{
        background: `radial-gradient(circle ${size}px at ${at.x}px ${at.y}px, transparent 97%, rgb(0 0 0 / 0.75) 100%)`,
      }}
    />
  )
}

const glass = 360
const enlarged = 2.2

/** Shows what is below the pointer larger. */
export function Magnifier({ slide, step }: { slide: DrawnSlide; step: number }) {
  const { box, at } = usePointerAt()
  const screen = box.current?.parentElement
  return (
    <div ref={box} className={`${over} overflow-hidden`}>
      {screen && (
        <div
          className="absolute overflow-hidden rounded-full border-4 border-white shadow-popover"
          style={{ left: at.x - glass / 2, top: at.y - glass / 2, width: glass, height: glass }}
        >
          <div
            className="absolute origin-top-left"
            style={{
              width: screen.clientWidth,
              height: screen.clientHeight,
              left: glass / 2 - at.x * enlarged,
              top: glass / 2 - at.y * enlarged,
              scale: enlarged,
            }}
          >
            <ShownSlide slide={slide} step={step} />
          </div>
        </div>
      )}
    </div>
  )
}

const ink = '#ef4444'

/** What whoever speaks draws on a slide. It is gone with the show. */
export function Strokes({ show, slideId }: { show: Show; slideId: string }) {
  const { tool, strokes, addStroke } = show
  const [points, setPoints] = useState<readonly (readonly [number, number])[]>([])
  const isDrawing = tool === 'draw'
  const all = [...(strokes[slideId] ?? []), { color: ink, points }]
  const pointOf = (event: React.PointerEvent) => {
    const { left, top, width, height } = event.currentTarget.getBoundingClientRect()
    return [(event.clientX - left) / width, (event.clientY - top) / height] as const
  }
  return (
    <svg
      aria-hidden
      viewBox="0 0 1 1"
      preserveAspectRatio="none"
      className="absolute inset-0 size-full touch-none"
      style={{ pointerEvents: isDrawing ? 'auto' : 'none', cursor: 'crosshair' }}
      onPointerDown={(event) => {
        event.currentTarget.setPointerCapture(event.pointerId)
        setPoints([pointOf(event)])
      }}
      onPointerMove={(event) => points.length > 0 && setPoints([...points, pointOf(event)])}
      onPointerUp={() => {
        if (points.length > 1) addStroke(slideId, { color: ink, points })
        setPoints([])
      }}
    >
      {all.map(({ color, points: some }, i) => (
        <polyline
          // biome-ignore lint/suspicious/noArrayIndexKey: strokes have an order and no names
          key={i}
          points={some.map((point) => point.join()).join(' ')}
          fill="none"
          stroke={color}
          strokeWidth={5}
          strokeLinecap="round"
          strokeLinejoin="round"
          vectorEffect="non-scaling-stroke"
        />
      ))}
    </svg>
  )
}

const help = [
  ['→, Space', 'Next'],
  ['←', 'Previous'],
  ['P', 'Presenter view on this screen, slides on another'],
  ['B, W', 'Black or white screen'],
  ['D', 'Draw'],
  ['E', 'Remove what was drawn on this slide'],
  ['S', 'Spotlight, ↑ and ↓ change its size'],
  ['Z', 'Magnifier'],
  ['J, number, Enter', 'Go to a slide'],
  ['Esc', 'End'],
] as const

export function HelpOverlay({ onClose }: { onClose: () => void }) {
  return (
    <button
      type="button"
      aria-label="Close help"
      onClick={onClose}
      className="absolute inset-0 grid place-items-center bg-black/70"
    >
      <span className="grid grid-cols-[auto_1fr] gap-x-6 gap-y-2.5 rounded-2xl bg-neutral-900 p-8 text-left text-base text-white">
        {help.map(([keys, meaning]) => (
          <span key={keys} className="contents">
            <kbd className="font-medium">{keys}</kbd>
            <span className="text-white/75">{meaning}</span>
          </span>
        ))}
      </span>
    </button>
  )
}
