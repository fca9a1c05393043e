/*
 * Shows the holders of the company in a table and their shares of it as a ring by type. WithEquity
 * hands over the equity, holderLines turns it into one line for each holder, and both the table
 * and the ring are made from those same lines, so they agree.
 */
import { ChartPie } from 'lucide-react'
import { useMemo } from 'react'
import { useNavigate } from 'react-router'
import { Avatar } from '#core/ui/Avatar.tsx'
import type { BarPart } from '#core/ui/Bar.tsx'
import { Legend } from '#core/ui/Bar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Panel } from '#core/ui/Panel.tsx'
import { holderType } from '#lib/equity/holders.ts'
import { capitalize } from '#lib/text.ts'
import { LookBadge } from '../../parts/marks.tsx'
import type { Look } from '../../parts/styles.ts'
import { hues } from '../../parts/styles.ts'
import { useFundraiseState } from '../../records/fundraise.ts'
import type { RoundEquity } from '../equity/roundEquity.ts'
import { WithEquity } from '../equity/WithEquity.tsx'
import { PartsRing } from '../PartsRing.tsx'
import { type HolderLine, type HolderVesting, holderLines } from './holderLines.ts'
import { VestingProgressBar } from './VestingProgressBar.tsx'

/** Who owns the company today, as the equity app keeps it. */
export default function CapTableView() {
  return <WithEquity>{(equity) => <Holders equity={equity} />}</WithEquity>
}

/**
 * Keys are in lower case, since a type is lowered before it is looked up here. Related types share
 * a hue on purpose of the table: investor, vc and angel are all blue.
 */
const typeHues: Record<string, keyof typeof hues> = {
  founder: 'emerald',
  investor: 'blue',
  vc: 'blue',
  angel: 'blue',
  pool: 'violet',
  option: 'violet',
  employee: 'violet',
  advisor: 'amber',
  safe: 'rose',
  note: 'rose',
}
/**
 * A type that isn't known still gets a readable badge: for "board_member" the underscore becomes a
 * blank, and the hue falls back to muted.
 */
const typeLook = (type: string): Look => ({
  label: holderType(type)?.label ?? capitalize(type.replaceAll('_', ' ')),
  ...hues[typeHues[type.toLowerCase()] ?? 'muted'],
})

const vestingCell = (vesting: HolderVesting | undefined) =>
  vesting ? <VestingProgressBar {...vesting} /> : '—'

function Holders({ equity }: { equity: RoundEquity }) {
  // A sample has no button to the equity app.
  const { isSample } = useFundraiseState()
  const { figure } = useNotation()
  const navigate = useNavigate()
  const lines = useMemo(() => holderLines(equity.capital, equity.today), [equity])
  // The number in the middle of the ring counts fully diluted shares.
  const { fullyDilutedShares: total } = equity.capital.table
  const parts = useMemo((): BarPart[] => {
    // Groups keep the order in which their types first appear in the lines, and the ring gives out
    // its colours by that order, as no part brings its own.
    const own = Map.groupBy(lines, ({ type }) => type)
    return [...own].map(([type, held]) => {
      // Adds up percentages, not shares: two founders with 40 and 20 make one part of 60.
      const value = held.reduce((sum, line) => sum + line.percent, 0)
      return { id: type, label: typeLook(type).label, value, text: `${figure(value, 1)}%` }
    })
  }, [lines, figure])
  // Kept until the notation changes, so the table doesn't get new columns at each render.
  const columns = useMemo(
    (): Column<HolderLine>[] => [
      {
        id: 'name',
        header: 'Holder',
        sort: (row) => row.name,
        cell: (row) => (
          <span className="flex items-center gap-2">
            <Avatar name={row.name} />
            <span className="truncate">{row.name}</span>
          </span>
        ),
      },
      {
        id: 'type',
        header: 'Type',
        width: 100,
        // Sorts by the stored type, which may differ from the label in the badge.
        sort: (row) => row.type,
        cell: (row) => <LookBadge look={typeLook(row.type)} />,
      },
      {
        id: 'shares',
        header: 'Shares',
        align: 'right',
        width: 105,
        // Sorting takes the plain number and the cell the written one; sorting by text would put
        // 1,000 before 200.
        sort: (row) => row.shares,
        cell: (row) => figure(row.shares),
      },
      {
        id: 'percent',
        header: 'Ownership',
        align: 'right',
        width: 105,
        sort: (row) => row.percent,
        // Two places here, against one in the ring, so small holders don't all read as the same
        // figure.
        cell: (row) => `${figure(row.percent, 2)}%`,
      },
      { id: 'vesting', header: 'Vesting', width: 140, cell: (row) => vestingCell(row.vesting) },
    ],
    [figure],
  )
  return (
    <div className="grid grid-cols-1 items-start gap-4 @4xl/view:grid-cols-[1fr_16rem]">
      <DataTable
        label="Holders"
        columns={columns}
        rows={lines}
        rowId={(row) => row.id}
        defaultSort={{ column: 'shares', direction: 'desc' }}
        empty={null}
      />
      <Panel title="Ownership" className="@4xl/view:order-last order-first">
        <PartsRing label="Ownership" parts={parts} size={180} strokeWidth={20}>
          <span className="font-semibold tabular-nums">{figure(total)}</span>
          <span className="text-muted-foreground text-xs">Total Shares</span>
        </PartsRing>
        <Legend parts={parts} />
        {!isSample && (
          <Button variant="outline" size="sm" onClick={() => navigate('/sharewick')}>
            <ChartPie aria-hidden />
            Change it in Sharewick
          </Button>
        )}
      </Panel>
    </div>
  )
}
