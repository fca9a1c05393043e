import { type ReactNode, Suspense } from 'react'
import { AppErrorBoundary } from '#core/ui/AppErrorBoundary.tsx'
import { cn } from '#core/ui/cn.ts'
import { ListSkeleton } from '#core/ui/Skeleton.tsx'
import { useArrival } from './useArrival.ts'

interface ViewContentProps {
  /** A failure ends with the place in which it happened. */
  place: string
  /** What is open in it, such as a record's id: the screen stays when that changes. */
  subject?: string
  /** False for what fills the room to its edges. */
  hasMargins: boolean
  /** True when no tabs stand above it, which would bring their own distance. */
  isTop?: boolean
  /** Shown while the screen's code loads. */
  skeleton?: ReactNode
  children: ReactNode
}

/**
 * The room of a screen: a column with margins that scrolls as a whole. A screen that scrolls inside
 * is `h-full min-h-0`. Grids in it follow the room that it has, as in `@2xl/view:grid-cols-2`, and not the window:
 * larger text and an open sidebar leave less.
 */
export function ViewContent({
  place,
  subject,
  hasMargins,
  isTop,
  skeleton = <ListSkeleton items={6} showAvatar={false} className="max-w-2xl" />,
  children,
}: ViewContentProps) {
  const box = useArrival<HTMLDivElement>(place)
  return (
    <div
      ref={box}
      className={cn(
        '@container/view relative flex min-h-0 flex-1 flex-col overflow-y-auto [:where(&)>*]:shrink-0',
        // Nothing here but the way to begin.
        '[&>[data-empty]:only-child]:m-auto',
        // With the room that is kept for the scrollbar both margins are alike, and nothing moves
        // when a longer view brings it.
        hasMargins &&
          'gap-5 pr-3.5 pb-6 pl-6 [scrollbar-gutter:stable] has-[>[data-page]]:p-0 has-[>[data-page]]:[scrollbar-gutter:auto]',
        hasMargins && (isTop ? 'pt-4' : '[&>[data-page]]:pt-0'),
      )}
    >
      <AppErrorBoundary key={place} subject={subject}>
        <Suspense fallback={skeleton}>{children}</Suspense>
      </AppErrorBoundary>
    </div>
  )
}
