import { preparePayouts } from '#lib/equity/waterfall/payouts.ts'
import {
  breakpointLabels,
  type WaterfallBreakpoint,
  type WaterfallClass,
  type WaterfallExpenses,
  type WaterfallHolder,
  type WaterfallResult,
} from '#lib/equity/waterfall/waterfall.ts'

/** What every file about the breakpoints is made of. */
export interface BreakpointExport {
  companyName: string
  /** With the terms that the user assumes. */
  classes: readonly WaterfallClass[]
  holders: readonly WaterfallHolder[]
  expenses: WaterfallExpenses
  breakpoints: WaterfallBreakpoint[]
  /** Of the currency's smallest unit. */
  digits?: number
  /** What a sale pays, where more takes part in it than these holders. */
  payAt?: (exitValue: number) => WaterfallResult
}

export const eventLabel = (event: string): string =>
  breakpointLabels[event] ?? event.replaceAll('_', ' ')

/** Each breakpoint with what a sale at its price pays. */
export function* payoutsAtBreakpoints({
  classes,
  holders,
  expenses,
  breakpoints,
  digits,
  payAt = preparePayouts(classes, holders, expenses, digits),
}: BreakpointExport): Generator<[WaterfallBreakpoint, WaterfallResult]> {
  for (const breakpoint of breakpoints) yield [breakpoint, payAt(breakpoint.exitValue)]
}

/** How a file begins that is named after a company. */
export const fileStem = (companyName: string): string =>
  companyName
    .split(/[^A-Za-z0-9_]+/)
    .filter(Boolean)
    .join('_') || 'Company'

export const utcDay = (now = new Date()): string => now.toISOString().slice(0, 10)

/** Whole units, grouped as the company writes its numbers. */
export const wholeMoney = (amount: number, currencySymbol: string, locale?: string): string =>
  currencySymbol + (Number.isFinite(amount) ? Math.round(amount).toLocaleString(locale) : '0')
