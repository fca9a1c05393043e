import { expect, it } from 'vitest'
import type { PricingItem } from '../../frame/pricingItem.ts'
import { buildPricingTableHtml, pricingTable } from './pricingTable.ts'
import { pricingTotals, writeCents } from './pricingTotals.ts'
import { readPricingTable } from './readPricingTable.ts'

const item = (values: Partial<PricingItem>): PricingItem => ({
  name: 'Item',
  description: '',
  quantity: 1,
  unitPrice: 0,
  discount: 0,
  isOptional: false,
  selected: false,
  ...values,
})

it.each([
  [
    'floating point is a cent short',
    [{ quantity: 3, unitPrice: 0.335 }],
    0,
    '$1.01 + $0.00 = $1.01',
  ],
  [
    'lines are rounded, then added',
    Array(3).fill({ unitPrice: 0.333 }),
    0,
    '$0.99 + $0.00 = $0.99',
  ],
  ['a tax with decimals', [{ unitPrice: 1000 }], 7.5, '$1,000.00 + $75.00 = $1,075.00'],
  [
    'options',
    [
      { unitPrice: 10 },
      { unitPrice: 5, isOptional: true },
      { unitPrice: 2, isOptional: true, selected: true },
    ],
    0,
    '$12.00 + $0.00 = $12.00',
  ],
  ['a credit', [{ unitPrice: 100 }, { unitPrice: -33.335 }], 0, '$66.66 + $0.00 = $66.66'],
  [
    'large amounts',
    [{ quantity: 1e6, unitPrice: 98_765_432.1 }],
    0,
    '$98,765,432,100,000.00 + $0.00 = $98,765,432,100,000.00',
  ],
])('adds up: %s', (_, items: Partial<PricingItem>[], rate, sums) => {
  const { subtotal, tax, total } = pricingTotals(items.map(item), rate)
  const money = (cents: bigint) => writeCents(cents, '$')
  expect(`${money(subtotal)} + ${money(tax)} = ${money(total)}`).toBe(sums)
})

it('writes names as text, and only the sums that there are', () => {
  const items = [item({ name: '<b>"A" & B</b>', quantity: 2, unitPrice: 617.25, discount: 0 })]
  const html = buildPricingTableHtml(items, 'EUR', 0)
  expect(html).toContain('<strong>&lt;b&gt;&quot;A&quot; &amp; B&lt;/b&gt;</strong>')
  expect(html).toContain('<strong>€1,234.50</strong>')
  expect(html).not.toContain('Tax')
  expect(buildPricingTableHtml(items, 'EUR', 7.5)).toContain('<em>Tax (7.5%)</em>')
})

it('reads a table of the document back, with the options that were taken', () => {
  const items = [
    item({
      name: 'Build',
      description: 'In two steps',
      quantity: 1.5,
      unitPrice: 1200,
      discount: 10,
    }),
    item({ name: 'Training', unitPrice: 300, isOptional: true }),
    item({ name: '', unitPrice: 450, isOptional: true, selected: true }),
  ]
  expect(readPricingTable(pricingTable(items, 'GBP', 20), 'USD')).toEqual({
    items,
    currency: 'GBP',
    taxRate: 20,
  })
  expect(readPricingTable({ type: 'table', content: [] }, 'USD')).toBeUndefined()
})

it('keeps prices finer than a cent, and the third decimal of dinars', () => {
  const messages = [item({ quantity: 100_000, unitPrice: 0.0045 })]
  expect(buildPricingTableHtml(messages, 'USD', 0)).toContain('$0.0045')
  expect(readPricingTable(pricingTable(messages, 'USD', 0), 'USD')?.items).toEqual(messages)
  const dinars = [
    item({ quantity: 3, unitPrice: 1.255 }),
    item({ unitPrice: 0.005, isOptional: true, selected: true }),
  ]
  expect(buildPricingTableHtml(dinars, 'KWD', 5)).toContain('KWD3.959')
  expect(readPricingTable(pricingTable(dinars, 'KWD', 5), 'USD')?.items).toEqual(dinars)
})
