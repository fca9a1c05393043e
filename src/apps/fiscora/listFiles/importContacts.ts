import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { write } from '#core/data/write.ts'
import { type ContactImportRow, type ContactType, newContacts } from '#lib/ledger/listImport.ts'
import { plural } from '#lib/text.ts'

/** Adds them all or none. */
export const importContacts = (
  companyId: string,
  rows: readonly ContactImportRow[],
  known: readonly { name: string }[],
  usual: ContactType,
) => {
  const added = newContacts(rows, known, usual)
  const skipped = rows.length - added.length
  return write({
    run: async () => {
      if (added.length === 0) return
      const records = added.map((contact) => ({ ...contact, company_id: companyId }))
      dataOf(await supabase.from('ledgra_contacts').insert(records).select('id'))
    },
    changes: ['ledgra_contacts'],
    success: `Imported ${plural(added.length, 'contact')}${skipped ? `, ${skipped} were there already` : ''}`,
    failure: 'Import failed',
  })
}
