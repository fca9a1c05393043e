import { useEffect } from 'react'

const step = 50
const attempts = 20

/** Gives the page back to the pointer when a closed dialog has left it locked. */
export function useReleaseStuckPointerEvents(open: boolean, skipDialogCheck = false): void {
  useEffect(() => {
    if (open) return
    let left = attempts
    const timer = setInterval(() => {
      const isShown = document.querySelector('[role=dialog], [role=alertdialog]')
      if (!skipDialogCheck && isShown && --left > 0) return
      clearInterval(timer)
      if (isShown && !skipDialogCheck) return
      for (const element of [document.body, document.documentElement]) {
        if (element.style.pointerEvents === 'none') element.style.pointerEvents = ''
      }
    }, step)
    return () => clearInterval(timer)
  }, [open, skipDialogCheck])
}
