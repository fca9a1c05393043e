/*
 * Asks a model for a draft template from a description, a language and a choice of countries, and
 * shows the result for reading. The answer's sections are turned into a rich document, which
 * serves both as the preview and as the body of the new template. Nothing is stored here: once the
 * draft is taken, TemplateDialog replaces this dialog and does the saving.
 */
import { useState } from 'react'
import { AiButton } from '#core/ai/AiButton.tsx'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { useAiCall } from '#core/ai/useAiCall.ts'
import { RichText } from '#core/richText/RichText.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FieldGroup } from '#core/ui/FieldGroup.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { newTemplateSection, sectionsToDoc } from '#lib/templates/sections.ts'
import { ChoiceList } from '../parts/ChoiceList.tsx'
import { countryName, jurisdictionOptions, languageOptions } from '../parts/choices.ts'
import { askAi, draftedContent } from '../records/ai.ts'
import { TemplateDialog } from './TemplateDialog.tsx'

interface DraftDialogProps {
  workspaceId: string
  /**
   * Passed on to TemplateDialog, which calls it with the new template's id after saving; a draft
   * that isn't taken never gets that far.
   */
  onAdded: (id: string) => void
  onClose: () => void
}

/** Has a model write a first version, to be read and corrected before it becomes a template. */
export function DraftDialog({ workspaceId, onAdded, onClose }: DraftDialogProps) {
  const [wish, setWish] = useState('')
  const [language, setLanguage] = useState('en')
  const [places, setPlaces] = useState<string[]>([])
  // Goes from false to true and not back, so closing the details also leaves the draft behind.
  const [isTaken, setTaken] = useState(false)
  // The wish comes in as an argument, while language and countries are read from the current
  // state. Countries are sent by name, though the state holds their codes. The signal is handed on
  // so that the request can be aborted.
  const call = useAiCall((asked: string, signal) =>
    askAi(
      {
        action: 'draft',
        workspaceId,
        language,
        jurisdictions: places.map(countryName),
        wish: asked,
      },
      signal,
    ),
  )
  // Until there is a result, the defaults give an empty draft, so the document below can be built
  // on every render.
  const { title = '', summary = '', sections = [] } = call.result ?? {}
  // newTemplateSection supplies the fields of a section that the model doesn't write; content
  // comes last in the object so that it replaces the one given there.
  const body = sectionsToDoc(
    sections.map((section) => ({
      ...newTemplateSection(section.title),
      content: draftedContent(section.text),
    })),
  )
  // Must stay below the hooks: returning before one of them would change their number between
  // renders, which React doesn't allow.
  if (isTaken) {
    // Here places stay codes, as TemplateDialog stores them in jurisdiction_codes.
    const draft = { title, summary, body, language, places }
    return (
      <TemplateDialog workspaceId={workspaceId} draft={draft} onAdded={onAdded} onClose={onClose} />
    )
  }
  return (
    <Dialog open onOpenChange={onClose} title="Draft a template with AI" size="lg">
      <DialogBody>
        <Field label="What it is for" help="Who agrees on what, and what matters to you.">
          <Textarea
            dir="auto"
            rows={4}
            maxLength={10_000}
            value={wish}
            onChange={({ target }) => setWish(target.value)}
          />
        </Field>
        <div className="grid grid-cols-2 gap-4 max-sm:grid-cols-1">
          <Field label="Language">
            <Select options={languageOptions} value={language} onValueChange={setLanguage} />
          </Field>
          <FieldGroup label="Law of" optional>
            <ChoiceList
              aria-label="Law of"
              placeholder="Add a country…"
              options={jurisdictionOptions}
              value={places}
              onChange={setPlaces}
            />
          </FieldGroup>
        </div>
        <AiNotice>You can write the template yourself.</AiNotice>
        <AiNotice call={call} />
        {call.result && (
          <div className="max-h-96 overflow-y-auto rounded-md border p-4">
            <p className="mb-3 font-semibold text-base">{title}</p>
            <RichText content={body} />
          </div>
        )}
      </DialogBody>
      <DialogFooter>
        <DialogClose>Cancel</DialogClose>
        <AiButton
          call={call}
          variant={call.result ? 'outline' : 'default'}
          disabled={!wish.trim()}
          onClick={() => call.run(wish)}
        >
          {call.result ? 'Draft again' : 'Draft'}
        </AiButton>
        {call.result && <Button onClick={() => setTaken(true)}>Use this draft</Button>}
      </DialogFooter>
    </Dialog>
  )
}
