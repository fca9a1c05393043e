import { type ReactNode, useMemo } from 'react'
import { readNotation } from '#lib/notation.ts'
import { DayWriterContext, MonthFirstContext, WeekStartContext } from './dayText.ts'
import { browserNotation, NotationContext, writersOf } from './notation.ts'
import { NumberLocaleContext } from './numberLocale.ts'

interface NotationProviderProps {
  /** As it is stored; none where nobody said. */
  notation: unknown
  children: ReactNode
}

/** Everything below reads and writes figures and days in one way. */
export function NotationProvider({ notation, children }: NotationProviderProps) {
  const writers = useMemo(
    () => writersOf(notation ? readNotation(notation) : browserNotation()),
    [notation],
  )
  return (
    <NotationContext value={writers}>
      <NumberLocaleContext value={writers.locale}>
        <MonthFirstContext value={writers.isMonthFirst}>
          <WeekStartContext value={writers.weekStart}>
            <DayWriterContext value={writers.day}>{children}</DayWriterContext>
          </WeekStartContext>
        </MonthFirstContext>
      </NumberLocaleContext>
    </NotationContext>
  )
}
