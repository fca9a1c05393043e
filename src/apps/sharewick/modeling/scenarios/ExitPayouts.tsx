import { Banknote } from 'lucide-react'
import { useMemo } from 'react'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useFixed } from '#core/ui/numberLocale.ts'
import type { PersonPayout } from '#lib/equity/scenarios/prepareExit.ts'
import { useColumns } from '../../parts/useColumns.ts'
import type { EscrowLine } from './escrow.ts'
import { HolderCell } from './HolderCell.tsx'
import type { Baseline, ExitOutcome } from './useOutcomes.ts'

interface ExitPayoutsProps {
  outcome: ExitOutcome
  baseline: Baseline | undefined
}

type Line = EscrowLine & PersonPayout

const rowId = ({ id }: Line) => id
const noLines: Line[] = []

/** What each person gets: all in all, at closing, and once the escrow is released. */
export function ExitPayouts({ outcome, baseline }: ExitPayoutsProps) {
  const { count, money, price } = useColumns()
  const fixed = useFixed()
  const columns = useMemo<Column<Line>[]>(() => {
    const before = new Map(
      baseline?.outcome.exit?.result.payouts.map(({ id, payout }) => [id, payout]),
    )
    return [
      {
        id: 'name',
        header: 'Holder',
        sort: ({ name }) => name,
        cell: ({ name, type }) => <HolderCell name={name} type={type} />,
        total: () => 'Total',
      },
      count('shares', 'Shares', 115, ({ shares }) => shares, { summed: true }),
      money('payout', 'Receives', 150, ({ payout }) => payout, { summed: true }),
      ...(baseline
        ? [
            money<Line>('baseline', `In ${baseline.name}`, 150, ({ id }) => before.get(id) ?? 0, {
              summed: true,
            }),
          ]
        : []),
      money('upfront', 'At closing', 150, ({ upfrontPayout }) => upfrontPayout, { summed: true }),
      money('held', 'In escrow', 140, ({ escrowHeld }) => escrowHeld, { summed: true }),
      price('perShare', 'Per share', 105, ({ perShare }) => perShare, {
        hidden: baseline !== undefined,
      }),
      {
        id: 'multiple',
        header: 'Return',
        width: 100,
        align: 'right',
        sort: ({ returnMultiple }) => returnMultiple,
        cell: ({ returnMultiple }) => (returnMultiple === null ? '—' : `${fixed(returnMultiple)}x`),
      },
    ]
  }, [baseline, count, money, price, fixed])
  return (
    <DataTable
      key={columns.map(({ id }) => id).join()}
      label="Payouts by holder"
      columns={columns}
      rows={outcome?.escrow.lines ?? noLines}
      rowId={rowId}
      className="max-h-128"
      empty={
        <EmptyState
          icon={Banknote}
          title="Set an exit value first"
          description="Then everybody’s payout stands here."
        />
      }
    />
  )
}
