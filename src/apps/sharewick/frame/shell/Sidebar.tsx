import { ChevronDown, CircleUser, type LucideIcon, Settings } from 'lucide-react'
import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { cn } from '#core/ui/cn.ts'
import type { OfferedView } from '../navigation/offeredViews.ts'
import { viewIcons } from '../navigation/viewIcons.ts'
import { useStoredValue } from '../useStoredValue.ts'
import { readSidebarGroups, sidebarGroups, sidebarGroupsKey } from './sidebarGroups.ts'

interface SidebarProps {
  views: OfferedView[]
  /** The key of the view in front. */
  current: string
  /** What stands above the views: whose they are. */
  top: ReactNode
}

export function Sidebar({ views, current, top }: SidebarProps) {
  const [open, setOpen] = useStoredValue(sidebarGroupsKey, readSidebarGroups)
  return (
    <div className="flex w-58 shrink-0 flex-col border-r bg-card">
      <div className="p-2">{top}</div>
      <nav aria-label="Sections" className="min-h-0 flex-1 overflow-y-auto px-2 pb-2">
        {sidebarGroups.map(({ key, label, views: keys }) => {
          const offered = views.filter((view) => (keys as readonly string[]).includes(view.key))
          if (offered.length === 0) return null
          return (
            <section key={key} className="mt-2 first:mt-0">
              <button
                type="button"
                aria-expanded={open[key]}
                onClick={() => setOpen({ ...open, [key]: !open[key] })}
                className="group flex h-6 w-full items-center gap-1 rounded-sm px-2 text-left font-medium text-muted-foreground text-xs hover:text-foreground"
              >
                {label}
                <ChevronDown
                  aria-hidden
                  className={cn(
                    'size-3 transition-[rotate,opacity] duration-160',
                    open[key]
                      ? 'opacity-0 group-hover:opacity-100 group-focus-visible:opacity-100'
                      : '-rotate-90',
                  )}
                />
              </button>
              {open[key] &&
                offered.map((view) => (
                  <SidebarLink
                    key={view.key}
                    place={view.key}
                    icon={viewIcons[view.key]}
                    isCurrent={view.key === current}
                  >
                    {view.label}
                  </SidebarLink>
                ))}
            </section>
          )
        })}
      </nav>
      <nav aria-label="Settings and account" className="border-t p-2">
        <SidebarLink place="settings" icon={Settings} isCurrent={current === 'settings'}>
          Settings
        </SidebarLink>
        <SidebarLink place="account" icon={CircleUser} isCurrent={current === 'account'}>
          Your account
        </SidebarLink>
      </nav>
    </div>
  )
}

interface SidebarLinkProps {
  place: string
  icon: LucideIcon
  isCurrent: boolean
  children: ReactNode
}

function SidebarLink({ place, icon: Icon, isCurrent, children }: SidebarLinkProps) {
  return (
    <Link
      to={{ pathname: '/sharewick', hash: `#view=${place}` }}
      aria-current={isCurrent ? 'page' : undefined}
      className="flex h-7 items-center gap-2.5 rounded-md px-2 text-muted-foreground transition-colors hover:bg-accent hover:text-foreground focus-visible:-outline-offset-2 aria-[current=page]:bg-accent aria-[current=page]:font-medium aria-[current=page]:text-foreground"
    >
      <Icon aria-hidden className="size-4 shrink-0" />
      <span className="truncate">{children}</span>
    </Link>
  )
}
