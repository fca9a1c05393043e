/*
 * Saves the slides and theme of the open deck as a template under a name, a description and a
 * category. The three fields are local state, and nothing is stored before the form is submitted.
 */
import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useDeck } from '../editor/deckControl.ts'
import { useOwnTemplates } from '../records/ownTemplates.ts'
import { templateCategories } from '../templates/categories.ts'

export default function SaveTemplateDialog({ onClose }: { onClose: () => void }) {
  const { deck, theme, slides } = useDeck().lists()
  const { saveAsTemplate } = useOwnTemplates()
  const [name, setName] = useState('')
  const [description, setDescription] = useState('')
  // This value is saved if the user doesn't touch the select.
  const [category, setCategory] = useState('general')
  return (
    <FormDialog
      title="Save as Template"
      submitLabel="Save Template"
      size="sm"
      canSubmit={name.trim() !== ''}
      onClose={onClose}
      onSubmit={async () => {
        const { workspace_id } = deck
        // Name and description are trimmed here, and canSubmit tests the trimmed name too, so a
        // name of blanks can't be submitted. The arguments go by position: name, description and
        // category are all strings, so swapping them may pass the type check.
        await saveAsTemplate(name.trim(), description.trim(), theme, slides, category, workspace_id)
      }}
    >
      <Field label="Template Name">
        <Input value={name} onValueChange={setName} placeholder="My Template" maxLength={200} />
      </Field>
      <Field label="Description (optional)">
        <Input
          value={description}
          onValueChange={setDescription}
          placeholder="Brief description..."
          maxLength={2000}
        />
      </Field>
      <Field label="Category">
        <Select
          options={templateCategories.map(([value, label]) => ({ value, label }))}
          value={category}
          onValueChange={setCategory}
        />
      </Field>
    </FormDialog>
  )
}
