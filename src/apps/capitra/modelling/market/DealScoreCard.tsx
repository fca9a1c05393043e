/*
 * Averages the scores of the rated factors into one number and lists each factor with its bar. One
 * editor hook supplies the rows, the commands and the dialog, so adding and editing work on the
 * same register that the average is taken from. Every factor weighs the same: 70, 80 and 85 give
 * 78.
 */
import { Bar } from '#core/ui/Bar.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { chartColor } from '#core/ui/chartColor.ts'
import { Panel } from '#core/ui/Panel.tsx'
import { mean } from '#lib/number.ts'
import { useEntryEditor } from '../../parts/useEntryEditor.tsx'
import { dealFactors } from './benchmarks.ts'

/** How good a deal the round is, by whatever its founders rate. */
export function DealScoreCard() {
  // With no rows the empty state takes the place of the average, so `mean` is not asked about an
  // empty list, and the header leaves out its add button. The dialog is rendered outside that
  // choice because both states need it.
  const { rows, add, menuOf, emptyState, dialog } = useEntryEditor(dealFactors)
  return (
    <Panel
      title="Deal Score"
      aside={rows.length > 0 && add.available && <CommandButton command={add} size="sm" />}
    >
      {rows.length === 0 ? (
        emptyState()
      ) : (
        <div className="flex flex-wrap items-center gap-x-8 gap-y-4">
          <p className="font-semibold text-4xl tabular-nums">
            {Math.round(mean(rows.map(({ score }) => score)))}
            <span className="font-normal text-base text-muted-foreground">/100</span>
          </p>
          <ul className="grid min-w-64 flex-1 grid-cols-1 gap-x-6 gap-y-2 @2xl/view:grid-cols-2">
            {rows.map((row, i) => (
              <li key={row.id} className="grid grid-cols-[1fr_auto_auto] items-center gap-x-2">
                <span className="truncate">{row.factor}</span>
                <span className="tabular-nums">{row.score}</span>
                {menuOf(row)}
                <Bar
                  fraction={row.score / 100}
                  color={chartColor(i)}
                  className="col-span-2 h-1.5"
                />
              </li>
            ))}
          </ul>
        </div>
      )}
      {dialog}
    </Panel>
  )
}
