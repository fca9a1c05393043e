/*
 * Edits the details of a template, or creates one, blank or from a draft. A single form object
 * holds the fields in the shape the inputs need, with lists and numbers as text, and submit turns
 * it into the row to be stored. Whether a template was passed decides between saving and adding.
 * The body isn't edited here; it is written just once, when a draft becomes a template.
 */
import { useState } from 'react'
import type { Json } from '#core/data/client.ts'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { CheckboxList } from '#core/ui/CheckboxList.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FieldGroup } from '#core/ui/FieldGroup.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import type { RichDocument } from '#lib/richText/document.ts'
import { ChoiceList } from '../parts/ChoiceList.tsx'
import {
  categoryOptions,
  difficultyOptions,
  jurisdictionOptions,
  languageOptions,
} from '../parts/choices.ts'
import { type Template, templates } from '../records/templates.ts'

interface TemplateDialogProps {
  workspaceId: string
  /** The one whose details are changed. */
  template?: Template
  /** What a new one begins with. */
  draft?: { title: string; summary: string; body: RichDocument; language: string; places: string[] }
  /**
   * Called after a new template has been stored, not after changes to an existing one.
   */
  onAdded?: (id: string) => void
  onClose: () => void
}

/**
 * Turns comma-separated text into a list without blanks or repeats, in the order of first mention:
 * “Company, Employee, , Company” gives Company and Employee. Upper and lower case count as
 * different.
 */
const listOf = (text: string) => [
  ...new Set(
    text
      .split(',')
      .map((part) => part.trim())
      .filter(Boolean),
  ),
]

export function TemplateDialog({
  workspaceId,
  template,
  draft,
  onAdded,
  onClose,
}: TemplateDialogProps) {
  // Read once, when the dialog is mounted; later changes to template or draft don't reach the
  // form. An existing template comes first, then the draft, then a default. A draft's summary also
  // fills the description, and its tags begin with ai-generated.
  const [form, setForm] = useState({
    title: template?.title ?? draft?.title ?? '',
    summary: template?.summary ?? draft?.summary ?? '',
    description: template?.description ?? draft?.summary ?? '',
    category_id: template?.category_id ?? 'business',
    primary_language: template?.primary_language ?? draft?.language ?? 'en',
    jurisdiction_codes: template?.jurisdiction_codes ?? draft?.places ?? [],
    tags: template?.tags.join(', ') ?? (draft ? 'ai-generated' : ''),
    estimated_minutes: String(template?.estimated_minutes ?? ''),
    difficulty: template?.difficulty ?? 'standard',
    output_formats: template?.output_formats ?? ['pdf', 'docx'],
    signature_required: template?.signature_required ?? false,
    signature_party_keys: template?.signature_party_keys.join(', ') ?? '',
    is_personal: template?.is_personal ?? false,
  })
  // Spreads the form of the current render, so of two calls in one event the second would undo the
  // first. Fields that change together must go into one call, as category and is_personal do:
  // choosing employment ticks is_personal, and choosing another category afterwards doesn't untick
  // it.
  const set = (changed: Partial<typeof form>) => setForm({ ...form, ...changed })
  const submit = async () => {
    // The keys of a returned object are the names given to the fields below, title and formats, so
    // that the message can be shown at the right one. A rename has to happen in both places.
    if (!form.title.trim()) return { title: 'A template needs a title.' }
    if (form.output_formats.length === 0) return { formats: 'Choose at least one.' }
    // The spread comes first so that the cleaned values replace the raw text; put last, it would
    // send tags and minutes as strings. Blank summaries and descriptions become null. In languages
    // the main one leads, the former main one drops out and the others stay: de and en with de as
    // main, changed to fr, gives fr and en. Minutes of “15” become 15, while an empty field or 0
    // becomes null.
    const row = {
      ...form,
      workspace_id: workspaceId,
      title: form.title.trim(),
      summary: form.summary.trim() || null,
      description: form.description.trim() || null,
      languages: [
        ...new Set([
          form.primary_language,
          ...(template?.languages ?? []).filter((code) => code !== template?.primary_language),
        ]),
      ],
      tags: listOf(form.tags),
      signature_party_keys: listOf(form.signature_party_keys),
      estimated_minutes: Number(form.estimated_minutes) || null,
    }
    // Ends here for an existing template: its body isn't part of the row and onAdded isn't called.
    // The template as it was goes along with the new values.
    if (template) return templates.save(template as never, row)
    // The body is added to the row only with a draft, so that a blank template doesn't send the
    // field at all.
    const added = await templates.add({
      ...row,
      ...(draft && { body_tiptap: draft.body as unknown as Json }),
    })
    // Needs the id that the database row came back with, so it has to follow the add; if that
    // rejects, the caller isn't told of a new template.
    onAdded?.(added.id)
  }
  return (
    <FormDialog
      title={template ? 'Template details' : 'New template'}
      submitLabel={template ? 'Save' : 'Create template'}
      size="lg"
      onSubmit={submit}
      onClose={onClose}
    >
      <Field label="Title" name="title" className="col-span-2">
        <Input
          dir="auto"
          maxLength={300}
          value={form.title}
          onValueChange={(title) => set({ title })}
        />
      </Field>
      <Field label="Summary" optional className="col-span-2" help="One line, shown on its card.">
        <Input
          dir="auto"
          maxLength={1000}
          value={form.summary}
          onValueChange={(summary) => set({ summary })}
        />
      </Field>
      <Field label="Description" optional className="col-span-2">
        <Textarea
          dir="auto"
          rows={3}
          maxLength={5000}
          value={form.description}
          onChange={({ target }) => set({ description: target.value })}
        />
      </Field>
      <Field label="Category">
        <Select
          options={categoryOptions}
          value={form.category_id}
          onValueChange={(category_id) =>
            set({ category_id, is_personal: form.is_personal || category_id === 'employment' })
          }
        />
      </Field>
      <Field label="Language">
        <Select
          options={languageOptions}
          value={form.primary_language}
          onValueChange={(primary_language) => set({ primary_language })}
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
      <Field label="Tags" optional help="Separated by commas.">
        <Input dir="auto" value={form.tags} onValueChange={(tags) => set({ tags })} />
      </Field>
      <Field label="Minutes to fill in" optional>
        <NumericInput
          value={form.estimated_minutes}
          step="1"
          onChange={(estimated_minutes) => set({ estimated_minutes: String(estimated_minutes) })}
        />
      </Field>
      <Field label="Difficulty">
        <Select
          options={difficultyOptions}
          value={form.difficulty}
          onValueChange={(difficulty) => set({ difficulty })}
        />
      </Field>
      <FieldGroup label="Can be written as" name="formats">
        <div className="flex flex-wrap gap-4">
          <CheckboxList
            options={[
              { value: 'pdf', label: 'PDF' },
              { value: 'docx', label: 'Word' },
              { value: 'html', label: 'HTML' },
            ]}
            value={form.output_formats}
            onValueChange={(output_formats) => set({ output_formats })}
          />
        </div>
      </FieldGroup>
      <FieldGroup label="Signatures">
        <Checkbox
          label="It is signed"
          checked={form.signature_required}
          onCheckedChange={(signature_required) => set({ signature_required })}
        />
      </FieldGroup>
      {form.signature_required && (
        <Field label="Who signs" optional help="As in “Company, Employee”." className="col-span-2">
          <Input
            dir="auto"
            value={form.signature_party_keys}
            onValueChange={(signature_party_keys) => set({ signature_party_keys })}
          />
        </Field>
      )}
      <Checkbox
        className="col-span-2"
        label="What is made of it tells what somebody earns"
        description="Only those who see pay, and whoever made them, can open these documents."
        checked={form.is_personal}
        onCheckedChange={(is_personal) => set({ is_personal })}
      />
    </FormDialog>
  )
}
