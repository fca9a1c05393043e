import { Skeleton } from '#core/ui/Skeleton.tsx'

const lines = ['100%', '96%', '99%', '72%', '98%', '94%', '58%']

/** A page whose text is on its way. */
export const PageSkeleton = () => (
  <div
    role="status"
    aria-label="Loading document"
    className="min-h-full flex-1 bg-muted/60 p-4 dark:bg-background"
  >
    <div className="mx-auto flex min-h-[70rem] max-w-198.5 flex-col gap-3.5 bg-card p-24 shadow-raised">
      <Skeleton className="mb-4 h-7 w-3/5" />
      {lines.map((width) => (
        <Skeleton key={width} className="h-3.5" style={{ width }} />
      ))}
    </div>
  </div>
)
