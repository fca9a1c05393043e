import { type ReactNode, Suspense } from 'react'
import { AppErrorBoundary } from '#core/ui/AppErrorBoundary.tsx'
import { ListSkeleton } from '#core/ui/Skeleton.tsx'

interface ViewContentProps {
  /** A failure ends with the place in which it happened. */
  place: string
  children: ReactNode
}

/**
 * The room of a screen. It scrolls as a whole; a screen that scrolls inside gives that part
 * `min-h-0 flex-1` and gets the height that is left.
 */
export function ViewContent({ place, children }: ViewContentProps) {
  return (
    <div className="flex min-h-0 flex-1 flex-col gap-5 overflow-y-auto px-6 py-5 [:where(&)>*]:shrink-0">
      <AppErrorBoundary key={place}>
        <Suspense fallback={<ListSkeleton items={6} showAvatar={false} className="max-w-2xl" />}>
          {children}
        </Suspense>
      </AppErrorBoundary>
    </div>
  )
}
