import { currencyTable } from '#lib/currency.ts'
import { exact } from '#lib/fraction.ts'
import type { RichNode } from '#lib/richText/document.ts'
import type { PricingItem } from '../../frame/pricingItem.ts'
import { lineCents, priceDigits, pricingTotals, toCents } from './pricingTotals.ts'

interface Pricing {
  items: PricingItem[]
  currency: string
  taxRate: number
}

const linesOf = (cell: RichNode | undefined): string[] => {
  const text = (node: RichNode): string =>
    node.type === 'hardBreak' ? '\n' : (node.text ?? (node.content ?? []).map(text).join(''))
  return (cell?.content ?? []).map(text).join('\n').split('\n')
}

const numberIn = (text: string) => Number(text.replace(/[^\d.-]/g, '')) || 0

/**
 * A price table of a document as it was entered, to go on with; nothing for any other table. `current`
 * decides between currencies that share a sign.
 */
export function readPricingTable(table: RichNode, current: string): Pricing | undefined {
  const [head, ...rows] = (table.content ?? []).map(({ content = [] }) => content.map(linesOf))
  if (head?.map(([title]) => title).join() !== 'Item,Qty,Unit Price,Discount,Total')
    return undefined
  const sums = rows.filter((cells) => cells.length === 2)
  const items = rows
    .filter((cells) => cells.length === 5)
    .map(([name, quantity, price, discount]): PricingItem => {
      const [title = '', ...description] = name!
      const isOptional = title.endsWith(' (Optional)')
      const plain = isOptional ? title.slice(0, -' (Optional)'.length) : title
      return {
        name: plain === '—' ? '' : plain,
        description: description.join('\n'),
        quantity: numberIn(quantity![0]!),
        unitPrice: numberIn(price![0]!),
        discount: numberIn(discount![0]!),
        isOptional,
        selected: false,
      }
    })
  const taxRate = numberIn(sums.map(([label]) => /^Tax \((.+)%\)$/.exec(label![0]!)?.[1]).join(''))
  const [amount = ''] = sums.at(-1)?.[1] ?? []
  const symbol = amount.replace(/[\d.,\s-]/g, '')
  const fitting = currencyTable.filter((one) => one.symbol === symbol).map(({ code }) => code)
  const currency = fitting.includes(current) ? current : (fitting[0] ?? current)
  const digits = priceDigits(currency)
  choose(items, toCents(exact(numberIn(sums[0]?.[1]?.[0] ?? '')), digits), digits)
  return { items, currency, taxRate }
}

/** Which options are taken doesn't stand in the table, but the subtotal tells. */
function choose(items: PricingItem[], subtotal: bigint, digits: number): void {
  const options = items.filter(({ isOptional }) => isOptional).slice(0, 12)
  const missing = subtotal - pricingTotals(items, 0, digits).subtotal
  for (let taken = 1; missing !== 0n && taken < 2 ** options.length; taken++) {
    const chosen = options.filter((_, i) => taken & (1 << i))
    if (chosen.reduce((sum, item) => sum + lineCents(item, digits), 0n) !== missing) continue
    for (const item of chosen) item.selected = true
    return
  }
}
