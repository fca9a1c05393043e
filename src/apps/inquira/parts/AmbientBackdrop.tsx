/*
 * Draws two or three round gradients behind a screen, placed by `variant` and faded together by
 * `intensity`. The layer takes no clicks and is hidden from screen readers. A light's index in its
 * list of places also picks its tint and its timing.
 */
import '../inquira.css'
import type { CSSProperties } from 'react'

interface AmbientBackdropProps {
  intensity?: 'subtle' | 'normal' | 'vivid'
  /**
   * `string & {}` takes any string while editors still suggest the named ones. An unknown name
   * gets the `other` places.
   */
  variant?: 'top' | 'center' | (string & {})
}

const opacities = { subtle: 0.5, normal: 0.8, vivid: 1 }
/**
 * Taken by index, so a list of places can't be longer than this one without leaving a light
 * uncoloured.
 */
const tints = ['var(--chart-1)', 'var(--chart-5)', 'var(--chart-7)']

/** Top and left in percent, and the size in pixels. */
const places: Record<string, readonly (readonly [top: number, left: number, size: number])[]> = {
  top: [
    [-20, 10, 600],
    [-10, 55, 520],
    [10, 75, 420],
  ],
  center: [
    [20, 20, 540],
    [30, 60, 580],
  ],
  other: [
    [0, 0, 500],
    [30, 70, 460],
    [60, 20, 420],
  ],
}

/** Slowly moving light behind a screen. */
export function AmbientBackdrop({ intensity = 'normal', variant = 'top' }: AmbientBackdropProps) {
  // The second light of `top` has index 1, and so gets a `--drift` of 22s and a `--wait` of 2s.
  // `left` serves as the key, so it must differ within a list.
  return (
    <div
      aria-hidden
      className="pointer-events-none absolute inset-0 -z-10 overflow-hidden"
      style={{ opacity: opacities[intensity] }}
    >
      {(places[variant] ?? places.other!).map(([top, left, size], i) => (
        <span
          key={left}
          // Its colours end softly by themselves. A filter would be worked out anew for each frame.
          className="inquira-light absolute rounded-full"
          style={
            {
              top: `${top}%`,
              left: `${left}%`,
              width: size,
              height: size,
              background: `radial-gradient(circle, color-mix(in oklab, ${tints[i]} 12%, transparent), transparent 70%)`,
              '--drift': `${18 + 4 * i}s`,
              '--wait': `${2 * i}s`,
            } as CSSProperties
          }
        />
      ))}
      <span className="absolute inset-0 bg-[radial-gradient(circle,transparent_40%,color-mix(in_oklab,var(--background)_60%,transparent))]" />
    </div>
  )
}
