import { ChartColumn, Copy, Ellipsis, Pencil, Plus, Sparkles, Trash2 } from 'lucide-react'
import { useMemo, useRef, useState } from 'react'
import { write } from '#core/data/write.ts'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { type ChartConfig, readChartConfig } from '#lib/charts/chartConfig.ts'
import { type ChartSuggestion, suggestCharts } from '#lib/charts/suggestCharts.ts'
import type { SheetDialogProps } from '../workbook/sheetParts.ts'
import { useSheet } from '../workbook/useSheet.ts'
import { ChartDialog } from './ChartDialog.tsx'
import { ChartPictureItems } from './ChartPictureItems.tsx'
import { type ChartData, ChartPreview, ChartRenderer } from './ChartRenderer.tsx'
import { type SheetChart, useSheetCharts } from './useSheetCharts.ts'

type Actions = ReturnType<typeof useSheetCharts>

const changes = ['gridmere_charts'] as const

/** The open tab's charts, and some that it lends itself to: one press keeps them. */
export default function ChartsPanel({ onClose }: SheetDialogProps) {
  const { data, databaseId, tab, canEdit } = useSheet()
  const { rows, properties, linked } = data
  const actions = useSheetCharts(databaseId)
  const { charts, isLoading, error } = actions
  const [editing, setEditing] = useState<SheetChart | 'new'>()
  const suggestions = useMemo(
    () =>
      canEdit
        ? suggestCharts(properties, rows).filter(
            ({ name }) => !charts.some((chart) => chart.name === name),
          )
        : [],
    [canEdit, properties, rows, charts],
  )
  const create = (name: string, config: ChartConfig) =>
    write({
      run: () => actions.createChart({ name, config }),
      changes,
      failure: 'Failed to save chart',
    })
  const save = (name: string, config: ChartConfig) => {
    const stored =
      editing === 'new' || !editing
        ? create(name, config)
        : write({
            run: () => actions.updateChart({ chartId: editing.id, name, config }),
            changes,
            failure: 'Failed to save chart',
          })
    return stored.then(
      () => true,
      () => false,
    )
  }
  const source = { rows, properties, linked }

  return (
    <Dialog
      open
      onOpenChange={onClose}
      size="xl"
      title="Charts"
      description={`Drawn from all rows of ${tab.tab_name || 'this table'}, and up to date at all times`}
    >
      <DialogBody className="h-[min(40rem,74vh)] gap-5 pb-5">
        {error && charts.length === 0 ? (
          <LoadFailure error={error} onRetry={actions.refetch} className="m-auto" />
        ) : isLoading ? (
          <div className="grid grid-cols-2 gap-3">
            <Skeleton className="h-64" />
            <Skeleton className="h-64" />
          </div>
        ) : (
          <>
            {charts.length > 0 && (
              <ul aria-label="Charts" className="grid grid-cols-2 gap-3">
                {charts.map((chart) => (
                  <ChartCard
                    key={chart.id}
                    chart={chart}
                    source={source}
                    actions={actions}
                    canEdit={canEdit}
                    onEdit={() => setEditing(chart)}
                  />
                ))}
              </ul>
            )}
            {charts.length === 0 && suggestions.length === 0 && (
              <EmptyState
                icon={ChartColumn}
                title="No charts yet"
                description="A chart sums up the rows of this table."
                className="m-auto"
              />
            )}
            {canEdit && (
              <Button variant="outline" onClick={() => setEditing('new')} className="self-start">
                <Plus aria-hidden /> New chart
              </Button>
            )}
            {suggestions.length > 0 && (
              <section>
                <h3 className="mb-2 flex items-center gap-1.5 font-medium">
                  <Sparkles aria-hidden className="size-4 text-primary" /> Ready to use
                </h3>
                <ul className="grid grid-cols-2 gap-3">
                  {suggestions.map((suggestion) => (
                    <SuggestionCard
                      key={suggestion.name}
                      suggestion={suggestion}
                      source={source}
                      onAdd={() => create(suggestion.name, suggestion.config)}
                    />
                  ))}
                </ul>
              </section>
            )}
          </>
        )}
      </DialogBody>
      <ChartDialog
        {...source}
        open={editing !== undefined}
        onOpenChange={(open) => !open && setEditing(undefined)}
        editingChart={editing === 'new' ? undefined : editing}
        onSave={save}
      />
    </Dialog>
  )
}

interface ChartCardProps {
  chart: SheetChart
  source: ChartData
  actions: Actions
  canEdit: boolean
  onEdit: () => void
}

function ChartCard({ chart, source, actions, canEdit, onEdit }: ChartCardProps) {
  const drawing = useRef<HTMLDivElement>(null)
  const config = useMemo(() => readChartConfig(chart.config), [chart.config])
  const remove = async () => {
    const agreed = await confirm({
      title: `Delete “${chart.name}”?`,
      description: 'The rows that it shows stay as they are.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (!agreed) return
    await write({
      run: () => actions.deleteChart(chart.id),
      changes,
      failure: 'Failed to delete chart',
    })
  }
  return (
    <li className="flex h-72 min-w-0 flex-col rounded-lg border bg-card p-3">
      <div className="mb-2 flex items-center gap-1">
        <h3 title={chart.name} className="min-w-0 flex-1 truncate font-medium">
          {chart.name}
        </h3>
        {canEdit && <IconButton icon={Pencil} size="icon-sm" label="Edit chart" onClick={onEdit} />}
        <DropdownMenu
          align="end"
          trigger={
            <IconButton icon={Ellipsis} size="icon-sm" label={`Actions for ${chart.name}`} />
          }
        >
          <ChartPictureItems chart={drawing} name={chart.name} />
          {canEdit && (
            <>
              <MenuSeparator />
              <MenuItem
                icon={Copy}
                onClick={() =>
                  void write({
                    run: () => actions.duplicateChart(chart.id),
                    changes,
                    failure: 'Failed to duplicate chart',
                  })
                }
              >
                Duplicate
              </MenuItem>
              <MenuItem icon={Trash2} destructive onClick={() => void remove()}>
                Delete
              </MenuItem>
            </>
          )}
        </DropdownMenu>
      </div>
      <div ref={drawing} className="min-h-0 flex-1 bg-card">
        <ChartPreview {...source} config={config} />
      </div>
    </li>
  )
}

interface SuggestionCardProps {
  suggestion: ChartSuggestion
  source: ChartData
  onAdd: () => Promise<unknown>
}

function SuggestionCard({ suggestion: { name, config }, source, onAdd }: SuggestionCardProps) {
  return (
    <li className="group relative flex h-56 min-w-0 flex-col rounded-lg border border-dashed bg-card p-3 transition-colors hover:border-input">
      <div className="mb-2 flex h-7 items-center gap-2">
        <h4 className="min-w-0 flex-1 truncate font-medium">{name}</h4>
        <Button size="sm" variant="secondary" aria-label={`Add ${name}`} onClick={onAdd}>
          <Plus aria-hidden /> Add
        </Button>
      </div>
      <div className="pointer-events-none min-h-0 flex-1">
        <ChartRenderer {...source} config={config} />
      </div>
    </li>
  )
}
