import { type KeyboardEvent, type PointerEvent, useCallback, useState } from 'react'
import { clamp } from '#lib/number.ts'

interface GridNavigation {
  itemCount: number
  columns: number
  enabled: boolean
  onSelect: (index: number) => void
  onEscape?: () => void
  /** Leaves the grid upwards from the top row. */
  onExitTop?: () => void
  resetOnItemsChange?: boolean
}

const nowhere = { index: -1, byKeyboard: false }

const cellId = (index: number) => `choosel-cell-${index}`

/** Where a key leads from a cell; nothing for a key that moves nowhere. */
function nextCell(key: string, from: number, columns: number, last: number): number | undefined {
  const step = { ArrowRight: 1, ArrowLeft: -1, ArrowDown: columns, ArrowUp: -columns }[key]
  if (step === undefined) return { Home: 0, End: last }[key]
  if (from < 0) return 0
  const inLastRow = Math.floor(from / columns) === Math.floor(last / columns)
  return key === 'ArrowDown' && inLastRow ? from : clamp(from + step, 0, last)
}

/** Moves through a grid by keyboard; the cells are counted in reading order. */
export function useLauncherGridNavigation({
  itemCount,
  columns,
  enabled,
  onSelect,
  onEscape,
  onExitTop,
  resetOnItemsChange = true,
}: GridNavigation) {
  const [focus, setFocus] = useState(nowhere)

  const [seen, setSeen] = useState({ itemCount, enabled })
  if (seen.itemCount !== itemCount || seen.enabled !== enabled) {
    setSeen({ itemCount, enabled })
    if (!enabled || (resetOnItemsChange && seen.itemCount !== itemCount)) setFocus(nowhere)
  }

  const activateKeyboardIndex = useCallback(
    (index: number) => {
      if (itemCount === 0) return setFocus(nowhere)
      const target = clamp(index, 0, itemCount - 1)
      setFocus({ index: target, byKeyboard: true })
      document
        .getElementById(cellId(target))
        ?.scrollIntoView({ block: 'nearest', inline: 'nearest', behavior: 'smooth' })
    },
    [itemCount],
  )
  const setFocusedIndex = useCallback(
    (index: number) => setFocus((current) => ({ ...current, index })),
    [],
  )

  const handle = (key: string): boolean => {
    if (key === 'Enter' || key === ' ') {
      if (focus.index < 0) return false
      onSelect(focus.index)
    } else if (key === 'Escape') {
      onEscape?.()
      activateKeyboardIndex(focus.index)
    } else if (key === 'ArrowUp' && onExitTop && focus.index >= 0 && focus.index < columns) {
      setFocus(nowhere)
      onExitTop()
    } else {
      const target = nextCell(key, focus.index, columns, itemCount - 1)
      if (target === undefined) return false
      activateKeyboardIndex(target)
    }
    return true
  }

  return {
    /** -1 for none. */
    focusedIndex: focus.index,
    setFocusedIndex,
    activateKeyboardIndex,
    isKeyboardActive: focus.byKeyboard,
    gridProps: {
      role: 'grid',
      tabIndex: 0,
      'aria-activedescendant': focus.index < 0 ? undefined : cellId(focus.index),
      onKeyDown: (event: KeyboardEvent) => {
        if (!enabled || itemCount === 0) return
        // Other controls in the grid, such as a cell's menu, have keys of their own.
        const { target, currentTarget } = event
        if (target !== currentTarget && (target as Element).getAttribute('role') !== 'gridcell')
          return
        if (!handle(event.key)) return
        event.preventDefault()
        event.stopPropagation()
      },
    },
    rowProps: { role: 'row' },
    getCellProps: (index: number) => {
      const focused = index === focus.index
      return {
        id: cellId(index),
        role: 'gridcell',
        'aria-selected': focused,
        tabIndex: focused ? 0 : -1,
        'data-focused': (focused && focus.byKeyboard) || undefined,
        onPointerMove: ({ movementX, movementY }: PointerEvent) => {
          // A list that scrolls under a resting pointer must not take the focus from the keyboard.
          if (movementX === 0 && movementY === 0) return
          if (!focused || focus.byKeyboard) setFocus({ index, byKeyboard: false })
        },
        onFocus: () => setFocusedIndex(index),
      }
    },
  }
}
