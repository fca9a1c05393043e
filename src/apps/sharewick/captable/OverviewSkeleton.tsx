import { Skeleton } from '#core/ui/Skeleton.tsx'

const four = [0, 1, 2, 3]

/** Key figures, a ring and its legend, still without their data. */
export function OverviewSkeleton() {
  return (
    <div role="status" aria-label="Loading" className="flex flex-col gap-8">
      <div className="grid grid-cols-4 gap-3">
        {four.map((card) => (
          <Skeleton key={card} className="h-33 rounded-lg" />
        ))}
      </div>
      <div className="flex items-center gap-12">
        <Skeleton className="size-60 rounded-full" />
        <div className="flex flex-1 flex-col gap-7">
          {four.map((line) => (
            <Skeleton key={line} className="w-full" />
          ))}
        </div>
      </div>
    </div>
  )
}
