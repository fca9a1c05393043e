import { type DatabaseProperty, optionOf } from '#lib/databases/model.ts'
import { clamp } from '#lib/number.ts'
import { readNumber } from '#lib/read.ts'

export const maxRatingOf = (property: DatabaseProperty): number =>
  clamp(readNumber(optionOf(property, 'maxRating'), 5), 1, 10)

export const ratingOf = (value: unknown): number => (typeof value === 'number' ? value : 0)
