/*
 * Listens for key presses on the whole window while it is mounted, and draws nothing.
 */
import { useEffect } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { isEditable, isOverlayOpen } from '#core/ui/keyboardScope.ts'

/** The digits lead to the views, in the order of the sidebar. */
export function ViewKeys({ views }: { views: readonly string[] }) {
  const { open } = useFrame()
  useEffect(() => {
    const follow = (event: KeyboardEvent) => {
      // The key '1' opens views[0]. A digit beyond the last view gives undefined and is ignored,
      // as is '0'.
      const view = /^[1-9]$/.test(event.key) && views[Number(event.key) - 1]
      const isModified = event.ctrlKey || event.metaKey || event.altKey
      if (!view || isModified || isEditable(event.target) || isOverlayOpen()) return
      open(view)
    }
    addEventListener('keydown', follow)
    return () => removeEventListener('keydown', follow)
  }, [views, open])
  return null
}
