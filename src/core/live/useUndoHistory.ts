/*
 * Ties an undo history to React. One hook opens a history for a component and renders it again
 * whenever the stacks change; the other listens for keys on the window and calls the undo or redo
 * it was given. What the first returns can be passed to the second as it is.
 */
import { useEffect, useMemo, useRef, useState, useSyncExternalStore } from 'react'
import { isEditable } from '#core/ui/keyboardScope.ts'
import { openUndoHistory } from './undoHistory.ts'

/** A history of its own, for a screen that shows what can be taken back. */
export function useUndoHistory<Kind extends string = string>(most = 50) {
  // Opened once for each component that mounts, so a later change of `most` has no effect.
  const [history] = useState(() => openUndoHistory<Kind>(most))
  const { undo, redo, running } = useSyncExternalStore(history.subscribe, history.stacks)
  return useMemo(
    () => ({
      pushAction: history.pushAction,
      forgetAction: history.forgetAction,
      // Passes no id on, so that a click event handed to it can't be taken for one.
      undo: () => history.undo(),
      redo: history.redo,
      clearHistory: history.clearHistory,
      canUndo: undo.length > 0 && !running,
      canRedo: redo.length > 0 && !running,
      isUndoing: running === 'undo',
      isRedoing: running === 'redo',
      undoCount: undo.length,
      redoCount: redo.length,
      getRecentHistory: (count = 10) => undo.slice(-count).reverse(),
      lastAction: undo.at(-1),
      nextRedoAction: redo.at(-1),
    }),
    [history, undo, redo, running],
  )
}

export type UndoHistory<Kind extends string = string> = ReturnType<typeof useUndoHistory<Kind>>

interface Shortcuts {
  undo: () => Promise<unknown>
  redo: () => Promise<unknown>
  canUndo: boolean
  canRedo: boolean
}

/** Undo and redo by keyboard, except where a text of its own is being typed. */
export function useUndoShortcuts(history: Shortcuts): void {
  // Lets the listener, added only once, read the functions and flags of the newest render.
  const latest = useRef(history)
  latest.current = history
  useEffect(() => {
    const follow = (event: KeyboardEvent) => {
      if (event.defaultPrevented || isEditable(event.target)) return
      if (!event.ctrlKey && !event.metaKey) return
      const { undo, redo, canUndo, canRedo } = latest.current
      const key = event.key.toLowerCase()
      const isRedo = key === 'y' || (key === 'z' && event.shiftKey)
      const act = isRedo ? canRedo && redo : key === 'z' && canUndo && undo
      if (!act) return
      // Reached only when there is a step to run; otherwise the browser keeps the key.
      event.preventDefault()
      act().catch((error) => console.error('Failed to take a change back:', error))
    }
    window.addEventListener('keydown', follow)
    return () => window.removeEventListener('keydown', follow)
  }, [])
}
