import { CircleAlert, RotateCw } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from './Button.tsx'
import { cn } from './cn.ts'
import { ListSkeleton } from './Skeleton.tsx'

/** What a view needs to know of a cached query. */
export interface QueryState<Data> {
  data: Data | undefined
  error: Error | null
  refetch: () => unknown
}

interface QueryViewProps<Data> {
  query: QueryState<Data>
  /** In the shape of what comes. */
  loading?: ReactNode
  /** What the user sees when there is nothing; an empty list is recognised by itself. */
  empty?: ReactNode
  isEmpty?: (data: Data) => boolean
  /** Names what could not be read: "The share classes could not be loaded." */
  failure?: string
  children: (data: Data) => ReactNode
}

/**
 * Shows data with its four faces: loading, failed, empty, ready. Once there is data, it stays in view
 * while it is refreshed, also when that fails.
 */
export function QueryView<Data>({
  query: { data, error, refetch },
  loading = <ListSkeleton />,
  empty,
  isEmpty = (value) => Array.isArray(value) && value.length === 0,
  failure,
  children,
}: QueryViewProps<Data>) {
  if (data !== undefined) return empty && isEmpty(data) ? empty : children(data)
  return error ? <LoadFailure title={failure} error={error} onRetry={refetch} /> : loading
}

interface LoadFailureProps {
  title?: string
  error: Error
  onRetry: () => unknown
  className?: string
}

export function LoadFailure({
  title = 'This could not be loaded.',
  error,
  onRetry,
  className,
}: LoadFailureProps) {
  return (
    <div
      role="alert"
      className={cn('flex flex-col items-center px-6 py-10 text-center', className)}
    >
      <CircleAlert aria-hidden className="size-5 text-destructive" />
      <p className="mt-3 font-medium">{title}</p>
      <p className="mt-0.5 max-w-md break-words text-muted-foreground">{error.message}</p>
      <Button variant="outline" size="sm" className="mt-4" onClick={onRetry}>
        <RotateCw aria-hidden />
        Try again
      </Button>
    </div>
  )
}
