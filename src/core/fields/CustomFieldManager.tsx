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
import { type QueryState, QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { SortableList } from '#core/ui/SortableList.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { type CustomField, type FieldType, fieldLooks, hasOptions } from './customField.ts'

export type FieldValues = Omit<CustomField, 'id'>

interface CustomFieldManagerProps {
  fields: QueryState<readonly CustomField[]>
  /** Those that the app's records can hold. */
  types: readonly FieldType[]
  /** What the fields are for: "Add custom fields to track project-specific data on tasks". */
  hint: string
  /** What is lost with a field. */
  loss: string
  /** Adds a field, or changes the one with this id. */
  onSave: (field: FieldValues, id?: string) => Promise<unknown>
  onRemove: (id: string) => unknown
  onReorder: (fields: CustomField[]) => unknown
}

/** The fields that an app's records have beside the usual ones, in the order in which records show them. */
export function CustomFieldManager(props: CustomFieldManagerProps) {
  const { fields, types, hint, loss, onSave, onRemove, onReorder } = props
  const [edited, setEdited] = useState<CustomField | 'new'>()
  const remove = async ({ id, name }: CustomField) => {
    const isSure = await confirm({
      title: `Delete the field “${name}”?`,
      description: loss,
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (isSure) await onRemove(id)
  }
  const former = edited === 'new' ? undefined : edited
  return (
    <section aria-label="Custom Fields" className="flex flex-col gap-3">
      <header className="flex items-start gap-3">
        <div className="flex-1">
          <h3 className="font-medium">Custom Fields</h3>
          <p className="text-muted-foreground text-xs">{hint}</p>
        </div>
        <Button size="sm" variant="outline" onClick={() => setEdited('new')}>
          <Plus aria-hidden /> Add Field
        </Button>
      </header>
      <QueryView
        query={fields}
        failure="The fields could not be loaded."
        empty={<EmptyHint icon={SlidersHorizontal} title="No custom fields yet" hint={hint} />}
      >
        {(rows) => (
          <SortableList
            items={[...rows]}
            itemId={({ id }) => id}
            itemName={({ name }) => name}
            onReorder={onReorder}
          >
            {(field, handle) => {
              const { icon: Icon, color, label } = fieldLooks[field.type]
              return (
                <div className="flex min-h-10 items-center gap-2 border-b">
                  {handle}
                  <Icon aria-hidden className={cn('size-4 shrink-0', color)} />
                  <span className="min-w-0 truncate">{field.name}</span>
                  <Badge tone="outline">{label}</Badge>
                  {field.isRequired && <Badge>Required</Badge>}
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
          field={former}
          types={types}
          onSave={(values) => onSave(values, former?.id)}
          onClose={() => setEdited(undefined)}
        />
      )}
    </section>
  )
}

interface FieldDialogProps {
  field: CustomField | undefined
  types: readonly FieldType[]
  onSave: (field: FieldValues) => Promise<unknown>
  onClose: () => void
}

/** What was entered for the last new field; the next one is often alike. */
let lastNew = { name: '', type: 'text' as FieldType, isRequired: false, options: '' }

function FieldDialog({ field, types, onSave, onClose }: FieldDialogProps) {
  const [draft, setDraft] = useState(
    field ? { ...field, options: field.options.join(', ') } : lastNew,
  )
  const change = (next: Partial<typeof lastNew>) => {
    setDraft({ ...draft, ...next })
    if (!field) lastNew = { ...draft, ...next }
  }
  const options = hasOptions(draft.type)
    ? [...new Set(draft.options.split(',').flatMap((option) => option.trim() || []))]
    : []
  return (
    <FormDialog
      title={`${field ? 'Edit' : 'Add'} Custom Field`}
      size="sm"
      submitLabel={field ? 'Update' : 'Create'}
      canSubmit={draft.name.trim() !== ''}
      onSubmit={async () => {
        const { type, isRequired } = draft
        await onSave({ name: draft.name.trim(), type, isRequired, options })
      }}
      onClose={onClose}
    >
      <Field label="Field Name">
        <Input
          value={draft.name}
          maxLength={300}
          placeholder="e.g. Story Points, Sprint Goal..."
          onValueChange={(name) => change({ name })}
        />
      </Field>
      <Field label="Field Type">
        <Select
          value={draft.type}
          onValueChange={(type) => change({ type })}
          options={types.map((value) => {
            const { label, icon: Icon, color } = fieldLooks[value]
            return { value, label, icon: <Icon aria-hidden className={color} /> }
          })}
        />
      </Field>
      {hasOptions(draft.type) && (
        <Field label="Options (comma-separated)">
          <Input
            value={draft.options}
            placeholder="Option A, Option B, Option C"
            onValueChange={(next) => change({ options: next })}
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
