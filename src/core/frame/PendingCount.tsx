import { cn } from '#core/ui/cn.ts'

/** How much waits somewhere for someone. */
export interface Pending {
  count: number
  /** Late, declined or expired: more than merely new. */
  urgent?: boolean
}

export function PendingCount({ count, urgent }: Pending) {
  if (count <= 0) return null
  return (
    <span
      role="img"
      aria-label={`${count} pending`}
      className={cn(
        'shrink-0 rounded-full px-1.5 font-medium text-2xs tabular-nums',
        // Over the page's own colour, also in a chosen entry: there it could not be read in the dark.
        'bg-background bg-linear-to-r',
        urgent
          ? 'from-destructive-tint to-destructive-tint text-destructive'
          : 'from-primary-tint to-primary-tint text-primary',
      )}
    >
      {count > 99 ? '99+' : count}
    </span>
  )
}
