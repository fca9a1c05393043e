/*
 * Moves the focus between the enabled [data-cell] elements inside the element that handles the
 * key. Left and right follow document order, while up and down go by the measured places of the
 * cells, so no number of columns is needed.
 */
import type { KeyboardEvent } from 'react'

/** Arrow keys lead from cell to cell of a grid of buttons, however many stand in a row. */
export function moveInGrid(event: KeyboardEvent<HTMLElement>): void {
  const { key, target, currentTarget } = event
  const cells = [...currentTarget.querySelectorAll<HTMLElement>('[data-cell]:not(:disabled)')]
  const at = cells.indexOf(target as HTMLElement)
  if (at < 0) return
  const step = { ArrowRight: 1, ArrowLeft: -1 }[key]
  let next = step ? cells[at + step] : undefined
  if (key === 'ArrowDown' || key === 'ArrowUp') {
    const own = cells[at]!.getBoundingClientRect()
    const isDown = key === 'ArrowDown'
    const beyond = (isDown ? cells.slice(at + 1) : cells.slice(0, at).reverse()).map((cell) => ({
      cell,
      place: cell.getBoundingClientRect(),
    }))
    // The nearest row comes first, as the cells above were reversed. One pixel of slack allows for
    // fractional sizes.
    const row = beyond.find(({ place }) =>
      isDown ? place.top >= own.bottom - 1 : place.bottom <= own.top + 1,
    )?.place.top
    next = beyond
      .filter(({ place }) => place.top === row)
      .sort(
        (a, b) => Math.abs(a.place.left - own.left) - Math.abs(b.place.left - own.left),
      )[0]?.cell
  } else if (!step) return
  // Also at the edge of the grid, where there is no next cell, so that the arrow doesn't scroll
  // the page.
  event.preventDefault()
  next?.focus()
}
