import { type ReactNode, type Ref, useEffect, useRef } from 'react'
import { Link, type To } from 'react-router'
import { cn } from '#core/ui/cn.ts'
import type { Icon } from '#core/ui/icon.ts'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { type Pending, PendingCount } from './PendingCount.tsx'

/** One entry of any list that leads somewhere: the sidebar, the settings, the account. */
export const navItemClass =
  'flex h-7 w-full scroll-my-8 items-center gap-2.5 rounded-md px-2 text-left text-muted-foreground transition-colors hover:bg-accent hover:text-foreground focus-visible:-outline-offset-2 aria-[current=page]:bg-accent aria-[current=page]:font-medium aria-[current=page]:text-foreground [&>svg]:size-4 [&>svg]:shrink-0'

interface NavItemProps {
  icon: Icon
  isCurrent: boolean
  /** Where it leads; without an address of its own it is a button. */
  to?: To
  onClick?: () => void
  /** Told when somebody is about to press it. */
  onNear?: () => void
  badge?: ReactNode
  pending?: Pending
  /** The icon alone: the name and what waits there stand in its tooltip. */
  isCollapsed?: boolean
  /** The name under which a tour finds it. */
  tour?: string
  children: string
}

export function NavItem({
  icon: Icon,
  isCurrent,
  to,
  onClick,
  onNear,
  badge,
  pending = { count: 0 },
  isCollapsed,
  tour,
  children: label,
}: NavItemProps) {
  const waits = pending.count > 0
  const element = useRef<HTMLElement>(null)
  useEffect(() => {
    if (isCurrent) element.current?.scrollIntoView({ block: 'nearest' })
  }, [isCurrent])
  const shared = {
    ref: element as Ref<never>,
    'aria-current': isCurrent ? ('page' as const) : undefined,
    'data-tour': tour,
    onClick,
    onPointerEnter: onNear,
    className: cn(navItemClass, isCollapsed && 'relative size-8 justify-center px-0'),
  }
  const content = isCollapsed ? (
    <>
      <Icon aria-hidden />
      <span className="sr-only">{label}</span>
      {waits && (
        <span
          role="img"
          aria-label={`${pending.count} pending`}
          className={cn(
            'absolute top-1 right-1 size-2 rounded-full ring-2 ring-card',
            pending.urgent ? 'bg-destructive' : 'bg-primary',
          )}
        />
      )}
    </>
  ) : (
    <>
      <Icon aria-hidden />
      <span className="min-w-0 flex-1 truncate">{label}</span>
      {badge}
      <PendingCount {...pending} />
    </>
  )
  const item =
    to === undefined ? (
      <button type="button" {...shared}>
        {content}
      </button>
    ) : (
      <Link to={to} {...shared}>
        {content}
      </Link>
    )
  if (!isCollapsed) return item
  return (
    <Tooltip
      side="right"
      offset={8}
      content={waits ? `${label} · ${pending.count} pending` : label}
    >
      {item}
    </Tooltip>
  )
}
