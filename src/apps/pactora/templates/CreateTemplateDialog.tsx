/*
 * Edits the descriptive fields of a contract template, either for a new one or for one that
 * exists. Whether a template is passed decides the titles, the starting values and which write is
 * used. Both ways build the same row from the form; a new template then reports its id to the
 * caller.
 */
import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { contractTypes } from '#lib/contracts/contracts.ts'
import { TypeIcon } from '../parts/TypeIcon.tsx'
import {
  type ContractTemplate,
  type ContractTemplateCategory,
  templates,
} from '../records/templates.ts'
import { createTemplate } from './templateActions.ts'

interface CreateTemplateDialogProps {
  workspaceId: string
  categories: readonly ContractTemplateCategory[]
  /** One that is there already gets other words here; its text is written beside. */
  template?: ContractTemplate
  /**
   * Called after a new template was made, not after an existing one was saved.
   */
  onCreated?: (id: string) => void
  onClose: () => void
}

export function CreateTemplateDialog({
  workspaceId,
  categories,
  template,
  onCreated,
  onClose,
}: CreateTemplateDialogProps) {
  // Starting values are taken once, when the dialog is mounted. Passing another template to a
  // mounted dialog does not refill the fields, so it needs a fresh mount. The word "none"
  // represents a template without a category, as the select needs a value for that choice.
  const [form, setForm] = useState({
    name: template?.name ?? '',
    description: template?.description ?? '',
    type: template?.contract_type ?? 'nda',
    category: template?.category_id ?? 'none',
  })
  const save = async () => {
    // Turns form values back into stored ones: "none" becomes a null category, and a description
    // of spaces becomes null. The name is trimmed in the same way as in the check that enables
    // submitting.
    const row = {
      workspace_id: workspaceId,
      name: form.name.trim(),
      description: form.description.trim() || null,
      contract_type: form.type,
      category_id: form.category === 'none' ? null : form.category,
    }
    // Saving gets the template as it was along with the new values, and returns here so that
    // nothing is created.
    if (template) return templates.save(template, row)
    // If creating fails, the error goes on to the form and onCreated is not called.
    const made = await createTemplate(row)
    onCreated?.(made.id)
  }
  // The type choices come from the shared list of contract types, so a type added there appears
  // here by itself. Categories without a symbol get a folder before their name.
  return (
    <FormDialog
      title={template ? 'Edit Template' : 'Create Template'}
      submitLabel={template ? 'Save' : 'Create'}
      canSubmit={form.name.trim() !== ''}
      onSubmit={save}
      onClose={onClose}
    >
      <Field
        label={
          <>
            Name <span className="text-destructive">*</span>
          </>
        }
        className="col-span-2"
      >
        <Input
          value={form.name}
          maxLength={300}
          placeholder="e.g., Standard NDA"
          onValueChange={(name) => setForm({ ...form, name })}
        />
      </Field>
      <Field label="Description" className="col-span-2">
        <Textarea
          rows={2}
          value={form.description}
          placeholder="Brief description..."
          onChange={({ target }) => setForm({ ...form, description: target.value })}
        />
      </Field>
      <Field label="Contract Type">
        <Select
          value={form.type}
          onValueChange={(type) => setForm({ ...form, type })}
          options={Object.entries(contractTypes).map(([value, { label }]) => ({
            value,
            label,
            icon: <TypeIcon type={value} />,
          }))}
        />
      </Field>
      <Field label="Category">
        <Select
          value={form.category}
          onValueChange={(category) => setForm({ ...form, category })}
          options={[
            { value: 'none', label: 'None' },
            ...categories.map(({ id, name, icon }) => ({
              value: id,
              label: `${icon ?? '📁'} ${name}`,
            })),
          ]}
        />
      </Field>
    </FormDialog>
  )
}
