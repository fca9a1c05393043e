import { motion } from 'motion/react'
import { cn } from '#core/ui/cn.ts'
import type { Icon } from '#core/ui/icon.ts'

interface BarItemProps {
  label: string
  description?: string
  icon: Icon
  isActive: boolean
  onClick: () => void
}

/** A place in the bar at the lower edge of a narrow window, where a thumb reaches it. */
export function BarItem({
  label,
  description = label,
  icon: Icon,
  isActive,
  onClick,
}: BarItemProps) {
  return (
    <button
      type="button"
      aria-label={description}
      aria-current={isActive ? 'page' : undefined}
      onClick={onClick}
      className={cn(
        'relative flex min-h-12 flex-col items-center justify-center gap-0.5 text-2xs',
        isActive ? 'text-primary' : 'text-muted-foreground',
      )}
    >
      <Icon aria-hidden className="size-5" />
      {label}
      {isActive && (
        <motion.span
          layoutId="active-destination"
          transition={{ type: 'spring', stiffness: 500, damping: 35 }}
          className="absolute top-1 size-1 rounded-full bg-primary"
        />
      )}
    </button>
  )
}
