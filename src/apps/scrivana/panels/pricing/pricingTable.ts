import { currencySymbolFor } from '#lib/currency.ts'
import { exact } from '#lib/fraction.ts'
import { scaled } from '#lib/number.ts'
import type { RichNode } from '#lib/richText/document.ts'
import { escapeHtml } from '#lib/text.ts'
import type { PricingItem } from '../../frame/pricingItem.ts'
import { lineCents, priceDigits, pricingTotals, toCents, writeCents } from './pricingTotals.ts'

interface Words {
  text: string
  look?: 'bold' | 'italic'
  /** In parts of the text around it. */
  size?: number
}

interface Cell {
  /** Each stands on a line of its own. */
  lines: Words[]
  align?: 'center' | 'right'
  /** How many columns it spans. */
  span?: number
  isHeader?: boolean
}

const bold = (text: string): Words => ({ text, look: 'bold' })

/** A price table, row by row, whatever it is written as. */
function pricingRows(items: readonly PricingItem[], currency: string, taxRate: number): Cell[][] {
  const symbol = currencySymbolFor(currency)
  const digits = priceDigits(currency)
  const money = (cents: bigint) => writeCents(cents, symbol, digits)
  /** A price finer than a cent stands in full, or nobody could follow its total. */
  const price = (amount: number) => {
    const finest = Math.max(digits, scaled(amount)[1])
    return writeCents(toCents(exact(amount), finest), symbol, finest)
  }
  const header = (text: string, align?: Cell['align']): Cell => ({
    lines: [{ text }],
    align,
    isHeader: true,
  })
  const sum = (label: Words, amount: Words): Cell[] => [
    { lines: [label], align: 'right', span: 4 },
    { lines: [amount], align: 'right' },
  ]
  const { subtotal, tax, total } = pricingTotals(items, taxRate, digits)
  return [
    [
      header('Item'),
      header('Qty', 'center'),
      header('Unit Price', 'right'),
      header('Discount', 'center'),
      header('Total', 'right'),
    ],
    ...items.map((item): Cell[] => [
      {
        lines: [
          bold((item.name || '—') + (item.isOptional ? ' (Optional)' : '')),
          ...(item.description ? [{ text: item.description, look: 'italic' } as const] : []),
        ],
      },
      { lines: [{ text: String(item.quantity) }], align: 'center' },
      { lines: [{ text: price(item.unitPrice) }], align: 'right' },
      { lines: [{ text: item.discount > 0 ? `${item.discount}%` : '—' }], align: 'center' },
      { lines: [bold(money(lineCents(item, digits)))], align: 'right' },
    ]),
    sum(bold('Subtotal'), bold(money(subtotal))),
    ...(taxRate > 0
      ? [sum({ text: `Tax (${taxRate}%)`, look: 'italic' }, { text: money(tax) })]
      : []),
    sum(bold('Grand Total'), { ...bold(money(total)), size: 1.1 }),
  ]
}

function wordsHtml({ text, look, size }: Words): string {
  const words = size
    ? `<span style="font-size:${size}em">${escapeHtml(text)}</span>`
    : escapeHtml(text)
  const tag = look && { bold: 'strong', italic: 'em' }[look]
  return tag ? `<${tag}>${words}</${tag}>` : words
}

/**
 * A price table as HTML, for the editor to take in. The alignment stands on the cells, and on the
 * paragraphs in them, where the editor looks for it.
 */
export function buildPricingTableHtml(
  items: readonly PricingItem[],
  currency: string,
  taxRate: number,
): string {
  const rows = pricingRows(items, currency, taxRate).map((cells) => {
    const written = cells.map(({ lines, align, span, isHeader }) => {
      const tag = isHeader ? 'th' : 'td'
      const style = align ? ` style="text-align:${align}"` : ''
      const words = lines.map(wordsHtml).join('<br>')
      return `<${tag}${span ? ` colspan="${span}"` : ''}${style}><p${style}>${words}</p></${tag}>`
    })
    return `<tr>${written.join('')}</tr>`
  })
  return `<table><tbody>${rows.join('')}</tbody></table>`
}

/** The same as a node, for documents that are made without an editor. */
export function pricingTable(
  items: readonly PricingItem[],
  currency: string,
  taxRate: number,
): RichNode {
  const rows = pricingRows(items, currency, taxRate).map((cells) => ({
    type: 'tableRow',
    content: cells.map(({ lines, align, span, isHeader }) => ({
      type: isHeader ? 'tableHeader' : 'tableCell',
      ...(span && { attrs: { colspan: span } }),
      content: [
        {
          type: 'paragraph',
          ...(align && { attrs: { textAlign: align } }),
          content: lines.flatMap(({ text, look }, i): RichNode[] => [
            ...(i > 0 ? [{ type: 'hardBreak' }] : []),
            { type: 'text', text, ...(look && { marks: [{ type: look }] }) },
          ]),
        },
      ],
    })),
  }))
  return { type: 'table', content: rows }
}
