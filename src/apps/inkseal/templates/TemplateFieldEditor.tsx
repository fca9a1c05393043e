import { useMemo, useState } from 'react'
import { messageOf } from '#core/data/errors.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import type { EditorField } from '../editor/editorFields.ts'
import { FieldEditor } from '../editor/FieldEditor.tsx'
import { SaveFieldsButton } from '../editor/SaveFieldsButton.tsx'
import { tellSaved } from '../editor/saveEditorFields.ts'
import { type SigningTemplate, templateRecords, useInksealTemplates } from '../records/templates.ts'
import { EditTemplateDialog } from './EditTemplateDialog.tsx'
import { readFieldSettings, signerRolesOf, toFieldSettings } from './templateRecord.ts'

/** Places a template's fields, each for a role. */
export function TemplateFieldEditor({ templateId }: { templateId: string }) {
  const { currentWorkspace } = useWorkspace()
  const { query } = useInksealTemplates(currentWorkspace?.id)
  return (
    <QueryView query={query} failure="The template could not be loaded.">
      {(templates) => {
        const template = templates.find(({ id }) => id === templateId)
        return template ? (
          <Editor template={template} />
        ) : (
          <p className="m-auto text-muted-foreground">This template no longer exists.</p>
        )
      }}
    </QueryView>
  )
}

function Editor({ template }: { template: SigningTemplate }) {
  const [isEditing, setEditing] = useState(false)
  const roles = useMemo(
    () => signerRolesOf(template).map((name, i) => ({ id: `role-${i}`, name })),
    [template],
  )
  const [stored] = useState(() =>
    readFieldSettings(template.fields_config).map(
      ({ field, signerIndex }): EditorField => ({
        id: crypto.randomUUID(),
        fieldType: field.field_type,
        signerId: roles[signerIndex]?.id ?? null,
        pageNumber: field.page_number ?? 1,
        x: field.x ?? 0,
        y: field.y ?? 0,
        width: field.width ?? 0,
        height: field.height ?? 0,
        required: field.required ?? true,
        label: field.label ?? '',
        placeholder: field.placeholder ?? '',
        defaultValue: field.default_value ?? '',
        isOpen: field.is_open ?? false,
        options: field.options ?? [],
        fontSize: field.font_size ?? 12,
        fontFamily: field.font_family ?? null,
        value: null,
      }),
    ),
  )
  return (
    <FieldEditor
      title={template.name}
      fileUrl={template.file_url}
      signers={roles}
      signerNoun="Role"
      onEditSigners={() => setEditing(true)}
      stored={stored}
      renderActions={(editing, pageCount) => (
        <>
          <SaveFieldsButton
            disabled={pageCount === 0}
            onSave={async () => {
              const { fields } = editing
              const ids = roles.map(({ id }) => id)
              try {
                await templateRecords.update({
                  id: template.id,
                  fields_config: toFieldSettings(fields, ids),
                })
                editing.markSaved(fields)
                tellSaved(fields.length, pageCount)
              } catch (error) {
                toast.error('Failed to save fields', { description: messageOf(error) })
              }
            }}
          />
          {isEditing && (
            <EditTemplateDialog template={template} onClose={() => setEditing(false)} />
          )}
        </>
      )}
    />
  )
}
