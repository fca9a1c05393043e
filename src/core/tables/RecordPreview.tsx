import { FileSpreadsheet } from 'lucide-react'
import { useMemo } from 'react'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { writeDay } from '#core/ui/dayText.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { pageWriters, writeMoment } from '#core/ui/notation.ts'
import type { TableField } from '#lib/tables/fields.ts'
import type { ReadRecords, TableRecord } from '#lib/tables/records.ts'
import { plural } from '#lib/text.ts'
import { ProblemList } from './ProblemList.tsx'

/** As many decimals for a whole column as its figures need. */
function figures(values: unknown[]): (value: unknown) => string {
  const decimals = values.map((value) => String(value ?? '').split('.')[1]?.length ?? 0)
  const digits = Math.min(Math.max(0, ...decimals), 10)
  const { format } = new Intl.NumberFormat(pageWriters().locale, {
    minimumFractionDigits: digits,
    maximumFractionDigits: Math.max(digits, 10),
  })
  return (value) => (typeof value === 'number' ? format(value) : '')
}

/** A moment, or the day alone where the file says no more. */
const writeAt = (at: string) => (at.length > 10 ? writeMoment(at) : at && writeDay(at))

interface RecordPreviewProps<Field extends TableField> {
  fields: readonly Field[]
  /** Nothing while the rows are being read. */
  read: ReadRecords<Field> | undefined
  /** Beside the fields, what the app knows of each row: new, changed, a duplicate. */
  columns?: Column<TableRecord<Field>>[]
}

/** What will be imported, as it was understood, and above it the rows that can't be read. */
export function RecordPreview<Field extends TableField>({
  fields,
  columns: more,
  read,
}: RecordPreviewProps<Field>) {
  const columns = useMemo((): Column<TableRecord<Field>>[] => {
    const isFilled = ({ key }: Field) =>
      read?.records.some(({ values }) => (values[key as Field['key']] ?? '') !== '')
    const shown = fields.filter((field, i) => i === 0 || isFilled(field))
    const [first, ...others] = shown.map(({ key, label, kind }, i): Column<TableRecord<Field>> => {
      const fieldOf = ({ values }: TableRecord<Field>) => values[key as Field['key']]
      const shownAs =
        kind === 'number'
          ? figures(read?.records.slice(0, 500).map(fieldOf) ?? [])
          : kind === 'day'
            ? (day: unknown) => (day ? writeDay(String(day)) : '')
            : kind === 'moment'
              ? (at: unknown) => writeAt(String(at ?? ''))
              : String
      return {
        id: key,
        header: label,
        ...(i === 0 && { minWidth: 200 }),
        align: kind === 'number' ? 'right' : 'left',
        sort: (record) => fieldOf(record) as string | number | null,
        cell: (record) => shownAs(fieldOf(record) ?? ''),
      }
    })
    const row: Column<TableRecord<Field>> = {
      id: 'row',
      header: 'Row',
      width: 72,
      align: 'right',
      sort: ({ row: number }) => number,
      cell: ({ row: number }) => <span className="text-muted-foreground">{number}</span>,
    }
    return [row, ...(first ? [first] : []), ...(more ?? []), ...others]
  }, [fields, more, read])
  const problems = read?.problems ?? []
  const left = new Set(problems.map(({ row }) => row)).size
  return (
    <>
      <ProblemList
        title={`${plural(left, 'row')} can't be read`}
        description="They are left out. Correct them in the file and choose it again, or go on without them."
        problems={problems}
        className="shrink-0"
      />
      <DataTable
        label="Rows to import"
        columns={columns}
        rows={read?.records}
        rowId={rowId}
        fill
        empty={<EmptyState icon={FileSpreadsheet} title="No row of this sheet can be imported" />}
      />
    </>
  )
}

const rowId = ({ row }: { row: number }) => String(row)
