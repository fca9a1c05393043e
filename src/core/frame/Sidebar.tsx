import { ChevronDown } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'
import { ScrollArea } from '#core/ui/ScrollArea.tsx'
import { type Pending, PendingCount } from './PendingCount.tsx'

interface SidebarProps {
  /** What stands above the list and stays there: whose it is, or the one thing to begin with. */
  top?: ReactNode
  /** What stays at the lower end. */
  foot?: ReactNode
  /** As narrow as its icons. */
  isCollapsed?: boolean
  children: ReactNode
}

/** The left edge of an app: its places, or whatever tree it keeps there. */
export function Sidebar({ top, foot, isCollapsed, children }: SidebarProps) {
  return (
    <div
      className={cn(
        'flex min-h-0 shrink-0 flex-col border-r bg-card',
        // With room for the line at its edge, or the list would scroll sideways.
        isCollapsed ? 'w-[calc(3rem+1px)]' : 'w-58',
      )}
    >
      <nav aria-label="Sections" data-tour="sections" className="flex min-h-0 flex-1 flex-col">
        {top && <div className="p-2">{top}</div>}
        <ScrollArea className="flex-1">
          {/* A long name must not widen what can be scrolled. */}
          <div className={cn('w-0 min-w-full px-2 pb-2', !top && 'pt-2')}>{children}</div>
        </ScrollArea>
      </nav>
      {foot && (
        <nav aria-label="Settings and account" data-tour="settings" className="border-t p-2">
          {foot}
        </nav>
      )}
    </div>
  )
}

interface SidebarGroupProps {
  label: string
  isOpen: boolean
  onToggle: () => void
  /** What waits in its places, shown while they are folded away. */
  pending?: Pending
  children: ReactNode
}

/** Places under a heading, which folds them away. */
export function SidebarGroup({ label, isOpen, onToggle, pending, children }: SidebarGroupProps) {
  return (
    <section className="mt-2 first:mt-0">
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={onToggle}
        className="group flex h-6 w-full items-center gap-1 rounded-sm px-2 text-left font-medium text-muted-foreground text-xs hover:text-foreground"
      >
        {label}
        <ChevronDown
          aria-hidden
          className={cn(
            'size-3 transition-[rotate,opacity] duration-160',
            isOpen
              ? 'opacity-0 group-hover:opacity-100 group-focus-visible:opacity-100'
              : '-rotate-90',
          )}
        />
        {!isOpen && pending && (
          <span className="ml-auto">
            <PendingCount {...pending} />
          </span>
        )}
      </button>
      {isOpen && children}
    </section>
  )
}
