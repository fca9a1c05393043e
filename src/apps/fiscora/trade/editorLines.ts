import type { Row } from '#core/data/client.ts'
import type { Rounding } from '#lib/fraction.ts'
import { numberText, roundTo, toNumber, typedNumber } from '#lib/number.ts'
import { documentTotals, type LineAmounts, priceLine } from '#lib/trade/priceLines.ts'
import type { DocumentKind, DocumentLine, LineToSave } from './documents.ts'

export type TaxRate = Row<'ledgra_tax_rates'>
export type Item = Row<'ledgra_items'>

/** A line as it is typed. Its figures are texts, or "0." would lose its point. */
export interface EditorLine {
  key: string
  /** Of a line that is stored already. */
  id?: string
  item_id: string | null
  description: string
  quantity: string
  unit_price: string
  /** The item's price in the company's currency, which this line follows until someone types another. */
  listed?: number
  discount_percent: string
  discount_amount: number
  /** Undefined until someone types here: then it is the company's usual one. */
  tax_rate_id: string | null | undefined
  tax_amount: number
  account_id: string | null
  project_id: string | null
  /** What else it is tied to, such as the order's line that it bills. */
  links?: Record<string, string | null>
}

export const emptyLine = (): EditorLine => ({
  key: crypto.randomUUID(),
  item_id: null,
  description: '',
  quantity: '1',
  unit_price: '',
  discount_percent: '',
  discount_amount: 0,
  tax_rate_id: undefined,
  tax_amount: 0,
  account_id: null,
  project_id: null,
})

export function toEditorLine(line: DocumentLine<DocumentKind>): EditorLine {
  const percent = 'discount_pct' in line ? line.discount_pct : line.discount_percent
  return {
    key: line.id,
    id: line.id,
    item_id: line.item_id,
    description: line.description ?? '',
    quantity: numberText(line.quantity),
    unit_price: numberText(line.unit_price),
    discount_percent: percent ? numberText(percent) : '',
    discount_amount: line.discount_amount,
    tax_rate_id: line.tax_rate_id,
    tax_amount: line.tax_amount,
    account_id: line.account_id,
    project_id: line.project_id,
    ...('po_line_id' in line && {
      links: {
        po_line_id: line.po_line_id,
        goods_receipt_line_id: line.goods_receipt_line_id,
      },
    }),
  }
}

/**
 * A price of the company's own currency in a document's, or nothing while no rate is known. What costs a
 * fraction of the smallest coin keeps its places.
 */
export function priceAt(listed: number, rate: number | null | undefined, digits: number): string {
  const places = String(listed).split('.')[1]?.length ?? 0
  return rate
    ? numberText(roundTo(listed * rate, Math.max(digits, places > 2 ? Math.min(places, 4) : 0)))
    : ''
}

/** Nothing was entered but what an empty line begins with. */
export const isBlankLine = ({ description, item_id, unit_price, account_id }: EditorLine) =>
  !description.trim() && !item_id && !toNumber(unit_price) && !account_id

/** The lines with one that is empty below them, where typing goes on. */
export const withEmptyLine = (lines: readonly EditorLine[]) => {
  const last = lines.at(-1)
  if (last && isBlankLine(last)) return [...lines]
  // What comes next is for the same project.
  return [...lines, { ...emptyLine(), project_id: last?.project_id ?? null }]
}

export function priceEditorLine(
  line: EditorLine,
  taxRates: readonly TaxRate[],
  digits: number,
  rounding?: Rounding,
): LineAmounts {
  const rate = taxRates.find(({ id }) => id === line.tax_rate_id)?.rate
  return priceLine(
    {
      quantity: toNumber(line.quantity),
      unit_price: toNumber(line.unit_price),
      discount_percent: typedNumber(line.discount_percent),
      discount_amount: line.discount_amount,
      tax_amount: line.tax_amount,
    },
    rate,
    digits,
    rounding,
  )
}

export const totalsOf = (
  lines: readonly EditorLine[],
  taxRates: readonly TaxRate[],
  digits: number,
  rounding?: Rounding,
) => documentTotals(lines.map((line) => priceEditorLine(line, taxRates, digits, rounding)))

/** The lines that are saved: those with a price. One without a description is left for the check to find. */
export const linesToSave = (lines: readonly EditorLine[]): LineToSave[] =>
  lines
    .filter((line) => !isBlankLine(line) && toNumber(line.unit_price) !== 0)
    .map(({ key, links, listed: _, quantity, unit_price, discount_percent, ...line }) => ({
      ...line,
      ...links,
      description: line.description.trim(),
      quantity: toNumber(quantity),
      unit_price: toNumber(unit_price),
      discount_percent: toNumber(discount_percent),
    }))
