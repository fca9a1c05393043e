import { useEffect, useRef } from 'react'

interface CheckerActions {
  onAnalyze: () => void
  onFixAll: () => void
  onClear: () => void
  onCopy: () => void
}

const isField = (target: EventTarget | null) =>
  target instanceof HTMLElement &&
  (target.isContentEditable || /^(input|textarea)$/i.test(target.tagName))

/** The checker's keys, wherever the focus is. Only the check itself also works while one types. */
export function useCheckerShortcuts(actions: CheckerActions): void {
  const latest = useRef(actions)
  latest.current = actions
  useEffect(() => {
    const follow = (event: KeyboardEvent) => {
      const { onAnalyze, onFixAll, onClear, onCopy } = latest.current
      const isCommand = event.ctrlKey || event.metaKey
      const key = event.key.toLowerCase()
      // An open dialog or menu has keys of its own.
      if (event.defaultPrevented || document.querySelector('[role=dialog], [data-overlay]')) return
      if (isCommand && key === 'enter') {
        event.preventDefault()
        onAnalyze()
      } else if (isField(event.target)) return
      else if (isCommand && event.shiftKey && key === 'f') {
        event.preventDefault()
        onFixAll()
      } else if (isCommand && event.shiftKey && key === 'c') {
        event.preventDefault()
        onCopy()
      } else if (key === 'escape') onClear()
    }
    document.addEventListener('keydown', follow)
    return () => document.removeEventListener('keydown', follow)
  }, [])
}
