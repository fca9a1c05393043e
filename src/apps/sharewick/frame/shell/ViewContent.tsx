import { type ReactNode, Suspense } from 'react'
import { AppErrorBoundary } from '#core/ui/AppErrorBoundary.tsx'
import { ListSkeleton } from '#core/ui/Skeleton.tsx'

interface ViewContentProps {
  /** A failure ends with the place in which it happened. */
  place: string
  children: ReactNode
}

/** The room of a screen, margins included: it scrolls as a whole, or a screen of full height scrolls inside. */
export function ViewContent({ place, children }: ViewContentProps) {
  return (
    <div className="min-h-0 flex-1 overflow-y-auto px-6 pb-6">
      <AppErrorBoundary key={place}>
        <Suspense fallback={<ListSkeleton items={6} showAvatar={false} className="max-w-2xl" />}>
          {children}
        </Suspense>
      </AppErrorBoundary>
    </div>
  )
}
