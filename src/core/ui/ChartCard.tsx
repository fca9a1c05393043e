import { type ReactNode, Suspense } from 'react'
import { Card } from './Card.tsx'
import type { ChartProps } from './ChartCardInner.tsx'
import { cn } from './cn.ts'
import { lazyView } from './lazyView.ts'
import { Skeleton } from './Skeleton.tsx'

const ChartCardInner = lazyView(() => import('./ChartCardInner.tsx'))

/** For screens that are sure to draw some: the charts then stand there at once. */
export const preloadCharts = ChartCardInner.preload

interface ChartCardProps extends ChartProps {
  title: string
  description?: ReactNode
  actions?: ReactNode
  className?: string
}

/** A chart with its title. The chart library comes when the first one is shown. */
export function ChartCard({ title, description, actions, className, ...chart }: ChartCardProps) {
  return (
    <Card className={cn('flex h-72 flex-col', className)}>
      <div className="flex items-start justify-between gap-4">
        <div className="min-w-0">
          <h2 className="truncate font-medium">{title}</h2>
          {description && <p className="text-muted-foreground text-xs">{description}</p>}
        </div>
        {actions}
      </div>
      <Chart title={title} {...chart} />
    </Card>
  )
}

/** The chart alone, for a card of another kind. It fills what its column has left. */
export function Chart({ title, ...chart }: ChartProps & { title: string }) {
  return (
    <>
      <div aria-hidden className="mt-3 min-h-0 flex-1">
        <Suspense fallback={<Skeleton className="mt-8 h-32" />}>
          <ChartCardInner {...chart} />
        </Suspense>
      </div>
      <ChartTable title={title} {...chart} />
    </>
  )
}

/** The same figures for those who can't see the chart. */
function ChartTable({
  title,
  data,
  xKey,
  series,
  unit = '',
  numberFormat = String,
}: ChartProps & { title: string }) {
  const textOf = (value: unknown) =>
    typeof value === 'number' ? numberFormat(value) : String(value ?? '')
  const columns = series.length > 0 ? series : [{ key: 'value', label: 'Value' }]
  return (
    // A table takes the room of its words, however small it is told to be.
    <div className="sr-only">
      <table>
        <caption>{title}</caption>
        <thead>
          <tr>
            <td />
            {columns.map(({ key, label }) => (
              <th key={key}>{label ?? key}</th>
            ))}
          </tr>
        </thead>
        <tbody>
          {data.map((record, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two records may share a name.
            <tr key={i}>
              <th>{String(record[xKey])}</th>
              {columns.map(({ key }) => (
                <td key={key}>{textOf(record[key]) + unit}</td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  )
}
