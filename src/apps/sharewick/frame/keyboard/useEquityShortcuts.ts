import { useEffect, useLayoutEffect, useRef } from 'react'
import { isEditable, isOverlayOpen } from '#core/ui/keyboardScope.ts'
import { actionKeys, digitViews, type EquityShortcutHandlers } from './equityShortcuts.ts'

/** Single keys that work anywhere in the window, except where something is typed or a layer is open. */
export function useEquityShortcuts(handlers: EquityShortcutHandlers): void {
  const latest = useRef(handlers)
  useLayoutEffect(() => {
    latest.current = handlers
  })

  useEffect(() => {
    const follow = (event: KeyboardEvent) => {
      // A screen may have a command of its own on the key.
      if (event.defaultPrevented || event.ctrlKey || event.metaKey || event.altKey) return
      if (isEditable(event.target) || isOverlayOpen()) return
      const key = event.key.toLowerCase()
      const view = digitViews[key]
      const action = actionKeys[key]
      if (!view && !action) return
      event.preventDefault()
      if (view) latest.current.navigateTab(view)
      else if (action) latest.current[action]()
    }
    window.addEventListener('keydown', follow)
    return () => window.removeEventListener('keydown', follow)
  }, [])
}
