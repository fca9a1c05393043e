import { saveFile } from '#core/files/saveFile.ts'
import { callOutside } from '#core/outside/callOutside.ts'
import { writeDay } from '#core/ui/dayText.ts'
import type { Block, Paper } from '#lib/papers/paper.ts'
import { fileNamePart } from '#lib/text.ts'
import type { statementOf } from '#lib/trade/statement.ts'
import { addressLines, moneyOf, type PortalAnswer, type PortalPaper } from './portalAnswer.ts'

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

const framed = (answer: PortalAnswer, title: string, blocks: Block[]): Paper => ({
  title,
  author: answer.company.name,
  face: 'sans',
  margin: 18,
  ...(answer.company.accent && { colour: answer.company.accent }),
  blocks: [
    { kind: 'heading', level: 1, text: title },
    partiesOf(answer.company, answer.contact),
    ...blocks,
  ],
})

/** Takes a paper along as the company itself would print it. */
export async function savePaperPdf(session: string, { kind, id }: PortalPaper): Promise<void> {
  const query = new URLSearchParams({ kind, id, file: 'pdf' }).toString()
  const { filename, content } = await callOutside<{ filename: string; content: string }>(
    'fiscora-portal',
    { query, session },
  )
  const bytes = Uint8Array.from(atob(content), (letter) => letter.charCodeAt(0))
  saveFile(filename, new Blob([bytes], { type: 'application/pdf' }))
}

export const moveNames: Record<string, string> = {
  invoice: 'Invoice',
  bill: 'Bill',
  payment: 'Payment for',
  credit_note: 'Credit for',
  vendor_credit: 'Credit for',
  retainer: 'Prepayment for',
  taken_back: 'Taken back for',
  void: 'Voided',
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
