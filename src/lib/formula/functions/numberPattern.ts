import { roundTo, shiftPoint, tidy } from '#lib/number.ts'

/** One sign of a pattern. Those that are written as they stand are no placeholders. */
interface Sign {
  sign: string
  isPlain: boolean
}

/** Colours and languages change nothing of the text, and nothing fills up a column's width here. */
const looks = /\[(?:black|blue|cyan|green|magenta|red|white|yellow|colou?r ?\d+|\$-[^\]]*)\]|\*./gi

export const withoutLooks = (pattern: string) => pattern.replace(looks, '')

const marks = /"([^"]*)"|\\(.)|_.|\[\$([^\]-]*)[^\]]*\]|E[+-]0+|./gis

const signsOf = (pattern: string): Sign[] =>
  [...pattern.matchAll(marks)].map(([sign, quoted, single, currency]) => {
    const plain = quoted ?? single ?? currency ?? (sign.startsWith('_') ? ' ' : undefined)
    return { sign: plain ?? sign, isPlain: plain !== undefined }
  })

const plainText = (pattern: string) =>
  signsOf(pattern)
    .map(({ sign }) => sign)
    .join('')

/** What stands where a number has no figure: as much room, a zero or nothing. */
const missing: Record<string, string> = { '0': '0', '?': ' ', '#': '' }
const withoutFigures = (places: string) => [...places].map((sign) => missing[sign]).join('')

const condition = /^\[(<=|>=|<>|<|>|=)(-?[\d.]+)\]/

function meets(value: number, pattern: string): boolean {
  const [, sign, limit] = condition.exec(pattern) ?? []
  const order = value - Number(limit)
  if (!sign) return true
  if (sign === '<>') return order !== 0
  return order === 0 ? sign.includes('=') : sign[0] === (order < 0 ? '<' : '>')
}

/**
 * "0.00", "#,##0", "0%", "# ?/?" or "(000) 000-0000", with other signs around them as they stand. Negative
 * numbers and zero can have patterns of their own, as in "0.00;(0.00);-", and so can what meets a condition:
 * "[<100]0.0;0".
 */
export function formatNumber(value: number, patterns: readonly string[]): string {
  const [positive = '', negative, zero] = patterns.map(withoutLooks)
  if (condition.test(positive)) {
    const all = [positive, negative ?? '0', zero ?? negative ?? '0']
    return writeNumber(value, all.find((each) => meets(value, each))!.replace(condition, ''))
  }
  if (value < 0 && negative !== undefined) return writeNumber(-value, negative)
  return writeNumber(value, value === 0 && zero !== undefined ? zero : positive)
}

const fraction = /(?:([#0?]+)([^#0?/]+))?([#0?]+)\/([1-9]\d*|[#0?]+)/

function writeNumber(value: number, pattern: string): string {
  const size = tidy(Math.abs(value))
  const minus = value < 0 ? '-' : ''
  const parts = fraction.exec(pattern)
  if (parts) {
    const after = pattern.slice(parts.index + parts[0].length)
    const before = plainText(pattern.slice(0, parts.index))
    return minus + before + writeFraction(size, parts) + plainText(after)
  }
  const general = /general/i.exec(pattern)
  if (general) {
    const after = pattern.slice(general.index + general[0].length)
    return minus + plainText(pattern.slice(0, general.index)) + size + plainText(after)
  }
  const { text, isZero } = writeFigures(size, signsOf(pattern))
  return isZero ? text : minus + text
}

/** The fraction nearest to a number up to 1; what stands below the line is given, or has so many digits. */
function nearest(value: number, below: string): [above: number, below: number] {
  if (/^[1-9]/.test(below)) return [Math.round(value * Number(below)), Number(below)]
  let found: [number, number] = [Math.round(value), 1]
  let least = Math.abs(value - found[0])
  for (let parts = 2; parts < 10 ** Math.min(below.length, 4); parts += 1) {
    const count = Math.round(value * parts)
    const distance = Math.abs(value - count / parts)
    if (distance > least - 1e-12) continue
    least = distance
    found = [count, parts]
  }
  return found
}

/** "1 1/2". What is missing leaves its room, so that the lines of a column stand below each other. */
function writeFraction(size: number, [, whole, gap = '', above = '', below = '']: string[]) {
  const full = whole ? Math.floor(size) : 0
  const [count, parts] = nearest(size - full, below)
  if (whole && (count === 0 || count === parts)) {
    const room = gap.length + above.length + 1 + below.length
    return String(full + (count ? 1 : 0)) + ' '.repeat(room)
  }
  const before = whole ? (full ? String(full) : withoutFigures(whole)) + plainText(gap) : ''
  const [upper, lower] = [String(count), String(parts)]
  const room = below.startsWith('?') ? ' '.repeat(Math.max(0, below.length - lower.length)) : ''
  return `${before}${withoutFigures(above.slice(upper.length))}${upper}/${lower}${room}`
}

const is = (mark: RegExp) => (each: Sign | undefined) =>
  each !== undefined && !each.isPlain && mark.test(each.sign)
const isFigure = is(/^[#0?]$/)
const isComma = is(/^,$/)
const isPoint = is(/^\.$/)
const isPercent = is(/^%$/)
const isPower = is(/^E./i)

/** A number by its power of ten; of several places before the point the power is a multiple. */
function byPower(size: number, step: number, places: number): [figures: number, power: number] {
  const tenth = size === 0 ? 0 : Number(size.toExponential().split('e')[1])
  const power = Math.floor(tenth / step) * step
  const figures = roundTo(shiftPoint(size, -power), places)
  // 9.99 may have become 10, which has a power of its own.
  return figures < 10 ** step ? [figures, power] : [shiftPoint(figures, -step), power + step]
}

/** Each figure takes the place that the pattern has for it, and the first place all that are left. */
function writeFigures(size: number, signs: readonly Sign[]): { text: string; isZero: boolean } {
  const found = signs.findIndex(isPoint)
  const point = found < 0 ? signs.length : found
  const wholePlaces = signs.slice(0, point).filter(isFigure).length
  const places = signs.slice(point).filter(isFigure).length
  const others = signs.map((each, at) => (isComma(each) ? -1 : at)).filter((at) => at >= 0)
  const isBehindFigure = (at: number) => isFigure(signs[others.findLast((other) => other < at)!])
  const isBeforeFigure = (at: number) => isFigure(signs[others.find((other) => other > at)!])
  const commas = signs.flatMap((each, at) => (isComma(each) && isBehindFigure(at) ? [at] : []))
  const isGrouped = commas.some(isBeforeFigure)
  // A comma behind the figures shows thousands, two of them millions.
  const thousands = commas.filter((at) => !isBeforeFigure(at)).length
  const shift = 2 * signs.filter(isPercent).length - 3 * thousands
  const [shown, power] = signs.some(isPower)
    ? byPower(size, Math.max(1, wholePlaces), places)
    : [roundTo(shiftPoint(size, shift), places), 0]

  const [digits = '', decimals = ''] = (
    shown < 1e21 ? shown.toFixed(Math.min(places, 100)) : String(BigInt(shown))
  ).split('.')
  const whole = digits === '0' ? '' : digits
  const usedDecimals = decimals.replace(/0+$/, '').length
  /** The figure so many places before the point, with the comma behind it. */
  const figureAt = (place: number, sign: string) => {
    const figure = whole.at(-place) ?? missing[sign]!
    return isGrouped && place > 1 && place % 3 === 1 && figure.trim() ? `${figure},` : figure
  }
  let left = wholePlaces
  let right = 0
  const write = (each: Sign, at: number): string => {
    const { sign } = each
    if (isPower(each)) {
      const shownSign = power < 0 ? '-' : sign[1] === '+' ? '+' : ''
      return `E${shownSign}${String(Math.abs(power)).padStart(sign.length - 2, '0')}`
    }
    if (commas.includes(at)) return ''
    if (!isFigure(each)) return sign
    if (at > point) {
      right += 1
      return right <= usedDecimals ? decimals[right - 1]! : missing[sign]!
    }
    const place = left
    left -= 1
    if (place < wholePlaces) return figureAt(place, sign)
    const further = Array.from(
      { length: Math.max(0, whole.length - place) },
      (_, i) => whole.length - i,
    )
    return [...further, place].map((each) => figureAt(each, sign)).join('')
  }
  return { text: signs.map(write).join(''), isZero: shown === 0 || wholePlaces + places === 0 }
}
