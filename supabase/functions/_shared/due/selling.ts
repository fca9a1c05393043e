/*
 * Does the due work of selling: it runs a recurring document, mails an invoice and reminds
 * customers who owe. Each handler reads one id from the payload and looks up the present state, as
 * things may have changed since the work was put in line.
 */
import { readFilled, readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { mailInvoice } from '../finance/mailInvoice.ts'
import { remindCustomers } from '../finance/remindCustomers.ts'
import { paperFile, paperSourceOf } from '../finance/tradePaper.ts'
import type { DueHandlers } from './handlers.ts'

export const sellingHandlers: DueHandlers = {
  'fiscora-recurring-document': async (payload, host) => {
    const p_id = readText(readObject(payload).schedule_id, '')
    dataOf(await asService(host).rpc('ledgra_run_due_document', { p_id }))
  },

  /** An invoice that was made and posted by itself. */
  'fiscora-mail-invoice': async (payload, host) => {
    const source = await paperSourceOf(
      host,
      'invoice',
      readText(readObject(payload).invoice_id, ''),
    )
    const to = readFilled(source?.contact?.email)
    // Ends quietly when the invoice is gone, its contact has no address or it was voided
    // meanwhile.
    if (!source || !to || source.document.status === 'void') return
    // The file is made after these checks, so none is made for an invoice that isn't sent.
    await mailInvoice(host, source, { to, file: await paperFile(host, 'invoice', source) })
  },

  'fiscora-payment-reminders': async (payload, host) => {
    const companyId = readText(readObject(payload).company_id, '')
    const data = dataOf(
      await asService(host)
        .from('ledgra_payment_reminder_settings')
        .select('enabled')
        .eq('company_id', companyId)
        .maybeSingle(),
    )
    // A company without a settings row counts as switched off.
    if (!data?.enabled) return
    await remindCustomers(host, companyId)
  },
}
