import { Split } from 'lucide-react'
import { memo, useMemo } from 'react'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { breakpointLabels, type WaterfallBreakpoint } from '#lib/equity/waterfall/waterfall.ts'
import { useColumns } from '../../parts/useColumns.ts'

interface BreakpointListProps {
  breakpoints: WaterfallBreakpoint[]
  estimates: WaterfallBreakpoint[]
  onOpen: (exitValue: number) => void
}

interface BreakpointLine extends WaterfallBreakpoint {
  id: string
  exact?: number
  estimate?: number
}

const idOf = ({ classId, event }: WaterfallBreakpoint) => `${classId} ${event}`

/** The exact breakpoints, each beside what a quick reckoning of the class alone would say. */
function breakpointLines(
  breakpoints: readonly WaterfallBreakpoint[],
  estimates: readonly WaterfallBreakpoint[],
): BreakpointLine[] {
  const lines = new Map<string, BreakpointLine>()
  for (const point of breakpoints) {
    // SAFEs are one class, and each may change its mind at another price.
    const id = lines.has(idOf(point)) ? `${idOf(point)} ${point.exitValue}` : idOf(point)
    lines.set(id, { ...point, id, exact: point.exitValue })
  }
  for (const point of estimates) {
    const id = idOf(point)
    lines.set(id, { ...(lines.get(id) ?? { ...point, id }), estimate: point.exitValue })
  }
  return [...lines.values()].sort((a, b) => a.exitValue - b.exitValue)
}

/** Where the payouts change their course, and why. A row takes the sale price there. */
export const BreakpointList = memo(function BreakpointList({
  breakpoints,
  estimates,
  onOpen,
}: BreakpointListProps) {
  const { money } = useColumns()
  const lines = useMemo(() => breakpointLines(breakpoints, estimates), [breakpoints, estimates])
  const columns = useMemo<Column<BreakpointLine>[]>(
    () => [
      {
        id: 'what',
        header: 'What happens',
        sort: ({ description }) => description,
        cell: ({ description }) => description,
      },
      {
        id: 'event',
        header: 'Kind',
        width: 200,
        sort: ({ event }) => event,
        cell: ({ event }) => breakpointLabels[event] ?? event.replaceAll('_', ' '),
      },
      money('exact', 'Exact price', 135, ({ exact }) => exact, { blank: '—' }),
      money('estimate', 'Estimate', 135, ({ estimate }) => estimate, { blank: '—' }),
    ],
    [money],
  )
  return (
    <>
      <DataTable
        label="Breakpoints"
        columns={columns}
        rows={lines}
        rowId={({ id }) => id}
        onOpen={({ exitValue }) => onOpen(exitValue)}
        className="max-h-112"
        empty={
          <EmptyState
            icon={Split}
            title="No breakpoints"
            description="Without a liquidation preference, every price is shared out by shares alone."
          />
        }
      />
      <p className="text-muted-foreground text-xs">
        The exact prices take every class into account; files hold these. An estimate looks at one
        class alone, as a term sheet does. Press a row to see the payouts there.
      </p>
    </>
  )
})
