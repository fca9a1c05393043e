import { FileSpreadsheet } from 'lucide-react'
import { useMemo } from 'react'
import { Badge, StatusBadge } from '#core/ui/Badge.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { writeDay } from '#core/ui/dayText.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { useFigures } from '../../parts/useFigures.ts'
import { type EntityField, isFigure } from '../CorrectRecordDialog.tsx'
import { entityFields } from './entityFields.ts'
import type { PlannedRecord } from './planImport.ts'
import type { EntityKind } from './providerExports.ts'

export type AnyPlanned = PlannedRecord<Record<string, unknown>>

interface PlannedRecordsProps {
  kind: EntityKind
  label: string
  records: readonly AnyPlanned[]
  onDecide: (kind: EntityKind, row: number, decision: 'same' | 'new') => void
  onCorrect: (record: AnyPlanned) => void
}

const choices = [
  { value: 'new', label: 'Add as another' },
  { value: 'same', label: 'Is the same, skip' },
] as const

/** What will become of each record of a file. A press on one opens it for corrections. */
export function PlannedRecords({ kind, label, records, onDecide, onCorrect }: PlannedRecordsProps) {
  const { format } = useEquity()
  const { formatPrice } = useFigures()
  const columns = useMemo((): Column<AnyPlanned>[] => {
    const shown = (field: EntityField, value: unknown) => {
      if (value === null || value === undefined || value === '') return ''
      if (field.kind === 'count') return format.formatNumber(Number(value))
      if (field.kind === 'money') return formatPrice(Number(value))
      if (field.kind === 'times') return `${format.formatNumber(Number(value))}×`
      if (field.kind === 'day') return writeDay(String(value))
      return field.options?.find((option) => option.value === value)?.label ?? String(value)
    }
    const [name, ...others] = entityFields[kind].map(
      (field): Column<AnyPlanned> => ({
        id: field.key,
        header: field.label,
        align: isFigure(field.kind) ? 'right' : 'left',
        // Room for the value and the word beside it.
        ...(records.some(({ record }) => record.assumed.includes(field.key)) && { width: 180 }),
        sort: ({ record }) => record[field.key] as string | number | null,
        cell: ({ record }) => (
          <span className="inline-flex max-w-full items-center gap-1.5">
            <span className="truncate">{shown(field, record[field.key])}</span>
            {record.assumed.includes(field.key) && <Badge tone="warning">assumed</Badge>}
          </span>
        ),
      }),
    )
    const fate: Column<AnyPlanned> = {
      id: 'fate',
      header: 'Import',
      width: 230,
      hideable: false,
      sort: ({ is }) => ['unsure', 'new', 'dup'].indexOf(is),
      cell: ({ record, is, note }) =>
        is === 'unsure' || (is === 'new' && note) ? (
          <Select
            size="sm"
            aria-label={`Is this ${note}?`}
            options={[...choices]}
            value={is === 'unsure' ? null : 'new'}
            placeholder={`Is this ${note}?`}
            onValueChange={(decision) => onDecide(kind, record.row, decision)}
          />
        ) : (
          <span title={note}>
            <StatusBadge tone={is === 'new' ? 'primary' : 'neutral'}>
              {is === 'new' ? 'New' : `Skipped: ${note ?? 'already there'}`}
            </StatusBadge>
          </span>
        ),
    }
    return name ? [name, fate, ...others] : [fate]
  }, [kind, records, format, formatPrice, onDecide])

  return (
    <DataTable
      key={kind}
      label={label}
      columns={columns}
      rows={records}
      rowId={({ record }) => String(record.row)}
      onOpen={onCorrect}
      className="max-h-[34rem]"
      empty={<EmptyState icon={FileSpreadsheet} title={`The file has no ${label.toLowerCase()}`} />}
    />
  )
}
