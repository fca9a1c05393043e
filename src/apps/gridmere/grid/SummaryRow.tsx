import { useCallback, useEffect, useMemo, useReducer, useState } from 'react'
import { DropdownMenu, MenuChoice } from '#core/ui/Menu.tsx'
import { cellOf, isBlankRow } from '#lib/databases/model.ts'
import type { PropertyRecord, RowRecord } from '#lib/databases/sheetChange.ts'
import {
  computeSummary,
  formatSummaryValue,
  type SummaryAggregate,
  type SummaryKind,
  summaryKinds,
} from '#lib/databases/summaries.ts'
import { useSheet } from '../workbook/useSheet.ts'
import { numberWidth } from './gridView.ts'
import { rowHeights } from './SheetGrid.tsx'

/** The figures under the columns. Nothing is worked out while they are hidden. */
export function useSummaryRow(properties: readonly PropertyRecord[], rows: readonly RowRecord[]) {
  const [visible, setVisible] = useState(false)
  const [columnFunctions, setFunctions] = useState<Readonly<Record<string, SummaryKind>>>({})
  const aggregates = useMemo(() => {
    const found: Record<string, SummaryAggregate> = {}
    if (!visible) return found
    const begun = rows.filter((row) => !isBlankRow(row))
    for (const property of properties) {
      const kind = columnFunctions[property.id] ?? 'none'
      if (kind === 'none') continue
      const cells = begun.map((row) => cellOf(row, property.id))
      found[property.id] = computeSummary(kind, cells, property)
    }
    return found
  }, [visible, properties, rows, columnFunctions])
  const setColumnFunction = useCallback(
    (id: string, kind: SummaryKind) => setFunctions((held) => ({ ...held, [id]: kind })),
    [],
  )
  return {
    visible,
    setVisible,
    toggleVisible: () => setVisible((now) => !now),
    aggregates,
    columnFunctions,
    setColumnFunction,
  }
}

export type Summary = ReturnType<typeof useSummaryRow>

const always: SummaryKind[] = ['none', 'count', 'count_values', 'count_empty', 'count_unique']
const shares: SummaryKind[] = ['percent_empty', 'percent_filled']

function kindsFor({ type }: PropertyRecord): SummaryKind[] {
  if (type === 'date') return [...always, 'min', 'max', ...shares]
  const isNumeric = ['number', 'rating', 'progress', 'formula', 'rollup'].includes(type)
  return isNumeric ? [...always, 'sum', 'avg', 'min', 'max', ...shares] : [...always, ...shares]
}

/** One figure per column, in line with the grid above it however it is scrolled. */
export function SummaryRow({ aggregates, columnFunctions, setColumnFunction }: Summary) {
  const { data, view, grid } = useSheet()
  const [, follow] = useReducer((count: number) => count + 1, 0)
  useEffect(() => grid.current?.subscribe(follow), [grid])
  const layout = grid.current?.layout()
  const shown = layout?.columns.length
    ? layout.columns
    : data.properties.map(({ id }) => ({ id, width: 150, isPinned: false }))
  const cell = ({ id, width }: { id: string; width: number }) => {
    const property = data.properties.find((each) => each.id === id)
    if (!property) return null
    const aggregate = aggregates[id]
    const kind = columnFunctions[id] ?? 'none'
    return (
      <DropdownMenu
        key={id}
        side="top"
        trigger={
          <button
            type="button"
            aria-label={`Summary of ${property.name}`}
            style={{ width }}
            onFocus={() => grid.current?.revealColumn(id)}
            className="flex h-full shrink-0 items-center justify-end gap-1.5 border-r px-2.5 hover:bg-accent focus-visible:-outline-offset-2"
          >
            {aggregate ? (
              <>
                <span className="truncate text-2xs text-muted-foreground uppercase">
                  {summaryKinds[kind]}
                </span>
                <span className="truncate font-medium tabular-nums">
                  {formatSummaryValue(aggregate, property)}
                </span>
              </>
            ) : (
              <span className="text-muted-foreground/70 text-xs">Calculate</span>
            )}
          </button>
        }
      >
        <MenuChoice
          value={kind}
          onValueChange={(next) => setColumnFunction(id, next)}
          options={kindsFor(property).map((value) => ({ value, label: summaryKinds[value] }))}
        />
      </DropdownMenu>
    )
  }
  return (
    <div
      role="toolbar"
      aria-label="Column summaries"
      style={{ height: rowHeights[view.viewMode] + 4 }}
      className="flex shrink-0 overflow-hidden border-t bg-muted"
    >
      <div className="z-1 flex shrink-0 bg-muted">
        <div style={{ width: numberWidth }} className="shrink-0 border-r" />
        {shown.filter(({ isPinned }) => isPinned).map(cell)}
      </div>
      <div
        // The browser scrolls to a button that gets the focus; here the grid above does, and this follows.
        onScroll={({ currentTarget }) => {
          currentTarget.scrollLeft = 0
        }}
        className="min-w-0 flex-1 overflow-hidden"
      >
        <div
          className="flex h-full w-max"
          style={{ transform: `translateX(${-(layout?.scrollLeft ?? 0)}px)` }}
        >
          {shown.filter(({ isPinned }) => !isPinned).map(cell)}
        </div>
      </div>
    </div>
  )
}
