/*
 * Lets someone pick a table of people and adds those that aren't here yet. The notice before the
 * import and the import itself both go through newOnes, so the number announced and the contacts
 * added follow one rule. That rule compares normalized addresses, first with the contacts in the
 * CRM and then with the earlier rows of the file.
 */
import { useMemo } from 'react'
import { TableImportDialog } from '#core/tables/TableImportDialog.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { toast } from '#core/ui/toast.tsx'
import { cleanCompanyName } from '#lib/deals/names.ts'
import { isEmail, normalizeEmail } from '#lib/email.ts'
import type { TableField } from '#lib/tables/fields.ts'
import { counted } from '#lib/text.ts'
import { useCrm } from '../records/crm.ts'

const fields = [
  { key: 'name', label: 'Name', required: 'column', headers: ['Full name', 'Contact'] },
  {
    key: 'email',
    label: 'E-mail',
    headers: ['Email address', 'Mail'],
    check: (email: string) => (isEmail(email.trim()) ? undefined : 'This is no e-mail address'),
  },
  { key: 'phone', label: 'Phone', headers: ['Mobile', 'Telephone', 'Tel'] },
  { key: 'company', label: 'Company', headers: ['Account', 'Organisation', 'Organization'] },
  { key: 'tags', label: 'Tags', help: 'Parted by commas.' },
] as const satisfies TableField[]

/** People from a file; those whose address is known already are left out. */
export function ImportContactsDialog({ onClose }: { onClose: () => void }) {
  const { contacts, addContacts } = useCrm()
  const known = useMemo(
    () => new Set(contacts.map(({ email }) => normalizeEmail(email)).filter(Boolean)),
    [contacts],
  )
  /** Of two rows with one address, the first counts. */
  const newOnes = <T extends { values: { name?: string; email?: string } }>(
    records: readonly T[],
  ) => {
    // This has to be a copy for each call. Adding to the memoized set would make the import skip
    // the very rows that the notice had just counted as new.
    const taken = new Set(known)
    return records.filter(({ values: { name, email } }) => {
      const address = normalizeEmail(email)
      // A row without an address passes on its name alone, and no empty address is ever
      // remembered, so two rows that say only "Ann" are both added.
      const isNew = Boolean(name || address) && !taken.has(address)
      if (address) taken.add(address)
      return isNew
    })
  }
  return (
    <TableImportDialog
      title="Import contacts"
      noun="contact"
      fields={fields}
      plan={(records) => {
        const added = newOnes(records).length
        return (
          <Notice>
            {counted(added, 'contact')} will be added.
            {records.length > added &&
              ` ${counted(records.length - added, 'row')} without a name or with a known address will be skipped.`}
          </Notice>
        )
      }}
      onImport={async (records) => {
        // Blank parts fall away, because flatMap drops the empty array: "a, , b" becomes the tags
        // "a" and "b".
        const added = newOnes(records).map(({ values }) => ({
          name: values.name ?? '',
          email: (values.email ?? '').trim(),
          phone: values.phone ?? '',
          company: cleanCompanyName(values.company ?? ''),
          tags: (values.tags ?? '').split(',').flatMap((tag) => tag.trim() || []),
        }))
        addContacts(added)
        toast.success(`${counted(added.length, 'contact')} imported`)
      }}
      onClose={onClose}
    />
  )
}
