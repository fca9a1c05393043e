/*
 * Shows the addresses, domains and IPs on a workspace's suppression list, adds them singly or in
 * bulk, and exports them as CSV. Single entries go through the register, where addSuppression
 * takes the place of the usual add; BulkDialog writes straight to the table. The two ways treat a
 * duplicate differently: the form reports it as a conflict, the bulk import passes over it. The
 * notes above the list and the export both use the rows that SuppressionList loads itself.
 */
import { Ban, Download, ListPlus } from 'lucide-react'
import { useState } from 'react'
import { type NewRow, supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { write } from '#core/data/write.ts'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useMarketing } from '../parts/useMarketing.ts'
import { type Suppression, suppressions } from '../records/audiences.ts'
import {
  readSuppressions,
  suppressionFile,
  suppressionInsights,
  suppressionReasons,
} from './suppressions.ts'

/**
 * The values are what is stored as entry_type. The export of readers looks for "email" there, so a
 * renamed value would no longer match entries already stored.
 */
const types = [
  { value: 'email', label: 'Email Address' },
  { value: 'domain', label: 'Domain' },
  { value: 'ip', label: 'IP Address' },
]
const reasons = Object.entries(suppressionReasons).map(([value, label]) => ({ value, label }))

async function addSuppression(row: NewRow<'heraldo_suppressions'>) {
  try {
    return await suppressions.add({ ...row, value: row.value.trim().toLowerCase() })
  } catch (error) {
    // 23505 is PostgreSQL's code for a violated unique key. Only that becomes the worded conflict;
    // every other error goes on as it came.
    if (!(error instanceof BackendError) || error.code !== '23505') throw error
    error.isShown = true
    throw new BackendError('conflict', 'This entry already exists in the suppression list')
  }
}

/**
 * Within records, add has to stand after the spread: the later key wins, and the rest of
 * suppressions stays as it is.
 */
const register = defineRegister<Suppression>({
  id: 'suppression',
  noun: 'entry',
  plural: 'entries',
  icon: Ban,
  hint: 'Nobody on this list is written to: whoever left, and addresses that don’t exist.',
  records: {
    ...suppressions,
    add: addSuppression,
  },
  canChange: false,
  // What the bulk import writes has the source "import", so it stays open like other entries whose
  // source isn't "reader".
  isOpen: ({ source }) => source !== 'reader',
  fields: [
    { key: 'value', label: 'Address, domain or IP', required: true },
    {
      key: 'entry_type',
      label: 'Type',
      kind: 'choice',
      choices: types,
      initial: 'email',
      width: 130,
    },
    {
      key: 'reason',
      label: 'Reason',
      kind: 'choice',
      choices: reasons,
      initial: 'manual',
      width: 160,
    },
    { key: 'notes', label: 'Notes', kind: 'long', list: 'more' },
    { key: 'created_at', label: 'Since', form: false, kind: 'moment', width: 175 },
  ],
})

/** Everyone whom the workspace must not write to. */
export default function SuppressionList() {
  const { workspaceId, canEdit } = useMarketing()
  // The notes wait for query.data, because rows can be empty merely for not having been loaded
  // yet.
  const { rows, query } = suppressions.useList(workspaceId)
  const [isImporting, setImporting] = useState(false)
  return (
    <>
      {query.data && (
        <ul className="text-muted-foreground">
          {suppressionInsights(rows).map((note) => (
            <li key={note}>{note}</li>
          ))}
        </ul>
      )}
      <RegisterView
        register={register}
        scopeId={workspaceId}
        canEdit={canEdit}
        buttons={
          <>
            <Button
              variant="outline"
              disabled={rows.length === 0}
              onClick={() =>
                saveTextFile('suppression-list.csv', suppressionFile(rows), 'text/csv')
              }
            >
              <Download aria-hidden /> Export
            </Button>
            {canEdit && (
              <Button variant="outline" onClick={() => setImporting(true)}>
                <ListPlus aria-hidden /> Add many
              </Button>
            )}
          </>
        }
      />
      {isImporting && workspaceId && (
        <BulkDialog workspaceId={workspaceId} onClose={() => setImporting(false)} />
      )}
    </>
  )
}

function BulkDialog({ workspaceId, onClose }: { workspaceId: string; onClose: () => void }) {
  const [type, setType] = useState('email')
  const [reason, setReason] = useState('manual')
  const [text, setText] = useState('')
  // Read again at each render, so the button, the help text and the import share the same values,
  // and a type or reason changed after pasting still applies to them.
  const values = readSuppressions(text, type, reason)
  const save = () =>
    write({
      run: async () => {
        const own = { workspace_id: workspaceId, source: 'import' }
        const entries = values.map((value) => ({ ...value, ...own }))
        // 2500 entries go out as 1000, 1000 and 500. The parts are separate requests: if a later
        // one fails, the earlier ones stay written, and a second run passes over them.
        for (let from = 0; from < entries.length; from += 1000) {
          const part = entries.slice(from, from + 1000)
          // An entry whose workspace, type and value are already known keeps its row untouched,
          // its reason and notes included.
          const known = { onConflict: 'workspace_id,entry_type,value', ignoreDuplicates: true }
          dataOf(await supabase.from('heraldo_suppressions').upsert(part, known))
        }
      },
      changes: ['heraldo_suppressions'],
      success: `${values.length} entries imported`,
      failure: 'Bulk import failed',
    })
  return (
    <FormDialog
      title="Bulk Import Suppressions"
      submitLabel={`Import ${values.length} Entries`}
      canSubmit={values.length > 0}
      onSubmit={async () => void (await save())}
      onClose={onClose}
    >
      <Field label="Type">
        <Select value={type} onValueChange={setType} options={types} />
      </Field>
      <Field label="Reason">
        <Select value={reason} onValueChange={setReason} options={reasons} />
      </Field>
      <Field
        label="Entries (one per line, or comma/semicolon separated)"
        help={`${values.length} entries detected · Duplicates will be skipped`}
        className="col-span-2"
      >
        <Textarea
          rows={8}
          className="font-mono text-xs"
          value={text}
          onChange={({ target }) => setText(target.value)}
        />
      </Field>
    </FormDialog>
  )
}
