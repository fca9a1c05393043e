import { timeOf } from '#core/views/rowDates.ts'
import { formatDay } from '#core/views/spans.ts'
import { findOption, isEmptyCell } from '#lib/databases/model.ts'
import { cellText } from '#lib/databases/propertyTypes.ts'
import { readLocalDay } from '#lib/formula/values.ts'
import { TagChip } from '../../pages/tags/TagChip.tsx'
import type { PropertyRecord } from '../tableRecords.ts'

/** A date in words, with its time where it has one; an unreadable one as it is stored. */
function dateText(property: PropertyRecord, value: unknown): string {
  const day = readLocalDay(value)
  if (!day) return String(value)
  const text = formatDay(day, { month: 'short', day: 'numeric', year: 'numeric' })
  const time = timeOf(property, value)
  return time ? `${text} ${time}` : text
}

/** One cell in the preview of an event. */
export function PreviewValue({ property, value }: { property: PropertyRecord; value: unknown }) {
  if (isEmptyCell(value)) return <span className="text-muted-foreground">—</span>
  const { type } = property
  if (type === 'checkbox') return value === true ? '✓ Yes' : '✗ No'
  if (type === 'date') return dateText(property, value)
  if (type === 'select' || type === 'multiselect') {
    const options = [value].flat().flatMap((each) => findOption(property, each) ?? [])
    return (
      <span className="flex flex-wrap gap-1">
        {options.map(({ id, name, color }) => (
          <TagChip key={id} color={color}>
            <span className="truncate">{name}</span>
          </TagChip>
        ))}
      </span>
    )
  }
  return cellText(property, value)
}
