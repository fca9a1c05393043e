import { Calculator, Check, Paperclip, Sigma, Star } from 'lucide-react'
import type { ReactNode } from 'react'
import { writeFigure } from '#core/ui/notation.ts'
import { formatDay } from '#core/views/spans.ts'
import {
  cellOf,
  type DatabaseRow,
  findOption,
  isEmptyCell,
  type LinkedTables,
  optionOf,
} from '#lib/databases/model.ts'
import { cellText } from '#lib/databases/propertyTypes.ts'
import { isFormulaDate, isFormulaError, readLocalDay } from '#lib/formula/values.ts'
import { clamp } from '#lib/number.ts'
import { readList } from '#lib/read.ts'
import { TagChip } from '../../pages/tags/TagChip.tsx'
import type { PropertyRecord } from '../tableRecords.ts'

interface CardValueProps {
  property: PropertyRecord
  row: DatabaseRow
  linked: LinkedTables
}

/** Chips beyond these are counted. */
const mostChips = 3

/** One cell in short, for a card or a line; nothing where there is nothing to say. */
export function CardValue({ property, row, linked }: CardValueProps): ReactNode {
  const value = cellOf(row, property.id)
  if (property.type === 'formula') return <CardFormulaValue value={value} />
  if (property.type === 'rollup') {
    return <CardRollupValue property={property} value={value} linked={linked} />
  }
  return <ListMetaValue property={property} value={value} linked={linked} />
}

interface ValueProps {
  property: PropertyRecord
  value: unknown
  linked: LinkedTables
}

const chip = (key: string, name: string, color: string) => (
  <TagChip key={key} color={color}>
    <span className="max-w-40 truncate">{name}</span>
  </TagChip>
)

function ListMetaValue({ property, value, linked }: ValueProps): ReactNode {
  if (isEmptyCell(value)) return null
  const { type } = property
  if (type === 'checkbox') {
    return value === true && <Check aria-label="Checked" className="size-4 text-success" />
  }
  if (type === 'select') {
    const option = findOption(property, value)
    return chip('', option?.name ?? String(value), option?.color ?? 'gray')
  }
  if (type === 'multiselect') {
    const values = readList(value)
    return (
      values.length > 0 && (
        <>
          {values.slice(0, mostChips).map((each) => {
            const option = findOption(property, each)
            return chip(String(each), option?.name ?? String(each), option?.color ?? 'gray')
          })}
          {values.length > mostChips && <span>+{values.length - mostChips}</span>}
        </>
      )
    )
  }
  if (type === 'rating') {
    const stars = typeof value === 'number' ? Math.min(10, Math.floor(value)) : 0
    return (
      stars > 0 && (
        <span role="img" aria-label={`${value} stars`} className="flex">
          {Array.from({ length: stars }, (_, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a star is its number.
            <Star key={index} aria-hidden className="size-3 fill-warning text-warning" />
          ))}
        </span>
      )
    )
  }
  if (type === 'progress') {
    return typeof value === 'number' && `${Math.round(clamp(value, 0, 100))}%`
  }
  if (type === 'attachment') {
    const count = readList(value).length
    return (
      count > 0 && (
        <span className="flex items-center gap-0.5">
          <Paperclip aria-label="Attachments" className="size-3" /> {count}
        </span>
      )
    )
  }
  const text = cellText(property, value, linked)
  const isContact = type === 'url' || type === 'email' || type === 'phone'
  return (
    text && (
      <span className={isContact ? 'max-w-48 truncate text-primary' : 'max-w-48 truncate'}>
        {text}
      </span>
    )
  )
}

function CardRollupValue({ property, value, linked }: ValueProps) {
  if (!optionOf(property, 'aggregation')) return null
  return (
    <span className="flex min-w-0 items-center gap-1">
      <Sigma aria-hidden className="size-3 shrink-0" />
      <span className="truncate">{cellText(property, value, linked)}</span>
    </span>
  )
}

function formulaText(value: unknown): string {
  if (isEmptyCell(value)) return '—'
  const day = isFormulaDate(value) && readLocalDay(value)
  if (day) return formatDay(day, { month: 'short', day: 'numeric' })
  if (typeof value === 'number') return writeFigure(value)
  return typeof value === 'boolean' ? (value ? 'Yes' : 'No') : String(value)
}

function CardFormulaValue({ value }: { value: unknown }) {
  if (isFormulaError(value)) {
    return (
      <span title={value.message} className="text-destructive">
        Error
      </span>
    )
  }
  return (
    <span className="flex min-w-0 items-center gap-1">
      <Calculator aria-hidden className="size-3 shrink-0" />
      <span className="truncate">{formulaText(value)}</span>
    </span>
  )
}
