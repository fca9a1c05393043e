import { Star } from 'lucide-react'
import type { CSSProperties } from 'react'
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

/** As many as fit beside each other below a thumb, and on a wide page. */
const [mostOnPhone, mostInRow] = [7, 11]

/** Points to choose from in a row, or on a phone in two of the same length. */
export function PointScale({ label, points, value, onChoose, ends = [], look }: PointScaleProps) {
  const { length } = points
  const columns = {
    '--few': length > mostOnPhone ? Math.min(mostOnPhone, Math.ceil(length / 2)) : length,
    '--all': Math.min(length, mostInRow),
  } as CSSProperties
  return (
    <div className="@container">
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset can't be a grid in every browser. */}
      <div
        role="group"
        aria-label={label}
        style={columns}
        className="grid grid-cols-[repeat(var(--few),minmax(0,1fr))] gap-1.5 @md:grid-cols-[repeat(var(--all),minmax(0,1fr))]"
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
