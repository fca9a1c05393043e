/*
 * Lists the holders in a scenario's final ownership in a sortable table, with their percentages
 * before and after, shares, and the shares that came from conversion. Sorting works on the raw row
 * values while the cells hold formatted text, so the two have to be kept in step when a column
 * changes.
 */
import { useMemo } from 'react'
import { Bar } from '#core/ui/Bar.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import type { OwnershipRow, RoundScenario } from '#lib/equity/scenarios/computeRoundScenario.ts'

/** Everyone's part before and after the round. */
export function OwnershipChange({ scenario }: { scenario: RoundScenario }) {
  const { figure } = useNotation()
  // The array keeps its identity between renders until `figure` changes; the cells close over
  // `figure`, so it has to stay in the dependencies.
  const columns = useMemo((): Column<OwnershipRow>[] => {
    // Zero becomes a dash, as for a holder who had nothing before the round.
    const percent = (value: number) => (value > 0 ? `${figure(value, 2)}%` : '—')
    return [
      { id: 'name', header: 'Holder', sort: (row) => row.name, cell: (row) => row.name },
      {
        id: 'before',
        header: 'Before',
        align: 'right',
        width: 100,
        sort: (row) => row.currentPct,
        cell: (row) => percent(row.currentPct),
      },
      {
        id: 'after',
        header: 'After',
        align: 'right',
        width: 100,
        sort: (row) => row.finalPct,
        cell: (row) => percent(row.finalPct),
      },
      {
        id: 'bar',
        header: '',
        width: 140,
        // Percentages run to 100 but the bar takes a fraction, so 25 becomes 0.25.
        cell: (row) => <Bar fraction={row.finalPct / 100} className="h-1.5" />,
      },
      {
        id: 'shares',
        header: 'Shares after',
        align: 'right',
        width: 140,
        sort: (row) => row.finalShares,
        cell: (row) => figure(row.finalShares),
      },
      {
        id: 'converted',
        header: 'From SAFEs and notes',
        align: 'right',
        width: 170,
        // A holder without converted shares sorts as 0, and both a missing value and 0 show as a
        // dash.
        sort: (row) => row.convertedShares ?? 0,
        cell: (row) => (row.convertedShares ? figure(row.convertedShares) : '—'),
      },
    ]
  }, [figure])
  return (
    <Section title="Holder by holder">
      <DataTable
        label="Ownership"
        columns={columns}
        rows={scenario.finalOwnership}
        rowId={(row) => row.id}
        empty={null}
      />
    </Section>
  )
}
