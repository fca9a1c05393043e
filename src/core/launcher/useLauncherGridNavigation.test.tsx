// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { useLauncherGridNavigation } from './useLauncherGridNavigation.ts'

Element.prototype.scrollIntoView = () => {}
afterEach(cleanup)

const onSelect = vi.fn()
const onEscape = vi.fn()
const onExitTop = vi.fn()

interface GridProps {
  exits?: boolean
  count?: number
}

/** Ten cells in rows of four, unless told otherwise. */
function Grid({ exits = false, count = 10 }: GridProps) {
  const { gridProps, getCellProps } = useLauncherGridNavigation({
    itemCount: count,
    columns: 4,
    enabled: true,
    onSelect,
    onEscape,
    ...(exits && { onExitTop }),
  })
  return (
    <div {...gridProps}>
      {Array.from({ length: count }, (_, i) => (
        <button key={getCellProps(i).id} type="button" {...getCellProps(i)}>
          {i}
        </button>
      ))}
    </div>
  )
}

const grid = () => screen.getByRole('grid')
const focused = () => grid().getAttribute('aria-activedescendant')?.replace('choosel-cell-', '')
const press = (...keys: string[]) => {
  for (const key of keys) fireEvent.keyDown(grid(), { key })
}

test.each([
  ['ArrowLeft', undefined, '0'],
  ['ArrowRight', 3, '4'],
  ['ArrowRight', 9, '9'],
  ['ArrowLeft', 4, '3'],
  ['ArrowDown', 2, '6'],
  ['ArrowDown', 7, '9'],
  ['ArrowDown', 8, '8'],
  ['ArrowUp', 6, '2'],
  ['ArrowUp', 2, '0'],
  ['Home', 6, '0'],
  ['End', 1, '9'],
  ['Escape', undefined, '0'],
  ['Tab', 3, '3'],
])('%s from cell %s leads to cell %s', (key, from, to) => {
  render(<Grid />)
  if (from !== undefined) fireEvent.focus(screen.getByText(from))
  press(key)
  expect(focused()).toBe(to)
})

test('Enter and Space open the focused cell and nothing without one', () => {
  render(<Grid />)
  press('Enter')
  expect(onSelect).not.toHaveBeenCalled()
  press('ArrowDown', 'ArrowRight', 'Enter', ' ')
  expect(onSelect.mock.calls).toEqual([[1], [1]])
})

test('the grid is left at the top, and forgets its focus when the cells change', () => {
  const { rerender } = render(<Grid exits />)
  press('ArrowDown', 'ArrowRight', 'ArrowUp')
  expect(onExitTop).toHaveBeenCalledOnce()
  expect(focused()).toBeUndefined()
  press('End')
  rerender(<Grid exits count={3} />)
  expect(focused()).toBeUndefined()
})
