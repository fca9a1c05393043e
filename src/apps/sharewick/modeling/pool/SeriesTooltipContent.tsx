import type { ReactNode } from 'react'
import { useNotation } from '#core/ui/notation.ts'

export interface SeriesEntry {
  name?: ReactNode
  value?: unknown
  color?: string
  fill?: string
}

interface SeriesTooltipContentProps {
  label?: ReactNode
  payload: readonly SeriesEntry[]
}

/** What each series of a chart has at the place that is pointed at. */
export function SeriesTooltipContent({ label, payload }: SeriesTooltipContentProps) {
  const { locale } = useNotation()
  const write = (value: unknown) =>
    typeof value === 'number' ? value.toLocaleString(locale) : String(value ?? '')
  return (
    <>
      {label !== undefined && label !== null && label !== '' && (
        <p className="mb-1 font-medium">{label}</p>
      )}
      {payload.map(({ name, value, color, fill }) => (
        <p key={String(name)} className="flex items-center gap-1.5 leading-5">
          <span
            aria-hidden
            className="size-2 rounded-[2px]"
            style={{ background: color ?? fill ?? 'var(--muted-foreground)' }}
          />
          <span className="text-muted-foreground">{name}</span>
          <span className="ml-auto pl-4 tabular-nums">{write(value)}</span>
        </p>
      ))}
    </>
  )
}
