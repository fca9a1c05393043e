/*
 * Shows one clause in a dialog, either to read or to edit. Readers without the right to edit, and
 * everybody in front of a standard clause, get the text with a close button; the others get a
 * form. Text and remaining fields are held in two separate states, which `submit` joins into one
 * record. Both the reading view and the editor use `templateViews`, so special parts of the text
 * are drawn by the same set in each.
 */
import { useState } from 'react'
import type { Json } from '#core/data/client.ts'
import { RichText } from '#core/richText/RichText.tsx'
import { RichTextEditor } from '#core/richText/RichTextEditor.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FieldGroup } from '#core/ui/FieldGroup.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { docText } from '#lib/richText/docText.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import { templateKit, templateViews } from '../composer/templateKit.tsx'
import { ChoiceList } from '../parts/ChoiceList.tsx'
import { categoryOptions, jurisdictionOptions, languageOptions } from '../parts/choices.ts'
import { clauseContent, clauses, type TemplateClause } from '../records/clauses.ts'

interface ClauseDialogProps {
  workspaceId: string
  /**
   * Left out for a new clause; that also settles the dialog's title and the starting values.
   */
  clause?: TemplateClause
  canEdit: boolean
  onClose: () => void
}

const risks = [
  { value: 'low', label: 'Low' },
  { value: 'medium', label: 'Medium' },
  { value: 'high', label: 'High' },
]

export function ClauseDialog({ workspaceId, clause, canEdit, onClose }: ClauseDialogProps) {
  // Computed once per mount, so a later change of `clause` doesn't reach the editor; ClauseBrowser
  // sets a key from the address, which makes another clause start anew. A new one begins with a
  // single empty paragraph.
  const [body, setBody] = useState<RichDocument>(() => ({
    type: 'doc',
    content: clause ? clauseContent(clause) : [{ type: 'paragraph' }],
  }))
  // A stored null becomes an empty string or list here, as the inputs need a value. New clauses
  // start as `business`, `en` and `low`.
  const [form, setForm] = useState({
    title: clause?.title ?? '',
    description: clause?.description ?? '',
    category_id: clause?.category_id ?? 'business',
    language: clause?.language ?? 'en',
    risk_level: clause?.risk_level ?? 'low',
    jurisdiction_codes: clause?.jurisdiction_codes ?? [],
  })
  // Spreads the form of the current render, so fields that change together belong in one call; a
  // second call in the same event would overwrite the first.
  const set = (changed: Partial<typeof form>) => setForm({ ...form, ...changed })
  // Has to stay below the hooks, since React needs them called in the same order at each render.
  if (!canEdit || clause?.is_standard) {
    return (
      <Dialog
        open
        onOpenChange={onClose}
        title={form.title}
        description={form.description}
        size="lg"
      >
        <DialogBody>
          <RichText content={body} views={templateViews} />
        </DialogBody>
        <DialogFooter>
          <DialogClose>Close</DialogClose>
        </DialogFooter>
      </Dialog>
    )
  }
  const submit = async () => {
    // The key `title` matches the name of the title field, which ties the message to that input.
    if (!form.title.trim()) return { title: 'A clause needs a title.' }
    // A description of blanks alone is stored as null. `body_text` is derived from the same body
    // at each save, so the plain text that the list shows beside the title keeps up with the rich
    // one.
    await clauses.save(clause, {
      ...form,
      workspace_id: workspaceId,
      description: form.description.trim() || null,
      body_tiptap: body as unknown as Json,
      body_text: docText(body).text,
    })
  }
  return (
    <FormDialog
      title={clause ? 'Clause' : 'New clause'}
      submitLabel="Save"
      size="lg"
      onSubmit={submit}
      onClose={onClose}
    >
      <Field label="Title" name="title">
        <Input
          dir="auto"
          maxLength={300}
          value={form.title}
          onValueChange={(title) => set({ title })}
        />
      </Field>
      <Field label="What it is for" optional>
        <Input
          dir="auto"
          maxLength={2000}
          value={form.description}
          onValueChange={(description) => set({ description })}
        />
      </Field>
      <div className="col-span-2">
        <RichTextEditor
          label="Text of the clause"
          content={body}
          onUpdate={setBody}
          kit={templateKit}
          views={templateViews}
          placeholder="What it says. Write a field as {{company_name}}."
          className="min-h-48"
        />
      </div>
      <Field label="Category">
        <Select
          options={categoryOptions}
          value={form.category_id}
          onValueChange={(category_id) => set({ category_id })}
        />
      </Field>
      <Field label="Language">
        <Select
          options={languageOptions}
          value={form.language}
          onValueChange={(language) => set({ language })}
        />
      </Field>
      <Field label="Risk">
        <Select
          options={risks}
          value={form.risk_level}
          onValueChange={(risk_level) => set({ risk_level })}
        />
      </Field>
      <FieldGroup label="Written for the law of" optional>
        <ChoiceList
          aria-label="Written for the law of"
          placeholder="Add a country…"
          options={jurisdictionOptions}
          value={form.jurisdiction_codes}
          onChange={(jurisdiction_codes) => set({ jurisdiction_codes })}
        />
      </FieldGroup>
    </FormDialog>
  )
}
