import { ArrowDown, ArrowUp, ChartNoAxesColumn, Minus } from 'lucide-react'
import type { ReactNode } from 'react'
import { Badge, type Tone } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import type { Column } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { writeFigure, writeShortDay } from '#core/ui/notation.ts'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { useMailState } from '../../records/campaigns.ts'

export const count = (value: number) => writeFigure(value)

const periods = [7, 30, 90].map((days) => ({ value: String(days), label: `${days} days` }))

export function PeriodChoice({
  days,
  onChange,
}: {
  days: number
  onChange: (days: number) => void
}) {
  return (
    <SegmentedControl
      label="Period"
      className="self-end"
      value={String(days)}
      onValueChange={(value) => onChange(Number(value))}
      options={periods}
    />
  )
}

/** A difference in points: green where it is good, which for some figures is down. */
export function Change({
  value,
  unit = 'pp',
  isGood = value > 0,
  least = 0.1,
}: {
  value: number
  unit?: string
  isGood?: boolean
  /** A smaller one is none. */
  least?: number
}) {
  if (Math.abs(value) < least)
    return <Minus aria-label="As before" className="inline size-3 text-muted-foreground" />
  const Icon = value > 0 ? ArrowUp : ArrowDown
  return (
    <span
      className={cn(
        'inline-flex items-center gap-0.5 text-xs tabular-nums',
        isGood ? 'text-success' : 'text-destructive',
      )}
    >
      <Icon aria-hidden className="size-3" />
      {value > 0 && '+'}
      {value}
      {unit}
    </span>
  )
}

/** A day as an axis writes it. */
export const dayName = (day: string | null) => (day ? writeShortDay(day) : '')

export const share = (percent: number) => `${percent}%`

/** A column of a row's own figure: sorted by it, and written as a count unless told otherwise. */
export const figureColumn = <Row, Key extends keyof Row & string>(
  key: Key,
  header: string,
  width: number,
  write: (value: Row[Key], row: Row) => ReactNode = (value) => writeFigure(Number(value)),
): Column<Row> => ({
  id: key,
  header,
  width,
  align: 'right',
  sort: (row) => row[key] as number | null,
  cell: (row) => {
    const written = write(row[key], row)
    return readRates.has(key) ? <WhereCounted>{written}</WhereCounted> : written
  },
})

/** Rates of what readers do, which not every server can count. */
const readRates: ReadonlySet<string> = new Set(['openRate', 'clickRate', 'clickToOpenRate'])

/** Where nobody counts, 0% would be a wrong figure. */
const WhereCounted = ({ children }: { children: ReactNode }) => (useCountsOpens() ? children : '—')

/** The column of names, which takes the room that the figures leave. */
export const nameColumn = <Row extends { name: string }>(header: string): Column<Row> => ({
  id: 'name',
  header,
  minWidth: 180,
  sort: ({ name }) => name,
  cell: ({ name }) => name,
})

/** A rate whose colour says how good it is. */
export function RateBadge({
  rate,
  good,
  fair,
  unit = '%',
}: {
  rate: number
  good: number
  fair: number
  unit?: string
}) {
  const isFewBetter = good < fair
  const reaches = (bound: number) => (isFewBetter ? rate <= bound : rate >= bound)
  const tone: Tone = reaches(good) ? 'success' : reaches(fair) ? 'warning' : 'destructive'
  return (
    <Badge tone={tone}>
      {rate}
      {unit}
    </Badge>
  )
}

interface BarListProps {
  title: string
  items: readonly { id: string; label: ReactNode; value: number; text?: string; color?: string }[]
  className?: string
}

/** What there is most of, first, each with its length. */
export function BarList({ title, items, className }: BarListProps) {
  const most = Math.max(1, ...items.map(({ value }) => value))
  return (
    <Card className={cn('min-w-0', className)}>
      <h2 className="mb-3 font-medium">{title}</h2>
      {items.length === 0 && <p className="text-muted-foreground">Nothing yet</p>}
      <ul className="flex flex-col gap-2.5">
        {items.map(({ id, label, value, text, color }) => (
          <li key={id}>
            <p className="mb-1 flex justify-between gap-3">
              <span className="min-w-0 truncate">{label}</span>
              <span className="shrink-0 text-muted-foreground tabular-nums">
                {text ?? count(value)}
              </span>
            </p>
            <Bar fraction={value / most} color={color} />
          </li>
        ))}
      </ul>
    </Card>
  )
}

/** Before the first newsletter went out, no view has anything to say. */
export function NothingSent() {
  return (
    <EmptyState
      icon={ChartNoAxesColumn}
      title="Nothing was sent in this time"
      description="Once a newsletter has gone out, you see here what it brought."
    />
  )
}

/** Before people had time to read one, no newsletter can be compared. */
export function NothingSettled() {
  return (
    <EmptyState
      icon={ChartNoAxesColumn}
      title="Nothing to compare yet"
      description="Six hours after a newsletter went out, when people had time for it, you see here how it did."
    />
  )
}

/** Whether opens and clicks can be counted on this server; figures built on them keep silent otherwise. */
export const useCountsOpens = () => useMailState().data?.countsOpens !== false
