import { Buffer } from 'node:buffer'
import { buildWorkbook } from '#lib/reports/buildWorkbook.ts'
import type { WorkbookSpec } from '#lib/reports/workbook.ts'
import type { FunctionHost } from '../host.ts'
import { countLetter } from '../mail/countLetter.ts'
import { letter } from '../mail/letter.ts'
import { financeLink } from './financeLink.ts'

interface WorkbookMail {
  to: string
  /** Who had it planned; their letters are counted. */
  sender?: string | null
  company: { id: string; workspace_id: string; name: string }
  book: WorkbookSpec
  paragraphs: string[]
  /** Where in the finance app the report stands. */
  place: string
}

/** Mails a report as a workbook. False without a mail server. */
export async function mailWorkbook(
  host: FunctionHost,
  { to, sender, company, book, paragraphs, place }: WorkbookMail,
): Promise<boolean> {
  const { blob, filename } = await buildWorkbook(book)
  await countLetter(host, {
    ...{ to, senderId: sender, workspaceId: company.workspace_id },
    about: `report ${company.id} ${place}`,
  })
  return host.sendMail({
    ...letter({
      from: 'Fiscora',
      to,
      subject: `${company.name}: ${book.title}`.replace(/\s+/g, ' '),
      heading: book.title,
      paragraphs,
      button: {
        label: 'Open the report',
        link: financeLink(host, company.id, `reports/${place}`),
      },
      note: `You get this because someone at ${company.name} has planned this report for you.`,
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
