import { type KeyboardEvent, useEffect, useRef } from 'react'
import { cn } from '#core/ui/cn.ts'
import { clamp } from '#lib/number.ts'
import type { CellPanelProps } from '../../grid/cellTypes.ts'
import { maxRatingOf, ratingOf } from './rating.ts'

/** The stars in hand: here the arrows give and take them, which elsewhere move between cells. */
export function StarsPanel({ property, value, onChange, onMove }: CellPanelProps) {
  const most = maxRatingOf(property)
  const rating = clamp(ratingOf(value), 0, most)
  const slider = useRef<HTMLDivElement>(null)
  useEffect(() => slider.current?.focus(), [])
  const follow = (event: KeyboardEvent) => {
    const { key, shiftKey } = event
    const step = { ArrowRight: 1, ArrowUp: 1, ArrowLeft: -1, ArrowDown: -1 }[key]
    if (step) onChange(clamp(rating + step, 0, most))
    else if (/^\d$/.test(key) && Number(key) <= most) onChange(Number(key))
    else if (key === 'Delete' || key === 'Backspace') onChange(0)
    else if (key === 'Enter') onMove(shiftKey ? -1 : 1, 0)
    else if (key === 'Tab') onMove(0, shiftKey ? -1 : 1)
    else return
    event.preventDefault()
  }
  return (
    <div
      ref={slider}
      role="slider"
      tabIndex={0}
      aria-label={property.name}
      aria-valuemin={0}
      aria-valuemax={most}
      aria-valuenow={rating}
      onKeyDown={follow}
      className="flex rounded-md px-1 text-lg"
    >
      {Array.from({ length: most }, (_, index) => (
        <button
          // biome-ignore lint/suspicious/noArrayIndexKey: a star is its place.
          key={index}
          type="button"
          tabIndex={-1}
          aria-label={index ? `${index + 1} stars` : '1 star'}
          onClick={() => onChange(index + 1 === rating ? 0 : index + 1)}
          className={cn('w-6', index < rating ? 'text-warning' : 'text-border')}
        >
          ★
        </button>
      ))}
    </div>
  )
}
