/*
 * Draws named values as a list of horizontal bars, each measured against the greatest one. Rows
 * appear in the order given, so sorting is up to the caller.
 */
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'

interface RankedCardProps {
  title: string
  description?: string
  /** The greatest first. */
  rows: readonly { name: string; value: number }[]
  /**
   * Makes the text beside the bar; the bar itself uses the raw number.
   */
  write: (value: number) => string
}

/** Kinds side by side, each with its whole name, which a chart has no room for. */
export function RankedCard({ title, description, rows, write }: RankedCardProps) {
  // Rows of 40 and 10 give bars of 1 and 0.25. The added 1 keeps the divisor above zero when all
  // values are 0, and stands in for the -Infinity that Math.max gives for no rows.
  const most = Math.max(...rows.map(({ value }) => value), 1)
  return (
    <Card className="flex min-h-72 flex-col">
      <h2 className="truncate font-medium">{title}</h2>
      {description && <p className="text-muted-foreground text-xs">{description}</p>}
      <ul className="mt-4 flex flex-col gap-2.5">
        {rows.map(({ name, value }) => (
          <li key={name} className="grid grid-cols-[7.5rem_1fr_4.5rem] items-center gap-3">
            <span className="truncate" title={name}>
              {name}
            </span>
            <Bar fraction={value / most} className="h-2" />
            <span className="text-right tabular-nums">{write(value)}</span>
          </li>
        ))}
      </ul>
    </Card>
  )
}
