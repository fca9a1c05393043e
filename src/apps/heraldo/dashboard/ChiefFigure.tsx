import type { ReactNode } from 'react'
import { Figure } from '#core/ui/Figure.tsx'
import { Sparkline } from '#core/ui/Sparkline.tsx'
import { roundTo } from '#lib/number.ts'
import { Change } from '../figures/parts/pieces.tsx'

interface ChiefFigureProps {
  label: string
  value: ReactNode
  detail: string
  /** The same figure of the time before; nothing where there was none to compare with. */
  before?: { now: number; earlier: number; unit: 'pp' | '%'; isFewBetter?: boolean }
  /** Its course, the oldest day first. */
  course?: number[]
}

/** A figure of the last 30 days, how it went, and how it stands against the 30 before. */
export function ChiefFigure({ label, value, detail, before, course = [] }: ChiefFigureProps) {
  const { now = 0, earlier = 0, unit, isFewBetter = false } = before ?? {}
  const change =
    unit === '%'
      ? earlier
        ? ((now - earlier) / earlier) * 100
        : undefined
      : before && now - earlier
  return (
    <Figure
      label={label}
      value={
        <span className="flex items-center justify-between gap-2 whitespace-nowrap">
          {value}
          {course.some((point) => point !== course[0]) && (
            <span className="-my-2">
              <Sparkline data={course} width={48} />
            </span>
          )}
        </span>
      }
      detail={
        change === undefined ? (
          detail
        ) : (
          <span title={detail}>
            <Change value={roundTo(change, 1)} unit={unit} isGood={change > 0 !== isFewBetter} /> in
            30 days
          </span>
        )
      }
    />
  )
}
