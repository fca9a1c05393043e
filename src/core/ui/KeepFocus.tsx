import { useEffect, useRef } from 'react'

/**
 * Stands in a dialog and keeps the keyboard where the user is. What had the focus may be replaced, as by a form
 * that was still loading: then the dialog takes it. In the end it returns to what opened the dialog; where that is
 * gone by then, as the buttons for chosen rows are once these are deleted, the list behind takes it. Else the
 * keyboard starts over at the top of the window.
 */
export function KeepFocus() {
  const here = useRef<HTMLSpanElement>(null)
  useEffect(() => {
    const page = document
    const dialog = here.current?.closest<HTMLElement>('[role=dialog], [role=alertdialog]')
    const observer = new MutationObserver(() => {
      if (page.activeElement === page.body) dialog?.focus({ preventScroll: true })
    })
    if (dialog) observer.observe(dialog, { childList: true, subtree: true })
    return () => {
      observer.disconnect()
      setTimeout(() => {
        if (page.activeElement !== page.body) return
        page.querySelector<HTMLElement>('main [role=grid]')?.focus({ preventScroll: true })
      }, 50)
    }
  }, [])
  return <span ref={here} hidden />
}
