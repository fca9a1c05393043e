/*
 * Builds a table with one row per holder and one amount column per exit case. Each price goes
 * through payAt, and the payouts are gathered by holder id into lines, whose amounts then fill the
 * columns by the case's index. Both steps run over the same cases array, which keeps an amount
 * under its own heading.
 */
import { useMemo } from 'react'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import type { PersonPayout } from '#lib/equity/scenarios/prepareExit.ts'
import { useMoney } from '../../parts/money.ts'
import type { SoldCompany } from '../equity/roundEquity.ts'
import type { ExitCase } from './exitCases.ts'

interface Line extends Pick<PersonPayout, 'id' | 'name' | 'shares'> {
  /**
   * One amount per case, in the order of the cases.
   */
  paid: number[]
}

interface ExitProceedsProps extends Pick<SoldCompany, 'payAt'> {
  cases: readonly ExitCase[]
}

/** What each holder gets of each exit. */
export function ExitProceeds({ cases, payAt }: ExitProceedsProps) {
  const { short, money } = useMoney()
  const { figure } = useNotation()
  const lines = useMemo(() => {
    // A line starts with a zero for each case, as a case may have no result or leave the holder
    // out: with three cases and 50 paid in the second alone, it reads 0, 50, 0. Name and shares
    // come from the first case that lists the holder.
    const found = new Map<string, Line>()
    for (const [i, { exitValuation }] of cases.entries()) {
      for (const { id, name, shares, payout } of payAt(exitValuation)?.payouts ?? []) {
        const line = found.get(id) ?? { id, name, shares, paid: cases.map(() => 0) }
        line.paid[i] = payout
        found.set(id, line)
      }
    }
    // Ranks by what the last case pays, which is the dearest exit when the cases come by rising
    // price, as ExitModelling passes them.
    return [...found.values()].sort((a, b) => (b.paid.at(-1) ?? 0) - (a.paid.at(-1) ?? 0))
  }, [cases, payAt])
  const columns = useMemo(
    (): Column<Line>[] => [
      { id: 'name', header: 'Holder', sort: (row) => row.name, cell: (row) => row.name },
      {
        id: 'shares',
        header: 'Shares',
        align: 'right',
        width: 120,
        sort: (row) => row.shares,
        cell: (row) => figure(row.shares),
      },
      ...cases.map(
        ({ id, label }, i): Column<Line> => ({
          id,
          header: label,
          align: 'right',
          width: 130,
          sort: (row) => row.paid[i] ?? 0,
          cell: (row) => <span title={money(row.paid[i] ?? 0)}>{short(row.paid[i] ?? 0)}</span>,
        }),
      ),
    ],
    [cases, short, money, figure],
  )
  return (
    <Section title="Who gets what">
      <DataTable
        label="Proceeds"
        columns={columns}
        rows={lines}
        rowId={(row) => row.id}
        empty={null}
      />
    </Section>
  )
}
