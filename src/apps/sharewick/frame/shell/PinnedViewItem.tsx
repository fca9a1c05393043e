import { type LucideIcon, PinOff } from 'lucide-react'
import { navItemClass } from '#core/frame/NavItem.tsx'
import { cn } from '#core/ui/cn.ts'
import { Tooltip } from '#core/ui/Tooltip.tsx'

export interface PinnedView {
  /** A view's key, or the key, a slash and the slug of one of its sub-tabs. */
  key: string
  view: { label: string; icon: LucideIcon }
  subLabel?: string
}

interface PinnedViewItemProps {
  pin: PinnedView
  /** The key of the view in front. */
  current: string
  onOpen: (key: string) => void
  onUnpin: (key: string) => void
}

export function PinnedViewItem({ pin, current, onOpen, onUnpin }: PinnedViewItemProps) {
  const { key, view, subLabel } = pin
  const label = subLabel ?? view.label
  const isActive = key.split('/')[0] === current
  const row = (
    <button
      type="button"
      onClick={() => onOpen(key)}
      aria-current={isActive ? 'page' : undefined}
      className={cn(navItemClass, 'pr-8')}
    >
      <view.icon aria-hidden />
      <span className="truncate">{label}</span>
    </button>
  )
  return (
    <div className="group relative">
      {subLabel ? (
        <Tooltip side="right" content={`${view.label} › ${subLabel}`}>
          {row}
        </Tooltip>
      ) : (
        row
      )}
      <button
        type="button"
        aria-label={`Unpin ${label}`}
        onClick={() => onUnpin(key)}
        className="absolute top-0.5 right-0.5 flex size-6 items-center justify-center rounded-sm text-muted-foreground not-group-hover:out-of-sight transition-opacity hover:text-foreground"
      >
        <PinOff aria-hidden className="size-3.5" />
      </button>
    </div>
  )
}
