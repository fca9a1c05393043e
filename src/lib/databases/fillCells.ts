import { addDays, addMonths, type Day, monthNames } from '#lib/day.ts'
import { tidy } from '#lib/number.ts'

const day = /^\d{4}-\d{2}-\d{2}$/
const numbered = /^(.*?)(\d+)$/s

const dayNumber = (text: Day) => Date.parse(`${text}T00:00:00Z`) / 86_400_000

/** The same step between all neighbours; nothing where it varies. */
function stepOf(numbers: readonly number[]): number | undefined {
  const step = tidy(numbers[1]! - numbers[0]!)
  const isEven = numbers.every((number, n) => n === 0 || tidy(number - numbers[n - 1]!) === step)
  return isEven ? step : undefined
}

/** Whole months between neighbours that share their day, such as the first of each month. */
function monthStep(days: readonly Day[]): number | undefined {
  const months = days.map((each) => Number(each.slice(0, 4)) * 12 + Number(each.slice(5, 7)))
  const step = stepOf(months)
  const first = days[0]!
  const isMonthly = days.every((each, n) => each === addMonths(first, (step ?? 0) * n))
  return step && isMonthly ? step : undefined
}

const weekdays = 'Monday Tuesday Wednesday Thursday Friday Saturday Sunday'.split(' ')
const short = (names: readonly string[]) => names.map((name) => name.slice(0, 3))
const rounds = [monthNames, short(monthNames), weekdays, short(weekdays)]

/** Names of months and weekdays go round, in the letters in which they begin. */
function nextNames(source: readonly unknown[], count: number, by: number): string[] | undefined {
  for (const names of rounds) {
    const places = source.map((cell) =>
      names.findIndex((name) => name.toLowerCase() === String(cell).toLowerCase()),
    )
    if (places.includes(-1)) continue
    const round = names.length
    const steps = places.slice(1).map((place, n) => (place - places[n]! + round) % round)
    const step = steps[0] ?? (by + round) % round
    if (steps.some((each) => each !== step)) continue
    const last = String(source.at(-1))
    const written = (name: string) => {
      if (last === last.toLowerCase()) return name.toLowerCase()
      return last === last.toUpperCase() ? name.toUpperCase() : name
    }
    return Array.from({ length: count }, (_, n) =>
      written(names[(places.at(-1)! + step * (n + 1)) % round]!),
    )
  }
  return undefined
}

/**
 * The cells that go on after some others, as dragging a selection's corner fills them: numbers and days in
 * even steps go on, so do months and weekdays, a single day and a text that ends with a number count on, and
 * all else repeats.
 * Filling upwards or to the left, the given cells stand in that order.
 */
export function fillCells(
  source: readonly unknown[],
  count: number,
  isBackwards = false,
): unknown[] {
  const last = source.at(-1)
  const each = <T>(make: (n: number) => T) => Array.from({ length: count }, (_, n) => make(n + 1))
  if (source.length > 1 && source.every((cell) => typeof cell === 'number')) {
    const step = stepOf(source as number[])
    if (step !== undefined) return each((n) => tidy((last as number) + step * n))
  }
  if (source.every((cell) => typeof cell === 'string' && day.test(cell))) {
    const days = source as Day[]
    const months = source.length > 1 ? monthStep(days) : undefined
    // Counted from the first, or the 31st would stay the 30th after a shorter month.
    if (months) return each((n) => addMonths(days[0]!, months * (days.length - 1 + n)))
    const step = source.length > 1 ? stepOf(days.map(dayNumber)) : isBackwards ? -1 : 1
    if (step !== undefined) return each((n) => addDays(last as Day, step * n))
  }
  const names = nextNames(source, count, isBackwards ? -1 : 1)
  if (names) return names
  const parts = source.map((cell) => (typeof cell === 'string' ? numbered.exec(cell) : null))
  const [, name, digits = ''] = parts.at(-1) ?? []
  if (name !== undefined && digits.length < 10 && parts.every((part) => part?.[1] === name)) {
    const numbers = parts.map((part) => Number(part![2]))
    const step = numbers.length > 1 ? stepOf(numbers) : isBackwards ? -1 : 1
    if (step !== undefined && numbers.at(-1)! + step * count >= 0) {
      return each((n) => name + String(numbers.at(-1)! + step * n).padStart(digits.length, '0'))
    }
  }
  return each((n) => source[(n - 1) % source.length])
}
