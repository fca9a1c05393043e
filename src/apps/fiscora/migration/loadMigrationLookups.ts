import type { SupabaseClient } from '@supabase/supabase-js'
import type { Database } from '#lib/database.generated.ts'
import { billKey, type MigrationLookups } from '#lib/ledger/migration/plan.ts'
import { nameKey } from '#lib/text.ts'
import { fetchAllPages } from '../kit/fetchAllPages.ts'

/** What the company holds already, so that an import can pass it over. */
export async function loadMigrationLookups(
  companyId: string,
  client: SupabaseClient<Database>,
): Promise<MigrationLookups> {
  const [accounts, contacts, items, invoices, bills, entries] = await Promise.all([
    fetchAllPages((from, to) =>
      client
        .from('ledgra_accounts')
        .select('id, code, name, sub_type')
        .eq('company_id', companyId)
        .order('id')
        .range(from, to),
    ),
    fetchAllPages((from, to) =>
      client
        .from('ledgra_contacts')
        .select('id, name, contact_type')
        .eq('company_id', companyId)
        .order('id')
        .range(from, to),
    ),
    fetchAllPages((from, to) =>
      client
        .from('ledgra_items')
        .select('id, name, sku')
        .eq('company_id', companyId)
        .order('id')
        .range(from, to),
    ),
    fetchAllPages((from, to) =>
      client
        .from('ledgra_invoices')
        .select('invoice_number, import_key')
        .eq('company_id', companyId)
        .order('id')
        .range(from, to),
    ),
    fetchAllPages((from, to) =>
      client
        .from('ledgra_bills')
        .select('bill_number, import_key, contact_id')
        .eq('company_id', companyId)
        .order('id')
        .range(from, to),
    ),
    fetchAllPages((from, to) =>
      client
        .from('ledgra_journal_entries')
        .select('entry_number, date, source_type, source_step, reversal_id')
        .eq('company_id', companyId)
        .order('id')
        .range(from, to),
    ),
  ])
  const names = new Map(contacts.map(({ id, name }) => [id, name]))
  const standing = entries.filter((entry) => entry.reversal_id === null)
  const opening = standing.find((entry) => entry.source_type === 'opening_balance')
  const keys = (...texts: (string | null)[]) => texts.map((text) => nameKey(text ?? ''))
  return {
    accounts,
    contacts,
    items,
    invoiceNumbers: setOf(invoices.flatMap((row) => keys(row.invoice_number, row.import_key))),
    billNumbers: setOf(
      bills.flatMap(({ bill_number, import_key, contact_id }) => [
        billKey(bill_number, names.get(contact_id ?? '')),
        import_key ?? '',
      ]),
    ),
    journalNumbers: setOf([
      ...entries.flatMap(({ entry_number }) => keys(entry_number)),
      ...standing.flatMap((entry) =>
        entry.source_type === 'migration' ? keys(entry.source_step) : [],
      ),
    ]),
    opening: opening ? { number: opening.entry_number, date: opening.date } : null,
  }
}

const setOf = (keys: readonly string[]) => new Set(keys.filter(Boolean))
