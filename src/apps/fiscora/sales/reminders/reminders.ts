import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callFunction } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { plural } from '#lib/text.ts'

export const reminderSettingsOf = (companyId: string | null) =>
  tableQuery({
    key: ['fiscora-reminder-settings', companyId],
    tables: ['ledgra_payment_reminder_settings'],
    enabled: companyId !== null,
    read: async (signal) =>
      dataOf(
        await supabase
          .from('ledgra_payment_reminder_settings')
          .select()
          .eq('company_id', companyId!)
          .abortSignal(signal)
          .maybeSingle(),
      ) ?? null,
  })

interface ReminderSettings {
  company_id: string
  enabled: boolean
  reminder_days_overdue: number[]
  before_due_days: number[]
  custom_message: string | null
}

export const saveReminderSettings = (settings: ReminderSettings) =>
  write({
    run: async () =>
      dataOf(
        await supabase
          .from('ledgra_payment_reminder_settings')
          .upsert(settings, { onConflict: 'company_id' })
          .select('id')
          .single(),
      ),
    changes: ['ledgra_payment_reminder_settings'],
    success: 'Reminder settings saved',
  })

export const runReminders = (companyId: string) =>
  write({
    run: () =>
      callFunction('ledgra-send-payment-reminders', {
        mode: 'company',
        companyId,
      }),
    changes: ['ledgra_payment_reminders'],
    success: ({ processed = 0 }) => `Processed ${plural(processed, 'reminder')}`,
  })

/** The latest reminders that went out. */
const readSentReminders = async (companyId: string, signal: AbortSignal) =>
  dataOf(
    await supabase
      .from('ledgra_payment_reminders')
      .select('*, invoice:ledgra_invoices (invoice_number, amount_due, currency)')
      .eq('company_id', companyId)
      .order('created_at', { ascending: false })
      .order('id')
      .limit(200)
      .abortSignal(signal),
  ) ?? []
export type SentReminder = Awaited<ReturnType<typeof readSentReminders>>[number]

export const sentReminders = (companyId: string | null) =>
  tableQuery({
    key: ['fiscora-payment-reminders', companyId],
    tables: ['ledgra_payment_reminders', 'ledgra_invoices'],
    enabled: companyId !== null,
    read: (signal) => readSentReminders(companyId!, signal),
  })
