import { clamp } from '#lib/number.ts'
import type { CellPlace } from './cellMoves.ts'
import { type GridView, headerHeight, numberWidth } from './gridView.ts'

/** Tells each cell that the pointer reaches until it is let go, and scrolls on at the upper and lower edge. */
export function followPointer(
  host: HTMLElement,
  grid: GridView,
  onPlace: (at: CellPlace) => void,
  onDrop?: () => void,
): void {
  let at: CellPlace | undefined
  let point: { x: number; y: number } | undefined
  const look = () => {
    if (!point) return
    const frame = host.getBoundingClientRect()
    const under = document.elementFromPoint(
      clamp(point.x, frame.left + numberWidth + 4, frame.right - 20),
      clamp(point.y, frame.top + headerHeight + 2, frame.bottom - 20),
    )
    const next = grid.placeOf(under)
    if (next && (next.row !== at?.row || next.column !== at.column)) {
      at = next
      onPlace(next)
    }
    const step = point.y > frame.bottom - 16 ? 2 : point.y < frame.top + headerHeight ? -2 : 0
    if (at && step) grid.reveal({ ...at, row: Math.max(at.row + step, 0) })
  }
  const follow = (event: PointerEvent) => {
    point = { x: event.clientX, y: event.clientY }
    look()
  }
  const timer = setInterval(look, 60)
  window.addEventListener('pointermove', follow)
  window.addEventListener(
    'pointerup',
    () => {
      clearInterval(timer)
      window.removeEventListener('pointermove', follow)
      onDrop?.()
    },
    { once: true },
  )
}
