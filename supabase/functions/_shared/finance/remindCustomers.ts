import { readFilled } from '#lib/read.ts'
import { plural } from '#lib/text.ts'
import { paperFormats } from '#lib/trade/papers/buildTradePaper.ts'
import { asService } from '../clients.ts'
import { databaseRefusal } from '../databaseRefusal.ts'
import type { FunctionHost } from '../host.ts'
import { letter } from '../mail/letter.ts'
import { letterLook } from './mailInvoice.ts'

interface Reminded {
  reminder_id: string
  number: string
  due_date: string
  currency: string
  amount_due: number
}

/**
 * Sends a company's reminders that are due, one letter for each customer, and counts the invoices in them.
 * What couldn't be sent is given back, so that the next run tries it again.
 */
export async function remindCustomers(host: FunctionHost, companyId: string) {
  const db = asService(host)
  const [company, settings, taken] = await Promise.all([
    db.from('ledgra_companies').select().eq('id', companyId).maybeSingle(),
    db.from('ledgra_payment_reminder_settings').select().eq('company_id', companyId).maybeSingle(),
    db.rpc('ledgra_take_reminders', { p_company_id: companyId }),
  ])
  const failure = company.error ?? settings.error ?? taken.error
  if (failure) throw failure
  if (!company.data) return { processed: 0 }
  const letters = taken.data as unknown as {
    email: string
    name: string
    invoices: Reminded[]
  }[]
  const look = letterLook({ company: company.data })
  const { money, day } = paperFormats(company.data.settings, 'en')
  const today = new Date().toISOString().slice(0, 10)
  let processed = 0
  let reason: unknown
  for (const { email, name, invoices } of letters) {
    const isLate = invoices.some(({ due_date }) => due_date < today)
    try {
      const counted = await db.rpc('count_letter', { p_to: email, p_sender: null as never })
      if (counted.error) throw databaseRefusal(counted.error)
      const sent = await host.sendMail(
        letter({
          to: email,
          subject: `${isLate ? 'Payment reminder' : 'Payment due soon'} from ${look.company}`,
          heading: isLate ? 'A friendly reminder' : 'Due soon',
          paragraphs: [
            `Hello ${name},`,
            `${plural(invoices.length, 'invoice')} ${invoices.length === 1 ? 'is' : 'are'} still open:`,
            invoices
              .map(
                ({ number, currency, amount_due, due_date }) =>
                  `${number}: ${money(amount_due, currency)}, due ${day(due_date)}`,
              )
              .join('\n'),
            ...(readFilled(settings.data?.custom_message)
              ? [settings.data!.custom_message!]
              : ['If you have paid in the meantime, please disregard this letter.']),
          ],
          look,
        }),
      )
      if (!sent) throw new Error('Mail is not set up on this system.')
      processed += invoices.length
    } catch (error) {
      reason = error
      const given = await db
        .from('ledgra_payment_reminders')
        .delete()
        .in(
          'id',
          invoices.map(({ reminder_id }) => reminder_id),
        )
      if (given.error) throw given.error
    }
  }
  return { processed, reason }
}
