import { type ReactNode, useEffect, useMemo, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import type { Column } from '#core/ui/DataTable.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import type { ColumnKind } from '#lib/tables/columnKind.ts'
import type { TableField } from '#lib/tables/fields.ts'
import type { TableRecord } from '#lib/tables/records.ts'
import { plural } from '#lib/text.ts'
import { ColumnMatching } from './ColumnMatching.tsx'
import { ConventionChoice } from './ConventionChoice.tsx'
import { RecordPreview } from './RecordPreview.tsx'
import { SheetChoice } from './SheetChoice.tsx'
import { TableFileDrop } from './TableFileDrop.tsx'
import { useTableImport } from './useTableImport.ts'

/** A column of the file that no field takes. */
export interface SpareColumn {
  name: string
  /** What its cells hold. */
  kindOf: () => ColumnKind
  /** Has a field take it after all, also one that was added just now. */
  take: (fieldKey: string) => void
}

interface TableImportDialogProps<Field extends TableField> {
  title: string
  /** One record, in the singular: "stakeholder". */
  noun: string
  /** Defined outside the component, so that they stay the same list. */
  fields: readonly Field[]
  /** Begins with a file that was dropped elsewhere. */
  file?: File
  /** Columns of the preview that say what will become of each row. Keep the function the same while nothing changes. */
  columns?: (records: readonly TableRecord<Field>[]) => Column<TableRecord<Field>>[]
  /** Below the matched columns: what can become of the others. */
  spare?: (columns: SpareColumn[]) => ReactNode
  /** Above the preview: what will be added, changed and skipped. */
  plan?: (records: readonly TableRecord<Field>[]) => ReactNode
  /** Writes the records. The dialog closes after it, and stays with the reason when it fails. */
  onImport: (records: TableRecord<Field>[], fileName: string) => Promise<unknown>
  onClose: () => void
}

/**
 * The whole way from a file to records. An app whose way differs builds its dialog from the same
 * pieces, with `useTableImport`.
 */
export function TableImportDialog<const Field extends TableField>({
  title,
  noun,
  fields,
  file,
  columns,
  spare,
  plan,
  onImport,
  onClose,
}: TableImportDialogProps<Field>) {
  const table = useTableImport(fields)
  const [step, setStep] = useState<'columns' | 'rows'>('columns')
  const { missing, read } = table
  const records = read?.records ?? []
  const shown = useMemo(() => read && columns?.(read.records), [read, columns])

  // biome-ignore lint/correctness/useExhaustiveDependencies: the file it opened with, once.
  useEffect(() => {
    if (file) void table.open(file)
  }, [file])

  const submit = async () => {
    if (step === 'columns') return setStep('rows')
    await onImport(records, table.table?.name ?? '')
    onClose()
  }

  return (
    <Dialog open onOpenChange={onClose} title={title} description={table.table?.name} size="lg">
      <Form onSubmit={submit}>
        <DialogBody data-dirty={table.table ? '' : undefined}>
          {!table.table ? (
            <TableFileDrop
              reading={table.reading}
              failure={table.failure}
              onFile={table.open}
              onCancel={table.close}
            />
          ) : step === 'columns' ? (
            <>
              <SheetChoice
                sheets={table.table.sheets}
                value={table.sheet}
                onValueChange={table.chooseSheet}
              />
              <ColumnMatching {...table} onMatch={table.setMatch} />
              {spare?.(
                table.headers.flatMap((name, column) =>
                  name && !Object.values(table.match).includes(column)
                    ? {
                        name,
                        kindOf: () => table.kindOf(column),
                        take: (key: string) => table.setMatch(key, column),
                      }
                    : [],
                ),
              )}
              <ConventionChoice
                settled={table.table.conventions}
                value={table.conventions}
                onValueChange={table.setConventions}
              />
              {missing.length > 0 && (
                <Notice tone="warning">
                  Choose the column for {missing.map(({ label }) => label).join(' and ')}.
                </Notice>
              )}
            </>
          ) : (
            <>
              {read && plan?.(read.records)}
              <RecordPreview {...table} columns={shown} />
            </>
          )}
        </DialogBody>
        <DialogFooter>
          {table.table && (
            <Button
              variant="ghost"
              className="mr-auto"
              onClick={() => (step === 'rows' ? setStep('columns') : table.close())}
            >
              {step === 'rows' ? 'Back' : 'Another file'}
            </Button>
          )}
          <DialogClose>Cancel</DialogClose>
          {table.table && (
            <Button
              type="submit"
              disabled={step === 'columns' ? missing.length > 0 : records.length === 0}
            >
              {step === 'columns' ? 'Preview' : `Import ${plural(records.length, noun)}`}
            </Button>
          )}
        </DialogFooter>
      </Form>
    </Dialog>
  )
}
