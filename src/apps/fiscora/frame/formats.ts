import { format, parseISO } from 'date-fns'
import { useMemo } from 'react'
import type { Day } from '#lib/day.ts'
import { readFinanceSettings } from '#lib/ledger/financeSettings.ts'
import {
  numberLocales,
  readLocaleSettings,
  writeFigure,
  writeMoney,
  writePrice,
} from '#lib/ledger/localeSettings.ts'
import { readObject, readOneOf } from '#lib/read.ts'
import type { FinanceCompany } from './companies.ts'
import { useActiveCompany } from './useCompanies.ts'

const zones = new Map<string, Intl.DateTimeFormat>()

/** The clock of a time zone, as "2026-12-31 13:30". */
function clockIn(timeZone: string): Intl.DateTimeFormat {
  const known = zones.get(timeZone)
  if (known) return known
  let clock: Intl.DateTimeFormat
  const options = { dateStyle: 'short', timeStyle: 'short', hourCycle: 'h23' } as const
  try {
    clock = new Intl.DateTimeFormat('sv-SE', { ...options, timeZone })
  } catch {
    // A zone that this browser doesn't know.
    clock = new Intl.DateTimeFormat('sv-SE', options)
  }
  zones.set(timeZone, clock)
  return clock
}

/** How a company writes money, numbers, days and times. */
export function financeFormats(company: FinanceCompany | null) {
  const own = readLocaleSettings(readObject(company?.settings).locale)
  const currency = company?.base_currency || 'USD'
  const day = (text: Day) => format(parseISO(text), own.date_format)
  return {
    locale: numberLocales[own.number_format],
    currency,
    isMonthFirst: own.date_format.startsWith('M'),
    /** How the amounts and taxes of documents are rounded. */
    rounding: readOneOf(
      readFinanceSettings(company?.settings, 'preferences').rounding,
      ['half_up', 'half_even', 'down', 'up'],
      'half_up',
    ),
    /** 0 is Sunday. */
    weekStart: own.first_day_of_week,
    /** Whether amounts below zero are shown in red, as `Amount` does. */
    isRed: own.negative_style === 'red',
    /** In the record's own currency, else the company's. */
    money: (amount: number, foreign?: string | null) =>
      writeMoney(amount, foreign || currency, own),
    /** What one piece costs, with the parts of a cent that it has. */
    price: (amount: number, foreign?: string | null) =>
      writePrice(amount, foreign || currency, own),
    /** A quantity, a rate or a percentage, with the decimals it has or so many. */
    figure: (value: number, places?: number) => writeFigure(value, own, places),
    /** What a piece of stock is worth on average. */
    cost: (value: number) => writeFigure(value, own, 4),
    day,
    /** A moment, by the clock of the company's time zone. */
    moment: (iso: string) => {
      const [date = '', time = ''] = clockIn(own.timezone).format(new Date(iso)).split(' ')
      return `${day(date)}, ${format(parseISO(`${date}T${time}`), own.time_format)}`
    },
  }
}

export type FinanceFormats = ReturnType<typeof financeFormats>

export function useFinanceFormats() {
  const company = useActiveCompany()
  return useMemo(() => financeFormats(company), [company])
}
