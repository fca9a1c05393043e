/*
 * Lets a project's custom fields be added, changed, sorted and deleted. The list comes from
 * `fieldRecords`, and every change goes back through it; only the dialog's state is kept here.
 * `edited` decides whether the dialog is there and for which field. The dialog works on a draft
 * that reaches the records on submit, and what is typed for a new field is also kept in `lastNew`,
 * outside the component.
 */
import { Pencil, Plus, SlidersHorizontal, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { SortableList } from '#core/ui/SortableList.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { toast } from '#core/ui/toast.tsx'
import { fieldRecords, type WorkstepCustomField } from '../records/lists.ts'
import { choicesOf, fieldTypeOf, fieldTypes } from './fieldTypes.ts'

/** The fields that a project's tasks have beside the usual ones. */
export function CustomFieldManager({ projectId }: { projectId: string }) {
  const { rows: fields, query } = fieldRecords.useList(projectId)
  // Undefined means no dialog, 'new' an empty slot to fill, and a field the one being changed.
  const [edited, setEdited] = useState<WorkstepCustomField | 'new'>()
  const remove = async ({ id, name }: WorkstepCustomField) => {
    // Nothing is removed until this has been answered with yes.
    const isSure = await confirm({
      title: `Delete the field “${name}”?`,
      description: 'Its values on the tasks can’t be seen any more.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (isSure) await fieldRecords.remove(id)
  }
  // Gets the whole list in its new order and numbers it from 0, writing only the fields whose
  // number changes. With A, B, C at 0, 1, 2, swapping the last two writes C as 1 and B as 2 and
  // leaves A alone. The updates go out side by side without waiting for each other.
  const reorder = (ordered: WorkstepCustomField[]) => {
    for (const [position, field] of ordered.entries())
      if (field.position !== position) void fieldRecords.update({ id: field.id, position })
  }
  return (
    <section aria-label="Custom Fields" className="flex flex-col gap-3">
      <header className="flex items-start gap-3">
        <div className="flex-1">
          <h3 className="font-medium">Custom Fields</h3>
          <p className="text-muted-foreground text-xs">
            Add custom fields to track project-specific data on tasks
          </p>
        </div>
        <Button size="sm" variant="outline" onClick={() => setEdited('new')}>
          <Plus aria-hidden /> Add Field
        </Button>
      </header>
      <QueryView
        query={query}
        failure="The fields could not be loaded."
        empty={
          <EmptyHint
            icon={SlidersHorizontal}
            title="No custom fields yet"
            hint="Add fields to track additional task data"
          />
        }
      >
        {() => (
          <SortableList
            items={fields}
            itemId={({ id }) => id}
            itemName={({ name }) => name}
            onReorder={reorder}
          >
            {(field, handle) => {
              const type = fieldTypeOf(field.field_type)
              return (
                <div className="flex min-h-10 items-center gap-2 border-b">
                  {handle}
                  <type.icon aria-hidden className={cn('size-4 shrink-0', type.color)} />
                  <span className="min-w-0 truncate">{field.name}</span>
                  <Badge tone="outline">{type.label}</Badge>
                  {field.is_required && <Badge>Required</Badge>}
                  <IconButton
                    icon={Pencil}
                    size="icon-sm"
                    label={`Edit ${field.name}`}
                    className="ml-auto"
                    onClick={() => setEdited(field)}
                  />
                  <IconButton
                    icon={Trash2}
                    size="icon-sm"
                    label={`Delete ${field.name}`}
                    onClick={() => remove(field)}
                  />
                </div>
              )
            }}
          </SortableList>
        )}
      </QueryView>
      {edited && (
        <FieldDialog
          projectId={projectId}
          field={edited === 'new' ? undefined : edited}
          position={fields.length}
          onClose={() => setEdited(undefined)}
        />
      )}
    </section>
  )
}

interface FieldDialogProps {
  projectId: string
  /**
   * Undefined when a new field is being made; this decides the wording, the starting draft and
   * whether saving adds or updates.
   */
  field: WorkstepCustomField | undefined
  position: number
  onClose: () => void
}

/** What was entered for the last new field; the next one is often alike. */
let lastNew = { name: '', type: 'text', isRequired: false, choices: '' }

function FieldDialog({ projectId, field, position, onClose }: FieldDialogProps) {
  // The starting value is taken once, when the dialog mounts. As it is mounted only while `edited`
  // is set, each opening starts from the field as it is then, or from `lastNew`. That variable
  // belongs to the module, so it outlives the dialog, is shared by all projects and is gone after
  // a reload.
  const [draft, setDraft] = useState(
    field
      ? {
          name: field.name,
          type: field.field_type,
          isRequired: field.is_required,
          choices: choicesOf(field.options).join(', '),
        }
      : lastNew,
  )
  // Merges the changed part into the draft. For a new field the same result goes to `lastNew` at
  // each keystroke, so closing without saving keeps it too. Changing an existing field must leave
  // `lastNew` alone, or its values would turn up in the next new one.
  const change = (next: Partial<typeof draft>) => {
    setDraft({ ...draft, ...next })
    if (!field) lastNew = { ...draft, ...next }
  }
  const save = async () => {
    const name = draft.name.trim()
    // Empty pieces fall out: “A, , B ” gives A and B. The comma separates, so a choice can't
    // contain one itself.
    const choices = draft.choices.split(',').flatMap((choice) => choice.trim() || [])
    // Only a select keeps choices. Saving another type writes null over those stored before, while
    // the draft still holds the text, so switching back before saving brings it up again.
    const values = {
      name,
      field_type: draft.type,
      options: draft.type === 'select' && draft.choices.trim() ? { choices } : null,
      is_required: draft.isRequired,
    }
    // Project and position aren't among the values, so an update leaves both as they are. The
    // `void` drops the result after waiting for it, as `save` returns nothing.
    if (field) return void (await fieldRecords.update({ id: field.id, ...values }))
    // The cast takes this row out of type checking, so a change to the record's columns has to be
    // followed here by hand. The toast below comes only once the adding has gone through.
    await fieldRecords.add({ ...values, project_id: projectId, position } as never)
    toast.success(`Custom field "${name}" created`)
  }
  return (
    <FormDialog
      title={`${field ? 'Edit' : 'Add'} Custom Field`}
      size="sm"
      submitLabel={field ? 'Update' : 'Create'}
      canSubmit={draft.name.trim() !== ''}
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Field Name">
        <Input
          value={draft.name}
          maxLength={300}
          placeholder="e.g. Story Points, Sprint Goal..."
          onChange={(event) => change({ name: event.target.value })}
        />
      </Field>
      <Field label="Field Type">
        <Select
          value={draft.type}
          onValueChange={(type) => change({ type })}
          options={fieldTypes.map(({ value, label, icon: Icon, color }) => ({
            value,
            label,
            icon: <Icon aria-hidden className={color} />,
          }))}
        />
      </Field>
      {draft.type === 'select' && (
        <Field label="Options (comma-separated)">
          <Input
            value={draft.choices}
            placeholder="Option A, Option B, Option C"
            onChange={(event) => change({ choices: event.target.value })}
          />
        </Field>
      )}
      <Switch
        label="Required field"
        checked={draft.isRequired}
        onCheckedChange={(isRequired) => change({ isRequired })}
      />
    </FormDialog>
  )
}
