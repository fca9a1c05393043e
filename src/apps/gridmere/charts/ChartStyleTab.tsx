import { cn } from '#core/ui/cn.ts'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import type { LegendPosition } from '#lib/charts/chartConfig.ts'
import { palettes } from '#lib/charts/palettes.ts'
import type { ChartTabProps } from './ChartDataTab.tsx'
import { CustomColorsEditor } from './CustomColorsEditor.tsx'

const legendPlaces: { value: LegendPosition; label: string }[] = [
  { value: 'bottom', label: 'Bottom' },
  { value: 'top', label: 'Top' },
  { value: 'left', label: 'Left' },
  { value: 'right', label: 'Right' },
  { value: 'none', label: 'None' },
]

/** How a chart looks. Only what its kind knows is offered. */
export function ChartStyleTab({ config, onChange }: ChartTabProps) {
  const { type, xAxis, yAxis, groupBy } = config
  const text = (key: 'title' | 'prefix' | 'suffix' | 'comparisonLabel', label: string) => (
    <Field label={label}>
      <Input
        value={config[key] ?? ''}
        onValueChange={(value) => onChange({ [key]: value || undefined })}
      />
    </Field>
  )
  const toggle = (
    key: 'showGrid' | 'showLegend' | 'showLabels' | 'stacked' | 'donut',
    label: string,
  ) => (
    <Switch
      label={label}
      checked={config[key] === true}
      onCheckedChange={(value) => onChange({ [key]: value })}
    />
  )
  if (type === 'number') {
    return (
      <div className="grid grid-cols-2 gap-3">
        <div className="col-span-2">{text('title', 'Heading')}</div>
        {text('prefix', 'Before the figure')}
        {text('suffix', 'After the figure')}
        <div className="col-span-2">{text('comparisonLabel', 'After the change')}</div>
      </div>
    )
  }
  const hasAxes = type !== 'pie'
  return (
    <div className="flex flex-col gap-4">
      <fieldset>
        <legend className="mb-1.5 font-medium">Colors</legend>
        <div className="grid grid-cols-2 gap-2">
          {palettes.map(({ key, label, colors }) => {
            const isOn = (config.colorScheme ?? 'default') === key && !config.customColors?.length
            return (
              <button
                key={key}
                type="button"
                aria-pressed={isOn}
                onClick={() => onChange({ colorScheme: key, customColors: [] })}
                className={cn(
                  'flex flex-col gap-1.5 rounded-md border bg-field px-2.5 py-2 text-left text-xs hover:border-input',
                  isOn && 'border-primary bg-primary-tint',
                )}
              >
                {label}
                <span aria-hidden className="flex h-2.5 w-full overflow-hidden rounded-full">
                  {colors.map((color) => (
                    <span key={color} style={{ background: color }} className="flex-1" />
                  ))}
                </span>
              </button>
            )
          })}
        </div>
      </fieldset>
      <CustomColorsEditor
        colors={config.customColors ?? []}
        onChange={(customColors) => onChange({ customColors })}
      />
      {type === 'bar' && (
        <SegmentedControl
          label="Direction of the bars"
          value={config.orientation ?? 'vertical'}
          onValueChange={(orientation) => onChange({ orientation })}
          options={[
            { value: 'vertical', label: 'Upright' },
            { value: 'horizontal', label: 'Sideways' },
          ]}
        />
      )}
      <div className="flex flex-col gap-2.5">
        {(type === 'bar' || type === 'area') && groupBy && toggle('stacked', 'Stack the series')}
        {type === 'pie' && toggle('donut', 'Ring')}
        {type === 'pie' && toggle('showLabels', 'Label the slices')}
        {hasAxes && toggle('showGrid', 'Grid lines')}
        {toggle('showLegend', 'Legend')}
      </div>
      {config.showLegend && (
        <SegmentedControl
          label="Place of the legend"
          value={config.legendPosition ?? 'bottom'}
          onValueChange={(legendPosition) => onChange({ legendPosition })}
          options={legendPlaces}
        />
      )}
      {hasAxes && (
        <div className="grid grid-cols-2 gap-3">
          <Field label="X caption">
            <Input
              value={xAxis.label ?? ''}
              onValueChange={(label) =>
                onChange({ xAxis: { ...xAxis, label: label || undefined } })
              }
            />
          </Field>
          <Field label="Y caption">
            <Input
              value={yAxis.label ?? ''}
              onValueChange={(label) =>
                onChange({ yAxis: { ...yAxis, label: label || undefined } })
              }
            />
          </Field>
          {type === 'scatter' && text('title', 'Name of the points')}
        </div>
      )}
    </div>
  )
}
