import { addDays, type Day } from '#lib/day.ts'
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

/**
 * The cells that go on after some others, as dragging a selection's corner fills them: numbers and days in
 * even steps go on, a single day counts on, so does a text that ends with a number, and all else repeats.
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
    const step = source.length > 1 ? stepOf((source as Day[]).map(dayNumber)) : isBackwards ? -1 : 1
    if (step !== undefined) return each((n) => addDays(last as Day, step * n))
  }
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
