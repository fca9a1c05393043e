import {
  compareValues,
  type FormulaRange,
  type FormulaValue,
  isFormulaDate,
  isFormulaError,
  readDate,
  toNumber,
} from '../values.ts'
import { cellsOf, countWhile, perRange } from './ranges.ts'

const operators: Record<string, (order: number) => boolean> = {
  '=': (order) => order === 0,
  '<>': (order) => order !== 0,
  '<': (order) => order < 0,
  '<=': (order) => order <= 0,
  '>': (order) => order > 0,
  '>=': (order) => order >= 0,
}

export type Sign = { letter: string } | '*' | '?'

/** "*" stands for any text, "?" for one letter, and "~" takes the meaning from the sign after it. */
export function readPattern(text: string): Sign[] | undefined {
  if (!/[*?]/.test(text)) return undefined
  const signs = text.toLowerCase().match(/~[*?~]|[\s\S]/gu) ?? []
  return signs.map((sign) =>
    sign === '*' || sign === '?'
      ? sign
      : { letter: sign.length > 1 ? sign.replace('~', '') : sign },
  )
}

/** Never takes longer than the text times the pattern, whatever people write. */
export function fits(text: string, signs: readonly Sign[]): boolean {
  const letters = [...text.toLowerCase()]
  let [at, next] = [0, 0]
  // Where the last star stands, and where its text would end next.
  let [star, resume] = [-1, 0]
  while (at < letters.length) {
    const sign = signs[next]
    if (sign === '*') {
      star = next
      resume = at
      next += 1
    } else if (sign === '?' || (sign && sign.letter === letters[at])) {
      at += 1
      next += 1
    } else if (star >= 0) {
      resume += 1
      at = resume
      next = star + 1
    } else return false
  }
  return signs.slice(next).every((sign) => sign === '*')
}

/** An empty criterion or cell is no value. */
function typed(text: string): FormulaValue {
  if (!text) return null
  if (/^(?:true|false)$/i.test(text)) return text.toLowerCase() === 'true'
  const number = toNumber(text)
  return isFormulaError(number) ? (readDate(text) ?? text) : number
}

interface Criterion {
  operator: string
  wanted: FormulaValue
  pattern?: Sign[] | undefined
}

/** What ">=10", "<>done" or "A*" asks for. */
function readCriterion(criterion: FormulaValue): Criterion {
  if (typeof criterion !== 'string') return { operator: '=', wanted: criterion }
  const [, operator = '=', text = ''] = /^(<>|<=|>=|<|>|=)?(.*)$/s.exec(criterion)!
  const isEquality = operator === '=' || operator === '<>'
  return { operator, wanted: typed(text), pattern: isEquality ? readPattern(text) : undefined }
}

const figureOf = (value: FormulaValue): number | undefined =>
  typeof value === 'number' ? value : isFormulaDate(value) ? value.serial : undefined

type Key = string | number | boolean | null

/** The same for values that are equal. */
function keyOf(value: FormulaValue): Key {
  if (typeof value === 'string') return value.toLowerCase()
  return isFormulaDate(value) ? value.serial : (value as Key)
}

/** The cells of a range as criteria see them: a text that shows a number counts as that number. */
const look = perRange((range) => {
  const values = cellsOf(range).map((cell) => (typeof cell === 'string' ? typed(cell) : cell))
  const places = new Map<Key, number[]>()
  for (const [index, value] of values.entries()) {
    const known = places.get(keyOf(value))
    if (known) known.push(index)
    else places.set(keyOf(value), [index])
  }
  const figures = Float64Array.from(values, (value) => figureOf(value) ?? Number.NaN)
  return {
    values,
    places,
    figures,
    sorted: figures.filter((figure) => !Number.isNaN(figure)).sort(),
  }
})

function meets(value: FormulaValue, { operator, wanted, pattern }: Criterion): boolean {
  const isUnlike = operator === '<>'
  if (pattern) return (typeof value === 'string' && fits(value, pattern)) !== isUnlike
  if (value === null || wanted === null) return (value === wanted) !== isUnlike
  // Numbers are compared with numbers, and texts with texts.
  if ((typeof value === 'string') !== (typeof wanted === 'string')) return isUnlike
  return operators[operator]!(compareValues(value, wanted))
}

const bounds: Record<string, (a: number, b: number) => boolean> = {
  '<': (a, b) => a < b,
  '<=': (a, b) => a <= b,
  '>': (a, b) => a > b,
  '>=': (a, b) => a >= b,
}

type Look = ReturnType<typeof look>

/** Whether single cells meet a criterion. */
function testOf({ values, figures }: Look, criterion: Criterion): (index: number) => boolean {
  const [isWithin, bound] = [bounds[criterion.operator], figureOf(criterion.wanted)]
  if (isWithin && bound !== undefined) return (index) => isWithin(figures[index]!, bound)
  return (index) => !isFormulaError(values[index]) && meets(values[index]!, criterion)
}

const isPlain = ({ operator, pattern }: Criterion) => operator === '=' && !pattern

/** Tells ranges apart in the names of what they are grouped by together. */
let count = 0
const numberOfRange = perRange(() => ++count)

const nameOf = (value: FormulaValue) => {
  const key = keyOf(value)
  return `${typeof key}${key}`
}

const groups = perRange(() => new Map<string, Map<string, number[]>>())

/** The cells with the same neighbours in several ranges, found without looking through them again. */
function cellsLike(equal: readonly { range: FormulaRange; wanted: FormulaValue }[]) {
  const ranges = equal.map(({ range }) => range)
  const known = groups(ranges[0]!)
  const name = ranges.map(numberOfRange).join()
  let places = known.get(name)
  if (!places) {
    places = new Map()
    const columns = ranges.map((range) => look(range).values)
    for (let index = 0; index < columns[0]!.length; index += 1) {
      const key = columns.map((values) => nameOf(values[index]!)).join('\n')
      const same = places.get(key)
      if (same) same.push(index)
      else places.set(key, [index])
    }
    known.set(name, places)
  }
  return places.get(equal.map(({ wanted }) => nameOf(wanted)).join('\n')) ?? []
}

/** The places of a range's numbers, from the smallest on. */
const order = perRange((range) => {
  const { figures } = look(range)
  const places = [...figures.keys()].filter((place) => !Number.isNaN(figures[place]!))
  return Uint32Array.from(places).sort((a, b) => figures[a]! - figures[b]!)
})

export interface Span {
  /** The places of the range's numbers, from the smallest on. */
  places: Uint32Array
  from: number
  to: number
}

/** Which numbers of a range lie between the bounds that it is given, if it has any. */
function spanWithin(range: FormulaRange, criteria: readonly Criterion[]): Span | undefined {
  const { figures } = look(range)
  let [from, to, isBound] = [0, Number.POSITIVE_INFINITY, false]
  for (const { operator, wanted } of criteria) {
    const bound = figureOf(wanted)
    if (!bounds[operator] || bound === undefined) continue
    isBound = true
    const places = order(range)
    const isBelow = bounds[operator === '<' || operator === '>=' ? '<' : '<=']!
    const below = countWhile(places.length, (at) => isBelow(figures[places[at]!]!, bound))
    if (operator.startsWith('<')) to = Math.min(to, below)
    else from = Math.max(from, below)
  }
  if (!isBound) return undefined
  const places = order(range)
  return { places, from, to: Math.max(from, Math.min(to, places.length)) }
}

export type Condition = readonly [range: FormulaRange, criterion: FormulaValue]

/** What meets conditions that are nothing but bounds of one range, such as "up to this day". */
export function spanMeeting(conditions: readonly Condition[]): Span | undefined {
  const [range] = conditions[0]!
  const criteria = conditions.map(([, text]) => readCriterion(text))
  const isBounded = conditions.every(
    ([each], i) =>
      each === range &&
      bounds[criteria[i]!.operator] &&
      figureOf(criteria[i]!.wanted) !== undefined,
  )
  return isBounded ? spanWithin(range, criteria) : undefined
}

/** The cells that meet a criterion in each of some ranges of one size, as counted in reading order. */
export function cellsMeetingAll(conditions: readonly Condition[]): readonly number[] {
  const read = conditions.map(([range, text]) => ({ range, ...readCriterion(text) }))
  const equal = read.filter(isPlain)
  const tests = read.filter((each) => !isPlain(each)).map((each) => testOf(look(each.range), each))
  const passes = (index: number) => tests.every((test) => test(index))
  if (equal.length > 0) {
    const like =
      equal.length > 1
        ? cellsLike(equal)
        : (look(equal[0]!.range).places.get(keyOf(equal[0]!.wanted)) ?? [])
    return tests.length > 0 ? like.filter(passes) : like
  }
  const spans = read.flatMap(({ range }) => {
    const own = read.filter((each) => each.range === range)
    return spanWithin(range, own) ?? []
  })
  const [least] = spans.sort((a, b) => a.to - a.from - (b.to - b.from))
  if (least) return Array.from(least.places.subarray(least.from, least.to).filter(passes))
  const cells: number[] = []
  const { length } = look(read[0]!.range).values
  for (let index = 0; index < length; index += 1) if (passes(index)) cells.push(index)
  return cells
}

export function countMeeting(range: FormulaRange, text: FormulaValue): number {
  const { operator, wanted } = readCriterion(text)
  const bound = figureOf(wanted)
  if (!bounds[operator] || bound === undefined) return cellsMeetingAll([[range, text]]).length
  const { sorted } = look(range)
  // "<" and ">=" part the numbers below the bound from the rest, the others those up to it.
  const isBelow = bounds[operator === '<' || operator === '>=' ? '<' : '<=']!
  const below = countWhile(sorted.length, (index) => isBelow(sorted[index]!, bound))
  return operator.startsWith('<') ? below : sorted.length - below
}
