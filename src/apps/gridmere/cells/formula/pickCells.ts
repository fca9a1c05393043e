import type { StoredPlace } from './formulaText.ts'

interface Picks {
  /** Whether a cell can be named where the caret stands. */
  canPick: () => boolean
  placeOf: (rowIndex: number, columnId: string) => StoredPlace | undefined
  onCells: (anchor: StoredPlace, end: StoredPlace) => void
  onColumn: (columnId: string) => void
}

/**
 * Hears of presses in the grid before the grid and open panels do, and makes them references. Gives a
 * function that ends it.
 */
export function followPicks({ canPick, placeOf, onCells, onColumn }: Picks): () => void {
  let anchor: StoredPlace | undefined
  let isPicking = false

  const placeAt = (target: EventTarget | null) => {
    const cell = (target as Element | null)?.closest?.('.gridmere-grid .ag-cell')
    const index = cell?.closest('[row-index]')?.getAttribute('row-index')
    return cell && index ? placeOf(Number(index), cell.getAttribute('col-id') ?? '') : undefined
  }
  const own = (event: Event) => {
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  const begin = (event: PointerEvent) => {
    isPicking = false
    if (event.button !== 0 || !canPick()) return
    const place = placeAt(event.target)
    const header = (event.target as Element).closest?.('.gridmere-grid .ag-header-cell')
    const columnId = header?.getAttribute('col-id')
    if (!place && !columnId) return
    isPicking = true
    anchor = place
    // Its default stays: without it no press of the mouse would follow, whose default moves the focus.
    event.stopImmediatePropagation()
    if (place) onCells(place, place)
    else if (columnId) onColumn(columnId)
  }
  // The same press comes again as other events, of which the grid and the panels hear one or another.
  const follow = (event: Event) => {
    if (isPicking) own(event)
  }
  const move = (event: PointerEvent) => {
    const place = isPicking && anchor && event.buttons ? placeAt(event.target) : undefined
    if (place && anchor) onCells(anchor, place)
  }
  const others = ['mousedown', 'pointerup', 'mouseup', 'click', 'dblclick'] as const
  window.addEventListener('pointerdown', begin, true)
  window.addEventListener('pointermove', move, true)
  for (const name of others) window.addEventListener(name, follow, true)
  return () => {
    window.removeEventListener('pointerdown', begin, true)
    window.removeEventListener('pointermove', move, true)
    for (const name of others) window.removeEventListener(name, follow, true)
  }
}
