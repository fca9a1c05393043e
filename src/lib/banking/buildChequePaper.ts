import type { Block, Paper } from '../papers/paper.ts'
import { amountInWords } from './amountInWords.ts'

interface PrintedCheque {
  payee: string
  amount: number
  currency: string
  cheque_number?: string | null
  cheque_date: string
  memo?: string | null
  bank?: string | null
  account?: string | null
}

interface ChequeWriter {
  company: string
  day: (day: string) => string
  money: (amount: number, currency: string) => string
}

/** One page for each cheque: above the line what the payee gets, below it what stays with the books. */
export function buildChequePaper(
  cheques: readonly PrintedCheque[],
  { company, day, money }: ChequeWriter,
): Paper {
  const page = (cheque: PrintedCheque): Block[] => {
    const number = cheque.cheque_number ? `No. ${cheque.cheque_number}` : ''
    const bank = [cheque.bank, cheque.account].filter(Boolean).join(', ')
    const figures = money(cheque.amount, cheque.currency)
    return [
      {
        kind: 'table',
        columns: [{}, { align: 'end' }],
        rows: [
          [[{ text: company, bold: true, size: 13 }], number],
          [bank, day(cheque.cheque_date)],
        ],
      },
      {
        kind: 'table',
        columns: [{ width: 32 }, {}, { align: 'end', width: 40 }],
        rows: [
          [
            'Pay to the order of',
            [{ text: cheque.payee, bold: true, size: 12 }],
            [{ text: `**${figures}**`, bold: true, size: 12 }],
          ],
        ],
      },
      {
        kind: 'paragraph',
        text: `${amountInWords(cheque.amount, cheque.currency)} ${cheque.currency} ————`,
      },
      ...(cheque.memo ? [{ kind: 'paragraph', text: `Memo: ${cheque.memo}` } as const] : []),
      { kind: 'paragraph', text: ' ' },
      { kind: 'paragraph', text: '_'.repeat(36), align: 'end' },
      { kind: 'paragraph', text: `Signature, for ${company}`, align: 'end', small: true },
      { kind: 'rule' },
      {
        kind: 'table',
        columns: [
          { title: 'Date' },
          { title: 'Cheque' },
          { title: 'Payee' },
          { title: 'Memo' },
          { title: 'Amount', align: 'end' },
        ],
        rows: [
          [
            day(cheque.cheque_date),
            cheque.cheque_number ?? '—',
            cheque.payee,
            cheque.memo ?? '',
            figures,
          ],
        ],
      },
    ]
  }
  return {
    title: cheques.length === 1 ? `Cheque to ${cheques[0]!.payee}` : 'Cheques',
    author: company,
    face: 'sans',
    margin: 18,
    footer: {},
    blocks: cheques.flatMap((cheque, i) => [
      ...(i > 0 ? [{ kind: 'pageBreak' } as const] : []),
      ...page(cheque),
    ]),
  }
}
