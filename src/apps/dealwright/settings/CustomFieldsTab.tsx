/*
 * Lists the custom deal fields of a workspace and lets the user add, edit and delete them. The
 * list comes from a query, and one piece of state says whether the dialog is closed, open for a
 * new field or open for a given one. The dialog checks what was typed and writes straight to the
 * table, while a deletion takes away the definition and counts the deals' values as changed, too.
 * A field's type is chosen once, at creation, since later saves leave it out.
 */
import { Plus, SlidersHorizontal } from 'lucide-react'
import { useState } from 'react'
import { type Json, type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { removeRow } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { readList } from '#lib/read.ts'
import { customFields } from '../deal/customFields.ts'
import { useCrm } from '../records/crm.ts'
import { EntryRow } from './EntryRow.tsx'
import { SettingsEmptyState, SettingsSection } from './SettingsSection.tsx'

/**
 * A row as the table holds it, so options is plain Json here and goes through readList before it
 * is shown or edited.
 */
type CustomField = Row<'dealwright_custom_fields'>

/**
 * Serves the type picker in the dialog and the detail line of each row. A stored type that is
 * missing here yields no label, and the row then leaves that part out instead of failing.
 */
const fieldTypes = [
  { value: 'text', label: 'Text' },
  { value: 'number', label: 'Number' },
  { value: 'currency', label: 'Amount' },
  { value: 'date', label: 'Date' },
  { value: 'select', label: 'One of several' },
  { value: 'multi_select', label: 'Some of several' },
  { value: 'checkbox', label: 'Yes or no' },
  { value: 'url', label: 'Web address' },
  { value: 'email', label: 'E-mail' },
  { value: 'phone', label: 'Phone' },
]
/**
 * Decides in one place whether a type has choices: the dialog uses it to show the text area, to
 * demand at least one choice and to store choices or null. A new type with choices has to be added
 * here as well as to fieldTypes.
 */
const hasOptions = (type: string) => type === 'select' || type === 'multi_select'

/**
 * Removes the definition by its id. The question to the user comes earlier, in EntryRow, so
 * calling this directly deletes without asking.
 */
const deleteField = (id: string) =>
  write({
    // Only the definition is removed by this call, yet the table of deal values is named as
    // changed with it, because what deals say in the field goes, too.
    run: () => removeRow('dealwright_custom_fields', id),
    changes: ['dealwright_custom_fields', 'dealwright_deal_custom_values'],
    success: 'Custom field deleted',
    failure: 'Failed to delete field',
  })

export default function CustomFieldsTab() {
  const { workspaceId } = useCrm()
  const { query } = customFields.useList(workspaceId)
  // Undefined keeps the dialog closed, 'new' opens it empty, and a row opens it filled. Closing
  // sets it back to undefined, which unmounts the dialog and drops what was typed.
  const [edited, setEdited] = useState<CustomField | 'new'>()
  return (
    <SettingsSection
      title="Custom Deal Fields"
      description="Add custom properties to track additional deal information beyond the standard fields"
      action={
        <Button variant="outline" size="sm" onClick={() => setEdited('new')}>
          <Plus aria-hidden />
          Add field
        </Button>
      }
    >
      <QueryView
        query={query}
        failure="The fields could not be loaded."
        empty={
          <SettingsEmptyState
            icon={SlidersHorizontal}
            title="No custom fields defined"
            description="Extend your deals with dropdowns, dates, numbers, and more"
          />
        }
      >
        {(fields) => (
          <ul className="divide-y">
            {fields.map((field) => (
              <EntryRow
                key={field.id}
                name={field.name}
                detail={[
                  fieldTypes.find(({ value }) => value === field.field_type)?.label,
                  field.is_required && 'required',
                  readList(field.options).join(', '),
                ]
                  .filter(Boolean)
                  .join(' · ')}
                onEdit={() => setEdited(field)}
                onDelete={() => deleteField(field.id)}
                loss="What deals say in it is deleted, too."
              />
            ))}
          </ul>
        )}
      </QueryView>
      {edited && (
        <FieldDialog
          field={edited === 'new' ? undefined : edited}
          position={Math.max(0, ...(query.data ?? []).map(({ position }) => position)) + 1}
          onClose={() => setEdited(undefined)}
        />
      )}
    </SettingsSection>
  )
}

interface FieldDialogProps {
  /**
   * Undefined means a new field. The dialog takes this as its switch between insert and update.
   */
  field: CustomField | undefined
  /**
   * The place for a new field, one past the highest in the list: positions 1, 2 and 5 give 6, and
   * an empty or unloaded list gives 1. An update ignores it, so editing does not move a field.
   */
  position: number
  onClose: () => void
}

/**
 * The inputs take their first values from the field when the dialog mounts and do not follow later
 * changes to the row.
 */
function FieldDialog({ field, position, onClose }: FieldDialogProps) {
  const { workspaceId = '' } = useCrm()
  const [name, setName] = useState(field?.name ?? '')
  const [type, setType] = useState(field?.field_type ?? 'text')
  const [isRequired, setRequired] = useState(field?.is_required ?? false)
  // The choices are edited as text with one in each line, and save turns them back into a list. A
  // field without choices starts with empty text.
  const [options, setOptions] = useState(readList(field?.options).join('\n'))
  const save = async () => {
    // Trims the lines, drops the empty ones and keeps the first of any duplicates, in the order
    // typed. The lines "Red", " Red ", "" and "Blue" become Red and Blue. Trimming comes before
    // the Set, or "Red" and " Red " would count as two.
    const choices = [...new Set(options.split('\n').flatMap((line) => line.trim() || []))]
    // The keys equal the name props of the two Field elements, which ties each message to its
    // input. Choices are demanded only of types that have them.
    const mistakes = {
      name: name.trim() ? undefined : 'What is it called?',
      options: hasOptions(type) && choices.length === 0 ? 'Name at least one choice.' : undefined,
    }
    // Returning the messages ends the save before anything is written.
    if (mistakes.name || mistakes.options) return mistakes
    // Holds what both insert and update write. The type is left out because stored values would
    // not fit another one, and options is null for types without choices, even if some were typed
    // before the type was switched.
    const values = {
      name: name.trim(),
      is_required: isRequired,
      options: (hasOptions(type) ? choices : null) as Json,
    }
    // An edit passes no success message, while a new field does.
    await write({
      run: async () => {
        const table = supabase.from('dealwright_custom_fields')
        // The update is narrowed to the one id. The insert adds what is settled at creation: type,
        // workspace and position.
        const saved = field
          ? table.update(values).eq('id', field.id)
          : table.insert({ ...values, field_type: type, workspace_id: workspaceId, position })
        // Asking for the single id back makes a write that touched no row come back as an error,
        // where a bare update would look like a success.
        dataOf(await saved.select('id').single())
      },
      changes: ['dealwright_custom_fields'],
      success: field ? undefined : 'Custom field created',
      failure: field ? 'Failed to update field' : 'Failed to create field',
    })
  }
  return (
    <FormDialog
      size="sm"
      title={field ? 'Edit field' : 'New field'}
      submitLabel="Save"
      onClose={onClose}
      onSubmit={save}
    >
      <Field label="Name" name="name">
        <Input value={name} onValueChange={setName} />
      </Field>
      <Field
        label="Type"
        disabled={field !== undefined}
        help={field && 'What deals say in it would not fit another type.'}
      >
        <Select
          value={type}
          onValueChange={setType}
          options={fieldTypes}
          disabled={field !== undefined}
        />
      </Field>
      {hasOptions(type) && (
        <Field label="Choices" name="options" help="One in each line.">
          <Textarea rows={5} value={options} onChange={({ target }) => setOptions(target.value)} />
        </Field>
      )}
      <Switch label="Required" checked={isRequired} onCheckedChange={setRequired} />
    </FormDialog>
  )
}
