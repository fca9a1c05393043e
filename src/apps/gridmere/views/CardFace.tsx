import { Check, Star } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import { shadeOf } from '#core/ui/shades.ts'
import { CardTitle } from '#core/views/CardTitle.tsx'
import { formatNumberValue, numberFormat } from '#lib/databases/formatNumber.ts'
import {
  cellOf,
  type DatabaseProperty,
  type DatabaseRow,
  findOption,
  isEmptyCell,
  type LinkedTables,
} from '#lib/databases/model.ts'
import { cellText } from '#lib/databases/propertyTypes.ts'
import { clamp } from '#lib/number.ts'
import { CardCover } from './CardCover.tsx'

export function Chip({ color, children }: { color: string; children: string }) {
  return (
    <span
      style={{ background: `color-mix(in oklab, ${shadeOf(color)} 22%, transparent)` }}
      className="inline-block h-5 max-w-40 truncate rounded-sm px-1.5 text-foreground text-xs leading-5"
    >
      {children}
    </span>
  )
}

interface CardFaceProps {
  row: DatabaseRow
  title: DatabaseProperty | undefined
  properties: readonly DatabaseProperty[]
  linked: LinkedTables
  isSelected: boolean
  /** Names stand beside the values, where a card has the room. */
  hasNames?: boolean
  /** Choices that stand above the title. */
  tag?: DatabaseProperty | undefined
  /** The column with the picture across the top, and how that fills its frame. */
  cover?: DatabaseProperty | undefined
  coverFit?: string
}

/** A row on a card: its title, and below it whatever else is filled in. */
export function CardFace({
  row,
  title,
  properties,
  linked,
  isSelected,
  hasNames,
  tag,
  cover,
  coverFit = 'cover',
}: CardFaceProps) {
  const name = title && cellText(title, cellOf(row, title.id), linked)
  const filled = properties.filter(
    ({ id, type }) => !isEmptyCell(cellOf(row, id)) && (type !== 'checkbox' || cellOf(row, id)),
  )
  return (
    <div
      data-selected={isSelected || undefined}
      className={cn('rounded-md', isSelected && 'bg-selected ring-2 ring-primary')}
    >
      {cover && <CardCover cell={cellOf(row, cover.id)} fit={coverFit} />}
      <div className="flex flex-col gap-2 p-2.5">
        {tag && !isEmptyCell(cellOf(row, tag.id)) && (
          <div title={tag.name}>
            <CardValue property={tag} cell={cellOf(row, tag.id)} linked={linked} />
          </div>
        )}
        <CardTitle className="line-clamp-2 break-words font-medium">
          {name || <span className="text-muted-foreground">Untitled</span>}
        </CardTitle>
        {filled.length > 0 && (
          <dl
            className={cn(
              'gap-x-2 gap-y-1 text-muted-foreground text-xs',
              hasNames ? 'grid grid-cols-[5.5rem_minmax(0,1fr)]' : 'flex flex-wrap items-center',
            )}
          >
            {filled.map((property) => (
              <div key={property.id} className={hasNames ? 'contents' : 'min-w-0 max-w-full'}>
                <dt className={hasNames ? 'truncate leading-5' : 'sr-only'}>{property.name}</dt>
                <dd title={property.name} className="min-w-0 truncate text-foreground/80 leading-5">
                  <CardValue property={property} cell={cellOf(row, property.id)} linked={linked} />
                </dd>
              </div>
            ))}
          </dl>
        )}
      </div>
    </div>
  )
}

interface CardValueProps {
  property: DatabaseProperty
  cell: unknown
  linked: LinkedTables
}

function CardValue({ property, cell, linked }: CardValueProps) {
  const { type, name } = property
  if (type === 'select' || type === 'multiselect') {
    const options = [cell].flat().flatMap((each) => findOption(property, each) ?? [])
    return (
      <span className="flex flex-wrap gap-1">
        {options.map((option) => (
          <Chip key={option.id} color={option.color}>
            {option.name}
          </Chip>
        ))}
      </span>
    )
  }
  if (type === 'checkbox') {
    return (
      <span className="flex items-center gap-1">
        <Check aria-hidden className="size-3.5 text-success" /> {name}
      </span>
    )
  }
  if (type === 'rating' && typeof cell === 'number') {
    return (
      <span role="img" aria-label={`${cell} stars`} className="flex h-5 items-center">
        {Array.from({ length: Math.round(clamp(cell, 0, 10)) }, (_, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a star is its number.
          <Star key={index} aria-hidden className="size-3 fill-warning text-warning" />
        ))}
      </span>
    )
  }
  return type === 'number' && typeof cell === 'number'
    ? formatNumberValue(cell, numberFormat(property.options))
    : cellText(property, cell, linked)
}
