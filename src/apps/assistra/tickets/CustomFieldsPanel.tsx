/*
 * Shows the custom fields of a ticket with their values and opens the dialog that manages the
 * fields. Values come in through valueMap and edits leave through onSetValue with the id of the
 * field, so the panel keeps no copy of them. Its one piece of state is whether the dialog is open.
 * Without canEdit the inputs are disabled and the manage button is absent.
 */
import { Settings2 } from 'lucide-react'
import { useState } from 'react'
import { IconButton } from '#core/ui/IconButton.tsx'
import type { CustomField, useTicketCustomFields } from '../records/aroundTicket.ts'
import { useHelpdesk } from '../records/desk.ts'
import { CustomFieldInput } from './CustomFieldInput.tsx'
import { CustomFieldManager } from './CustomFieldManager.tsx'

type Fields = ReturnType<typeof useTicketCustomFields>

interface CustomFieldsPanelProps {
  fields: readonly CustomField[]
  /**
   * Looked up by field id. A field without an entry is passed on as null, while an empty text
   * stays as it is.
   */
  valueMap: Fields['valueMap']
  onSetValue: (fieldId: string, value: string | null) => unknown
  onCreateField: Fields['createField']
  onDeleteField: Fields['deleteField']
}

/** What this workspace wants to know of each ticket. */
export function CustomFieldsPanel({
  fields,
  valueMap,
  onSetValue,
  onCreateField,
  onDeleteField,
}: CustomFieldsPanelProps) {
  const { canEdit } = useHelpdesk()
  // The dialog is mounted just while this is true, so each opening starts with an empty draft.
  const [isManaging, setManaging] = useState(false)
  return (
    <section aria-label="Custom Fields" className="flex flex-col gap-2">
      <div className="flex items-center justify-between">
        <h3 className="font-medium">Custom Fields</h3>
        {canEdit && (
          <IconButton
            icon={Settings2}
            label="Manage the fields"
            size="icon-sm"
            variant="ghost"
            onClick={() => setManaging(true)}
          />
        )}
      </div>
      {fields.length === 0 && (
        <p className="text-muted-foreground text-xs">No custom fields defined</p>
      )}
      {fields.map((field) => (
        <CustomFieldInput
          key={field.id}
          field={field}
          value={valueMap[field.id] ?? null}
          disabled={!canEdit}
          onChange={(value) => onSetValue(field.id, value)}
        />
      ))}
      {isManaging && (
        <CustomFieldManager
          fields={fields}
          onCreateField={onCreateField}
          onDeleteField={onDeleteField}
          onClose={() => setManaging(false)}
        />
      )}
    </section>
  )
}
