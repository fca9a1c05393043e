import type { ReactNode } from 'react'
import { Card } from './Card.tsx'
import { cn } from './cn.ts'
import type { Icon } from './icon.ts'

interface StatCardProps {
  label: ReactNode
  value: ReactNode
  /** The full value, one hover away, when the shown one is shortened. */
  exact?: string
  /** What puts the figure in proportion. */
  detail?: ReactNode
  /** At the right end below: a small course, a change. */
  aside?: ReactNode
  icon?: Icon
  /** The icon's colour as a text class, or as any colour, where it tells several cards apart. */
  ink?: string
  color?: string
  /** Leads to what the figure counts. */
  onOpen?: () => void
  className?: string
}

/** One figure in a card of its own. Several that belong together stand closer in a `FigureRow`. */
export function StatCard({
  label,
  value,
  exact,
  detail,
  aside,
  icon: Icon,
  ink = 'text-primary',
  color,
  onOpen,
  className,
}: StatCardProps) {
  return (
    <Card
      interactive={Boolean(onOpen)}
      className={cn('@container relative flex h-full min-w-0 flex-col px-4 py-3', className)}
    >
      <div className="flex items-center gap-2 text-muted-foreground text-xs">
        {Icon && (
          <span
            className={cn(
              'grid size-6 shrink-0 place-items-center rounded-md bg-current/10',
              !color && ink,
            )}
            style={{ color }}
          >
            <Icon aria-hidden className="size-3.5" />
          </span>
        )}
        {onOpen ? (
          <button
            type="button"
            onClick={onOpen}
            className="min-w-0 text-left after:absolute after:inset-0 after:rounded-lg"
          >
            {label}
          </button>
        ) : (
          <span className="min-w-0">{label}</span>
        )}
      </div>
      <p
        title={exact}
        className="mt-1 wrap-anywhere font-semibold @max-[9rem]:text-base text-xl tabular-nums tracking-tight"
      >
        {value}
      </p>
      {(detail || aside) && (
        <div className="flex flex-1 items-start justify-between gap-2 text-muted-foreground text-xs">
          {detail && <div className="min-w-0">{detail}</div>}
          {aside && <div className="ml-auto self-end">{aside}</div>}
        </div>
      )}
    </Card>
  )
}
