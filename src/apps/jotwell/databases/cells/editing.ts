import { toast } from '#core/ui/toast.tsx'
import type { DatabaseProperty } from '#lib/databases/model.ts'
import { ownWriting } from '#lib/databases/ownWriting.ts'
import { isNumberBegun, latinDigits } from '#lib/tables/numberText.ts'
import { maxRatingOf } from './Stars.tsx'

export const isComputed = ({ type }: DatabaseProperty) => type === 'formula' || type === 'rollup'

/** What a field begins with: the plain value, without units or grouping. */
export const { plainText } = ownWriting

/** The value behind what was typed. What doesn't fit the column stays out, and its writer is told. */
export function readTyped(property: DatabaseProperty, typed: string): unknown {
  const value = ownWriting.read(property, typed)
  if (value === undefined) {
    toast.warning(`“${typed}” doesn’t fit the column ${property.name}`, {
      description: 'The cell keeps what stood there before.',
    })
  }
  return value
}

/** Whether a key pressed on a closed cell begins a new value there. */
export function startsValue({ type }: DatabaseProperty, key: string): boolean {
  if (type === 'checkbox' || type === 'rating') return false
  if (type === 'number') return isNumberBegun(key)
  if (type === 'progress') return key !== '-' && isNumberBegun(key)
  return [...key].length === 1
}

const fields: Record<
  string,
  { placeholder: string; inputMode?: 'decimal' | 'url' | 'email' | 'tel' }
> = {
  title: { placeholder: 'Untitled' },
  text: { placeholder: 'Enter text...' },
  number: { placeholder: '0', inputMode: 'decimal' },
  progress: { placeholder: '0', inputMode: 'decimal' },
  url: { placeholder: 'https://', inputMode: 'url' },
  email: { placeholder: 'name@example.com', inputMode: 'email' },
  phone: { placeholder: '+1 555 0100', inputMode: 'tel' },
}

/** How the field of a cell looks and which keyboard a touch screen offers. */
export const fieldOf = ({ type }: DatabaseProperty) => fields[type] ?? {}

/** What a key makes of a rating; nothing for keys that do something else. */
export function ratingByKey(
  property: DatabaseProperty,
  value: unknown,
  key: string,
): number | null | undefined {
  const stars = typeof value === 'number' ? value : 0
  const most = maxRatingOf(property)
  if (key === 'ArrowLeft') return stars > 0 ? stars - 1 : undefined
  if (key === 'ArrowRight') return stars < most ? stars + 1 : undefined
  const digit = latinDigits(key)
  if (!/^\d$/.test(digit)) return undefined
  return Number(digit) > most ? (value as number | null) : Number(digit) || null
}
