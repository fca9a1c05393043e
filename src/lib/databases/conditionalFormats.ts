import { clamp } from '#lib/number.ts'
import { isObject, readObject } from '#lib/read.ts'
import { cellWords, leadingNumber } from './cellReading.ts'
import {
  type ColorScaleConfig,
  colorScalePresets,
  type DataBarConfig,
  dataBarColors,
  type HighlightConfig,
  type IconSetConfig,
  iconSets,
} from './formatChoices.ts'
import { cellOf, type DatabaseProperty, type DatabaseRow, isEmptyCell } from './model.ts'
import { cellText } from './propertyTypes.ts'

interface RuleBase {
  id: string
  propertyId: string
  /** Lower numbers are tried first. */
  priority: number
  enabled: boolean
}

export type ConditionalFormatRule = RuleBase &
  (
    | { type: 'colorScale'; config: ColorScaleConfig }
    | { type: 'dataBar'; config: DataBarConfig }
    | { type: 'iconSet'; config: IconSetConfig }
    | { type: 'highlight'; config: HighlightConfig }
  )

/** What a cell looks like by its rules. Colours are ready for CSS. */
export interface CellFormat {
  backgroundColor?: string
  textColor?: string
  bold?: boolean
  italic?: boolean
  dataBar?: { percentage: number; fillColor: string; backgroundColor: string; showValue: boolean }
  icon?: string
  showIconOnly?: boolean
}

/** A new rule of a kind for a column, after the rules that the table has. */
export function newFormatRule(
  propertyId: string,
  type: ConditionalFormatRule['type'],
  priority: number,
): ConditionalFormatRule {
  const base = { id: crypto.randomUUID(), propertyId, priority, enabled: true }
  switch (type) {
    case 'colorScale':
      return { ...base, type, config: { ...colorScalePresets.greenYellowRed } }
    case 'dataBar': {
      const { fillColor, backgroundColor } = dataBarColors[0]
      const config = { fillColor, backgroundColor, showValue: true, minType: 'min', maxType: 'max' }
      return { ...base, type, config }
    }
    case 'iconSet': {
      const thresholds = [67, 33].map((value) => ({ operator: '>=', value, type: 'percent' }))
      const config = { iconSet: 'circles3', reverseIcons: false, showIconOnly: false, thresholds }
      return { ...base, type, config }
    }
    case 'highlight': {
      const colors = { backgroundColor: '45 100% 85%', textColor: '45 100% 20%' }
      return { ...base, type, config: { condition: 'greaterThan', value1: 0, ...colors } }
    }
  }
}

/** A rule as it was stored. Whatever is no such setting counts as left out, or the tab would stay shut. */
export function readFormatRule({
  config,
  ...rule
}: RuleBase & { type: ConditionalFormatRule['type']; config: unknown }): ConditionalFormatRule {
  const usual = readObject(newFormatRule(rule.propertyId, rule.type, rule.priority).config)
  const given = Object.entries(readObject(config)).filter(([key, value]) => {
    if (key === 'thresholds') return Array.isArray(value) && value.every(isObject)
    if (/^value\d$/.test(key)) return true
    return typeof value === (key.endsWith('Color') ? 'string' : typeof (usual[key] ?? value))
  })
  const read: object = { ...rule, config: { ...usual, ...Object.fromEntries(given) } }
  return read as ConditionalFormatRule
}

/** What the rules need to know of a whole column. Each part is worked out once, when a rule asks. */
class ColumnFigures {
  readonly #cells: readonly unknown[]
  #sorted?: Float64Array
  #typed?: Float64Array
  #counts?: Map<string, number>

  constructor(cells: readonly unknown[]) {
    this.#cells = cells
  }

  /** Its numbers from the smallest on, numbers at the beginning of texts included. */
  get numbers(): Float64Array {
    this.#sorted ??= Float64Array.from(
      this.#cells.map(leadingNumber).filter(Number.isFinite),
    ).sort()
    return this.#sorted
  }

  /** The cells alone that hold a number. */
  get realNumbers(): Float64Array {
    this.#typed ??= Float64Array.from(
      this.#cells.filter((cell) => typeof cell === 'number' && Number.isFinite(cell)) as number[],
    ).sort()
    return this.#typed
  }

  get average(): number {
    const numbers = this.realNumbers
    return numbers.length ? numbers.reduce((a, b) => a + b, 0) / numbers.length : 0
  }

  /** How often a text occurs, letter case aside. */
  countOf(text: string): number {
    if (!this.#counts) {
      this.#counts = new Map()
      for (const cell of this.#cells) {
        const key = cellWords(cell).toLowerCase()
        this.#counts.set(key, (this.#counts.get(key) ?? 0) + 1)
      }
    }
    return this.#counts.get(text) ?? 0
  }

  threshold(kind: string | undefined, value: unknown): number {
    const { numbers } = this
    const [min, max] = [numbers[0] ?? 0, numbers.at(-1) ?? 0]
    const given = Number(value ?? 0)
    if (kind === 'min') return min
    if (kind === 'max') return max
    if (kind === 'percent') return min + ((max - min) * given) / 100
    if (kind !== 'percentile') return given
    const place = clamp(given / 100, 0, 1) * (numbers.length - 1)
    const [low, high] = [numbers[Math.floor(place)]!, numbers[Math.ceil(place)]!]
    return low + (high - low) * (place % 1)
  }
}

const css = (triple: string) => `hsl(${triple})`

const partsOf = (triple: string) =>
  triple.split(' ').map(Number.parseFloat) as [number, number, number]

/** The colour between two others, by the shorter way around the colour wheel. */
function mix(from: string, to: string, share: number): { triple: string; lightness: number } {
  const [[hue1, s1, l1], [hue2, s2, l2]] = [partsOf(from), partsOf(to)]
  // White and grey have no hue of their own.
  const [h1, h2] = [s1 ? hue1 : hue2, s2 ? hue2 : hue1]
  const turn = ((h2 - h1 + 540) % 360) - 180
  const round = (value: number) => Math.round(value * 100) / 100
  const lightness = round(l1 + (l2 - l1) * share)
  const hue = round((h1 + turn * share + 360) % 360)
  return { triple: `${hue} ${round(s1 + (s2 - s1) * share)}% ${lightness}%`, lightness }
}

const shareOf = (value: number, from: number, to: number, flat: number) =>
  to === from ? flat : clamp((value - from) / (to - from), 0, 1)

function colorScaleFormat(value: number, config: ColorScaleConfig, column: ColumnFigures) {
  const min = column.threshold(config.minType, config.minValue)
  const max = column.threshold(config.maxType, config.maxValue)
  const { minColor, midColor = config.minColor, maxColor } = config
  let fill = mix(minColor, maxColor, shareOf(value, min, max, 0.5))
  if (config.type !== '2color') {
    const middle = column.threshold(config.midType ?? 'percentile', config.midValue ?? 50)
    fill =
      value <= middle
        ? mix(minColor, midColor, shareOf(value, min, middle, 0))
        : mix(midColor, maxColor, shareOf(value, middle, max, 1))
  }
  const textColor = css(fill.lightness > 55 ? '0 0% 10%' : '0 0% 98%')
  return { backgroundColor: css(fill.triple), textColor }
}

function dataBarFormat(value: number, config: DataBarConfig, column: ColumnFigures): CellFormat {
  const min = column.threshold(config.minType ?? 'min', config.minValue)
  const max = column.threshold(config.maxType ?? 'max', config.maxValue)
  const { fillColor, backgroundColor, showValue } = config
  const percentage = shareOf(value, min, max, 1) * 100
  return {
    dataBar: {
      percentage,
      fillColor: css(fillColor),
      backgroundColor: css(backgroundColor),
      showValue,
    },
  }
}

function iconSetFormat(
  value: number,
  config: IconSetConfig,
  column: ColumnFigures,
): CellFormat | undefined {
  const icons = Object.hasOwn(iconSets, config.iconSet) ? iconSets[config.iconSet]! : undefined
  if (!icons) return undefined
  const met = config.thresholds.findIndex((threshold) => {
    const bound = column.threshold(threshold.type, threshold.value)
    return threshold.operator === '>=' ? value >= bound : value > bound
  })
  const last = icons.length - 1
  const index = met < 0 ? last : met
  const icon = icons[clamp(config.reverseIcons ? last - index : index, 0, last)]!
  return { icon, showIconOnly: config.showIconOnly }
}

type Highlight = (cell: {
  value: unknown
  number: number
  text: string
  /** What the rule names, as numbers and as a text. */
  p: number
  q: number
  s: string
  column: ColumnFigures
}) => boolean

const isEmpty: Highlight = ({ value, text }) => isEmptyCell(value) || text === ''
const contains: Highlight = ({ text, s }) => text.includes(s)
const isEqual: Highlight = ({ text, s, number, p }) => text === s || number === p

/** Comparisons with NaN are false, so that cells without a number meet none of them. */
const highlights: Record<string, Highlight> = {
  greaterThan: ({ number, p }) => number > p,
  lessThan: ({ number, p }) => number < p,
  equalTo: isEqual,
  notEqualTo: (cell) => !isEqual(cell),
  between: ({ number, p, q }) => p <= number && number <= q,
  notBetween: ({ number, p, q }) => number < p || number > q,
  isEmpty,
  isNotEmpty: (cell) => !isEmpty(cell),
  contains,
  notContains: (cell) => !contains(cell),
  startsWith: ({ text, s }) => text.startsWith(s),
  endsWith: ({ text, s }) => text.endsWith(s),
  aboveAverage: ({ number, column }) => number > column.average,
  belowAverage: ({ number, column }) => number < column.average,
  top10: ({ number, column: { realNumbers: all } }) => number >= all[Math.max(0, all.length - 10)]!,
  bottom10: ({ number, column: { realNumbers: all } }) =>
    number <= all[Math.min(9, all.length - 1)]!,
  duplicates: ({ text, column }) => column.countOf(text) > 1,
  unique: ({ text, column }) => column.countOf(text) === 1,
}

function matchesHighlightCondition(
  value: unknown,
  { condition, value1, value2 }: HighlightConfig,
  column: ColumnFigures,
): boolean {
  return (
    Object.hasOwn(highlights, condition) &&
    highlights[condition]!({
      value,
      number: leadingNumber(value),
      text: cellWords(value).toLowerCase(),
      p: leadingNumber(value1),
      q: leadingNumber(value2),
      s: cellWords(value1).toLowerCase(),
      column,
    })
  )
}

function formatBy(
  rule: ConditionalFormatRule,
  value: unknown,
  column: ColumnFigures,
): CellFormat | undefined {
  if (rule.type === 'highlight') {
    const { backgroundColor, textColor } = rule.config
    return matchesHighlightCondition(value, rule.config, column)
      ? { backgroundColor: css(backgroundColor), textColor: css(textColor) }
      : undefined
  }
  const number = leadingNumber(value)
  if (Number.isNaN(number) || !column.numbers.length) return undefined
  if (rule.type === 'colorScale') return colorScaleFormat(number, rule.config, column)
  if (rule.type === 'dataBar') return dataBarFormat(number, rule.config, column)
  return iconSetFormat(number, rule.config, column)
}

export interface FormatSource {
  rules: readonly ConditionalFormatRule[]
  rows: readonly DatabaseRow[]
  /** With them, choices count by their names, as people see them. */
  properties?: readonly DatabaseProperty[]
  /** Takes the rules of every column instead of the cell's own. */
  ofAllColumns?: boolean
}

/**
 * Gives a function from a column and one of its values to the cell's look. Call it once per change of
 * rows or rules: what a rule needs to know of the whole column is worked out once.
 */
export function prepareConditionalFormats({
  rules,
  rows,
  properties = [],
  ofAllColumns = false,
}: FormatSource): (propertyId: string, value: unknown) => CellFormat | undefined {
  const active = rules.filter(({ enabled }) => enabled).sort((a, b) => a.priority - b.priority)
  const choices = new Map(
    properties
      .filter(({ type }) => type === 'select' || type === 'multiselect')
      .map((property) => [property.id, property]),
  )
  const prepare = (propertyId: string) => {
    const property = choices.get(propertyId)
    const seen = (value: unknown) => (property ? cellText(property, value) : value)
    return {
      rules: active.filter((rule) => ofAllColumns || rule.propertyId === propertyId),
      seen,
      figures: new ColumnFigures(rows.map((row) => seen(cellOf(row, propertyId)))),
    }
  }
  const columns = new Map<string, ReturnType<typeof prepare>>()
  return (propertyId, value) => {
    if (!active.length) return undefined
    const column = columns.get(propertyId) ?? prepare(propertyId)
    columns.set(propertyId, column)
    for (const rule of column.rules) {
      const format = formatBy(rule, column.seen(value), column.figures)
      if (format) return format
    }
    return undefined
  }
}

/** The look of a single cell. For a whole grid take `prepareConditionalFormats`. */
export const evaluateConditionalFormat = (
  value: unknown,
  propertyId: string,
  rules: readonly ConditionalFormatRule[],
  rows: readonly DatabaseRow[],
  ofAllColumns = false,
): CellFormat | undefined =>
  prepareConditionalFormats({ rules, rows, ofAllColumns })(propertyId, value)
