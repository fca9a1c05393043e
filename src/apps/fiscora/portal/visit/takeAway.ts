import { saveFile } from '#core/files/saveFile.ts'
import { writeDay } from '#core/ui/dayText.ts'
import type { Block, Paper } from '#lib/papers/paper.ts'
import { fileNamePart } from '#lib/text.ts'
import type { statementOf } from '#lib/trade/statement.ts'
import {
  addressLines,
  moneyOf,
  type PortalAnswer,
  type PortalPaper,
  paperNames,
} from './portalAnswer.ts'

/** Writes a paper as PDF and hands it over. The writer comes when it is first needed. */
async function savePdf(paper: Paper): Promise<void> {
  const { writePdf } = await import('#lib/papers/writePdf.ts')
  const { bytes } = await writePdf(paper)
  const file = new Blob([bytes as BlobPart], { type: 'application/pdf' })
  saveFile(`${fileNamePart(paper.title) || 'paper'}.pdf`, file)
}

/** Who writes and who reads, side by side above the paper's own words. */
const partiesOf = (from?: PortalAnswer['contact'], to?: PortalAnswer['contact']): Block => {
  const linesOf = (party?: PortalAnswer['contact']) =>
    party
      ? [party.name, ...addressLines(party.address), party.tax_id ? `Tax ID ${party.tax_id}` : '']
          .filter(Boolean)
          .join('\n')
      : ''
  return {
    kind: 'table',
    columns: [{ title: 'From' }, { title: 'To' }],
    rows: [[linesOf(from), linesOf(to)]],
  }
}

const framed = (
  answer: PortalAnswer,
  title: string,
  blocks: Block[],
  [from, to]: PortalAnswer['contact'][] = [answer.company, answer.contact],
): Paper => ({
  title,
  author: answer.company.name,
  face: 'sans',
  margin: 18,
  ...(answer.company.accent && { colour: answer.company.accent }),
  blocks: [{ kind: 'heading', level: 1, text: title }, partiesOf(from, to), ...blocks],
})

export function savePaperPdf(answer: PortalAnswer, paper: PortalPaper): Promise<void> {
  const money = (amount: number) => moneyOf(answer.company)(amount, paper.currency)
  const { kind, number, date, due, lines, subtotal, tax_total, total, open } = paper
  const isOwed = kind === 'invoice' || kind === 'bill'
  const dueLabel = {
    invoice: 'Due',
    bill: 'Due',
    estimate: 'Valid until',
    purchase_order: 'Expected',
  }
  const facts = [`Date: ${writeDay(date)}`, due && `${dueLabel[kind]}: ${writeDay(due)}`]
  const closing = (label: string, amount: number) => [label, '', '', '', money(amount)]
  return savePdf(
    framed(
      answer,
      `${paperNames[kind].one} ${number}`,
      [
        { kind: 'paragraph', text: facts.filter(Boolean).join('   ') },
        {
          kind: 'table',
          columns: [
            { title: 'Description' },
            { title: 'Quantity', align: 'end' },
            { title: 'Price', align: 'end' },
            { title: 'Tax', align: 'end' },
            { title: 'Amount', align: 'end' },
          ],
          rows: lines.map((line) => [
            line.description ?? '',
            String(line.quantity),
            money(line.unit_price),
            line.tax ? money(line.tax) : '',
            money(line.amount),
          ]),
          totals: [
            closing('Subtotal', subtotal),
            ...(tax_total ? [closing('Tax', tax_total)] : []),
            closing('Total', total),
            ...(isOwed && open !== total ? [closing('Still to pay', open)] : []),
          ],
        },
        ...[paper.notes, paper.terms].flatMap((text): Block[] =>
          text ? [{ kind: 'paragraph', text }] : [],
        ),
      ],
      // A bill is the vendor's own paper.
      kind === 'bill' ? [answer.contact, answer.company] : undefined,
    ),
  )
}

export const moveNames: Record<string, string> = {
  invoice: 'Invoice',
  bill: 'Bill',
  payment: 'Payment for',
  credit: 'Credit for',
  paid_before: 'Paid earlier for',
}

export function saveStatementPdf(
  answer: PortalAnswer,
  currency: string,
  period: string,
  { forward, rows, closing }: ReturnType<typeof statementOf>,
): Promise<void> {
  const money = (amount: number) => moneyOf(answer.company)(amount, currency)
  return savePdf(
    framed(answer, 'Statement of account', [
      { kind: 'paragraph', text: `${period}, amounts in ${currency}` },
      {
        kind: 'table',
        columns: [
          { title: 'Date' },
          { title: 'What' },
          { title: 'Amount', align: 'end' },
          { title: 'Balance', align: 'end' },
        ],
        rows: [
          ...(forward ? [['', 'Brought forward', '', money(forward)]] : []),
          ...rows.map((row) => [
            writeDay(row.date),
            `${moveNames[row.what] ?? row.what} ${row.number}`,
            money(row.amount),
            money(row.balance),
          ]),
        ],
        totals: [['', 'Balance', '', money(closing)]],
      },
    ]),
  )
}
