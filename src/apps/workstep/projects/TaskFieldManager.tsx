/*
 * Connects the general field editor to a project's stored custom fields. The editor is shown
 * fields converted by `useCustomFields`, while the raw rows of the same list supply the positions
 * for adding and reordering.
 */
import { CustomFieldManager, type FieldValues } from '#core/fields/CustomFieldManager.tsx'
import type { CustomField } from '#core/fields/customField.ts'
import { toast } from '#core/ui/toast.tsx'
import { fieldRecords } from '../records/lists.ts'
import { useCustomFields } from './customFields.ts'

export function TaskFieldManager({ projectId }: { projectId: string }) {
  const fields = useCustomFields(projectId)
  const { rows } = fieldRecords.useList(projectId)
  const save = async ({ name, type, options, isRequired }: FieldValues, id?: string) => {
    const values = {
      name,
      field_type: type,
      options: options.length > 0 ? { choices: [...options] } : null,
      is_required: isRequired,
    }
    // An id means that an existing field was edited: its position isn't sent, and no toast is
    // shown.
    if (id) return fieldRecords.update({ id, ...values })
    // Puts the new field last: with positions 0, 1 and 2 taken, it gets 3.
    const position = rows.length
    await fieldRecords.add({ ...values, project_id: projectId, position } as never)
    toast.success(`Custom field "${name}" created`)
  }
  const reorder = (ordered: CustomField[]) => {
    // Writes only the fields that moved. If A, B, C becomes B, A, C, then B gets 0 and A gets 1,
    // while C keeps 2 and isn't written.
    for (const [position, { id }] of ordered.entries())
      if (rows.find((row) => row.id === id)?.position !== position)
        void fieldRecords.update({ id, position })
  }
  return (
    <CustomFieldManager
      fields={fields}
      types={['text', 'number', 'url', 'date', 'checkbox', 'select']}
      hint="Add custom fields to track project-specific data on tasks"
      loss="Its values on the tasks can’t be seen any more."
      onSave={save}
      onRemove={fieldRecords.remove}
      onReorder={reorder}
    />
  )
}
