import { createContext, useContext } from 'react'
import { type Day, dayOf, monthNames } from '#lib/day.ts'
import {
  conventionsOf,
  type Notation,
  notationOf,
  numberLocales,
  writeDayAs,
  writeFigure as writeFigureAs,
  writeMoney as writeMoneyAs,
  writePrice as writePriceAs,
  writeShortMoney as writeShortMoneyAs,
  writeTimeAs,
} from '#lib/notation.ts'
import { setPageNotation } from '#lib/pageNotation.ts'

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

// Making a formatter costs far more than using it.
const words = new Map<string, Intl.DateTimeFormat>()

function wordsOf(language: string, options: Intl.DateTimeFormatOptions): Intl.DateTimeFormat {
  const key = language + JSON.stringify(options)
  const known = words.get(key) ?? new Intl.DateTimeFormat(language, options)
  words.set(key, known)
  return known
}

/** Everything that a screen writes of figures and days, in one notation. */
export function writersOf(notation: Notation) {
  const { date_format, time_format, first_day_of_week } = notation
  const locale = numberLocales[notation.number_format]
  const conventions = conventionsOf(notation)
  const isMonthFirst = conventions.dayOrder === 'month-first'
  const day = (text: Day) => writeDayAs(text, date_format)
  const date = (moment: Moment) => day(dayOf(new Date(moment)))
  const shortDay = (text: Day) => {
    if (!text) return ''
    const month = monthNames[Number(text.slice(5, 7)) - 1]?.slice(0, 3) ?? ''
    const own = Number(text.slice(8, 10))
    return isMonthFirst ? `${month} ${own}` : `${own} ${month}`
  }
  const time = (moment: Moment) => {
    const at = new Date(moment)
    return writeTimeAs([at.getHours(), at.getMinutes()], time_format)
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
    shortDay,
    /** The day of a moment, as it was for the reader. */
    date,
    /** By the reader's own clock. */
    time,
    moment: (moment: Moment) => `${date(moment)}, ${time(moment)}`,
    /** Where the year is plain: "4 May, 14:05". */
    shortMoment: (moment: Moment) => `${shortDay(dayOf(new Date(moment)))}, ${time(moment)}`,
    /** With its seconds, for records of what happened. */
    exactMoment(moment: Moment) {
      const at = new Date(moment)
      const clock = [at.getHours(), at.getMinutes(), at.getSeconds()]
      return `${date(at)}, ${writeTimeAs(clock, time_format)}`
    },
    /** In words that `Intl` has, in the order of the notation: "Tuesday, May 4" or "Tuesday 4 May". */
    inWords: (moment: Moment, options: Intl.DateTimeFormatOptions) =>
      wordsOf(isMonthFirst ? 'en-US' : 'en-GB', {
        ...options,
        ...((options.hour || options.timeStyle) && {
          hourCycle: time_format === 'HH:mm' ? 'h23' : 'h12',
        }),
      }).format(new Date(moment)),
    /** A count, a quantity, a rate or a percentage, with the decimals it has or so many. */
    figure: (value: number, places?: number) => writeFigureAs(value, notation, places),
    money: (amount: number, currency: string) => writeMoneyAs(amount, currency, notation),
    /** What one piece costs, with the parts of a cent that it has. */
    price: (amount: number, currency: string) => writePriceAs(amount, currency, notation),
    /** "$1.2M", where there is no room for more. */
    shortMoney: (amount: number, currency: string) => writeShortMoneyAs(amount, currency, notation),
  }
}

export type Writers = ReturnType<typeof writersOf>

// A page shows one workspace at a time. What is written without a component, such as a message, a file or the cell
// of a column, asks for its notation here.
let page = writersOf(browserNotation())
setPageNotation(page.notation)

export const setPageWriters = (writers: Writers) => {
  page = writers
  setPageNotation(writers.notation)
}
export const pageWriters = (): Writers => page

export const writeDay = (day: Day) => page.day(day)
export const writeShortDay = (day: Day) => page.shortDay(day)
export const writeDate = (moment: Moment) => page.date(moment)
export const writeShortDate = (moment: Moment) => page.shortDay(dayOf(new Date(moment)))
export const writeTime = (moment: Moment) => page.time(moment)
export const writeMoment = (moment: Moment) => page.moment(moment)
export const writeShortMoment = (moment: Moment) => page.shortMoment(moment)
export const writeExactMoment = (moment: Moment) => page.exactMoment(moment)
export const writeInWords = (moment: Moment, options: Intl.DateTimeFormatOptions) =>
  page.inWords(moment, options)
export function writeFigure(value: number, places?: number): string
/** Nothing where nothing is known. */
export function writeFigure(value: number | null | undefined, places?: number): string | undefined
export function writeFigure(value: number | null | undefined, places?: number) {
  return value === null || value === undefined ? undefined : page.figure(value, places)
}
export const writeMoney = (amount: number, currency: string) => page.money(amount, currency)

/** "1 row", "50,000 rows". */
export const counted = (count: number, one: string) =>
  `${page.figure(count)} ${count === 1 ? one : `${one}s`}`

export const NotationContext = createContext<Writers | undefined>(undefined)

/** How everything here reads and writes figures, amounts and days. It follows a change at once. */
export const useNotation = (): Writers => useContext(NotationContext) ?? page
