import { Users } from 'lucide-react'
import { useMemo } from 'react'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import type { OwnershipRow, RoundScenario } from '#lib/equity/scenarios/computeRoundScenario.ts'
import { sum } from '#lib/number.ts'
import { useColumns } from '../../parts/useColumns.ts'
import { useFigures } from '../../parts/useFigures.ts'
import { colorsOf } from './colorsOf.ts'
import { differenceText } from './differenceText.ts'
import { HolderCell } from './HolderCell.tsx'
import type { Baseline } from './useOutcomes.ts'
import { usePoints } from './usePoints.ts'

interface OwnershipTableProps {
  result: RoundScenario
  baseline: Baseline | undefined
}

const rowId = ({ id }: OwnershipRow) => id
/** The same line in two scenarios: those who come with a round are known by its name. */
const keyOf = ({ id, name, currentShares }: OwnershipRow) => (currentShares > 0 ? id : name)

/** Everybody's part of the company now and after each round. */
export function OwnershipTable({ result, baseline }: OwnershipTableProps) {
  const { count } = useColumns()
  const { formatPercent } = useFigures()
  const formatPoints = usePoints()
  const { roundResults, finalOwnership } = result

  const columns = useMemo<Column<OwnershipRow>[]>(() => {
    const colors = colorsOf(finalOwnership)
    const percent = (
      id: string,
      header: string,
      get: (row: OwnershipRow) => number,
      width = 110,
    ): Column<OwnershipRow> => ({
      id,
      header,
      width,
      align: 'right',
      sort: get,
      cell: (row) => (get(row) > 0 ? formatPercent(get(row)) : '—'),
      total: (rows) => formatPercent(sum(rows.map(get))),
    })
    const partsBefore = new Map(
      baseline?.outcome.rounds.finalOwnership.map((row) => [keyOf(row), row.finalPct]),
    )
    const gained = (row: OwnershipRow) => row.finalPct - (partsBefore.get(keyOf(row)) ?? 0)
    return [
      {
        id: 'name',
        header: 'Holder',
        sort: ({ name }) => name,
        cell: ({ id, name, type }) => <HolderCell name={name} type={type} color={colors.get(id)} />,
        total: () => 'Total',
      },
      percent('now', 'Now', ({ currentPct }) => currentPct, 90),
      ...roundResults.map(({ round }, position) =>
        percent(
          `after-${round.id}`,
          `After ${round.name}`,
          ({ pctAfter }) => pctAfter[position] ?? 0,
          150,
        ),
      ),
      {
        id: 'dilution',
        header: 'Dilution',
        width: 105,
        align: 'right',
        sort: ({ dilution }) => dilution,
        cell: ({ dilution }) => differenceText(-dilution, formatPoints) ?? '—',
      },
      ...(baseline
        ? [
            {
              id: 'baseline',
              header: `vs ${baseline.name}`,
              width: 130,
              align: 'right' as const,
              sort: gained,
              cell: (row: OwnershipRow) => differenceText(gained(row), formatPoints) ?? '—',
            },
          ]
        : []),
      ...(result.convertedShares > 0
        ? [
            count<OwnershipRow>('converted', 'Converted', 125, (row) => row.convertedShares, {
              summed: true,
              blank: '—',
            }),
          ]
        : []),
      count('shares', 'Shares after', 130, ({ finalShares }) => finalShares, { summed: true }),
    ]
  }, [result, roundResults, finalOwnership, baseline, count, formatPercent, formatPoints])

  return (
    <DataTable
      key={columns.map(({ id }) => id).join()}
      label="Ownership after each round"
      columns={columns}
      rows={finalOwnership}
      rowId={rowId}
      className="max-h-128"
      empty={<EmptyState icon={Users} title="Nobody owns shares yet" />}
    />
  )
}
