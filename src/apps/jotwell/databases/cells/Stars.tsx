import { Star } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import { type DatabaseProperty, optionOf } from '#lib/databases/model.ts'
import { clamp } from '#lib/number.ts'
import { readNumber } from '#lib/read.ts'

export const maxRatingOf = (property: DatabaseProperty): number =>
  clamp(readNumber(optionOf(property, 'maxRating'), 5), 1, 10)

/** The star that was pressed, counted from 1. */
export const pressedStar = (target: EventTarget): number | undefined =>
  Number((target as Element).closest?.('[data-star]')?.getAttribute('data-star')) || undefined

/** Where it can be changed, the stars up to the pointer are filled: see `data-editable` around it. */
export function Stars({ property, value }: { property: DatabaseProperty; value: unknown }) {
  const filled = typeof value === 'number' ? value : 0
  return (
    <span className="group/stars flex">
      {Array.from({ length: maxRatingOf(property) }, (_, index) => (
        <Star
          // biome-ignore lint/suspicious/noArrayIndexKey: a star is its number.
          key={index}
          role="img"
          data-star={index + 1}
          aria-label={index === 0 ? '1 star' : `${index + 1} stars`}
          className={cn(
            'size-4 pr-0.5 in-data-editable:group-hover/stars:fill-warning in-data-editable:group-hover/stars:text-warning in-data-editable:[:hover~&]:fill-transparent! in-data-editable:[:hover~&]:text-border!',
            index < filled ? 'fill-warning text-warning' : 'text-border group-hover/row:text-input',
          )}
        />
      ))}
    </span>
  )
}
