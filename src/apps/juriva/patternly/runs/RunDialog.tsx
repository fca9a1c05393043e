/*
 * Turns a spreadsheet into a bulk run for one template. The outer dialog loads the template's text
 * and mounts Steps only once that is there, as the fields to match are derived from the body.
 * Steps then goes from dropping a file, through matching columns and choosing name, currency and
 * format, to a preview of the records. The last submit sends all rows in one startRun call, closes
 * the dialog and opens the page of the new run. Everything before that lives in local state and is
 * gone when the dialog closes.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import type { PaperFormat } from '#core/papers/savePaper.ts'
import { ColumnMatching } from '#core/tables/ColumnMatching.tsx'
import { ConventionChoice } from '#core/tables/ConventionChoice.tsx'
import { RecordPreview } from '#core/tables/RecordPreview.tsx'
import { SheetChoice } from '#core/tables/SheetChoice.tsx'
import { TableFileDrop } from '#core/tables/TableFileDrop.tsx'
import { useTableImport } from '#core/tables/useTableImport.ts'
import { Button } from '#core/ui/Button.tsx'
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import type { RichDocument } from '#lib/richText/document.ts'
import { formatsOf } from '#lib/templates/fillTemplate.ts'
import type { VariableRegistry } from '#lib/templates/variable.ts'
import { plural } from '#lib/text.ts'
import { OutputFormatPicker } from '../generate/OutputFormatPicker.tsx'
import { useDocumentCurrency } from '../parts/useDocumentCurrency.ts'
import { usePatternly } from '../parts/usePatternly.ts'
import { startRun } from '../records/runs.ts'
import { type Template, templateText } from '../records/templates.ts'
import { useVariableRegistry } from '../records/variables.ts'
import { bulkFields, bulkRow, bulkTitle } from './bulkRows.ts'

interface RunDialogProps {
  template: Template
  onClose: () => void
}

/** From a spreadsheet to a document for each of its rows. The server makes them, also once this window is closed. */
export function RunDialog({ template, onClose }: RunDialogProps) {
  const { workspaceId } = usePatternly()
  const query = useQuery(templateText(template.id))
  // QueryView waits for the text alone. The registry is passed on as it is at each render, and
  // what Steps derives from it follows when it changes.
  const registry = useVariableRegistry(template.id, workspaceId)
  return (
    <Dialog
      open
      onOpenChange={onClose}
      title={`“${template.title}” for a whole list`}
      description="One document for each row. You can close the window once it has begun."
      size="lg"
    >
      <QueryView query={query} failure="The template could not be loaded.">
        {({ body }) => (
          <Steps template={template} body={body} registry={registry} onClose={onClose} />
        )}
      </QueryView>
    </Dialog>
  )
}

/**
 * What Steps needs beyond the dialog's own props: the loaded text and the definitions of its
 * fields.
 */
interface StepsProps extends RunDialogProps {
  body: RichDocument
  registry: VariableRegistry
}

/**
 * The most rows for one run: 5000 pass, 5001 are held back in the preview.
 */
const most = 5000

/**
 * Without a file table.table is empty and the drop area shows whatever the step is. With one, step
 * chooses between the settings and the preview.
 */
function Steps({ template, body, registry, onClose }: StepsProps) {
  const { workspaceId = '' } = usePatternly()
  const { notation } = useNotation()
  const { open } = useFrame()
  const [currency, setCurrency] = useDocumentCurrency()
  // One field for each distinct variable in the body. The currency is among the dependencies
  // because amounts without a currency of their own take it. The memo also keeps the array the
  // same between renders, as it is handed to the import hook.
  const fields = useMemo(() => bulkFields(body, registry, currency), [body, registry, currency])
  const table = useTableImport(fields)
  const [step, setStep] = useState<'columns' | 'rows'>('columns')
  // Starts with the first format the template allows; the picker is given the same list.
  const [format, setFormat] = useState(template.output_formats[0] as PaperFormat)
  // Undefined until somebody types. Until then the title follows the template and its fields, and
  // a title cleared to "" stays empty, since ?? only replaces undefined or null.
  const [typedTitle, setTitle] = useState<string>()
  // With a field client_name in the body, a template "Lease" suggests "Lease – {{client_name}}",
  // so that the documents can be told apart. Without a field that has "name" in its key or holds a
  // string, it is the bare title.
  const title = typedTitle ?? bulkTitle(template.title, body, registry)
  // Empty until the file has been read with the present matches; the preview's button is disabled
  // then.
  const records = table.read?.records ?? []
  const isTooLong = records.length > most

  // Both steps share this handler, as the form has a single submit button. The first press only
  // moves on to the preview and sends nothing.
  const submit = async () => {
    if (step === 'columns') return setStep('rows')
    // Needed here because the title of each document is filled in before sending: bulkRow puts the
    // row's values into the title with these formats.
    const formats = formatsOf(notation, currency, template.primary_language)
    // The mapping is kept by header text, not by position: with headers Client, City, Fee, a match
    // of { name: 0, fee: 2 } is sent as { name: 'Client', fee: 'Fee' }. Entries that aren't a
    // column number are left out. Each row goes along with the cells as read, the full values for
    // the document and its finished title.
    const runId = await startRun({
      templateId: template.id,
      workspaceId,
      settings: {
        source_filename: table.table?.name ?? '',
        output_format: format,
        column_mapping: Object.fromEntries(
          Object.entries(table.match).flatMap(([key, column]) =>
            typeof column === 'number' ? [[key, table.headers[column] ?? '']] : [],
          ),
        ),
        notation: { ...notation, currency },
      },
      rows: records.map((record) => bulkRow(record, registry, title, formats)),
    })
    // Reached only if startRun succeeded. When it fails, the dialog stays open with its file and
    // matches, and no page is opened.
    onClose()
    open(`templates/runs/${runId}`)
  }

  return (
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
            {fields.length > 0 ? (
              <ColumnMatching {...table} onMatch={table.setMatch} />
            ) : (
              <Notice>This template has no fields: every document will say the same.</Notice>
            )}
            <ConventionChoice
              settled={table.table.conventions}
              value={table.conventions}
              onValueChange={table.setConventions}
            />
            <div className="grid grid-cols-[1fr_9rem] gap-4">
              <Field label="Name of each document" help="Fields in double braces are filled in.">
                <Input dir="auto" value={title} maxLength={300} onValueChange={setTitle} />
              </Field>
              <Field label="Amounts in">
                <CurrencyPicker value={currency} onChange={setCurrency} />
              </Field>
            </div>
            <OutputFormatPicker
              format={format}
              onChange={setFormat}
              allowedFormats={template.output_formats}
            />
          </>
        ) : (
          <>
            {isTooLong && (
              <Notice tone="warning" title={`At most ${most.toLocaleString('en')} at once`}>
                Split the list into several files.
              </Notice>
            )}
            <RecordPreview {...table} />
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
            disabled={step === 'rows' && (records.length === 0 || isTooLong || !title.trim())}
          >
            {step === 'columns' ? 'Preview' : `Make ${plural(records.length, 'document')}`}
          </Button>
        )}
      </DialogFooter>
    </Form>
  )
}
