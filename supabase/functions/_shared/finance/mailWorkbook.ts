import { Buffer } from 'node:buffer'
import { buildWorkbook } from '#lib/reports/buildWorkbook.ts'
import type { WorkbookSpec } from '#lib/reports/workbook.ts'
import { asService } from '../clients.ts'
import { type FunctionHost, requiredEnv } from '../host.ts'
import { letter } from '../mail/letter.ts'

interface WorkbookMail {
  to: string
  /** Who had it planned; their letters are counted. */
  sender?: string | null
  /** Of the company, in the subject. */
  name: string
  book: WorkbookSpec
  paragraphs: string[]
  /** Where in the finance app the report stands. */
  place: string
}

/** Mails a report as a workbook. False without a mail server. */
export async function mailWorkbook(
  host: FunctionHost,
  { to, sender, name, book, paragraphs, place }: WorkbookMail,
): Promise<boolean> {
  const { blob, filename } = await buildWorkbook(book)
  const counted = await asService(host).rpc('count_letter', {
    p_to: to,
    p_sender: (sender ?? null) as never,
  })
  if (counted.error) throw counted.error
  return host.sendMail({
    ...letter({
      from: 'Fiscora',
      to,
      subject: `${name}: ${book.title}`.replace(/\s+/g, ' '),
      heading: book.title,
      paragraphs,
      button: {
        label: 'Open the report',
        link: `${requiredEnv(host, 'PAGE_URL')}/fiscora/reports/${place}`,
      },
      note: `You get this because someone at ${name} has planned this report for you.`,
    }),
    attachments: [
      {
        filename,
        contentType: blob.type,
        content: Buffer.from(await blob.arrayBuffer()).toString('base64'),
        encoding: 'base64',
      },
    ],
  })
}
