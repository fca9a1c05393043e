import { utcToday } from '#lib/day.ts'
import { readFilled } from '#lib/read.ts'
import { languageOf, paperFormats } from '#lib/trade/papers/buildTradePaper.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { countLetter } from '../mail/countLetter.ts'
import { letter } from '../mail/letter.ts'
import { letterTexts } from './letterTexts.ts'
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
    contact_id: string
    email: string
    name: string
    language: string | null
    invoices: Reminded[]
  }[]
  const look = letterLook({ company: company.data })
  const today = utcToday()
  let processed = 0
  let reason: unknown
  const unsent: string[] = []
  for (const { contact_id, email, name, language: spoken, invoices } of letters) {
    const isLate = invoices.some(({ due_date }) => due_date < today)
    const language = languageOf({
      company: company.data,
      contact: { customer_language: spoken },
    })
    const t = letterTexts[language]
    const { money, day } = paperFormats(company.data.settings, language)
    try {
      await countLetter(host, {
        ...{ to: email, workspaceId: company.data.workspace_id },
        about: `reminders of ${contact_id}`,
      })
      const sent = await host.sendMail(
        letter({
          to: email,
          subject: isLate ? t.lateSubject(look.company) : t.soonSubject(look.company),
          heading: isLate ? t.late : t.soon,
          paragraphs: [
            t.hello(name),
            t.open(invoices.length),
            invoices
              .map(({ number, currency, amount_due, due_date }) =>
                t.openInvoice(number, money(amount_due, currency), day(due_date)),
              )
              .join('\n'),
            ...(readFilled(settings.data?.custom_message)
              ? [settings.data!.custom_message!]
              : [t.disregard]),
          ],
          look,
          language,
        }),
      )
      if (!sent) throw new Error('Mail is not set up on this system.')
      processed += invoices.length
    } catch (error) {
      reason = error
      unsent.push(...invoices.map(({ reminder_id }) => reminder_id))
    }
  }
  if (unsent.length > 0) {
    dataOf(await db.rpc('ledgra_give_back_reminders', { p_ids: unsent }))
  }
  return { processed, reason }
}
