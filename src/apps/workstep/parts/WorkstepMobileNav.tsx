/*
 * Draws a bar of four places along the bottom, with a round button for a new task between the
 * second and the third. The frame knows which view is in front, and a tap asks it to open another,
 * so the bar keeps no state of its own. The parent passes in the unread figure and decides what
 * the round button starts.
 */
import {
  CalendarClock,
  ChartNoAxesColumn,
  CircleCheckBig,
  Inbox,
  type LucideIcon,
  Plus,
} from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import { cn } from '#core/ui/cn.ts'

interface Item {
  id: string
  label: string
  icon: LucideIcon
}

/**
 * The order counts. The bar cuts this list after the second entry to seat the round button, so a
 * fifth place would stand to its right. Each id is compared with the frame's view and handed to
 * its open function, so it has to be the name that the frame uses.
 */
const items: readonly Item[] = [
  { id: 'my-tasks', label: 'My tasks', icon: CircleCheckBig },
  { id: 'inbox', label: 'Inbox', icon: Inbox },
  { id: 'timesheet', label: 'Hours', icon: CalendarClock },
  { id: 'reports', label: 'Reports', icon: ChartNoAxesColumn },
]

interface MobileNavProps {
  unreadCount?: number
  onQuickAdd: () => unknown
}

/** The app's main places at the lower edge of a narrow window, with room for a thumb. */
export function WorkstepMobileNav({ unreadCount = 0, onQuickAdd }: MobileNavProps) {
  const { view, open } = useFrame()
  const button = ({ id, label, icon: Icon }: Item) => {
    const isActive = id === view
    // With 0 the badge and the spoken "unread" both stay away. At 120 the badge shows "99+", while
    // the label read aloud still says 120.
    const count = id === 'inbox' ? unreadCount : 0
    return (
      <button
        key={id}
        type="button"
        aria-label={count ? `${label}, ${count} unread` : label}
        aria-current={isActive ? 'page' : undefined}
        onClick={() => open(id)}
        className={cn(
          'relative flex flex-1 flex-col items-center gap-0.5 py-1.5 text-2xs text-muted-foreground',
          isActive && 'font-medium text-primary',
        )}
      >
        <Icon
          aria-hidden
          strokeWidth={isActive ? 2.4 : 2}
          className={cn('size-5 transition-transform', isActive && 'scale-110')}
        />
        {label}
        {count > 0 && (
          <span
            aria-hidden
            className="absolute top-0.5 left-1/2 ml-1.5 rounded-full bg-destructive px-1 text-white tabular-nums"
          >
            {count > 99 ? '99+' : count}
          </span>
        )}
        {isActive && (
          <span aria-hidden className="absolute bottom-0 h-0.5 w-6 rounded-full bg-primary" />
        )}
      </button>
    )
  }
  return (
    <nav
      aria-label="Mobile navigation"
      className="flex shrink-0 items-center border-t bg-card px-2 pb-[env(safe-area-inset-bottom)]"
    >
      {items.slice(0, 2).map(button)}
      <button
        type="button"
        aria-label="Create new task"
        onClick={() => void onQuickAdd()}
        className="-mt-4 mx-2 grid size-12 shrink-0 place-items-center rounded-full bg-primary text-primary-foreground shadow-popover"
      >
        <Plus aria-hidden className="size-5" />
      </button>
      {items.slice(2).map(button)}
    </nav>
  )
}
