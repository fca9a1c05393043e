import type { ReactNode } from 'react'
import { cn } from './cn.ts'

const tones = {
  neutral: { badge: 'bg-accent text-foreground', dot: 'bg-muted-foreground' },
  primary: { badge: 'bg-primary-tint text-primary', dot: 'bg-primary' },
  success: { badge: 'bg-success-tint text-success', dot: 'bg-success' },
  warning: { badge: 'bg-warning-tint text-warning', dot: 'bg-warning' },
  destructive: { badge: 'bg-destructive-tint text-destructive', dot: 'bg-destructive' },
  outline: { badge: 'border text-muted-foreground', dot: 'bg-muted-foreground' },
}

export type Tone = keyof typeof tones

interface BadgeProps {
  tone?: Tone
  className?: string
  children: ReactNode
}

export function Badge({ tone = 'neutral', className, children }: BadgeProps) {
  return (
    <span
      className={cn(
        'inline-flex h-5 max-w-full shrink-0 align-middle items-center gap-1 whitespace-nowrap rounded-sm px-1.5 font-medium text-xs',
        tones[tone].badge,
        className,
      )}
    >
      {typeof children === 'string' ? <span className="truncate">{children}</span> : children}
    </span>
  )
}

interface StatusBadgeProps extends BadgeProps {
  /** It takes place just now. */
  isLive?: boolean
}

/** Where something stands, quiet enough for every row of a table: a dot and the word. */
export function StatusBadge({ tone = 'neutral', isLive, className, children }: StatusBadgeProps) {
  return (
    <span
      className={cn(
        'inline-flex min-w-0 max-w-full items-center gap-1.5 whitespace-nowrap align-middle',
        className,
      )}
    >
      <span
        aria-hidden
        className={cn(
          'size-1.5 shrink-0 rounded-full',
          tones[tone].dot,
          isLive && 'motion-safe:animate-pulse',
        )}
      />
      <span className="truncate">{children}</span>
    </span>
  )
}
