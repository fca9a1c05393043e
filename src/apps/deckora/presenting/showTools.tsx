/*
 * Lays strokes, a spotlight or a magnifier over a slide, and draws the help card. Each screen
 * mounts its own ShowTools on the one show: pointer moves are turned into slide units and written
 * to show.pointer, which the spotlight or magnifier on each screen reads. Strokes stay local while
 * being drawn and reach the show when the pointer is lifted. The tools sit inside a FittedSlide,
 * so the spotlight and the glass scale with the slide.
 */
import { useEffect, useRef, useState } from 'react'
import { useValue } from '#core/stage/value.ts'
import { slideHeight, slideWidth } from '../model/slide.ts'
import type { Slide } from '../records/slides.ts'
import { FittedSlide } from './FittedSlide.tsx'
import { ShownSlide } from './ShownSlide.tsx'
import type { Show } from './useShow.ts'

/** What whoever speaks draws or points at: the same on each screen that has the slide. */
export function ShowTools({ show, slide, step }: { show: Show; slide: Slide; step: number }) {
  const { tool, pointer } = show
  const frame = useRef<HTMLDivElement>(null)
  const isPointing = tool === 'spotlight' || tool === 'zoom'
  // The layer lets pointer events through, so moves are heard on the enclosing data-screen element
  // instead.
  useEffect(() => {
    const own = frame.current
    const screen = own?.closest('[data-screen]') as HTMLElement | null
    if (!own || !screen || !isPointing) return
    const move = ({ clientX, clientY }: PointerEvent) => {
      const { left, top, width } = own.getBoundingClientRect()
      // The measured width includes the scaling of FittedSlide. At half size the scale is 0.5, and
      // a pointer 100 pixels from the left edge is at x = 200.
      const scale = width / slideWidth
      pointer.set({ x: (clientX - left) / scale, y: (clientY - top) / scale })
    }
    screen.addEventListener('pointermove', move)
    return () => screen.removeEventListener('pointermove', move)
  }, [pointer, isPointing])
  return (
    <FittedSlide className="pointer-events-none absolute inset-0">
      <div ref={frame} className="size-full">
        <Strokes show={show} slideId={slide.id} />
        {tool === 'spotlight' && <Spotlight show={show} />}
        {tool === 'zoom' && <Magnifier show={show} slide={slide} step={step} />}
      </div>
    </FittedSlide>
  )
}

/** Leaves light around the pointer alone. */
function Spotlight({ show: { pointer, spotSize } }: { show: Show }) {
  // x, y and spotSize are all in slide units. With a spotSize of 180 the circle is clear up to
  // about 175 and fully dark from 180 on.
  const { x, y } = useValue(pointer)
  return (
    <div
      className="absolute inset-0"
      style={{
        background: `radial-gradient(circle ${spotSize}px at ${x}px ${y}px, transparent 97%, rgb(0 0 0 / 0.75) 100%)`,
      }}
    />
  )
}

const glass = 480
const enlarged = 2.2

/** Shows what is below the pointer larger. */
function Magnifier({ show, slide, step }: { show: Show; slide: Slide; step: number }) {
  // The offsets put the enlarged point at half the glass: for x = 100, left is 240 - 220 = 20, and
  // the point appears at 20 + 220 = 240. This needs the scaling to start from the top left corner.
  const { x, y } = useValue(show.pointer)
  return (
    <div
      className="absolute overflow-hidden rounded-full border-4 border-white shadow-popover"
      style={{ left: x - glass / 2, top: y - glass / 2, width: glass, height: glass }}
    >
      <div
        className="absolute origin-top-left"
        style={{
          width: slideWidth,
          height: slideHeight,
          left: glass / 2 - x * enlarged,
          top: glass / 2 - y * enlarged,
          scale: enlarged,
        }}
      >
        <ShownSlide slide={slide} step={step} />
      </div>
    </div>
  )
}

const ink = '#ef4444'

/** It is gone with the show. */
function Strokes({ show, slideId }: { show: Show; slideId: string }) {
  const { tool, strokes, addStroke } = show
  const [points, setPoints] = useState<readonly (readonly [number, number])[]>([])
  const isDrawing = tool === 'draw'
  const all = [...(strokes[slideId] ?? []), { color: ink, points }]
  // Fractions of the drawing area, so that a stroke fits each screen: 300 pixels into a width of
  // 1200 is 0.25. The 1 by 1 viewBox stretches them back, and non-scaling-stroke keeps the line
  // width out of that stretching.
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
        // Moves and the release still arrive here when the pointer leaves the slide.
        event.currentTarget.setPointerCapture(event.pointerId)
        // A first point marks a stroke as begun; moves before it are ignored.
        setPoints([pointOf(event)])
      }}
      onPointerMove={(event) => points.length > 0 && setPoints([...points, pointOf(event)])}
      onPointerUp={() => {
        // A press without a move has one point and is dropped.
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
          strokeWidth={8}
          strokeLinecap="round"
          strokeLinejoin="round"
          vectorEffect="non-scaling-stroke"
        />
      ))}
    </svg>
  )
}

/**
 * Text alone: afterKey decides what the keys do, so a change there needs one here. The first
 * column is also the React key and must stay unique.
 */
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
