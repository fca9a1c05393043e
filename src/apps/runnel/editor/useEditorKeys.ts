/*
 * Listens for key presses on the whole window and calls the matching editor action. The listener
 * is attached once, and a ref passes it the newest callbacks after each render. Some shortcuts
 * work everywhere, while others give way to a text field that has the focus.
 */
import { useEffect, useLayoutEffect, useRef } from 'react'
import { isOverlayOpen } from '#core/ui/keyboardScope.ts'

interface EditorKeys {
  search: () => void
  save: () => void
  undo: () => void
  redo: () => void
  copy: () => void
  paste: () => void
  duplicate: () => void
  selectAll: () => void
  remove: () => void
  escape: () => void
}

/** For the list of keys that "?" shows. */
export const editorShortcuts = [
  { label: 'Find a node', keys: '⌘F' },
  { label: 'Save', keys: '⌘S' },
  { label: 'Undo', keys: '⌘Z' },
  { label: 'Redo', keys: '⌘⇧Z' },
  { label: 'Copy and paste', keys: '⌘C ⌘V' },
  { label: 'Duplicate', keys: '⌘D' },
  { label: 'Select all nodes', keys: '⌘A' },
  { label: 'Delete', keys: 'Delete' },
  { label: 'Close or let go', keys: 'Esc' },
]

/** The keys of the drawing. Command and Control mean the same. */
export function useEditorKeys(keys: EditorKeys): void {
  const latest = useRef(keys)
  // Having no dependency list, this runs after every render, so the listener never calls callbacks
  // that hold old state.
  useLayoutEffect(() => {
    latest.current = keys
  })
  useEffect(() => {
    const follow = (event: KeyboardEvent) => {
      if (event.defaultPrevented || isOverlayOpen()) return
      const own = latest.current
      const target = event.target as Element
      // The target can be the window or document, which have no closest, hence the optional call.
      const isTyping = target.closest?.('input, textarea, select') != null
      const key = event.key.toLowerCase()
      if (event.metaKey || event.ctrlKey) {
        // Shift turns "z" into "Z", which is why the key was lowered first. These three work even
        // while typing, so undo there acts on the drawing and not on the field.
        const always = {
          f: own.search,
          s: own.save,
          z: event.shiftKey ? own.redo : own.undo,
        }[key]
        const elsewhere = { c: own.copy, v: own.paste, d: own.duplicate, a: own.selectAll }[key]
        const run = always ?? (isTyping ? undefined : elsewhere)
        // Combinations not listed, and copy, paste, duplicate or select all while typing, keep the
        // browser's own behaviour.
        if (!run) return
        event.preventDefault()
        run()
      } else if (key === 'escape') own.escape()
      else if ((key === 'delete' || key === 'backspace') && !isTyping) {
        event.preventDefault()
        own.remove()
      }
    }
    window.addEventListener('keydown', follow)
    return () => window.removeEventListener('keydown', follow)
  }, [])
}
