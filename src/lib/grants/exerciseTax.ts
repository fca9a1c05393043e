import { roundTo, sum, toNumber } from '#lib/number.ts'
import { grantTypeOf, wholeNumber } from './grant.ts'
import { type TaxBands, type TaxTable, taxTables } from './taxTables.ts'

export interface ExerciseTaxInput {
  shares: number
  strikePrice: number
  fmv: number
  grantType: string | null
  region: keyof typeof taxTables
  /** The state of the United States in which the holder works, such as "CA". */
  state?: string
}

/** An estimate: show it as one, with `notes`, `source` and `validFor` beside the figures. */
export interface ExerciseTaxEstimate {
  /** What the shares are worth above their price. */
  bargainElement: number
  /** The part of it that counts as pay. */
  ordinaryIncome: number
  lines: { label: string; amount: number }[]
  /** All charges of the country, not only in the United States. */
  federalTax: number
  stateTax: number
  totalTax: number
  employerWithholding: number
  effectiveRatePct: number
  /** The price of the shares and the tax on them. */
  cashRequired: number
  notes: string[]
  source: string
  validFor: string
}

function taxOn(income: number, bands: TaxBands): number {
  const parts = bands.map(({ above, rate }, i) => {
    const upTo = bands[i + 1]?.above ?? Number.POSITIVE_INFINITY
    return Math.max(0, Math.min(income, upTo) - above) * rate
  })
  return roundTo(sum(parts), 2)
}

const totalOf = (lines: { amount: number }[]) => roundTo(sum(lines.map(({ amount }) => amount)), 2)

export function estimateExerciseTax(input: ExerciseTaxInput): ExerciseTaxEstimate {
  const table: TaxTable = taxTables[input.region]
  const type = grantTypeOf({ grant_type: input.grantType })
  const shares = wholeNumber(input.shares)
  const strike = toNumber(input.strikePrice)
  const bargainElement = roundTo(Math.max(0, toNumber(input.fmv) - strike) * shares, 2)
  const exempt = table.exempt?.types.includes(type) ? table.exempt : undefined
  const ordinaryIncome = exempt ? 0 : bargainElement

  const state = input.state?.toUpperCase() ?? ''
  const stateCharge = table.states?.[state]
  const linesOf = (charges: TaxTable['national']) =>
    charges.map(({ label, bands }) => ({ label, amount: taxOn(ordinaryIncome, bands) }))
  const national = linesOf(table.national)
  const local = linesOf(stateCharge ? [stateCharge] : [])
  const lines = [...national, ...local]
  const totalTax = totalOf(lines)
  // Only options are paid for at exercise; a SAR pays out the gain, and awards cost nothing then.
  const price = type === 'iso' || type === 'nso' ? roundTo(strike * shares, 2) : 0

  const notes = [exempt?.note ?? table.covers]
  if (table.states && !stateCharge && !exempt) {
    notes.push(
      state
        ? `State income tax of ${state} is not included.`
        : 'State income tax is not included: no state is chosen in the settings.',
    )
  }
  return {
    bargainElement,
    ordinaryIncome,
    lines,
    federalTax: totalOf(national),
    stateTax: totalOf(local),
    totalTax,
    employerWithholding: table.withheld ? totalTax : 0,
    effectiveRatePct: bargainElement > 0 ? roundTo((totalTax / bargainElement) * 100, 2) : 0,
    cashRequired: roundTo(price + totalTax, 2),
    notes,
    source: table.source,
    validFor: table.validFor,
  }
}
