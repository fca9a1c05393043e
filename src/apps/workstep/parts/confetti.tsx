/*
 * Throws 28 coloured pieces from one point of the window and clears them away again. Every call
 * builds a layer of its own over the page, so a second burst can start while the first still runs.
 */
import { animate } from 'motion'
import { useMediaQuery } from '#core/ui/useMediaQuery.ts'

const palette = ['#d946ef', '#8b5cf6', '#3b82f6', '#10b981', '#f59e0b', '#ef4444']
const between = (from: number, to: number) => from + Math.random() * (to - from)

/** A burst for something that is worth it, such as a finished milestone. Nobody who asked for less movement gets it. */
export function useConfetti() {
  const isCalm = useMediaQuery('(prefers-reduced-motion: reduce)')
  return {
    // The defaults are worked out at each call, so they follow the window's present size: at 1200
    // by 900 the burst starts at 600, 300.
    fire({ x = innerWidth / 2, y = innerHeight / 3 }: { x?: number; y?: number } = {}) {
      if (isCalm) return
      const layer = document.createElement('div')
      layer.setAttribute('aria-hidden', 'true')
      layer.style.cssText =
        'position:fixed;inset:0;z-index:9999;pointer-events:none;overflow:hidden'
      document.body.append(layer)
      for (let i = 0; i < 28; i++) {
        const piece = document.createElement('span')
        const size = between(5, 11)
        const turn = between(0, 360)
        const radius = Math.random() < 0.5 ? '50%' : '2px'
        piece.style.cssText = `position:absolute;left:${x}px;top:${y}px;width:${size}px;height:${size}px;border-radius:${radius};background:${palette[i % palette.length]}`
        layer.append(piece)
        // The end of y lies between 100 and 400 pixels below the start, because 600 is added to a
        // figure from -500 to -200.
        animate(
          piece,
          {
            x: [0, between(-250, 250)],
            y: [0, between(-500, -200) + 600],
            rotate: [0, turn + 360],
            opacity: [1, 0],
            scale: [1, 0.3],
          },
          { duration: 1.6, ease: 'easeOut' },
        )
      }
      // Has to outlast the 1.6 seconds of the animation. The pieces go with their layer.
      setTimeout(() => layer.remove(), 1800)
    },
  }
}
