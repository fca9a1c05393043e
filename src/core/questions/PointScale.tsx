import { Star } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import { answerTileClass } from './answerClass.ts'

interface PointScaleProps {
  label: string
  points: readonly number[]
  value: number | undefined
  onChoose: (point: number) => void
  /** Words below the first, the middle and the last point. */
  ends?: readonly (string | undefined)[]
  look?: 'numbers' | 'stars'
}

/** Points to choose from in a row. */
export function PointScale({ label, points, value, onChoose, ends = [], look }: PointScaleProps) {
  return (
    <div>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset can't be a grid in every browser. */}
      <div
        role="group"
        aria-label={label}
        className="grid grid-cols-[repeat(auto-fit,minmax(2.75rem,1fr))] gap-1.5"
      >
        {points.map((point) => {
          const isChosen = value === point
          if (look === 'stars') {
            return (
              <button
                key={point}
                type="button"
                aria-label={String(point)}
                aria-pressed={isChosen}
                onClick={() => onChoose(point)}
                className="grid h-12 place-items-center rounded-lg text-primary hover:bg-primary-tint"
              >
                <Star
                  aria-hidden
                  className={cn('size-8', value !== undefined && point <= value && 'fill-current')}
                />
              </button>
            )
          }
          return (
            <button
              key={point}
              type="button"
              aria-pressed={isChosen}
              onClick={() => onChoose(point)}
              className={cn(answerTileClass(isChosen), 'h-12 tabular-nums')}
            >
              {point}
            </button>
          )
        })}
      </div>
      {ends.some(Boolean) && (
        <div className="mt-2 flex justify-between gap-3 text-base text-muted-foreground">
          {ends.map((text, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: they are known by their places.
            <span key={i} className="wrap-anywhere min-w-0">
              {text}
            </span>
          ))}
        </div>
      )}
    </div>
  )
}
