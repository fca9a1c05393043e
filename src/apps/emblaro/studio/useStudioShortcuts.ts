import { useEffect, useRef } from 'react'
import { isEditable, isOverlayOpen } from '#core/ui/keyboardScope.ts'

type Handler =
  | 'NewLogo'
  | 'Export'
  | 'Backup'
  | 'FocusSearch'
  | 'Delete'
  | 'Escape'
  | `Arrow${'Left' | 'Right' | 'Up' | 'Down'}`
export type StudioHandlers = { [Key in `on${Handler}`]: () => void }

/** Shown to people, in this order. */
export const studioShortcuts = [
  { keys: ['⌘', 'N'], label: 'New Logo' },
  { keys: ['⌘', 'E'], label: 'Export All' },
  { keys: ['⌘', 'B'], label: 'Create Backup' },
  { keys: ['⌘', 'F'], label: 'Search' },
  { keys: ['Del'], label: 'Delete Selected' },
  { keys: ['Esc'], label: 'Close Panel' },
  { keys: ['←→↑↓'], label: 'Navigate Grid' },
]

const withCommand: Record<string, keyof StudioHandlers> = {
  n: 'onNewLogo',
  e: 'onExport',
  b: 'onBackup',
  f: 'onFocusSearch',
}
const alone: Record<string, keyof StudioHandlers> = {
  Delete: 'onDelete',
  Backspace: 'onDelete',
  Escape: 'onEscape',
  ArrowLeft: 'onArrowLeft',
  ArrowRight: 'onArrowRight',
  ArrowUp: 'onArrowUp',
  ArrowDown: 'onArrowDown',
}

/** What a press asks for: with Command or Control also within a text, without them only beside one. */
export function studioHandler(event: KeyboardEvent): keyof StudioHandlers | undefined {
  if (event.ctrlKey || event.metaKey) return withCommand[event.key]
  return isEditable(event.target) ? undefined : alone[event.key]
}

/** The studio's own keys, for as long as it is open. */
export function useStudioShortcuts(handlers: StudioHandlers): void {
  const latest = useRef(handlers)
  latest.current = handlers
  useEffect(() => {
    const follow = (event: KeyboardEvent) => {
      // A dialog or menu has keys of its own.
      if (event.defaultPrevented || isOverlayOpen()) return
      const handler = studioHandler(event)
      if (!handler) return
      event.preventDefault()
      latest.current[handler]()
    }
    // The app's frame has some of these keys, too, and stands back here.
    const followFirst = (event: KeyboardEvent) => {
      if (event.ctrlKey || event.metaKey) follow(event)
    }
    window.addEventListener('keydown', followFirst, true)
    window.addEventListener('keydown', follow)
    return () => {
      window.removeEventListener('keydown', followFirst, true)
      window.removeEventListener('keydown', follow)
    }
  }, [])
}
