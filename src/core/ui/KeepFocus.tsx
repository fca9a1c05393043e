import { useEffect, useRef, useState } from 'react'

/**
 * Stands in a dialog, or in a pane beside a list, and keeps the keyboard where the user is. What had the focus may be
 * replaced, as by a form that was still loading: then the dialog takes it. In the end it returns to what opened the
 * dialog; where that is gone by then, as the buttons for chosen rows are once these are deleted, the list behind takes
 * it. Else the keyboard starts over at the top of the window.
 */
export function KeepFocus() {
  const here = useRef<HTMLSpanElement>(null)
  const [opener] = useState(() => document.activeElement as HTMLElement | null)
  useEffect(() => {
    const page = document
    const isLost = () => page.activeElement === page.body || page.activeElement === null
    const dialog = here.current?.closest<HTMLElement>('[role=dialog], [role=alertdialog]')
    const takeLost = () => {
      if (!dialog || !isLost()) return
      if (!dialog.hasAttribute('tabindex')) dialog.tabIndex = -1
      dialog.focus({ preventScroll: true })
    }
    const observer = new MutationObserver(takeLost)
    if (dialog) observer.observe(dialog, { childList: true, subtree: true })
    const opened = setTimeout(takeLost, 100)
    return () => {
      observer.disconnect()
      clearTimeout(opened)
      setTimeout(() => {
        if (!isLost()) return
        const list = page.querySelector<HTMLElement>('main [role=grid]')
        const isThere = opener?.isConnected && opener !== page.body
        const next = isThere ? opener : list
        next?.focus({ preventScroll: true })
      }, 50)
    }
  }, [opener])
  return <span ref={here} hidden />
}
