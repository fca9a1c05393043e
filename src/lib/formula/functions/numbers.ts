/*
 * Rounding, statistics, ranking and conditional totals for formulas, gathered in one table. Plain
 * calculations on lists of numbers are wrapped by builders that read the operands, and a
 * calculation without an answer returns undefined, which its caller turns into an error.
 * Conditional functions check their ranges and criteria first, then find the places that match and
 * work on the values there. Two caches, both tied to the range of values, let formulas that ask
 * the same question share its result: one keeps finished results, the other running sums.
 */
import { roundTo, shiftPoint, sum, tidy } from '#lib/number.ts'
import {
  dateOf,
  type FormulaValue,
  isFormulaDate,
  isFormulaError,
  isRange,
  type Operand,
  single,
} from '../values.ts'
import { type Condition, cellsMeetingAll, countMeeting, spanMeeting } from './criteria.ts'
import {
  define,
  type Figures,
  type FormulaFunction,
  type FunctionTable,
  fail,
  figuresOf,
  many,
  numberOf,
  overCells,
  overFigures,
  rangeOf,
  valuesOf,
  wholeOf,
} from './define.ts'
import { cellsOf, countWhile, perRange, sortedNumbers } from './ranges.ts'

const of = (run: (value: number) => number) => define(1, 1, ([value]) => run(numberOf(value)))

/** Rounds the size of a number, whatever its sign: halves go away from zero. */
const rounding = (round: (value: number) => number) =>
  define(1, 2, ([value, digits]) => {
    // Places below zero round before the point: 1250 to -2 places becomes 12.5, then 13, then
    // 1300.
    const [number, places] = [numberOf(value), wholeOf(digits)]
    // Because the sign is taken off first, ceil moves away from zero and floor towards it: -2.1
    // rounded up to 0 places is -3. Math.round alone would turn -2.5 into -2.
    const rounded = shiftPoint(round(shiftPoint(tidy(Math.abs(number)), places)), -places)
    // Subtracting from 0 keeps a small negative number from coming out as -0.
    return number < 0 ? 0 - rounded : rounded
  })

/**
 * To a multiple of the step; fractions of a step that only binary numbers have don't count. A step below zero
 * turns the direction for numbers below zero.
 */
const toStep = (round: (value: number) => number) =>
  define(1, 2, ([value, step]) => {
    const [number, given] = [numberOf(value), numberOf(step, 1)]
    if (number > 0 && given < 0) return fail('#VALUE!', 'The step has another sign than the number')
    // For -7, a step of 2 gives a quotient of -3.5, which ceil takes to -3 and so to -6. A step of
    // -2 gives 3.5, then 4, then -8.
    const size = number < 0 ? given : Math.abs(given)
    // In binary 0.3 / 0.1 falls just short of 3, and floor would lose a whole step without the
    // inner rounding.
    return size === 0 ? 0 : roundTo(round(roundTo(number / size, 10)) * size, 10)
  })

/**
 * A typed array sorts by number, where a plain one would compare its values as text. Sorting the
 * copy leaves the caller's list in its order.
 */
const sorted = (numbers: readonly number[]) => Float64Array.from(numbers).sort()

function percentile(numbers: readonly number[], share: number): number | undefined {
  // Put as a negation so that NaN is turned away too.
  if (!(share >= 0 && share <= 1)) return undefined
  const order = sorted(numbers)
  // The place may fall between two numbers: for 10, 20, 40 and a share of 0.75 it is 1.5, halfway
  // from 20 to 40, which gives 30. An empty list has nothing at either place and gives undefined.
  const place = share * (order.length - 1)
  const [low, high] = [order[Math.floor(place)], order[Math.ceil(place)]]
  return low === undefined || high === undefined ? undefined : low + (high - low) * (place % 1)
}

const mean = (numbers: readonly number[]) =>
  numbers.length ? sum(numbers) / numbers.length : undefined

/**
 * `fewer` is 0 for a whole population and 1 for a sample: 2 and 4 have squares that add up to 2,
 * so the variance is 1 or 2.
 */
function variance(numbers: readonly number[], fewer: number): number {
  const middle = mean(numbers)
  if (middle === undefined || numbers.length <= fewer)
    return fail('#VALUE!', 'There are too few numbers')
  return sum(numbers.map((number) => (number - middle) ** 2)) / (numbers.length - fewer)
}

/** The number that is there most often; of several, the one that comes first. */
function mostFrequent(numbers: readonly number[]): number | undefined {
  const counts = new Map<number, number>()
  for (const number of numbers) counts.set(number, (counts.get(number) ?? 0) + 1)
  const most = Math.max(...counts.values())
  // A number must repeat to count, so 1, 2, 3 has no answer, and neither has an empty list.
  return most > 1 ? numbers.find((number) => counts.get(number) === most) : undefined
}

/** How closely two lists of numbers go together, from -1 to 1. */
function correlation(one: readonly number[], other: readonly number[]): number {
  if (one.length !== other.length) return fail('#N/A', 'The ranges differ in size')
  const [a, b] = [mean(one) ?? 0, mean(other) ?? 0]
  const together = sum(one.map((value, i) => (value - a) * (other[i]! - b)))
  return together / (one.length * Math.sqrt(variance(one, 0) * variance(other, 0)))
}

/**
 * Reduced pair by pair, since spreading a very long list into Math.min can exceed the limit on
 * arguments. An empty list gives infinity, so callers check the length first.
 */
const least = (numbers: readonly number[]) =>
  numbers.reduce((a, b) => Math.min(a, b), Number.POSITIVE_INFINITY)
const largest = (numbers: readonly number[]) =>
  numbers.reduce((a, b) => Math.max(a, b), Number.NEGATIVE_INFINITY)

/** The k-th from one end. */
const ranked = (place: (count: number, k: number) => number) =>
  overCells(2, 2, ([operand, k]) => {
    const range = rangeOf(operand, 'First')
    const numbers = sortedNumbers(range)
    // The numbers ascend, so the largest of five, with k = 1, is at 5 - 1 = 4. A k outside the
    // list finds undefined.
    const found = numbers[place(numbers.length, wholeOf(k))]
    if (found === undefined) return fail('#VALUE!', 'There are fewer numbers')
    // The sorted list holds bare figures. The result becomes a date again only if no cell of the
    // range is a plain number.
    return cellsOf(range).some((value) => typeof value === 'number') ? found : dateOf(found)
  })

/** Ranges with their criteria, each as large as the cells that they choose from. */
function conditionsOf(values: Operand, pairs: readonly Operand[]): Condition[] {
  // A single value counts as one cell, so each range tested beside it must have exactly one.
  const size = isRange(values) ? cellsOf(values).length : 1
  const conditions: Condition[] = []
  for (let i = 0; i < pairs.length; i += 2) {
    const range = rangeOf(pairs[i], 'Each first')
    if (pairs[i + 1] === undefined) fail('#VALUE!', 'A criterion is missing')
    if (cellsOf(range).length !== size) fail('#VALUE!', 'The ranges differ in size')
    conditions.push([range, single(pairs[i + 1]!)])
  }
  return conditions
}

/**
 * Found by the identity of the list of places and of the work. A work function must therefore be a
 * shared constant: one created anew for each call would never find an earlier result.
 */
const groupResults = perRange(() => new WeakMap<readonly number[], Map<Sum, FormulaValue>>())

/**
 * Works on the cells of `values` whose neighbours in each range meet that range's criterion. Rows that ask about the same
 * group share its result: a hundred thousand of them would add up each group as often.
 */
function summaryIf(values: Operand, pairs: readonly Operand[], work: Sum): FormulaValue {
  const all = isRange(values) ? cellsOf(values) : [values]
  const places = cellsMeetingAll(conditionsOf(values, pairs))
  const group = isRange(values) ? groupResults(values) : undefined
  const results = group?.get(places) ?? new Map<Sum, FormulaValue>()
  const known = results.get(work)
  if (known !== undefined) return known
  const cells = places.map((index) => all[index] ?? null)
  const result = summary(cells, work)
  results.set(work, result)
  group?.set(places, results)
  return result
}

/**
 * 'none' records that a range can't use running sums, so its cells aren't checked again for the
 * same places.
 */
const runningSums = perRange(() => new WeakMap<Uint32Array, Float64Array | 'none'>())

/** Totals up to a day or figure, as running balances ask for in each row: each is added up once. */
function quickTotal(values: Operand, pairs: readonly Operand[]): number | undefined {
  const span = isRange(values) && spanMeeting(conditionsOf(values, pairs))
  if (!span) return undefined
  const known = runningSums(values)
  let sums = known.get(span.places)
  if (!sums) {
    const cells = cellsOf(values)
    // `add` would count a date or an error as 0, so ranges that hold one are left to summaryIf.
    const isPlain = cells.every((cell) => !isFormulaDate(cell) && !isFormulaError(cell))
    let total = 0
    const add = (place: number) => {
      const cell = cells[place]
      total += typeof cell === 'number' ? cell : 0
      return total
    }
    // Entry k is the total of the first k places, hence the leading 0. Values 5, 7, 9 give 0, 5,
    // 12, 21, and the span from 1 to 3 is 21 - 5 = 16.
    sums = isPlain ? Float64Array.from([0, ...Array.from(span.places, add)]) : 'none'
    known.set(span.places, sums)
  }
  return sums === 'none' ? undefined : tidy(sums[span.to]! - sums[span.from]!)
}

type Sum = (figures: Figures) => number | undefined

function summary(values: readonly FormulaValue[], work: Sum) {
  const figures = figuresOf([[values]])
  const result = work(figures) ?? fail('#VALUE!', 'There are no numbers')
  // The latest of several dates is itself one of them and stays a date. A result that isn't among
  // the figures, as an average may be, stays a number.
  return figures.areDates && figures.numbers.includes(result) ? dateOf(result) : result
}

/** SUMIF and its kin: the range that is summed comes last and may be the one that is tested. */
const ifOne = (work: Sum) =>
  overCells(2, 3, ([range, criterion, values]) =>
    summaryIf(values ?? range!, [range!, criterion!], work),
  )

const ifAll = (work: Sum) =>
  overCells(3, many, ([values, ...pairs]) => summaryIf(values!, pairs, work))

/**
 * `total` is declared further down and may be named here only because it is read when the function
 * runs. Passing it to `ifOne` at this point would throw while the module loads.
 */
const totalIf = overCells(
  2,
  3,
  ([range, criterion, values]) =>
    quickTotal(values ?? range!, [range!, criterion!]) ??
    summaryIf(values ?? range!, [range!, criterion!], total),
)
const totalIfAll = overCells(
  3,
  many,
  ([values, ...pairs]) => quickTotal(values!, pairs) ?? summaryIf(values!, pairs, total),
)

const total: Sum = ({ numbers }) => sum(numbers)
const average: Sum = ({ numbers }) => mean(numbers)
/**
 * Without the check, a group with no numbers would give infinity. Here it gives 0, whereas
 * `average` leaves it to `summary` to fail.
 */
const smallest: Sum = ({ numbers }) => (numbers.length ? least(numbers) : 0)
const biggest: Sum = ({ numbers }) => (numbers.length ? largest(numbers) : 0)

/**
 * Not a test for truthiness: 0 and false count as filled.
 */
const isFilled = (value: FormulaValue) => value !== null && value !== ''

const counting = (counts: (value: FormulaValue) => boolean): FormulaFunction =>
  overCells(1, many, (args) => {
    let count = 0
    for (const arg of args) {
      if (!isRange(arg)) count += counts(arg) ? 1 : 0
      else for (const row of arg) for (const value of row) count += counts(value) ? 1 : 0
    }
    return count
  })

export const numberFunctions = {
  ABS: of(Math.abs),
  SIGN: of(Math.sign),
  INT: of((value) => Math.floor(tidy(value))),
  SQRT: of((value) =>
    value < 0 ? fail('#VALUE!', 'A negative number has no root') : Math.sqrt(value),
  ),
  EXP: of(Math.exp),
  LN: of(Math.log),
  LOG10: of(Math.log10),
  LOG: define(1, 2, ([value, base]) => {
    // Bases 10 and 2 have functions of their own because dividing logarithms leaves binary
    // remainders: for 1000 by 10 it gives slightly less than 3.
    const [number, by] = [numberOf(value), numberOf(base, 10)]
    return by === 10
      ? Math.log10(number)
      : by === 2
        ? Math.log2(number)
        : Math.log(number) / Math.log(by)
  }),
  PI: define(0, 0, () => Math.PI),
  POWER: define(2, 2, ([value, exponent]) => numberOf(value) ** numberOf(exponent)),
  ROUND: rounding(Math.round),
  ROUNDUP: rounding(Math.ceil),
  ROUNDDOWN: rounding(Math.floor),
  TRUNC: rounding(Math.floor),
  CEILING: toStep(Math.ceil),
  FLOOR: toStep(Math.floor),
  MROUND: define(2, 2, ([value, step]) => {
    const [number, size] = [numberOf(value), numberOf(step)]
    if (number * size < 0) return fail('#VALUE!', 'The step has another sign than the number')
    return size === 0 ? 0 : roundTo(Math.round(roundTo(number / size, 10)) * size, 10)
  }),
  MOD: define(2, 2, ([value, by]) => {
    // Floor takes the quotient down, not towards zero: -7 by 3 is -2.33, then -3, and -7 + 9
    // leaves 2.
    const [number, divisor] = [numberOf(value), numberOf(by)]
    if (divisor === 0) return fail('#VALUE!', 'Division by zero')
    // The sign is the divisor's, and the rest of 0.3 by 0.1 is 0.
    return roundTo(number - divisor * Math.floor(roundTo(number / divisor, 10)), 10)
  }),
  QUOTIENT: define(2, 2, ([value, by]) => {
    // Unlike MOD, this cuts towards zero: -7 by 3 gives -2.
    const divisor = numberOf(by)
    return divisor === 0
      ? fail('#VALUE!', 'Division by zero')
      : Math.trunc(tidy(numberOf(value) / divisor))
  }),

  SUM: overCells(1, many, (args) => sum(figuresOf(args).numbers)),
  PRODUCT: overCells(1, many, (args) => {
    const { numbers } = figuresOf(args)
    // The product of nothing would be 1 from the starting value, so an empty list is answered with
    // 0 apart.
    return numbers.length ? numbers.reduce((a, b) => a * b, 1) : 0
  }),
  AVERAGE: overFigures(mean),
  MEDIAN: overFigures((numbers) => percentile(numbers, 0.5)),
  MIN: overCells(1, many, (args) => summary(valuesOf(args), smallest)),
  MAX: overCells(1, many, (args) => summary(valuesOf(args), biggest)),
  LARGE: ranked((count, k) => count - k),
  SMALL: ranked((_, k) => k - 1),
  PERCENTILE: overCells(
    2,
    2,
    ([range, share]) =>
      percentile(figuresOf([range!]).numbers, numberOf(share)) ??
      fail('#VALUE!', 'There is no such percentile'),
  ),
  QUARTILE: overCells(
    2,
    2,
    ([range, quarter]) =>
      percentile(figuresOf([range!]).numbers, wholeOf(quarter) / 4) ??
      fail('#VALUE!', 'Quarters are counted from 0 to 4'),
  ),
  MODE: overFigures(mostFrequent),
  CORREL: overCells(2, 2, ([one, other]) =>
    correlation(figuresOf([one!]).numbers, figuresOf([other!]).numbers),
  ),
  STDEVP: overCells(1, many, (args) => Math.sqrt(variance(figuresOf(args).numbers, 0))),
  VARP: overCells(1, many, (args) => variance(figuresOf(args).numbers, 0)),
  STDEV: overCells(1, many, (args) => Math.sqrt(variance(figuresOf(args).numbers, 1))),
  VAR: overCells(1, many, (args) => variance(figuresOf(args).numbers, 1)),
  RANK: overCells(2, 3, ([value, range, ascending]) => {
    const [number, numbers] = [numberOf(value), sortedNumbers(rangeOf(range, 'Second'))]
    // How many numbers are smaller is also the index of the first that isn't, so the next line can
    // look there for the number itself.
    const below = countWhile(numbers.length, (index) => numbers[index]! < number)
    if (numbers[below] !== number) return fail('#N/A', 'Value not found')
    const upTo = countWhile(numbers.length, (index) => numbers[index]! <= number)
    // Equal numbers share the better rank. Among 10, 20, 20, 30 the number 20 has 1 below and 3 up
    // to it: 1 + 1 = 2 ascending, 4 - 3 + 1 = 2 descending.
    return (numberOf(ascending) ? below : numbers.length - upTo) + 1
  }),
  COUNT: counting((value) => typeof value === 'number' || isFormulaDate(value)),
  COUNTA: counting(isFilled),
  COUNTBLANK: counting((value) => !isFilled(value)),
  COUNTIF: overCells(2, 2, ([range, criterion]) =>
    countMeeting(rangeOf(range, 'First'), single(criterion!)),
  ),
  COUNTIFS: overCells(2, many, (pairs) => {
    // The first range serves twice, as a condition and as the size that the others must match.
    const conditions = conditionsOf(pairs[0]!, pairs)
    const span = spanMeeting(conditions)
    // Where the matches form one span, its ends give the count without listing the cells.
    return span ? span.to - span.from : cellsMeetingAll(conditions).length
  }),
  SUMIF: totalIf,
  SUMIFS: totalIfAll,
  AVERAGEIF: ifOne(average),
  AVERAGEIFS: ifAll(average),
  MINIFS: ifAll(smallest),
  MAXIFS: ifAll(biggest),
  SUMPRODUCT: overCells(1, many, (args) => {
    const lists = args.map((arg) => (isRange(arg) ? arg.flat() : [arg]))
    if (lists.some((list) => list.length !== lists[0]!.length))
      fail('#VALUE!', 'The ranges differ in size')
    return sum(
      lists[0]!.map((_, i) =>
        lists.reduce((product, list) => {
          const value = list[i]!
          // An error ends the whole sum, even beside a zero. Other values that aren't plain
          // numbers count as 0 and so clear their product.
          if (isFormulaError(value)) throw value
          return product * (typeof value === 'number' ? value : 0)
        }, 1),
      ),
    )
  }),
} satisfies FunctionTable
