import { createContext, useContext } from 'react'
import { type Day, dayOf, monthNames } from '#lib/day.ts'
import { shortCurrencyValue } from '#lib/money.ts'
import {
  conventionsOf,
  type Notation,
  notationOf,
  numberLocales,
  writeDayAs,
  writeFigure,
  writeMoney,
  writePrice,
  writeTimeAs,
} from '#lib/notation.ts'

type Moment = string | number | Date

/**
 * As the reader's browser writes, for people without an account and a workspace that never said. Months are named,
 * since 3/2/2027 is another day across the Atlantic.
 */
export function browserNotation(tag = navigator.language): Notation {
  const own = notationOf(tag)
  if (own.date_format === 'yyyy-MM-dd') return own
  return { ...own, date_format: own.date_format.startsWith('M') ? 'MMM d, yyyy' : 'd MMM yyyy' }
}

/** Everything that a screen writes of figures and days, in one notation. */
export function writersOf(notation: Notation) {
  const { date_format, time_format, first_day_of_week } = notation
  const locale = numberLocales[notation.number_format]
  const conventions = conventionsOf(notation)
  const isMonthFirst = conventions.dayOrder === 'month-first'
  const day = (text: Day) => writeDayAs(text, date_format)
  const date = (moment: Moment) => day(dayOf(new Date(moment)))
  const time = (moment: Moment) => {
    const at = new Date(moment)
    return writeTimeAs(at.getHours(), at.getMinutes(), time_format)
  }
  return {
    notation,
    /** For `Intl` and what groups figures by itself, such as a grid. */
    locale,
    /** How typed and pasted texts are read, where they leave it open. */
    conventions,
    /** Whether 4/5/2027 is 5 April. */
    isMonthFirst,
    /** 0 is Sunday. */
    weekStart: first_day_of_week,
    /** A calendar day, with its year. */
    day,
    /** Where the year is plain, as along an axis: "4 May". */
    shortDay(text: Day) {
      const month = monthNames[Number(text.slice(5, 7)) - 1]!.slice(0, 3)
      const own = Number(text.slice(8, 10))
      return isMonthFirst ? `${month} ${own}` : `${own} ${month}`
    },
    /** The day of a moment, as it was for the reader. */
    date,
    /** By the reader's own clock. */
    time,
    moment: (moment: Moment) => `${date(moment)}, ${time(moment)}`,
    /** A count, a quantity, a rate or a percentage, with the decimals it has or so many. */
    figure: (value: number, places?: number) => writeFigure(value, notation, places),
    money: (amount: number, currency: string) => writeMoney(amount, currency, notation),
    /** What one piece costs, with the parts of a cent that it has. */
    price: (amount: number, currency: string) => writePrice(amount, currency, notation),
    /** "$1.2M", where there is no room for more. */
    shortMoney: (amount: number, currency: string) =>
      shortCurrencyValue(amount, currency, { locale }),
  }
}

export type Writers = ReturnType<typeof writersOf>

export const NotationContext = createContext(writersOf(browserNotation()))

/** How everything here writes figures, amounts and days: as the workspace says, in every app. */
export const useNotation = (): Writers => useContext(NotationContext)
