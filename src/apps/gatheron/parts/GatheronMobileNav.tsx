/*
 * Draws a bar of five cells: up to four places that open a view, and one that toggles the sidebar.
 */
import { Menu } from 'lucide-react'
import { BarItem } from '#core/frame/BarItem.tsx'
import { useFrame } from '#core/frame/useFrame.ts'
import { views } from '../views.ts'

/**
 * Four at most, since the grid has five columns and "More" takes the last. They are the first
 * across all groups, so the order in `views` decides.
 */
const places = views.flatMap((group) => group.views).slice(0, 4)

/** The main places at the lower edge of a narrow window; the others are in the menu. */
export function GatheronMobileNav() {
  const { view, open, sidebar } = useFrame()
  return (
    <nav
      aria-label="Main places"
      className="grid shrink-0 grid-cols-5 border-t bg-card pb-[env(safe-area-inset-bottom)]"
    >
      {places.map(({ key, label, icon }) => (
        <BarItem
          key={key}
          label={label}
          icon={icon}
          isActive={view === key}
          onClick={() => open(key)}
        />
      ))}
      <BarItem
        label="More"
        description="More places"
        icon={Menu}
        isActive={!places.some(({ key }) => key === view)}
        onClick={sidebar.toggle}
      />
    </nav>
  )
}
