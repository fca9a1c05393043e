/*
 * Turns the description of a register into columns for the data table, and single stored values
 * into what people read. `registerColumns` makes a column of each field that the list may show;
 * its cell uses the field's own `cell` or else `shown`, and its sorting uses `sortBy` or else
 * `sortValue`. Where the register has statuses, one more column draws `EntryStatus`. Choices are
 * looked up through `choiceOf` for showing and sorting alike, so a column sorts by the label that
 * is read and not by the stored value.
 */
import { Badge, StatusBadge } from '#core/ui/Badge.tsx'
import type { Column } from '#core/ui/DataTable.tsx'
import type { Writers } from '#core/ui/notation.ts'
import { choiceOf, type Entry, type Register, type RegisterField, statusOf } from './register.ts'

const widths: Partial<Record<NonNullable<RegisterField<unknown>['kind']>, number>> = {
  email: 200,
  number: 110,
  decimal: 110,
  time: 90,
  money: 130,
  day: 120,
  moment: 170,
  wallTime: 170,
  flag: 90,
  choice: 140,
}

/** A stored value in words. */
export function shown<Row>(
  row: Row,
  { key, kind, choices, lost, currency = '', isPlain }: RegisterField<Row>,
  write: Writers,
) {
  const value = row[key]
  // Only these three count as empty: 0 and false go on, so that a flag can read "No".
  if (value === null || value === undefined || value === '') return null
  const text = String(value)
  const choice = choiceOf(choices, text)
  // A matching choice wins over the kind, and `lost` answers for a value that matches none.
  if (choice) return choice.tone ? <Badge tone={choice.tone}>{choice.label}</Badge> : choice.label
  if (lost) return lost
  switch (kind) {
    case 'day':
      return write.day(text.slice(0, 10))
    case 'moment':
    case 'wallTime':
      return write.moment(text)
    case 'time':
      return text.slice(0, 5)
    case 'number':
    case 'decimal':
      return isPlain ? text : write.figure(Number(value))
    case 'money':
      // `currency` is tried as a column first: "EUR" is no column of the row, so it is taken as
      // the currency itself.
      return write.money(Number(value), String(row[currency as keyof Row] ?? currency))
    case 'flag':
      return value ? 'Yes' : 'No'
    case 'tags':
      return (
        <span className="flex gap-1">
          {(value as string[]).map((tag) => (
            <Badge key={tag}>{tag}</Badge>
          ))}
        </span>
      )
    default:
      return text
  }
}

function sortValue<Row>(row: Row, { key, choices }: RegisterField<Row>) {
  const value = row[key]
  // Numbers stay numbers, since as text 10 would come before 9.
  if (typeof value === 'number') return value
  if (value === null || value === undefined) return null
  return choiceOf(choices, value)?.label ?? String(value)
}

/** The columns of a register's table: its fields, with the status after the first. */
export function registerColumns<Row extends Entry>(
  register: Register<Row>,
  write: Writers,
): Column<Row>[] {
  const { fields, statuses, isLong } = register
  // "more" passes this filter and becomes a hidden column; only false leaves a field out.
  const columns = fields
    .filter(({ list }) => list !== false)
    .map(
      (field): Column<Row> => ({
        id: field.key,
        header: field.label,
        width: field.width ?? widths[field.kind ?? 'text'],
        align: /number|decimal|money/.test(field.kind ?? '') ? 'right' : 'left',
        hidden: field.list === 'more',
        spare: field.spare,
        // The database knows an id, but not the name that it stands for.
        ...(!(isLong && field.choices && field.choices.length > 12) && {
          sort: field.sortBy ?? ((row: Row) => sortValue(row, field)),
        }),
        cell: (row) => (field.cell ? field.cell(row) : shown(row, field, write)),
      }),
    )
  if (!statuses) return columns
  const status: Column<Row> = {
    id: 'status',
    header: 'Status',
    width: 130,
    sort: (row) => statuses.values[statusOf(register, row)]?.label ?? statusOf(register, row),
    cell: (row) => <EntryStatus register={register} row={row} />,
  }
  // Title and days become title, status, days.
  return [...columns.slice(0, 1), status, ...columns.slice(1)]
}

/** Where an entry stands; a status that is not described reads as it is stored. */
export function EntryStatus<Row extends Entry>({
  register,
  row,
}: {
  register: Register<Row>
  row: Row
}) {
  const status = statusOf(register, row)
  const look = register.statuses?.values[status]
  return <StatusBadge tone={look?.tone}>{look?.label ?? status}</StatusBadge>
}
