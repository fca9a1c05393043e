import {
  fillTemplate,
  readDocumentSettings,
  readDocumentTemplate,
} from '#lib/ledger/documentTemplates.ts'
import { readFilled, readText } from '#lib/read.ts'
import {
  designOf,
  languageOf,
  type PaperSource,
  paperFormats,
} from '#lib/trade/papers/buildTradePaper.ts'
import { asService } from '../clients.ts'
import { databaseRefusal } from '../databaseRefusal.ts'
import type { FunctionHost } from '../host.ts'
import { letter } from '../mail/letter.ts'

/** The look of a company's mail, after its papers. */
export const letterLook = ({ company }: Pick<PaperSource, 'company'>) => ({
  company: readFilled(company.legal_name) ?? readText(company.name, ''),
  color: designOf(company.settings, null).accentColor,
  fontFamily: 'Inter',
  radius: 8,
  hasBar: true,
})

interface InvoiceMail {
  to: string
  /** In place of the company's usual words. */
  message?: string
  file?: { filename: string; content: string }
  senderId?: string
}

/** Mails an invoice to one address, in the words of the company's template. False without a mail server. */
export async function mailInvoice(
  host: FunctionHost,
  source: PaperSource,
  { to, message, file, senderId }: InvoiceMail,
): Promise<boolean> {
  const { company, contact, document } = source
  const { money, day } = paperFormats(company.settings, languageOf(source))
  const currency = readText(document.currency, 'USD')
  const template = readDocumentTemplate(company.settings, 'invoice')
  const look = letterLook(source)
  const name = readText(contact?.name, '')
  const number = readText(document.invoice_number, '')
  const values = {
    'doc.type_label': 'invoice',
    'doc.number': number,
    'doc.total': money(document.total, currency),
    'doc.due_date': day(document.due_date),
    'customer.name': name,
    'customer.first_name': readFilled(contact?.first_name) ?? name,
    'company.name': look.company,
  }
  const counted = await asService(host).rpc('count_letter', {
    p_to: to,
    p_sender: (senderId ?? null) as never,
  })
  if (counted.error) throw databaseRefusal(counted.error)
  const subject = fillTemplate(template.email_subject, values)
  return host.sendMail({
    ...letter({
      to,
      subject: subject.charAt(0).toUpperCase() + subject.slice(1),
      heading: `Invoice ${number}`,
      paragraphs: [
        ...(message ?? fillTemplate(template.email_body, values)).split(/\n{2,}/),
        `To pay: ${money(document.amount_due, currency)}, due ${day(document.due_date)}`,
      ],
      note: readDocumentSettings(company.settings).default_email_signature || undefined,
      look,
    }),
    ...(file && {
      attachments: [{ ...file, contentType: 'application/pdf', encoding: 'base64' as const }],
    }),
  })
}
