import { Card } from '#core/ui/Card.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'

/** The outline of a form's card, while forms load. */
export const FormCardSkeleton = ({ delay }: { delay: number }) => (
  <Card className="animate-appear" style={{ animationDelay: `${delay}s` }}>
    <div className="flex items-center justify-between gap-4">
      <Skeleton className="w-32" />
      <Skeleton className="h-4 w-14 rounded-full" />
    </div>
    <Skeleton className="mt-3 h-2.5 w-44" />
    <div className="mt-6 flex gap-4">
      <Skeleton className="h-2.5 w-12" />
      <Skeleton className="h-2.5 w-12" />
    </div>
    <Skeleton className="mt-4 h-1 w-full" />
    <Skeleton className="mt-4 h-2.5 w-24" />
  </Card>
)
