import { cn } from '#core/ui/cn.ts'
import { writeFigure } from '#core/ui/notation.ts'
import { popupClass } from '#core/ui/popupClass.ts'
import { roundTo } from '#lib/number.ts'

interface Entry {
  name?: string | number
  value?: unknown
  color?: string
  fill?: string
  payload?: { fill?: string; label?: string; x?: unknown }
}

interface ChartTooltipProps {
  /** The library gives these while the pointer is over the chart. */
  active?: boolean
  label?: unknown
  payload?: readonly Entry[]
  kind: 'bar' | 'line' | 'pie' | 'area' | 'scatter'
  /** A pie's whole. */
  total?: number
  /** The mean of a single series. */
  mean?: number
}

const textOf = (value: unknown): string => {
  if (typeof value === 'number') return writeFigure(value)
  return Array.isArray(value) ? value.join(', ') : String(value ?? '')
}

/** What lies under the pointer, and how it compares. */
export function ChartTooltip({
  active,
  label,
  payload = [],
  kind,
  total = 0,
  mean = 0,
}: ChartTooltipProps) {
  const [first] = payload
  if (!active || !first) return null
  const value = typeof first.value === 'number' ? first.value : 0
  const difference = mean > 0 ? roundTo(((value - mean) / mean) * 100, 1) : 0
  const heading = kind === 'pie' ? first.name : kind === 'scatter' ? first.payload?.label : label
  const entries = kind === 'pie' ? [{ ...first, name: 'Value' }] : payload
  return (
    // A picture of the chart is taken without it.
    <div
      data-html2canvas-ignore
      className={cn(popupClass, 'min-w-32 max-w-72 px-3 py-2 text-xs tabular-nums')}
    >
      <div className="mb-1 truncate font-medium">{textOf(heading)}</div>
      {entries.map((entry, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: entries have no key and keep their order.
        <div key={index} className="flex items-center gap-1.5 leading-5">
          {kind !== 'area' && kind !== 'scatter' && (
            <span
              aria-hidden
              style={{ background: entry.payload?.fill ?? entry.color ?? entry.fill }}
              className="size-2 shrink-0 rounded-full"
            />
          )}
          <span className="min-w-0 truncate text-muted-foreground">
            {entry.name || 'Value'}
            {kind === 'area' && ':'}
          </span>
          <span className="ml-auto pl-3 font-medium">{textOf(entry.value)}</span>
        </div>
      ))}
      {kind === 'pie' && total > 0 && (
        <div className="mt-1 border-t pt-1 text-muted-foreground">
          {writeFigure((value / total) * 100, 1)}% of total
        </div>
      )}
      {(kind === 'bar' || kind === 'line') && mean > 0 && (
        <div
          className={cn(
            'mt-1 border-t pt-1',
            difference >= 0 ? 'text-success' : 'text-destructive',
          )}
        >
          {difference >= 0 ? '+' : ''}
          {writeFigure(difference, 1)}% vs average
        </div>
      )}
    </div>
  )
}
