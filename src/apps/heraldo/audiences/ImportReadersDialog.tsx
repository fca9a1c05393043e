/*
 * Wraps the general table import for readers. It supplies the fields a column can go to, a preview
 * of what can be imported, and the choices on known readers, audience, tags and automations. On
 * import, the records and those choices go to importReaders, whose progress reports replace the
 * preview until it ends.
 */
import { useMemo, useState } from 'react'
import { TableImportDialog } from '#core/tables/TableImportDialog.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { counted, writeFigure } from '#core/ui/notation.ts'
import { Select } from '#core/ui/Select.tsx'
import type { TableField } from '#lib/tables/fields.ts'
import { audiences } from '../records/audiences.ts'
import { customFields } from '../records/content.ts'
import { customKind } from './customFields.ts'
import { FurtherColumns } from './FurtherColumns.tsx'
import { type ImportMode, importReaders, prepareReaders, readerFields } from './importReaders.ts'

/**
 * Typed by ImportMode, so a value importReaders doesn't know fails to compile. The first one is
 * also the starting choice below.
 */
const modes: { value: ImportMode; label: string }[] = [
  { value: 'skip', label: 'Leave known readers as they are' },
  { value: 'merge', label: 'Add what is new about them' },
  { value: 'overwrite', label: 'Replace what the file has of them' },
]

/** Brings in readers from a file: tens of thousands, in one go. */
export function ImportReadersDialog({
  workspaceId,
  onClose,
}: {
  workspaceId: string
  onClose: () => void
}) {
  const lists = audiences.useList(workspaceId).rows
  const custom = customFields.useList(workspaceId).rows
  const [mode, setMode] = useState<ImportMode>('skip')
  // An empty string stands for "No audience" in the select and becomes undefined when the import
  // starts.
  const [audienceId, setAudienceId] = useState('')
  const [tags, setTags] = useState('')
  const [progress, setProgress] = useState<{ done: number; total: number }>()
  // Off at first, so automations begin for imported readers only if someone ticks the box.
  const [startsAutomations, setStarts] = useState(false)
  // Custom keys carry the prefix "custom.", so a custom field can't clash with a built-in key of
  // the same name. The list is rebuilt when the custom fields change, which is how a field added
  // through FurtherColumns becomes available.
  const fields = useMemo(
    (): TableField[] => [
      ...readerFields,
      ...custom.map(({ name, label, field_type }) => ({
        key: `custom.${name}`,
        label,
        headers: [name],
        kind: customKind(field_type),
      })),
    ],
    [custom],
  )
  // An empty piece turns into an empty array, which flatMap drops: "spring, , fair" gives "spring"
  // and "fair", and an empty input gives no tags.
  const furtherTags = tags.split(',').flatMap((tag) => tag.trim() || [])
  return (
    <TableImportDialog
      title="Import readers"
      noun="row"
      fields={fields}
      spare={(columns) => (
        <FurtherColumns workspaceId={workspaceId} columns={columns} known={custom} />
      )}
      plan={(records) => {
        // While an import runs, its progress takes the place of the choices. They are state of the
        // outer component, so they are still there when the progress is cleared.
        if (progress) {
          return (
            <div role="status" className="flex flex-col gap-2">
              {`${writeFigure(progress.done)} of ${counted(progress.total, 'reader')}`}
              <Bar fraction={progress.done / progress.total} />
            </div>
          )
        }
        // Used for the counts in the notice only. The import is handed the records themselves, not
        // these rows.
        const { rows, invalid, doubled } = prepareReaders(records)
        return (
          <>
            <Notice tone={invalid > 0 ? 'warning' : 'info'}>
              {counted(rows.length, 'reader')} can be imported.
              {invalid > 0 &&
                ` ${counted(invalid, 'row')} without a valid address will be skipped.`}
              {doubled > 0 &&
                ` ${counted(doubled, 'row')} with an address from further up will be skipped.`}
            </Notice>
            <div className="grid grid-cols-1 gap-3 sm:grid-cols-3">
              <Field label="Who is there already">
                <Select value={mode} onValueChange={setMode} options={modes} />
              </Field>
              <Field label="Add them to">
                <Select
                  value={audienceId}
                  onValueChange={setAudienceId}
                  options={[
                    { value: '', label: 'No audience' },
                    ...lists.map(({ id, name }) => ({ value: id, label: name })),
                  ]}
                />
              </Field>
              <Field label="Tags for all">
                <Input value={tags} onValueChange={setTags} placeholder="spring, fair" />
              </Field>
            </div>
            <Checkbox
              checked={startsAutomations}
              onCheckedChange={setStarts}
              label="Let automations begin for them"
              description="Otherwise nobody of this file is welcomed as new."
            />
          </>
        )
      }}
      onImport={(records, fileName) =>
        importReaders(records, {
          workspaceId,
          fileName,
          mode,
          audienceId: audienceId || undefined,
          tags: furtherTags,
          startsAutomations,
          // The first report switches the preview to the progress bar. The finally below clears it
          // after success and failure alike and passes a rejection on to the import dialog.
          onProgress: (done, total) => setProgress({ done, total }),
        }).finally(() => setProgress(undefined))
      }
      onClose={onClose}
    />
  )
}
