import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { write } from '#core/data/write.ts'
import { useEdits } from '#core/frame/useEdits.ts'
import { changeDocumentTemplates, readDocumentSettings } from '#lib/ledger/documentTemplates.ts'
import { readFinanceSettings } from '#lib/ledger/financeSettings.ts'
import { type JsonObject, readObject, readText } from '#lib/read.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { saveCompanySettings } from '../../frame/companies.ts'
import { useActiveCompany } from '../../frame/useCompanies.ts'
import { reminderSettingsOf } from '../../sales/reminders/reminders.ts'
import { saveChecked } from '../../settings/saveChecked.ts'

/**
 * The invoicing defaults as one form. Accounts, attachments and reminders are also set where accounts,
 * templates and reminders are: they stand there alone, and both places show and change the same.
 */
export function useInvoicingDefaults() {
  const company = useActiveCompany()
  const canSave = useMay('settings.edit')
  const reminders = useQuery(reminderSettingsOf(company?.id ?? null)).data
  const settings = company?.settings
  const stored = useMemo(() => {
    const accounts = readObject(readObject(settings).default_accounts)
    return {
      ...readFinanceSettings(settings, 'invoicing'),
      default_income_account: readText(accounts.sales, ''),
      default_expense_account: readText(accounts.purchases, ''),
      auto_attach_pdf: readDocumentSettings(settings).attach_pdf_on_send,
      reminders_enabled: reminders?.enabled ?? false,
      reminder_days: reminders
        ? [...reminders.before_due_days.map((days) => 0 - days), ...reminders.reminder_days_overdue]
        : [-3, 0, 7],
    }
  }, [settings, reminders])
  const { values, changed, edit, discard, settle } = useEdits('fiscora-invoicing', stored)

  const save = async () => {
    if (!company) return
    const has = (...keys: (keyof typeof stored)[]) => keys.some((key) => changed.includes(key))
    const own = readObject(settings)
    const {
      default_income_account,
      default_expense_account,
      auto_attach_pdf,
      reminders_enabled,
      reminder_days,
      ...invoicing
    } = values
    const patch: JsonObject = {
      invoicing,
      ...(has('default_income_account', 'default_expense_account') && {
        default_accounts: {
          ...readObject(own.default_accounts),
          sales: default_income_account || null,
          purchases: default_expense_account || null,
        },
      }),
      ...(has('auto_attach_pdf') &&
        changeDocumentTemplates(settings, { shared: { attach_pdf_on_send: auto_attach_pdf } })),
    }
    const isSaved = await saveChecked(values, { success: 'Invoicing defaults saved' }, async () => {
      if (has('reminders_enabled', 'reminder_days')) {
        await write({
          run: async () =>
            dataOf(
              await supabase
                .from('ledgra_payment_reminder_settings')
                .upsert(
                  {
                    company_id: company.id,
                    enabled: reminders_enabled,
                    before_due_days: reminder_days
                      .filter((day) => day <= 0)
                      .map((day) => Math.abs(day)),
                    reminder_days_overdue: reminder_days.filter((day) => day > 0),
                  },
                  { onConflict: 'company_id' },
                )
                .select('id')
                .single(),
            ),
          changes: ['ledgra_payment_reminder_settings'],
          failure: false,
        })
      }
      await saveCompanySettings(company.id, patch)
    })
    if (isSaved) await settle('ledgra_companies', 'ledgra_payment_reminder_settings')
  }
  // Saved before they are read, the reminders' other settings would be lost.
  const isRead = reminders !== undefined
  return { values, edit, discard, save, canSave: canSave && isRead, isDirty: changed.length > 0 }
}
