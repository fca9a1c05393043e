import { useEffect } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { isEditable, isOverlayOpen } from '#core/ui/keyboardScope.ts'
import { views } from './views.ts'

const places = views.flatMap((group) => group.views.map(({ key }) => key))

/** What moves something of its own by the arrows. */
const movers =
  '[role=grid], [role=combobox], [role=tablist], [role=radiogroup], [role=slider], select'

/** The arrow keys go from section to section, around the ends of the list. */
export function SectionKeys() {
  const { view, open } = useFrame()
  useEffect(() => {
    const follow = (event: KeyboardEvent) => {
      const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
      const at = places.indexOf(view)
      if (!step || at < 0 || event.defaultPrevented || isOverlayOpen()) return
      if (event.ctrlKey || event.metaKey || event.altKey || event.shiftKey) return
      if (isEditable(event.target) || (event.target as Element).closest?.(movers)) return
      event.preventDefault()
      open(places[(at + step + places.length) % places.length]!)
    }
    window.addEventListener('keydown', follow)
    return () => window.removeEventListener('keydown', follow)
  }, [view, open])
  return null
}
