import { useMemo, useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { write } from '#core/data/write.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { FileDrop } from '#core/ui/FileDrop.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { normalizeEmail } from '#lib/email.ts'
import { readTextFile } from '#lib/tables/decodeText.ts'
import { plural } from '#lib/text.ts'
import { useInksealContacts } from '../records/contacts.ts'
import { type ContactImportRow, parseContactsCsv, unusedColumns } from './parseContactsCsv.ts'

type Line = ContactImportRow & { id: string; note?: string }

const columns: Column<Line>[] = [
  { id: 'name', header: 'Name', cell: ({ name }) => name },
  { id: 'email', header: 'E-mail', cell: ({ email }) => email },
  { id: 'company', header: 'Company', cell: ({ company }) => company },
  {
    id: 'note',
    header: '',
    width: 150,
    cell: ({ error, note }) =>
      error ? <span className="text-destructive">{error}</span> : note && <i>{note}</i>,
  },
]

/** Takes contacts from a file; those with a known address stay as they are. */
export function ContactImportDialog({
  workspaceId,
  onClose,
}: {
  workspaceId: string
  onClose: () => void
}) {
  const { contacts } = useInksealContacts(workspaceId)
  const [rows, setRows] = useState<ContactImportRow[]>()
  const [unused, setUnused] = useState<string[]>([])
  const lines = useMemo(() => {
    const known = new Set(contacts.map(({ email }) => normalizeEmail(email)))
    return rows?.map((row, i): Line => {
      const address = normalizeEmail(row.email)
      const isKnown = row.valid && known.has(address)
      known.add(address)
      return { ...row, id: String(i), ...(isKnown && { note: 'Already there' }) }
    })
  }, [rows, contacts])
  const added = lines?.filter(({ valid, note }) => valid && !note) ?? []

  const save = () =>
    write<void>({
      run: async () => {
        const values = added.map(({ name, email, phone, company, title, tags }) => ({
          workspace_id: workspaceId,
          name,
          email,
          phone: phone || null,
          company: company || null,
          title: title || null,
          tags: tags ?? [],
        }))
        dataOf(await supabase.from('inkseal_contacts').insert(values))
      },
      changes: ['inkseal_contacts'],
      success: `${plural(added.length, 'contact')} imported`,
    })

  return (
    <FormDialog
      title="Import contacts"
      description="A CSV file with the columns name and email, and if you like phone, company, title and tags."
      size="lg"
      submitLabel={added.length > 0 ? `Import ${plural(added.length, 'contact')}` : 'Import'}
      canSubmit={added.length > 0}
      onSubmit={save}
      onClose={onClose}
      className="grid-cols-1"
    >
      {lines ? (
        <>
          {lines.length === 0 && <Notice>This file has no rows below its header.</Notice>}
          {unused.length > 0 && (
            <Notice tone="warning" title={`Left out: ${unused.join(', ')}`}>
              A contact has a name, an e-mail address, a phone number, a company, a title and tags.
              Name these columns so if they hold one of them.
            </Notice>
          )}
          <DataTable
            label="Contacts in the file"
            columns={columns}
            rows={lines}
            rowId={({ id }) => id}
            empty=""
            className="max-h-96"
          />
        </>
      ) : (
        <FileDrop
          accept=".csv,text/csv"
          hint="CSV"
          onFiles={async ([file]) => {
            if (!file) return
            const text = await readTextFile(file)
            setRows(parseContactsCsv(text))
            setUnused(unusedColumns(text))
          }}
        />
      )}
    </FormDialog>
  )
}
