import { useCallback, useEffect, useState } from 'react'

/**
 * Fills the screen with a part of the page, which covers the rest by itself. The whole page goes full
 * screen: menus and dialogs stand beside that part, and would otherwise be left out.
 */
export function useFullScreen(): [boolean, () => void] {
  const [isFull, setFull] = useState(false)
  useEffect(() => {
    const follow = () => setFull(document.fullscreenElement !== null)
    document.addEventListener('fullscreenchange', follow)
    return () => {
      document.removeEventListener('fullscreenchange', follow)
      if (document.fullscreenElement) void document.exitFullscreen()
    }
  }, [])
  const toggle = useCallback(() => {
    if (document.fullscreenElement) void document.exitFullscreen()
    // Where the window may not, the dashboard at least fills it.
    else document.documentElement.requestFullscreen().catch(() => setFull((held) => !held))
  }, [])
  return [isFull, toggle]
}
