/*
 * Turns one template into one document: the text is loaded, filled in beside a live preview,
 * stored as a record and saved as a file. What the user types is kept apart from the starting
 * values, and both are joined into one set that validation, preview and submit share. So what is
 * checked and previewed is also what is stored. After a submit, the result takes the form's place
 * until another document is wanted.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { PaperFrame } from '#core/papers/PaperPreview.tsx'
import type { PaperFormat } from '#core/papers/savePaper.ts'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { Form } from '#core/ui/Form.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { validateTemplateContext } from '#lib/templates/checkValues.ts'
import { fillTemplate, formatsOf } from '#lib/templates/fillTemplate.ts'
import type { SigningParty } from '#lib/templates/html.ts'
import { collectVariableKeys } from '#lib/templates/resolveVariables.ts'
import { type FieldValues, untouched } from '#lib/templates/variable.ts'
import { useDocumentCurrency } from '../parts/useDocumentCurrency.ts'
import { usePatternly } from '../parts/usePatternly.ts'
import { generateDocument } from '../records/documents.ts'
import { type Template, type TemplateText, templateText } from '../records/templates.ts'
import { useVariableRegistry } from '../records/variables.ts'
import { GenerationResultPanel } from './GenerationResultPanel.tsx'
import { OutputFormatPicker } from './OutputFormatPicker.tsx'
import { SigningPartiesEditor } from './SigningPartiesEditor.tsx'
import { TemplateVariablesForm } from './TemplateVariablesForm.tsx'
import { documentFileName, htmlOf, saveDocument } from './writeDocument.ts'

interface GenerateDialogProps {
  template: Template
  onClose: () => void
}

/** Makes one document of a template: fill it in, see how it reads, have the file. */
export function GenerateDialog({ template, onClose }: GenerateDialogProps) {
  // The form is rendered with the loaded text in hand, so Generating never has to deal with a
  // missing body.
  const query = useQuery(templateText(template.id))
  return (
    <Dialog open onOpenChange={onClose} title={`Generate “${template.title}”`} size="xl">
      <QueryView query={query} failure="The template could not be loaded.">
        {(text) => <Generating template={template} text={text} />}
      </QueryView>
    </Dialog>
  )
}

/**
 * What the result panel needs once the file is written: the blob itself, its name and the id of
 * the stored record.
 */
interface Made {
  filename: string
  blob: Blob
  id: string
}

/**
 * Empty rows for those expected to sign. A template that needs no signature gives none; one that
 * needs it but names no keys gives two, party_1 and party_2; with one key there is one row.
 */
const expectedParties = ({ signature_required, signature_party_keys }: Template): SigningParty[] =>
  signature_required
    ? (signature_party_keys.length > 0 ? signature_party_keys : ['party_1', 'party_2']).map(
        (key) => ({ key, name: '', email: '', role: '' }),
      )
    : []

function Generating({ template, text }: { template: Template; text: TemplateText }) {
  const { workspaceId = '' } = usePatternly()
  const { notation } = useNotation()
  const registry = useVariableRegistry(template.id, workspaceId)
  const [currency, setCurrency] = useDocumentCurrency()
  // Holds only what was changed in the form. The starting values are added in given, so they can
  // follow the registry when it changes.
  const [values, setValues] = useState<FieldValues>({})
  const [title, setTitle] = useState('')
  // Read from the template once, when the form first appears; after that the list belongs to the
  // user.
  const [parties, setParties] = useState(() => expectedParties(template))
  // The first format the template allows is chosen to begin with.
  const [format, setFormat] = useState(template.output_formats[0] as PaperFormat)
  const [made, setMade] = useState<Made>()
  const keys = useMemo(() => collectVariableKeys(text.body), [text.body])
  // Starting values for the variables that occur in the text, with the user's own spread last so
  // that they win. A key the registry doesn't know adds no starting value, since it falls back to
  // an empty list that flatMap drops.
  const given = useMemo(
    (): FieldValues => ({ ...untouched(keys.flatMap((key) => registry[key] ?? [])), ...values }),
    [keys, registry, values],
  )
  // Checks the joined values, so a starting value can meet a requirement without being typed. Its
  // ok decides whether Generate can be pressed.
  const validation = useMemo(
    () => validateTemplateContext(text.body, registry, given),
    [text.body, registry, given],
  )
  // Made anew whenever an input changes, and nothing is stored for it. The template's own title
  // stands in while the title field is empty.
  const preview = useMemo(
    () =>
      htmlOf({
        title: title || template.title,
        language: template.primary_language,
        body: fillTemplate(
          text.body,
          registry,
          given,
          formatsOf(notation, currency, template.primary_language),
        ).document,
        parties,
      }),
    [text.body, registry, given, notation, currency, parties, title, template],
  )

  // The record comes first and the file is written from what it returns, so title, language and
  // body match what was stored. Values that are undefined are left out, and a title of spaces only
  // falls back to the template's.
  const submit = async () => {
    const stored = await generateDocument({
      templateId: template.id,
      workspaceId,
      title: title.trim() || template.title,
      format,
      values: Object.fromEntries(
        Object.entries(given).filter(
          (entry): entry is [string, NonNullable<unknown> & string] => entry[1] !== undefined,
        ),
      ),
      currency,
      parties: parties.map(({ key, name, email, role }) => ({ key, name, email, role })),
    })
    const blob = await saveDocument(
      {
        title: stored.title,
        language: stored.language,
        body: stored.body_tiptap as never,
        parties,
      },
      format,
    )
    // Set last, so the result appears only after both the record and the file are done.
    setMade({ id: stored.id, blob, filename: documentFileName(stored.title, format) })
  }

  // Only the view changes here. The state lives in this component, so "Another one" returns to the
  // form with values, title, parties and format as they were.
  if (made) {
    return (
      <>
        <DialogBody>
          <GenerationResultPanel {...made} savedRowId={made.id} />
        </DialogBody>
        <DialogFooter>
          <Button variant="outline" onClick={() => setMade(undefined)}>
            Another one
          </Button>
          <DialogClose variant="default">Done</DialogClose>
        </DialogFooter>
      </>
    )
  }
  // The fields get values and not given, so onChange hands back the user's own entries without the
  // starting values mixed in by this component.
  return (
    <Form onSubmit={submit}>
      <DialogBody className="grid grid-cols-[minmax(0,1fr)_minmax(0,22rem)] items-start gap-6 max-lg:grid-cols-1">
        <div className="flex flex-col gap-5">
          <TemplateVariablesForm
            keys={keys}
            values={values}
            onChange={setValues}
            registry={registry}
            title={title}
            titlePlaceholder={template.title}
            onTitleChange={setTitle}
            currency={currency}
            onCurrencyChange={setCurrency}
            validation={validation}
          />
          <SigningPartiesEditor parties={parties} onChange={setParties} />
          <OutputFormatPicker
            format={format}
            onChange={setFormat}
            allowedFormats={template.output_formats}
          />
        </div>
        <PaperFrame
          title="How it will read"
          html={preview}
          className="sticky top-0 h-[min(34rem,65vh)] max-lg:hidden"
        />
      </DialogBody>
      <DialogFooter>
        <DialogClose>Cancel</DialogClose>
        <Button type="submit" disabled={!validation.ok}>
          Generate
        </Button>
      </DialogFooter>
    </Form>
  )
}
