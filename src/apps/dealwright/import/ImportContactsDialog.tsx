import { useMemo } from 'react'
import { TableImportDialog } from '#core/tables/TableImportDialog.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { toast } from '#core/ui/toast.tsx'
import { cleanCompanyName } from '#lib/deals/names.ts'
import { normalizeEmail } from '#lib/email.ts'
import type { TableField } from '#lib/tables/fields.ts'
import { counted } from '#lib/text.ts'
import { useCrm } from '../records/crm.ts'

const fields = [
  { key: 'name', label: 'Name', required: 'column', headers: ['Full name', 'Contact'] },
  { key: 'email', label: 'E-mail', headers: ['Email address', 'Mail'] },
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
  const isNew = ({ values }: { values: { name?: string; email?: string } }) =>
    Boolean(values.name || values.email) && !known.has(normalizeEmail(values.email))
  return (
    <TableImportDialog
      title="Import contacts"
      noun="contact"
      fields={fields}
      plan={(records) => {
        const added = records.filter(isNew).length
        return (
          <Notice>
            {counted(added, 'contact')} will be added.
            {records.length > added &&
              ` ${counted(records.length - added, 'row')} without a name or with a known address will be skipped.`}
          </Notice>
        )
      }}
      onImport={async (records) => {
        const added = records.filter(isNew).map(({ values }) => ({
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
