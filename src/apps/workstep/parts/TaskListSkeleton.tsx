import { Skeleton } from '#core/ui/Skeleton.tsx'

/** Widths that look like titles, and are the same at every render. */
const widths = [62, 44, 71, 38, 55, 66, 47, 59]

/** The shape of a list of tasks while they load. */
export function TaskListSkeleton({ rows = 6 }: { rows?: number }) {
  return (
    <div role="status" aria-label="Loading tasks" className="flex flex-col gap-1">
      <Skeleton className="mb-2 h-4 w-32" />
      {Array.from({ length: rows }, (_, i) => (
        <div
          // biome-ignore lint/suspicious/noArrayIndexKey: they have nothing else
          key={i}
          style={{ animationDelay: `${i * 40}ms` }}
          className="flex h-9 animate-appear items-center gap-3"
        >
          <Skeleton className="size-4 rounded-full" />
          <Skeleton className="h-3.5" style={{ width: `${widths[i % widths.length]}%` }} />
          <Skeleton className="ml-auto h-4 w-12" />
          <Skeleton className="h-4 w-10" />
          <Skeleton className="size-5 rounded-full" />
        </div>
      ))}
    </div>
  )
}
