/*
 * Draws grey placeholder rows in the rough shape of the segment list while the data loads.
 */
import { Skeleton } from '#core/ui/Skeleton.tsx'

/**
 * Eight rows fade by 0.08 each, from full opacity down to 1 - 0.08 * 7 = 0.44.
 */
export const LoadingSegments = () => (
  <div className="flex flex-col gap-2 p-4">
    {Array.from({ length: 8 }, (_, i) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: they stand for nothing yet
      <div key={i} className="flex gap-3" style={{ opacity: 1 - 0.08 * i }}>
        <Skeleton className="size-8" />
        <Skeleton className="h-8 flex-1" />
        <Skeleton className="h-8 flex-1" />
      </div>
    ))}
  </div>
)
