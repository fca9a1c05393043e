import { format, parseISO } from 'date-fns'
import type { Day } from '#lib/day.ts'
import type { OwnershipPart, PublishedUpdate } from '#lib/equity/investorUpdate.ts'
import { roundTo } from '#lib/number.ts'
import { writeNumber } from '#lib/numericText.ts'
import { countText, dateText } from '../portalFormats.ts'

export const updateChartPalette = [
  'hsl(238, 83%, 67%)',
  'hsl(160, 84%, 39%)',
  'hsl(38, 92%, 50%)',
  'hsl(0, 84%, 60%)',
  'hsl(199, 89%, 48%)',
  'hsl(271, 91%, 65%)',
  'hsl(330, 81%, 60%)',
  'hsl(173, 80%, 40%)',
]
const poolGrey = 'hsl(215 16% 57%)'
const othersGrey = 'hsl(215 20% 65%)'

/** The palette's first colour, deep enough to carry white text. */
export const updatePrimary = 'hsl(238, 52%, 44%)'

/** The parts of the ownership pie with their colours; what is nobody's own is grey. */
export const colouredParts = (ownership: readonly OwnershipPart[]) =>
  ownership.map((part, i) => ({
    ...part,
    colour:
      part.name === 'Option pool'
        ? poolGrey
        : part.name === 'Others'
          ? othersGrey
          : updateChartPalette[i % updateChartPalette.length]!,
  }))

/** "$2.50M", with the sign of a loss behind the currency's. */
export function formatCompactMoney(value: number, symbol: string, locale = 'en-US'): string {
  if (!value || !Number.isFinite(value)) return `${symbol}0`
  const size = Math.abs(value)
  const shortened = (unit: number, digits: number) =>
    writeNumber(roundTo(value / unit, digits).toFixed(digits), locale)
  if (size >= 1e9) return `${symbol}${shortened(1e9, 2)}B`
  if (size >= 1e6) return `${symbol}${shortened(1e6, 2)}M`
  if (size >= 1e3) return `${symbol}${shortened(1e3, 1)}K`
  return symbol + value.toLocaleString(locale, { maximumFractionDigits: 0 })
}

export const percentText = (percent: number, locale = 'en-US'): string =>
  `${writeNumber(roundTo(percent, 1).toFixed(1), locale)}%`

/** Investors read it in other countries, where figures alone would swap the day and the month. */
const spelledOut: Record<string, string> = {
  'MM/dd/yyyy': 'MMM d, yyyy',
  'dd/MM/yyyy': 'd MMM yyyy',
}

const dayText = (day: Day, dateFormat: string | undefined): string =>
  dateFormat ? format(parseISO(day), spelledOut[dateFormat] ?? dateFormat) : dateText(day)

interface UpdateFigure {
  label: string
  value: string
  hint?: string
}

/** The figures that investors look for first; one that the company doesn't have yet is left out. */
export function keyFigures(update: PublishedUpdate): UpdateFigure[] {
  const { model, currencySymbol, locale, dateFormat } = update
  const money = (value: number) => formatCompactMoney(value, currencySymbol, locale)
  const { capitalRaised, convertibleMoney, valuation, lastRound } = model
  const figures: (UpdateFigure | false | undefined)[] = [
    capitalRaised > 0 && {
      label: 'Capital raised',
      value: money(capitalRaised),
      hint: convertibleMoney > 0 ? `${money(convertibleMoney)} in convertibles` : undefined,
    },
    valuation && {
      label: 'Valuation',
      value: money(valuation.value),
      hint: valuation.kind === 'post_money' ? 'Post-money' : 'Highest cap agreed',
    },
    lastRound && {
      label: 'Last round',
      value: lastRound.name,
      hint: [
        lastRound.raised > 0 && money(lastRound.raised),
        lastRound.date && dayText(lastRound.date, dateFormat),
      ]
        .filter(Boolean)
        .join(' · '),
    },
    {
      label: 'Fully diluted shares',
      value: countText(model.fullyDilutedShares, locale),
      hint: `${countText(model.issuedShares, locale)} issued`,
    },
  ]
  return figures.filter((figure) => typeof figure === 'object')
}

/** What the company has to say, in the order in which it is read. */
export const narrativeOf = ({ highlights, lowlights, asks }: PublishedUpdate) =>
  [
    { title: 'Highlights', text: highlights, colour: updateChartPalette[1]! },
    { title: 'Lowlights', text: lowlights, colour: updateChartPalette[2]! },
    { title: 'Asks', text: asks, colour: updateChartPalette[0]! },
  ].flatMap(({ text, ...part }) => (text?.trim() ? [{ ...part, lines: narrativeLines(text) }] : []))

/** Typed text as paragraphs and points; people begin a point with "-", "*" or "•". */
export const narrativeLines = (text: string): { text: string; isPoint: boolean }[] =>
  text.split(/\r?\n/).flatMap((line) => {
    const point = /^\s*[-*•–]\s+(.*)$/.exec(line)?.[1]
    const words = (point ?? line).trim()
    return words ? [{ text: words, isPoint: point !== undefined }] : []
  })

/** What the page is, unless its title says so already. */
export const eyebrowOf = ({ periodLabel }: PublishedUpdate): string =>
  /investor update/i.test(periodLabel) ? '' : 'Investor update'

export const bylineOf = ({ asOfDate, preparedBy, dateFormat }: PublishedUpdate): string =>
  [`Figures of ${dayText(asOfDate, dateFormat)}`, preparedBy].filter(Boolean).join(' · ')
