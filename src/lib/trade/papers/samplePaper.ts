import { documentTypeLabel } from '../../ledger/documentTemplates.ts'
import { buildTradePaper, readPaperSource, type TradePaperKind } from './buildTradePaper.ts'
import type { TradePaper } from './TradePaper.ts'

const kinds: readonly string[] = [
  'invoice',
  'estimate',
  'sales_order',
  'delivery_note',
  'credit_note',
  'bill',
  'purchase_order',
  'receipt',
] satisfies TradePaperKind[]

/** A paper as it would look with a company's settings. It is marked as a sample by what stands on it. */
export function samplePaper(company: object, type: string, day: string): TradePaper {
  const number = 'SAMPLE-1001'
  const line = { quantity: 2, unit_price: 400, tax_amount: 152, amount: 800 }
  const paper = buildTradePaper(
    (kinds.includes(type) ? type : 'invoice') as TradePaperKind,
    readPaperSource({
      company,
      contact: {
        name: 'Maria Sample',
        billing_address: { street: '1 Main Street', city: 'Anytown' },
      },
      document: {
        invoice_number: number,
        estimate_number: number,
        order_number: number,
        note_number: number,
        credit_number: number,
        bill_number: number,
        po_number: number,
        receipt_number: number,
        status: 'sent',
        issue_date: day,
        due_date: day,
        subtotal: 1000,
        tax_total: 190,
        total: 1190,
        amount: 1190,
      },
      lines: [
        { ...line, description: 'A thing you sell' },
        {
          quantity: 1,
          unit_price: 200,
          tax_amount: 38,
          amount: 200,
          description: 'An hour of work',
        },
      ],
    }),
  )
  return kinds.includes(type) ? paper : { ...paper, title: documentTypeLabel(type) }
}
