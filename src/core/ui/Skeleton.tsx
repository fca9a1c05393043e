import type { CSSProperties } from 'react'
import { cn } from './cn.ts'

/** The shape of what is still coming. It waits a moment, so that a fast answer never shows it. */
export function Skeleton({ className, style }: { className?: string; style?: CSSProperties }) {
  return (
    <span aria-hidden className="block animate-appear-late">
      <span
        style={style}
        className={cn('block h-3 animate-shimmer rounded-sm bg-accent', className)}
      />
    </span>
  )
}

interface ListSkeletonProps {
  items?: number
  showAvatar?: boolean
  className?: string
}

export function ListSkeleton({ items = 3, showAvatar = true, className }: ListSkeletonProps) {
  if (items === 0) return null
  return (
    <div role="status" aria-label="Loading" className={cn('flex flex-col gap-4', className)}>
      {Array.from({ length: items }, (_, row) => {
        const late = { animationDelay: `${row * 100}ms` }
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: the rows are all alike.
          <div key={row} className="flex items-center gap-3">
            {showAvatar && <Skeleton className="size-8 rounded-full" style={late} />}
            <div className="flex flex-1 flex-col gap-2">
              <Skeleton className="w-3/4" style={late} />
              <Skeleton className="h-2.5 w-1/2" style={late} />
            </div>
          </div>
        )
      })}
    </div>
  )
}
