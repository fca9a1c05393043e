import type { CSSProperties, MouseEvent } from 'react'
import { type DatabaseProperty, optionOf } from '#lib/databases/model.ts'
import { clamp } from '#lib/number.ts'
import { readNumber } from '#lib/read.ts'
import './cells.css'

const starWidth = 16

export const maxRatingOf = (property: DatabaseProperty): number =>
  clamp(readNumber(optionOf(property, 'maxRating'), 5), 1, 10)

export const starsText = (count: number) => (count === 1 ? '1 star' : `${count} stars`)

/** The star under the pointer, counted from 1. */
export function starAt({ target, clientX }: MouseEvent): number | undefined {
  const stars = (target as Element).closest?.('[data-stars]')
  if (!stars) return undefined
  const { left, width } = stars.getBoundingClientRect()
  return clamp(Math.ceil((clientX - left) / starWidth), 1, Math.round(width / starWidth))
}

/** Fills the stars up to the pointer for as long as it is over them. */
export function previewStars(event: MouseEvent): void {
  const star = starAt(event)
  const stars = (event.target as Element).closest<HTMLElement>('[data-stars]')
  if (!star || !stars) return
  stars.style.setProperty('--pointed', `${star * starWidth}px`)
  stars.title = starsText(star)
}

/** One element for all stars, of which a long table shows thousands. */
export function Stars({ property, value }: { property: DatabaseProperty; value: unknown }) {
  const filled = clamp(typeof value === 'number' ? value : 0, 0, maxRatingOf(property))
  const style = {
    width: maxRatingOf(property) * starWidth,
    '--filled': `${filled * starWidth}px`,
  } as CSSProperties
  return <span data-stars style={style} className="cell-stars h-4 shrink-0" />
}
