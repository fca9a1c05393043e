import {
  fillTemplate,
  readDocumentSettings,
  readDocumentTemplate,
  templateDefaults,
} from '#lib/ledger/documentTemplates.ts'
import { readFilled, readText } from '#lib/read.ts'
import {
  designOf,
  languageOf,
  type PaperSource,
  paperFormats,
} from '#lib/trade/papers/buildTradePaper.ts'
import type { FunctionHost } from '../host.ts'
import { countLetter } from '../mail/countLetter.ts'
import { letter } from '../mail/letter.ts'
import { replyToOf } from '../mail/replyToOf.ts'
import { letterTexts } from './letterTexts.ts'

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
  const language = languageOf(source)
  const t = letterTexts[language]
  const { money, day } = paperFormats(company.settings, language)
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
  await countLetter(host, {
    ...{ to, senderId, workspaceId: readText(company.workspace_id, '') },
    about: `invoice ${readText(document.id, '')}`,
  })
  // The company's own words are in one language, and so are the usual ones in their place.
  const own = (key: 'email_subject' | 'email_body', usual: string) =>
    language === 'en' || template[key] !== templateDefaults[key]
      ? fillTemplate(template[key], values)
      : usual
  const subject = own('email_subject', t.invoiceSubject(number, look.company))
  const body = own(
    'email_body',
    t.invoiceBody(values['customer.first_name'], number, values['doc.total'], look.company),
  )
  return host.sendMail({
    ...letter({
      to,
      subject: subject.charAt(0).toUpperCase() + subject.slice(1),
      heading: t.invoice(number),
      paragraphs: [
        ...(message ?? body).split(/\n{2,}/),
        t.toPay(money(document.amount_due, currency), day(document.due_date)),
      ],
      note: readDocumentSettings(company.settings).default_email_signature || undefined,
      look,
      language,
    }),
    ...(await replyToOf(host, senderId)),
    ...(file && {
      attachments: [{ ...file, contentType: 'application/pdf', encoding: 'base64' as const }],
    }),
  })
}
