import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { refreshTables } from '#core/data/queries.ts'

/** The contact to which imported documents belong until someone says whose they are. */
export async function ensureImportPlaceholderContact(
  companyId: string,
  contactType: 'customer' | 'vendor',
): Promise<string> {
  const row = {
    company_id: companyId,
    contact_type: contactType,
    name: `(Imported — assign ${contactType})`,
  }
  const found = dataOf(
    await supabase.from('ledgra_contacts').select('id').match(row).limit(1).maybeSingle(),
  )
  if (found) return found.id
  const added = dataOf(await supabase.from('ledgra_contacts').insert(row).select('id').single())
  void refreshTables(['ledgra_contacts'])
  return added!.id
}
