/*
 * Shows a chart's labels and series as an editable table, with controls for its type, size and
 * colours. It keeps no state of its own: every edit builds a new ChartData from the props and
 * hands it to onDataChange, and the table follows once the new data comes back as a prop. A pasted
 * table takes the same path after being read against the present data.
 */
import { Plus, X } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Select } from '#core/ui/Select.tsx'
import { readTabs } from '#lib/databases/clipboard.ts'
import { readPasted } from '../editor/clipboard.ts'
import { type ChartData, chartPalette } from '../elements/chartData.ts'
import type { DeckTheme } from '../model/theme.ts'
import { DraftInput, FigureInput } from './ControlFields.tsx'
import { DeckColorPicker } from './DeckColorPicker.tsx'

interface ChartDataEditorProps {
  chartType: string
  data: ChartData
  theme: DeckTheme
  onTypeChange: (type: string) => void
  onDataChange: (data: ChartData) => void
}

const types = ['bar', 'line', 'area', 'pie', 'donut'].map((value) => ({
  value,
  label: value[0]!.toUpperCase() + value.slice(1),
}))

/** The figures of a chart as a small table. */
export function ChartDataEditor(props: ChartDataEditorProps) {
  const { chartType, data, theme, onTypeChange, onDataChange } = props
  // A figure belongs to the label at the same index. A series may hold fewer values than there are
  // labels, and the missing ones are shown as 0.
  const { labels, datasets } = data
  // Merges the change into one series and passes the others on as they are. It starts from the
  // data of this render, so two calls in a row would lose the first change.
  const changeSet = (at: number, change: Partial<ChartData['datasets'][number]>) =>
    onDataChange({
      ...data,
      datasets: datasets.map((set, i) => (i === at ? { ...set, ...change } : set)),
    })
  // The buttons keep labels and series in step. Removing a row cuts the same index from every
  // series, and adding one first fills short series with zeros: with three labels, the values [5]
  // become [5, 0, 0, 0]. At least one row and one series remain, and the button for more series
  // stops at eight. Pie and donut charts get no colour per series.
  return (
    <div className="flex flex-col gap-3">
      <Field label="Chart">
        <Select options={types} value={chartType} onValueChange={onTypeChange} />
      </Field>
      <div
        className="overflow-x-auto"
        onPaste={(event) => {
          const text = event.clipboardData.getData('text/plain')
          // Only text with a tab or line break that is followed by something more counts as a
          // table. A single cell copied with its closing line break, such as "5\n", is pasted into
          // the field as usual.
          if (!/[\t\n]./.test(text)) return
          // Comes before the reading, so text that looks like a table but can't be used is not
          // dropped into the field as raw text either.
          event.preventDefault()
          const pasted = readPasted(readTabs(text), data)
          if (!pasted) return // What is open in a field would be written over it.
          ;(document.activeElement as HTMLElement).blur()
          // Called after the blur, so that the pasted table is reported last and stands over a
          // draft the field may have handed in.
          onDataChange(pasted)
        }}
      >
        <table className="w-full border-separate border-spacing-1">
          <thead>
            <tr>
              <td />
              {datasets.map((set, i) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: series have an order and no names of their own
                <td key={i} className="min-w-20">
                  <DraftInput
                    aria-label={`Name of series ${i + 1}`}
                    value={set.label}
                    onChange={(label) => changeSet(i, { label })}
                  />
                </td>
              ))}
            </tr>
          </thead>
          <tbody>
            {labels.map((label, row) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: categories have an order and no names of their own
              <tr key={row}>
                <td className="min-w-20">
                  <DraftInput
                    aria-label={`Label ${row + 1}`}
                    value={label}
                    onChange={(text) => onDataChange({ ...data, labels: labels.with(row, text) })}
                  />
                </td>
                {datasets.map((set, i) => (
                  // biome-ignore lint/suspicious/noArrayIndexKey: series have an order and no names of their own
                  <td key={i}>
                    <FigureInput
                      aria-label={`${label}, ${set.label}`}
                      value={set.values[row] ?? 0}
                      onChange={(value) => {
                        // Without a figure to store, the old one stays in the data.
                        if (value === undefined) return
                        // Brings the series to the length of the labels first, because with()
                        // throws for an index past the end. With four labels, values [5, 7] and a
                        // 9 typed in the last row, the result is [5, 7, 0, 9].
                        const values = labels.map((_, at) => set.values[at] ?? 0)
                        changeSet(i, { values: values.with(row, value) })
                      }}
                    />
                  </td>
                ))}
                <td>
                  <IconButton
                    icon={X}
                    size="icon-sm"
                    label={`Remove ${label}`}
                    disabled={labels.length < 2}
                    onClick={() =>
                      onDataChange({
                        labels: labels.toSpliced(row, 1),
                        datasets: datasets.map((set) => ({
                          ...set,
                          values: set.values.toSpliced(row, 1),
                        })),
                      })
                    }
                  />
                </td>
              </tr>
            ))}
          </tbody>
        </table>
      </div>
      <p className="text-muted-foreground text-xs">Cells copied from a table can be pasted here.</p>
      <div className="flex gap-2">
        <Button
          variant="outline"
          size="sm"
          onClick={() =>
            onDataChange({
              labels: [...labels, `${labels.length + 1}`],
              datasets: datasets.map((set) => ({
                ...set,
                values: [...labels.map((_, at) => set.values[at] ?? 0), 0],
              })),
            })
          }
        >
          <Plus aria-hidden /> Row
        </Button>
        <Button
          variant="outline"
          size="sm"
          disabled={datasets.length >= 8}
          onClick={() =>
            onDataChange({
              ...data,
              datasets: [
                ...datasets,
                {
                  label: `Series ${datasets.length + 1}`,
                  values: labels.map(() => 0),
                  color: chartPalette[datasets.length % chartPalette.length],
                },
              ],
            })
          }
        >
          <Plus aria-hidden /> Series
        </Button>
        {datasets.length > 1 && (
          <Button
            variant="ghost"
            size="sm"
            onClick={() => onDataChange({ ...data, datasets: datasets.slice(0, -1) })}
          >
            Remove last
          </Button>
        )}
      </div>
      {!['pie', 'donut'].includes(chartType) &&
        datasets.map((set, i) => (
          <DeckColorPicker
            // biome-ignore lint/suspicious/noArrayIndexKey: series have an order and no names of their own
            key={i}
            label={set.label || `Series ${i + 1}`}
            theme={theme}
            value={set.color ?? chartPalette[i % chartPalette.length]!}
            onChange={(color) => changeSet(i, { color })}
          />
        ))}
    </div>
  )
}
