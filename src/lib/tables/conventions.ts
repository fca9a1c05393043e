import type { Cell } from './cells.ts'
import { type DayOrder, provenDayOrder } from './dayText.ts'
import { type DecimalMark, latinDigits, provenDecimalMark } from './numberText.ts'

/** How a file writes numbers and dates. */
export interface Conventions {
  decimal: DecimalMark
  dayOrder: DayOrder
}

/** What settled one of the conventions. */
export interface Evidence {
  /** A value that can be read in only one way, or none when nothing in the file decides. */
  proof?: string
  /** A value that could be read both ways: with no proof, people should look. */
  open?: string
}

export interface SettledConventions extends Conventions {
  evidence: Record<keyof Conventions, Evidence>
}

/** Counts what the values prove; the majority decides, and on a tie the assumption stays. */
class Vote<Choice extends string> {
  readonly #proofs = new Map<Choice, { count: number; first: string }>()
  #open: string | undefined

  add(choice: Choice | 'open' | undefined, text: string) {
    if (choice === 'open') this.#open ??= text
    else if (choice) {
      const known = this.#proofs.get(choice)
      if (known) known.count += 1
      else this.#proofs.set(choice, { count: 1, first: text })
    }
  }

  settle(assumed: Choice): [Choice, Evidence] {
    const count = (choice: Choice) => this.#proofs.get(choice)?.count ?? 0
    let winner = assumed
    for (const choice of this.#proofs.keys()) if (count(choice) > count(winner)) winner = choice
    const proof = this.#proofs.get(winner)?.first
    return [winner, { ...(proof && { proof }), ...(this.#open && { open: this.#open }) }]
  }
}

/**
 * Settles once for a whole file how its numbers and dates are written, from all its values. Where
 * they leave it open, what is assumed holds.
 */
export function settleConventions(
  rows: Iterable<readonly Cell[]>,
  assumed: Partial<Conventions> = {},
): SettledConventions {
  const decimals = new Vote<DecimalMark>()
  const orders = new Vote<DayOrder>()
  for (const row of rows) {
    for (const cell of row) {
      if (typeof cell !== 'string') continue
      const text = latinDigits(cell.trim())
      if (!/^[^\p{L}]{0,4}\p{L}{0,3}[^\p{L}]*\d/u.test(text)) continue
      const order = provenDayOrder(text)
      if (order) orders.add(order, text)
      else decimals.add(provenDecimalMark(text), text)
    }
  }
  const [decimal, byNumbers] = decimals.settle(assumed.decimal ?? '.')
  // Nobody who writes a decimal comma puts the month first.
  const usual = decimal === ',' ? 'day-first' : 'month-first'
  const [dayOrder, byDates] = orders.settle(assumed.dayOrder ?? usual)
  return { decimal, dayOrder, evidence: { decimal: byNumbers, dayOrder: byDates } }
}

/** Spreadsheets part cells by semicolons where the comma is the decimal mark. */
export const habitsBy = (delimiter: string | undefined): Partial<Conventions> =>
  delimiter === ';' ? { decimal: ',' } : {}
