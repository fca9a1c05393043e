import { useEffect, useRef } from 'react'
import { isOverlayOpen } from '#core/ui/keyboardScope.ts'

export interface EditorKeys {
  confirmAndNext: () => unknown
  confirm: () => unknown
  /** Though the checks found something. */
  confirmAnyway: () => unknown
  /** Says that the translation may go out, and goes on. */
  approve: () => unknown
  /** Puts in the next tag of the source that the translation lacks. */
  insertTag: () => unknown
  next: () => unknown
  previous: () => unknown
  toggleLock: () => unknown
  copySource: () => unknown
  translate: () => unknown
  search: () => unknown
  concordance: () => unknown
  save: () => unknown
  toggleBookmark: () => unknown
  /** Closes the topmost open thing of the editor, if there is one. */
  close: () => unknown
  /** Takes the memory's suggestion of this number, from 1, or what was repaired in it. */
  applyMatch: (number: number, isRepaired: boolean) => unknown
}

const isLine = (target: EventTarget | null) =>
  target instanceof HTMLInputElement && !['checkbox', 'radio', 'button'].includes(target.type)

/** Which of the editor's steps a key press means. */
export function editorStep(event: KeyboardEvent): keyof EditorKeys | undefined {
  const { ctrlKey, altKey, shiftKey } = event
  const key = event.key.toLowerCase()
  const inText = event.target instanceof HTMLTextAreaElement
  if (ctrlKey && key === 'enter') return shiftKey ? 'confirm' : 'confirmAndNext'
  if (altKey && key === 'enter') return 'confirmAnyway'
  if (ctrlKey && shiftKey && key === 'a') return 'approve'
  if (ctrlKey && key === ',') return 'insertTag'
  if (altKey && key === 'arrowdown') return 'next'
  if (altKey && key === 'arrowup') return 'previous'
  if (ctrlKey && shiftKey && key === 'l') return 'toggleLock'
  if (ctrlKey && key === 'insert') return 'copySource'
  if (ctrlKey && shiftKey && key === 'm') return 'translate'
  if (ctrlKey && key === 'f') return shiftKey ? 'concordance' : 'search'
  if (ctrlKey && shiftKey && key === 's') return 'save'
  if (ctrlKey && !shiftKey && key === 'b' && !inText) return 'toggleBookmark'
  return key === 'escape' ? 'close' : undefined
}

const mayRepeat = new Set<keyof EditorKeys>(['next', 'previous'])

/** The editor's keys, wherever the focus is but in a field of one line. */
export function useEditorKeys(keys: EditorKeys): void {
  const latest = useRef(keys)
  latest.current = keys
  useEffect(() => {
    const follow = (event: KeyboardEvent) => {
      if (event.defaultPrevented || event.isComposing) return
      if (isLine(event.target) || isOverlayOpen()) return
      const digit = /^Digit([1-9])$/.exec(event.code)?.[1]
      if (digit && event.altKey && !event.ctrlKey) {
        event.preventDefault()
        return latest.current.applyMatch(Number(digit), event.shiftKey)
      }
      const step = editorStep(event)
      if (!step || step === 'applyMatch') return
      if (step !== 'close') event.preventDefault()
      // A key that is held down would confirm sentences that nobody has read.
      if (event.repeat && !mayRepeat.has(step)) return
      latest.current[step]()
    }
    window.addEventListener('keydown', follow)
    return () => window.removeEventListener('keydown', follow)
  }, [])
}

/** For the list that "?" and the editor's own button show. */
export const shortcutGroups: readonly {
  title: string
  shortcuts: readonly { action: string; keys: readonly string[] }[]
}[] = [
  {
    title: 'Translate',
    shortcuts: [
      { action: 'Confirm and go on', keys: ['Ctrl', 'Enter'] },
      { action: 'Confirm and stay', keys: ['Ctrl', 'Shift', 'Enter'] },
      { action: 'Confirm though checks warn', keys: ['Alt', 'Enter'] },
      { action: 'Put in the next tag', keys: ['Ctrl', ','] },
      { action: 'Copy the source', keys: ['Ctrl', 'Insert'] },
      { action: 'Ask the model', keys: ['Ctrl', 'Shift', 'M'] },
      { action: 'Take a match', keys: ['Alt', '1–9'] },
      { action: 'Take it repaired', keys: ['Alt', 'Shift', '1–9'] },
      { action: 'Lock or unlock', keys: ['Ctrl', 'Shift', 'L'] },
      { action: 'Approve and go on', keys: ['Ctrl', 'Shift', 'A'] },
    ],
  },
  {
    title: 'Find your way',
    shortcuts: [
      { action: 'Next segment', keys: ['Alt', '↓'] },
      { action: 'Previous segment', keys: ['Alt', '↑'] },
      { action: 'Search', keys: ['Ctrl', 'F'] },
      { action: 'Concordance', keys: ['Ctrl', 'Shift', 'F'] },
      { action: 'Bookmark', keys: ['Ctrl', 'B'] },
      { action: 'Save the translated file', keys: ['Ctrl', 'Shift', 'S'] },
      { action: 'Undo', keys: ['Ctrl', 'Z'] },
      { action: 'Redo', keys: ['Ctrl', 'Y'] },
      { action: 'Close what is open', keys: ['Esc'] },
    ],
  },
]
