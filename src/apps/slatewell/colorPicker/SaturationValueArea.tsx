/*
 * Turns pointer positions into hue, saturation and brightness. The square gives saturation from
 * left to right and brightness from bottom to top; the strip beside it gives the hue from top to
 * bottom. Both share follow, which handles a drag from press to release and reports each position
 * as a partial change. No colour is kept here: the markers stand where the props put them, so the
 * parent must feed the changes back.
 */
import type { PointerEvent as ReactPointerEvent } from 'react'

export interface Hsv {
  /** 0 to 360. */
  h: number
  /** Both 0 to 1. */
  s: number
  v: number
}

interface SaturationValueAreaProps extends Hsv {
  /**
   * Gets only what the pointer changes: s and v from the square, h from the strip. The receiver
   * merges it with the rest.
   */
  onChange: (change: Partial<Hsv>) => void
  /** The pointer let go. */
  onDone?: () => void
}

/**
 * The place within a length as 0 to 1, held at the ends: with a start of 100 and a length of 200,
 * 150 gives 0.25 and 350 gives 1. So a pointer that leaves the area still yields a valid value.
 */
const share = (at: number, from: number, length: number) =>
  Math.min(1, Math.max(0, (at - from) / length))

/** A colour by its strength and brightness, and beside it by its hue. */
export function SaturationValueArea({ h, s, v, onChange, onDone }: SaturationValueAreaProps) {
  // Takes what to report and returns the handler for the press. The box is measured once at that
  // moment and used for the whole drag, which assumes that the area doesn't move meanwhile.
  const follow =
    (report: (event: { clientX: number; clientY: number }, box: DOMRect) => void) =>
    (event: ReactPointerEvent<HTMLElement>) => {
      event.preventDefault()
      const target = event.currentTarget
      target.setPointerCapture(event.pointerId)
      const box = target.getBoundingClientRect()
      // Reports the press itself, so a click without any movement picks a colour too.
      report(event, box)
      const move = (next: PointerEvent) => report(next, box)
      // Removes both listeners before it tells of the end; otherwise later movements would go on
      // changing the colour.
      const end = () => {
        removeEventListener('pointermove', move)
        removeEventListener('pointerup', end)
        onDone?.()
      }
      // On the window and not on the area, so the drag goes on when the pointer leaves it.
      addEventListener('pointermove', move)
      addEventListener('pointerup', end)
    }
  // Three layers make the square: the pure hue, white fading out to the right and black fading out
  // upwards. Screen positions grow downwards while brightness grows upwards, hence 1 - share in
  // the handler and 1 - v for the marker.
  return (
    <div className="flex h-35 touch-none gap-2">
      <div
        className="relative flex-1 cursor-crosshair rounded-md"
        style={{
          background: `linear-gradient(to top, #000, transparent), linear-gradient(to right, #fff, transparent), hsl(${h} 100% 50%)`,
        }}
        onPointerDown={follow(({ clientX, clientY }, { left, top, width, height }) =>
          onChange({ s: share(clientX, left, width), v: 1 - share(clientY, top, height) }),
        )}
      >
        <span
          className="pointer-events-none absolute size-3.5 -translate-1/2 rounded-full border-2 border-white ring-1 ring-black/40"
          style={{ left: `${s * 100}%`, top: `${(1 - v) * 100}%` }}
        />
      </div>
      <div
        className="relative w-3 cursor-ns-resize rounded-md"
        style={{
          background:
            'linear-gradient(#f00, #ff0 17%, #0f0 33%, #0ff 50%, #00f 67%, #f0f 83%, #f00)',
        }}
        onPointerDown={follow(({ clientY }, { top, height }) =>
          onChange({ h: share(clientY, top, height) * 360 }),
        )}
      >
        <span
          className="pointer-events-none absolute inset-x-[-2px] h-1 -translate-y-1/2 rounded-full bg-white ring-1 ring-black/40"
          style={{ top: `${(h / 360) * 100}%` }}
        />
      </div>
    </div>
  )
}
