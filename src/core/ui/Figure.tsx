import { Children, type ReactNode } from 'react'
import { cn } from './cn.ts'
import { Skeleton } from './Skeleton.tsx'

interface FigureProps {
  label: ReactNode
  value: ReactNode
  /** The full value, one hover away, when the shown one is shortened. */
  exact?: string
  /** What puts the figure in proportion. */
  detail?: ReactNode
  className?: string
}

/** One figure with its name. Several stand in a `FigureRow`. */
export function Figure({ label, value, exact, detail, className }: FigureProps) {
  return (
    <div className={cn('min-w-0 px-4 py-3', className)}>
      <dt className="truncate text-muted-foreground text-xs">{label}</dt>
      <dd
        title={exact}
        className="wrap-anywhere mt-1 font-semibold text-xl tabular-nums tracking-tight"
      >
        {value}
      </dd>
      {detail && (
        <dd className="truncate @max-md:whitespace-normal text-muted-foreground text-xs">
          {detail}
        </dd>
      )}
    </div>
  )
}

/** By how many there are: amounts in the millions need some ten rem each. */
const columns: Record<number, string> = {
  1: '',
  2: '@2xs:grid-cols-2',
  3: '@2xs:grid-cols-2 @lg:grid-cols-3',
  4: '@2xs:grid-cols-2 @2xl:grid-cols-4',
  5: '@2xs:grid-cols-2 @lg:grid-cols-3 @3xl:grid-cols-5',
}
const manyColumns = '@2xs:grid-cols-2 @lg:grid-cols-3 @4xl:grid-cols-6'

/** Side by side where whole amounts fit, else in two or three columns. */
export function FigureRow({ children }: { children: ReactNode }) {
  const count = Children.toArray(children).length
  return (
    <div className="@container shrink-0 overflow-clip rounded-lg border bg-card">
      {/* Each figure has a line above and before it; the outermost lie under the frame. */}
      <dl
        className={cn(
          '-mt-px -ml-px grid *:border-t *:border-l @max-md:[&>div]:px-3 @max-md:[&_dt+dd]:text-lg',
          columns[count] ?? manyColumns,
          // Of five amounts and more, a small window has room for the cents only in smaller type.
          count > 4 && '@max-5xl:[&>div]:px-3 @max-5xl:[&_dt+dd]:text-base',
        )}
      >
        {children}
      </dl>
    </div>
  )
}

/** In the place of figures that are being read. */
export const LoadingFigures = ({ count }: { count: number }) => (
  <FigureRow>
    {Array.from({ length: count }, (_, i) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: they are all the same.
      <div key={i} className="px-4 py-3">
        <Skeleton className="h-4 w-20" />
        <Skeleton className="mt-1 h-7 w-28" />
        <Skeleton className="mt-1 h-3 w-16" />
      </div>
    ))}
  </FigureRow>
)
