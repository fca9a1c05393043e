/*
 * Renders the strip of text and controls that reports on the open sheet. Row data, save failures
 * and view state come from `useSheet`, while the summary row's state and the error count arrive as
 * props. Nothing is stored here: a click calls `toggleVisible` or `setViewMode`, and the pressed
 * look follows once the owner of that state passes back a new value.
 */
import { CircleAlert, CloudUpload, Rows3, Rows4, Sigma } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { useSheet } from '../workbook/useSheet.ts'
import type { Summary } from './SummaryRow.tsx'

/**
 * Makes the plural by adding "s", so pass only nouns that work that way: 1 gives "1 row", while 0
 * and 2 give "0 rows" and "2 rows".
 */
const counted = (count: number, one: string) =>
  `${writeFigure(count)} ${count === 1 ? one : `${one}s`}`

interface SheetStatusBarProps {
  summary: Summary
  /**
   * Left out, it counts as 0, and the error segment is not drawn.
   */
  validationErrorCount?: number
}

/** How many rows and cells, what is wrong, and how dense the grid is. */
export function SheetStatusBar({ summary, validationErrorCount = 0 }: SheetStatusBarProps) {
  const { data, view } = useSheet()
  const { viewMode, setViewMode, selectedCount, selectedFigures, filteredRows } = view
  // Compares lengths only, so a filter that every row passes adds no total. With 12 of 90 rows
  // left, a fully loaded sheet reads "12 rows of 90".
  const isFiltered = filteredRows.length < data.rows.length
  return (
    <div className="flex h-8 shrink-0 items-center gap-2 border-t px-3 text-muted-foreground text-xs">
      <span className="tabular-nums">
        {data.isComplete ? counted(filteredRows.length, 'row') : 'Loading rows…'}
        {isFiltered && ` of ${writeFigure(data.rows.length)}`}
      </span>
      {selectedCount > 0 && (
        <span className="tabular-nums">• {counted(selectedCount, 'cell')} selected</span>
      )}
      {selectedFigures && <span className="tabular-nums">• {selectedFigures}</span>}
      {validationErrorCount > 0 && (
        <span className="flex items-center gap-1 text-destructive">
          <CircleAlert aria-hidden className="size-3.5" />
          {counted(validationErrorCount, 'error')}
        </span>
      )}
      {data.failure && (
        <Tooltip content={data.failure}>
          <span role="status" className="flex items-center gap-1 text-warning">
            <CloudUpload aria-hidden className="size-3.5" /> Not saved yet, trying again
          </span>
        </Tooltip>
      )}
      <span className="ml-auto" />
      <Tooltip delay={300} content={summary.visible ? 'Hide summary row' : 'Show summary row'}>
        <Button
          variant="ghost"
          size="sm"
          aria-pressed={summary.visible}
          aria-label="Summary"
          onClick={summary.toggleVisible}
          className={cn('h-6', summary.visible && 'bg-accent')}
        >
          <Sigma aria-hidden /> {summary.visible && 'Summary'}
        </Button>
      </Tooltip>
      {(['comfortable', 'compact'] as const).map((mode) => (
        <IconButton
          key={mode}
          icon={mode === 'comfortable' ? Rows3 : Rows4}
          label={mode === 'comfortable' ? 'Comfortable' : 'Compact'}
          size="icon-sm"
          aria-pressed={viewMode === mode}
          onClick={() => setViewMode(mode)}
          className={cn('size-6', viewMode === mode && 'bg-accent text-foreground')}
        />
      ))}
    </div>
  )
}
