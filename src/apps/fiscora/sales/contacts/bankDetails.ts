import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'

type BankDetails = Row<'ledgra_contact_bank_details'>

export const bankDetailFields = [
  ['bank_iban', 'IBAN'],
  ['bank_bic', 'BIC'],
  ['bank_account_number', 'Account number'],
  ['bank_routing_number', 'Routing number'],
] as const
export type TypedBankDetails = Partial<Record<(typeof bankDetailFields)[number][0], string>>

/** Where a contact is paid, for those who buy. */
export const bankDetailsOf = (contactId: string | undefined) =>
  tableQuery<BankDetails | null>({
    key: ['fiscora-bank-details', contactId ?? null],
    tables: ['ledgra_contact_bank_details'],
    enabled: contactId !== undefined,
    read: async (signal) =>
      dataOf(
        await supabase
          .from('ledgra_contact_bank_details')
          .select()
          .eq('id', contactId!)
          .abortSignal(signal)
          .maybeSingle(),
      ),
  })

/** Writes what was typed; the rest stays. */
export const saveBankDetails = (companyId: string, id: string, typed: TypedBankDetails) =>
  write({
    run: async () => {
      const values = Object.fromEntries(
        Object.entries(typed).map(([key, text]) => [key, text.trim() || null]),
      )
      dataOf(
        await supabase
          .from('ledgra_contact_bank_details')
          .upsert({ id, company_id: companyId, ...values })
          .select('id')
          .single(),
      )
    },
    changes: ['ledgra_contact_bank_details'],
    failure: false,
  })
