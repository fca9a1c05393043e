/*
 * Lists a workspace's custom fields in a dialog, where they can be deleted or new ones added. It
 * holds just the draft of the new field; the list comes from the parent, and changes go out
 * through the two callbacks. A draft passes from the inputs through add to onCreateField, and a
 * deletion passes through a confirmation before onDeleteField.
 */
import { Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { splitTags } from '#lib/support/actions.ts'
import { confirmDelete } from '../parts/confirmDelete.ts'
import type { CustomField, useTicketCustomFields } from '../records/aroundTicket.ts'

/**
 * The keys are sent as field_type, so changing one changes what is stored; the labels are just for
 * the menu. The order here is also the order in the menu.
 */
const types = {
  text: 'Text',
  select: 'Choice',
  checkbox: 'Yes or no',
  date: 'Date',
  number: 'Number',
} as const
type FieldType = keyof typeof types

interface CustomFieldManagerProps {
  fields: readonly CustomField[]
  onCreateField: ReturnType<typeof useTicketCustomFields>['createField']
  onDeleteField: (id: string) => Promise<unknown>
  onClose: () => void
}

export function CustomFieldManager({
  fields,
  onCreateField,
  onDeleteField,
  onClose,
}: CustomFieldManagerProps) {
  const [name, setName] = useState('')
  const [type, setType] = useState<FieldType>('text')
  const [options, setOptions] = useState('')
  // Does not check the name itself, so callers have to make sure that something is left after
  // trimming.
  const add = async () => {
    // Options typed for a choice stay in the draft when another type is picked. They are sent as
    // null then, so a text field does not carry them along.
    await onCreateField({
      name: name.trim(),
      field_type: type,
      options: type === 'select' ? splitTags(options) : null,
    })
    // The draft is cleared after the awaited call has resolved. If it rejects, these lines are not
    // reached and the typed input stays for another try.
    setName('')
    setType('text')
    setOptions('')
  }
  const remove = async (field: CustomField) => {
    // Deleting a field also affects the tickets that have a value in it, hence the warning. A
    // falsy answer ends here without a call.
    const agreed = await confirmDelete(field.name, 'Every ticket loses what was entered there.')
    if (agreed) await onDeleteField(field.id)
  }
  return (
    <Dialog open onOpenChange={onClose} title="Manage Custom Fields" size="sm">
      <DialogBody className="flex flex-col gap-4">
        {fields.length > 0 && (
          <ul className="divide-y">
            {fields.map((field) => (
              <li key={field.id} className="flex items-center gap-2 py-1">
                <span className="min-w-0 flex-1 truncate">
                  {field.name} <span className="text-muted-foreground">({field.field_type})</span>
                </span>
                <IconButton
                  icon={Trash2}
                  label={`Delete ${field.name}`}
                  size="icon-sm"
                  variant="ghost"
                  onClick={() => remove(field)}
                />
              </li>
            ))}
          </ul>
        )}
        <form
          className="flex flex-col gap-2"
          onSubmit={(event) => {
            // Without this the browser would submit the form itself and reload the page.
            event.preventDefault()
            // Pressing Enter can submit the form, so the name is tested here as well: three spaces
            // trim to nothing and do not reach add.
            if (name.trim()) void add()
          }}
        >
          <p className="font-medium">Add New Field</p>
          <Input
            aria-label="Field name"
            placeholder="Field name"
            value={name}
            onValueChange={setName}
          />
          <Select
            aria-label="Type"
            value={type}
            onValueChange={setType}
            options={Object.entries(types).map(([value, label]) => ({
              value: value as FieldType,
              label,
            }))}
          />
          {type === 'select' && (
            <Input
              aria-label="Options (comma-separated)"
              placeholder="Options (comma-separated)"
              value={options}
              onValueChange={setOptions}
            />
          )}
          <Button disabled={!name.trim()} onClick={add}>
            Add Field
          </Button>
        </form>
      </DialogBody>
      <DialogFooter>
        <DialogClose>Close</DialogClose>
      </DialogFooter>
    </Dialog>
  )
}
