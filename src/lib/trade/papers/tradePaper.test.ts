import { expect, it } from 'vitest'
import { buildTradePaper, readPaperSource } from './buildTradePaper.ts'
import { drawTradePaper } from './drawTradePaper.ts'

const line = { description: 'Lamp', quantity: 2, unit_price: 50, tax_amount: 15, amount: 100 }
const sourceOf = (changes: object = {}) =>
  readPaperSource({
    company: {
      name: 'Al Mina',
      tax_id: '310122393500003',
      address: { street: 'Quay 4', city: 'Jeddah', zip: '21411', line2: ' ' },
      settings: { locale: { date_format: 'MMM d, yyyy' } },
    },
    contact: { name: 'Cedar', customer_language: 'ar-SA' },
    document: {
      invoice_number: 'INV-1001',
      status: 'sent',
      issue_date: '2027-01-05',
      due_date: '2027-02-04',
      currency: 'SAR',
      subtotal: 100,
      tax_total: 15,
      total: 115,
      amount_paid: 15,
      amount_due: 100,
    },
    lines: [line],
    ...changes,
  })

it("writes an invoice in its reader's language, with what the tax authority asks for", () => {
  const { company } = sourceOf()
  const settings = { ...(company.settings as object), einvoicing: { regime: 'sa_zatca' } }
  const paper = buildTradePaper('invoice', sourceOf({ company: { ...company, settings } }))
  expect(paper).toMatchObject({
    language: 'ar',
    title: 'فاتورة ضريبية',
    secondTitle: 'Tax Invoice',
    company: { lines: ['Quay 4', 'Jeddah, 21411', 'الرقم الضريبي: 310122393500003'] },
    code: { caption: 'امسح للتحقق' },
  })
  // Figures run from left to right in Arabic, too, and English months don't stand there.
  expect(paper.facts).toContainEqual(['التاريخ', '\u200e05/01/2027'])
  expect(paper.sums.at(-1)).toEqual({
    label: 'المبلغ المستحق',
    value: '\u200eSAR\u00a0100.00',
    isMain: true,
  })
  const english = buildTradePaper('invoice', sourceOf({ contact: { name: 'Cedar' } }))
  expect([english.title, english.secondTitle, english.code]).toEqual([
    'Invoice',
    undefined,
    undefined,
  ])
})

it('writes quantities and prices in full, with the marks of the paper’s language', () => {
  const company = { name: 'Kontor', settings: { locale: { number_format: '1.234,56' } } }
  const document = { grn_number: 'GRN-1', currency: 'EUR', status: 'posted' }
  const lines = [
    { description: 'Rope', quantity: 1.125, unit_price: 0.3333, discount_percent: 7.5 },
    { position: 1, ordered_quantity: 10, received_quantity: 12, unit_cost: 1.1111 },
    { position: 0, description: 'Bolt', ordered_quantity: 1200, received_quantity: 1000.5 },
  ]
  const rowsOf = (kind: 'invoice' | 'goods_receipt', ...some: object[]) =>
    buildTradePaper(kind, sourceOf({ company, contact: null, document, lines: some })).rows
  expect(rowsOf('invoice', { ...lines[0], discount_amount: 0.03, amount: 0.35 })).toEqual([
    ['Rope', '1.125', '€0.3333', '7.5%', '€0.35'],
  ])
  expect(rowsOf('goods_receipt', lines[1]!, lines[2]!)).toEqual([
    ['Bolt', '1,200', '1,000.5', '199.5', '', '€0.00', '€0.00'],
    ['—', '10', '12', '', '2', '€1.1111', '€13.33'],
  ])
})

it('gives a paper the look and the words of its own template', () => {
  const { company, document } = sourceOf()
  const types = {
    estimate: { accent: '#ff0000', terms: 'Valid for a week.', show_watermark: true },
    sales_order: { show_logo: false },
  }
  const settings = {
    invoice_design: { templateId: 'classic', accentColor: '#0f172a' },
    document_templates: { types, shared: { return_address: 'PO Box 7\nJeddah' } },
  }
  const source = sourceOf({ company: { ...company, settings }, document, contact: null })
  expect(buildTradePaper('estimate', source, 'logo')).toMatchObject({
    design: { templateId: 'classic', accentColor: '#ff0000' },
    company: { lines: ['PO Box 7', 'Jeddah', expect.any(String)], logo: 'logo' },
    texts: [{ title: 'Terms', text: 'Valid for a week.' }],
    watermark: 'DRAFT',
  })
  const order = buildTradePaper('sales_order', source, 'logo')
  expect([order.company.logo, order.design.accentColor]).toEqual([undefined, '#0f172a'])
})

it('takes as many pages as there are lines, each paper of a batch on its own', async () => {
  const lines = Array.from({ length: 60 }, () => line)
  const [long, short] = [
    buildTradePaper('invoice', sourceOf({ lines })),
    buildTradePaper('invoice', sourceOf()),
  ]
  const [all, one] = [await drawTradePaper(long, short), await drawTradePaper(long)]
  expect(one.pages).toBeGreaterThan(1)
  expect([all.pages - one.pages, all.unwritten]).toEqual([1, []])
})
