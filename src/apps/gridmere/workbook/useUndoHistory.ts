/*
 * Keeps reversible changes on two stacks and offers them to buttons and to the keyboard. Pushing
 * only records an entry; its closures run when undo or redo is called, and one that succeeds moves
 * the entry to the other stack. The stacks stand twice, in state for rendering and in a ref for
 * the actions, which thus keep their identity and still see the newest entries.
 */
import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { isEditable } from '#core/ui/keyboardScope.ts'

export type ChangeKind = 'cells' | 'rows' | 'columns' | 'formats' | 'import'

export interface UndoEntry {
  id: string
  timestamp: number
  type: ChangeKind
  description: string
  undo: () => unknown
  redo: () => unknown
}

interface Stacks {
  undo: readonly UndoEntry[]
  redo: readonly UndoEntry[]
}

/** What can be taken back, the newest last. Each entry knows by itself how to revert its change. */
export function useUndoHistory(maxHistory = 50) {
  const [stacks, setStacks] = useState<Stacks>({ undo: [], redo: [] })
  const [running, setRunning] = useState<'undo' | 'redo'>()
  const latest = useRef(stacks)
  const isBusy = useRef(false)
  // The ref is written before the state, so that two pushes within one render build on each other
  // instead of both starting from the rendered stacks.
  const change = useCallback((next: Stacks) => {
    latest.current = next
    setStacks(next)
  }, [])

  const actions = useMemo(() => {
    const run = async (way: 'undo' | 'redo') => {
      const entry = latest.current[way].at(-1)
      // A ref guards this, since `running` shows only after a render. A second call during the
      // wait is dropped, not queued.
      if (!entry || isBusy.current) return
      isBusy.current = true
      setRunning(way)
      try {
        // If this rejects, both stacks stay as they are, the lock is released and the error
        // reaches the caller.
        await entry[way]()
        // Read anew after the wait, in which other entries may have been pushed; hence the entry
        // is taken out by identity, not as the last one.
        const { undo, redo } = latest.current
        const without = (list: readonly UndoEntry[]) => list.filter((each) => each !== entry)
        change(
          way === 'undo'
            ? { undo: without(undo), redo: [...redo, entry] }
            : { undo: [...undo, entry], redo: without(redo) },
        )
      } finally {
        isBusy.current = false
        setRunning(undefined)
      }
    }
    return {
      /** Gives the entry's id, by which a change that was refused is forgotten again. */
      pushAction(action: Omit<UndoEntry, 'id' | 'timestamp'>): string {
        const entry = { ...action, id: crypto.randomUUID(), timestamp: Date.now() }
        // A new change empties redo. At the default of 50, the 51st push drops the oldest entry.
        change({ undo: [...latest.current.undo, entry].slice(-maxHistory), redo: [] })
        return entry.id
      },
      forgetAction(id: string) {
        const others = (list: readonly UndoEntry[]) => list.filter((each) => each.id !== id)
        change({ undo: others(latest.current.undo), redo: others(latest.current.redo) })
      },
      undo: () => run('undo'),
      redo: () => run('redo'),
      clearHistory: () => change({ undo: [], redo: [] }),
    }
  }, [change, maxHistory])

  return useMemo(
    () => ({
      ...actions,
      canUndo: stacks.undo.length > 0 && !running,
      canRedo: stacks.redo.length > 0 && !running,
      isUndoing: running === 'undo',
      isRedoing: running === 'redo',
      undoCount: stacks.undo.length,
      redoCount: stacks.redo.length,
      // Newest first: of a, b, c, a count of 2 gives c, b.
      getRecentHistory: (count = 10) => stacks.undo.slice(-count).reverse(),
      lastAction: stacks.undo.at(-1),
      nextRedoAction: stacks.redo.at(-1),
    }),
    [actions, stacks, running],
  )
}

export type UndoHistory = ReturnType<typeof useUndoHistory>

type Shortcuts = Pick<UndoHistory, 'undo' | 'redo' | 'canUndo' | 'canRedo'>

/** Undo and redo by keyboard, except where a text of its own is being typed. */
export function useUndoShortcuts(history: Shortcuts): void {
  const latest = useRef(history)
  latest.current = history
  useEffect(() => {
    const follow = (event: KeyboardEvent) => {
      if (event.defaultPrevented || isEditable(event.target)) return
      if (!event.ctrlKey && !event.metaKey) return
      const { undo, redo, canUndo, canRedo } = latest.current
      const key = event.key.toLowerCase()
      const isRedo = key === 'y' || (key === 'z' && event.shiftKey)
      // False when there is nothing to take back or the key is another one; the key press is then
      // left to the browser.
      const act = isRedo ? canRedo && redo : key === 'z' && canUndo && undo
      if (!act) return
      event.preventDefault()
      act().catch((error) => console.error('Failed to take a change back:', error))
    }
    window.addEventListener('keydown', follow)
    return () => window.removeEventListener('keydown', follow)
  }, [])
}
