/*
 * Shows the form in which a template is written or edited. The fields are copied into local state
 * when the dialog mounts, and nothing is stored until it is submitted. Submitting checks the name
 * and then hands everything to `templates.save`.
 */
import { useState } from 'react'
import type { Json } from '#core/data/client.ts'
import { RichTextEditor } from '#core/richText/RichTextEditor.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { emptyDocument, type RichDocument } from '#lib/richText/document.ts'
import { pictureStore, sectionKit } from '../editor/sectionKit.ts'
import { type PageKey, pageOptions } from '../parts/pages.ts'
import { type Template, templates } from '../records/templates.ts'

interface TemplateDialogProps {
  workspaceId: string
  /**
   * Left out for a new template; its presence also decides the title and the label of the button.
   */
  template?: Template
  onClose: () => void
}

export function TemplateDialog({ workspaceId, template, onClose }: TemplateDialogProps) {
  const [name, setName] = useState(template?.name ?? '')
  // These initial values count only on mounting. Passing another `template` to an open dialog
  // wouldn't refill the fields, so it has to be mounted anew for each one.
  const [type, setType] = useState((template?.type ?? 'proposal') as PageKey)
  const [description, setDescription] = useState(template?.description ?? '')
  const [opened] = useState(
    () => (template?.content as RichDocument | null | undefined) ?? emptyDocument,
  )
  const [content, setContent] = useState(opened)
  // Built by an initializer function, so that typing, which renders the dialog again, doesn't
  // create a new store each time.
  const [addPicture] = useState(() => pictureStore(workspaceId))
  return (
    <FormDialog
      title={template ? 'Edit template' : 'New template'}
      submitLabel={template ? 'Save' : 'Create template'}
      size="lg"
      onClose={onClose}
      onSubmit={async () => {
        // The answer is keyed by the field's `name`, which ties the message to that field. A name
        // of blanks only, such as "   ", counts as missing, and the return keeps it from being
        // saved.
        if (!name.trim()) return { name: 'A template needs a name.' }
        await templates.save(template, {
          workspace_id: workspaceId,
          name: name.trim(),
          type,
          description: description.trim() || null,
          content: content as unknown as Json,
        })
      }}
    >
      <Field label="Name" name="name">
        <Input dir="auto" maxLength={300} value={name} onValueChange={setName} />
      </Field>
      <Field label="For">
        <Select value={type} onValueChange={setType} options={pageOptions} />
      </Field>
      <Field label="What it is for" optional className="col-span-2">
        <Input dir="auto" maxLength={2000} value={description} onValueChange={setDescription} />
      </Field>
      <RichTextEditor
        label="Template text"
        kit={sectionKit}
        addPicture={addPicture}
        placeholder="Write the text…"
        content={content}
        onUpdate={setContent}
        className="col-span-2 min-h-60"
      />
    </FormDialog>
  )
}
