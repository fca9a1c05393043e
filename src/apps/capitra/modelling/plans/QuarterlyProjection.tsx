/*
 * Shows a plan's quarters as a table and offers to draft them when there are none. The editor hook
 * supplies the stored rows, which are sorted and given their growth before the table sees them.
 * Two dialogs can open from here: the hook's own for a single quarter, and the one that works out
 * eight at once.
 */
import { useMemo, useState } from 'react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { useMoney } from '../../parts/money.ts'
import { useEntryEditor } from '../../parts/useEntryEditor.tsx'
import { PlanStartDialog } from './PlanStartDialog.tsx'
import type { plans } from './plans.ts'
import { inOrder, type PlanQuarter, quarterLabel } from './quarters.ts'
import { growthOf } from './scenarioMetrics.ts'

/**
 * The growth is derived for display and is not part of the stored record.
 */
type Quarter = PlanQuarter & { growth?: number }

/** A plan's quarters, each with what it grows on the one before. */
export function QuarterlyProjection({ register }: { register: (typeof plans)['base'] }) {
  const { rows, query, add, edit, commandsOf, emptyState, dialog } = useEntryEditor(register)
  const { short } = useMoney()
  const [isStarting, setIsStarting] = useState(false)
  const { figure } = useNotation()
  // Sorting has to come first, because growth compares each row with its neighbour and the stored
  // rows may be in another order.
  const quarters = useMemo(
    () =>
      inOrder(rows).map((row, i, all): Quarter => {
        const before = all[i - 1]
        // The first quarter has nothing to compare with and stays without growth, so its cell
        // shows the revenue alone.
        return before ? { ...row, growth: growthOf(row.arr, before.arr) } : row
      }),
    [rows],
  )
  const columns = useMemo((): Column<Quarter>[] => {
    const right = { align: 'right' as const, width: 120 }
    // A count of 0 is a real figure and is shown; only a missing one becomes a dash.
    const count = (value: number | undefined) => (value === undefined ? '—' : figure(value))
    return [
      { id: 'quarter', header: 'Quarter', width: 100, cell: (row) => quarterLabel(row.quarter) },
      {
        ...right,
        id: 'arr',
        header: 'ARR',
        width: 160,
        // Colour and plus sign go by the growth before rounding. A minus comes with the number
        // itself, and zero is coloured like a decline.
        cell: ({ arr, growth }) => (
          <>
            {growth !== undefined && (
              <span className={growth > 0 ? 'text-success text-xs' : 'text-destructive text-xs'}>
                {growth > 0 && '+'}
                {figure(Math.round(growth))}%
              </span>
            )}{' '}
            {short(arr)}
          </>
        ),
      },
      { ...right, id: 'mrr', header: 'MRR', cell: ({ arr }) => short(Math.round(arr / 12)) },
      {
        ...right,
        id: 'burn',
        header: 'Burn',
        // Burn is net, so it can be negative when more comes in than goes out. Only actual
        // spending is coloured.
        cell: ({ burn }) => (
          <span className={burn > 0 ? 'text-destructive' : ''}>{short(burn)}</span>
        ),
      },
      { ...right, id: 'cash', header: 'Cash', cell: ({ cashBalance }) => short(cashBalance) },
      { ...right, id: 'team', header: 'Team', cell: ({ headcount }) => count(headcount) },
      { ...right, id: 'customers', header: 'Customers', cell: ({ customers }) => count(customers) },
    ]
  }, [short, figure])
  // The table gets undefined rows until the query has data, which keeps loading apart from a plan
  // that is empty.
  return (
    <Section
      title="Quarter by quarter"
      actions={add.available && <CommandButton command={add} variant="default" />}
    >
      <DataTable
        label="Quarters"
        columns={columns}
        rows={query.data && quarters}
        query={query}
        rowId={(row) => row.id}
        onOpen={edit as ((row: Quarter) => void) | undefined}
        rowCommands={(row) => commandsOf(row as never)}
        empty={emptyState({
          label: 'Work out eight quarters',
          // Opens the start dialog, which is mounted only while in use, so each opening begins
          // with fresh figures.
          onClick: () => setIsStarting(true),
        })}
      />
      {dialog}
      {isStarting && <PlanStartDialog register={register} onClose={() => setIsStarting(false)} />}
    </Section>
  )
}
