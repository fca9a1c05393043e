import { Field } from '#core/ui/Field.tsx'
import { Select } from '#core/ui/Select.tsx'
import {
  type ChartConfig,
  chartAggregations,
  type DateBucket,
  dateBuckets,
} from '#lib/charts/chartConfig.ts'
import { holdsDates } from '#lib/charts/chartValues.ts'
import type { DatabaseProperty, DatabaseRow } from '#lib/databases/model.ts'
import { ChartFilterEditor } from './ChartFilterEditor.tsx'
import { aggregationLabels, bucketLabels } from './chartTypes.ts'

export interface ChartTabProps {
  config: ChartConfig
  onChange: (change: Partial<ChartConfig>) => void
}

interface ChartDataTabProps extends ChartTabProps {
  rows: readonly DatabaseRow[]
  properties: readonly DatabaseProperty[]
}

const noColumn = '-'

/** Which columns and rows a chart is made of. */
export function ChartDataTab({ config, onChange, rows, properties }: ChartDataTabProps) {
  const { type, xAxis, yAxis } = config
  const isNumber = type === 'number'
  const columns = properties.map(({ id, name }) => ({ value: id, label: name }))
  const along = properties.find(({ id }) => id === xAxis.propertyId)
  const optional = (
    key: 'groupBy' | 'comparisonPropertyId' | 'sizeBy',
    label: string,
    none: string,
  ) => (
    <Field label={label}>
      <Select
        options={[{ value: noColumn, label: none }, ...columns]}
        value={config[key] || noColumn}
        onValueChange={(id) => onChange({ [key]: id === noColumn ? undefined : id })}
      />
    </Field>
  )
  return (
    <div className="flex flex-col gap-4">
      {!isNumber && (
        <Field label={type === 'pie' ? 'Slices' : 'X axis'}>
          <Select
            options={columns}
            value={xAxis.propertyId || null}
            placeholder="Select a column"
            onValueChange={(propertyId) => onChange({ xAxis: { ...xAxis, propertyId } })}
          />
        </Field>
      )}
      {!isNumber && along && holdsDates(along, rows) && (
        <DateGroupingSelect config={config} onChange={onChange} />
      )}
      <div className="grid grid-cols-2 gap-3">
        <Field label={isNumber ? 'Figure' : type === 'pie' ? 'Size' : 'Y axis'}>
          <Select
            options={columns}
            value={yAxis.propertyId || null}
            placeholder="Select a column"
            onValueChange={(propertyId) => {
              const isText = !['number', 'formula', 'rating', 'progress', 'rollup'].includes(
                properties.find(({ id }) => id === propertyId)?.type ?? '',
              )
              // Words can't be added up.
              const isNew = !yAxis.propertyId && isText && yAxis.aggregation === 'sum'
              onChange({ yAxis: { ...yAxis, propertyId, ...(isNew && { aggregation: 'count' }) } })
            }}
          />
        </Field>
        <Field label="Shown as">
          <Select
            options={chartAggregations.map((value) => ({ value, label: aggregationLabels[value] }))}
            value={yAxis.aggregation ?? 'sum'}
            onValueChange={(aggregation) => onChange({ yAxis: { ...yAxis, aggregation } })}
          />
        </Field>
      </div>
      {(type === 'bar' || type === 'line' || type === 'area') &&
        optional('groupBy', 'Split into series by', 'One series')}
      {type === 'scatter' && optional('sizeBy', 'Size of the points', 'All the same')}
      {isNumber && optional('comparisonPropertyId', 'Compare with', 'Nothing')}
      <ChartFilterEditor
        filters={config.filters ?? []}
        properties={properties}
        onChange={(filters) => onChange({ filters })}
      />
    </div>
  )
}

/** How many days go into one point. */
export function DateGroupingSelect({ config, onChange }: ChartTabProps) {
  const { dateBucket, dateBucketManual } = config
  const options = (['auto', ...dateBuckets] as const).map((value) => {
    const [label, description] = bucketLabels[value]
    return { value, label, detail: <span className="text-xs">{description}</span> }
  })
  return (
    <Field label="Date Grouping">
      <Select
        options={options}
        value={dateBucketManual && dateBucket ? dateBucket : 'auto'}
        onValueChange={(value) =>
          onChange(
            value === 'auto'
              ? { dateBucket: undefined, dateBucketManual: false }
              : { dateBucket: value as DateBucket, dateBucketManual: true },
          )
        }
      />
    </Field>
  )
}
