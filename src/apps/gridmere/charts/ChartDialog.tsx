import { useEffect, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { OptionCardPicker } from '#core/ui/OptionCardPicker.tsx'
import { TabPanel, Tabs } from '#core/ui/Tabs.tsx'
import {
  type ChartConfig,
  type ChartType,
  defaultChartConfig,
  isReadyToDraw,
  readChartConfig,
  withChartType,
} from '#lib/charts/chartConfig.ts'
import { ChartDataTab } from './ChartDataTab.tsx'
import { type ChartData, ChartPreview } from './ChartRenderer.tsx'
import { ChartStyleTab } from './ChartStyleTab.tsx'
import { chartKinds } from './chartTypes.ts'

interface ChartDialogProps extends ChartData {
  open: boolean
  onOpenChange: (open: boolean) => void
  /** Without one, a chart is made. */
  editingChart?: { name: string; config: ChartConfig }
  /** False keeps the dialog open: the chart was not saved. */
  onSave: (name: string, config: ChartConfig) => unknown
}

type Tab = 'type' | 'data' | 'style'

const tabs: { value: Tab; label: string }[] = [
  { value: 'type', label: 'Type' },
  { value: 'data', label: 'Data' },
  { value: 'style', label: 'Style' },
]

/** Makes or changes a chart, which is drawn while its settings are chosen. */
export function ChartDialog({
  open,
  onOpenChange,
  editingChart,
  onSave,
  ...data
}: ChartDialogProps) {
  const [name, setName] = useState('')
  const [config, setConfig] = useState(defaultChartConfig)
  const [tab, setTab] = useState<Tab>('type')
  useEffect(() => {
    if (!open) return
    setName(editingChart?.name ?? 'New Chart')
    setConfig(editingChart ? readChartConfig(editingChart.config) : defaultChartConfig)
    setTab('type')
  }, [open, editingChart])
  const change = (changes: Partial<ChartConfig>) => setConfig((held) => ({ ...held, ...changes }))
  const canSave = name.trim() !== '' && isReadyToDraw(config)

  return (
    <Dialog
      open={open}
      onOpenChange={onOpenChange}
      title={editingChart ? 'Edit Chart' : 'Create Chart'}
      size="xl"
    >
      <div className="grid h-[min(34rem,66vh)] min-h-0 grid-cols-[minmax(18rem,24rem)_minmax(0,1fr)] gap-5 px-5">
        <div className="flex min-h-0 flex-col gap-3">
          <Field label="Chart Name">
            <Input placeholder="Enter chart name..." value={name} onValueChange={setName} />
          </Field>
          <Tabs
            label="Chart settings"
            tabs={tabs}
            value={tab}
            onValueChange={setTab}
            className="flex-1"
          >
            <TabPanel value="type" className="overflow-y-auto px-0.5 pb-2">
              <ChartTypePicker
                value={config.type}
                onChange={(type) => setConfig(withChartType(config, type))}
              />
            </TabPanel>
            <TabPanel value="data" className="overflow-y-auto px-0.5 pb-2">
              <ChartDataTab
                config={config}
                onChange={change}
                rows={data.rows}
                properties={data.properties}
              />
            </TabPanel>
            <TabPanel value="style" className="overflow-y-auto px-0.5 pb-2">
              <ChartStyleTab config={config} onChange={change} />
            </TabPanel>
          </Tabs>
        </div>
        <section
          aria-label="Preview"
          className="flex min-h-0 min-w-0 flex-col gap-3 rounded-lg border bg-card p-4"
        >
          <h3 className="font-medium text-muted-foreground text-xs">Preview</h3>
          <div className="min-h-0 flex-1">
            <ChartPreview config={config} {...data} />
          </div>
        </section>
      </div>
      <DialogFooter>
        <DialogClose>Cancel</DialogClose>
        <Button
          disabled={!canSave}
          onClick={async () => {
            if ((await onSave(name.trim(), config)) !== false) onOpenChange(false)
          }}
        >
          {editingChart ? 'Update Chart' : 'Create Chart'}
        </Button>
      </DialogFooter>
    </Dialog>
  )
}

interface ChartTypePickerProps {
  value: ChartType
  onChange: (type: ChartType) => void
}

export function ChartTypePicker({ value, onChange }: ChartTypePickerProps) {
  return (
    <OptionCardPicker
      aria-label="Chart type"
      columns={3}
      centered
      options={chartKinds}
      value={value}
      onChange={onChange}
    />
  )
}
