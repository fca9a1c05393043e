import { type ComponentProps, useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { cn } from '#core/ui/cn.ts'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useDraft } from '#core/ui/useDraft.ts'
import { readDay } from '#lib/day.ts'
import { readObject, readText } from '#lib/read.ts'
import type { WorkstepTask } from '#lib/tasks/task.ts'
import { useProject } from '../project/projectTasks.ts'
import { choicesOf, fieldTypeOf } from '../projects/fieldTypes.ts'
import { fieldRecords, type WorkstepCustomField } from '../records/lists.ts'

/** A task's values in the fields that its project has of its own. */
export function CustomFieldEditor({ task }: { task: WorkstepTask }) {
  const { projectId, canEdit, updateTask } = useProject()
  const { rows: fields } = fieldRecords.useList(projectId)
  if (fields.length === 0) return null
  return (
    <section aria-label="Custom fields" className="flex flex-col gap-1">
      {fields.map((field) => {
        const type = fieldTypeOf(field.field_type)
        const value = task.field_values[field.id] ?? null
        return (
          <div key={field.id} className="grid min-h-8 grid-cols-[6.5rem_1fr] items-center gap-2">
            <span className="flex min-w-0 items-center gap-1 text-muted-foreground text-xs">
              <type.icon aria-hidden className={cn('size-3.5 shrink-0', type.color)} />
              <span title={field.name} className="truncate">
                {field.name}
              </span>
              {field.is_required && <span className="text-destructive">*</span>}
            </span>
            <FieldValue
              // Another number from elsewhere takes the place of what stands there.
              key={field.field_type === 'number' ? JSON.stringify(value) : field.id}
              field={field}
              value={value}
              disabled={!canEdit}
              onChange={(next) => updateTask(task.id, { [`field.${field.id}`]: next })}
            />
          </div>
        )
      })}
    </section>
  )
}

interface FieldValueProps {
  field: WorkstepCustomField
  value: unknown
  disabled: boolean
  onChange: (value: string | number | boolean | null) => void
}

function FieldValue({ field, value, disabled, onChange }: FieldValueProps) {
  const { name, field_type, options } = field
  const [text, setText] = useState(value === null ? '' : String(value))
  const leave = (next: string | number | null) => {
    if (next !== value) onChange(next)
  }
  const shared = { 'aria-label': name, disabled }
  switch (field_type) {
    case 'number':
      return (
        <NumericInput
          {...shared}
          value={text}
          onChange={setText}
          placeholder="0"
          step="any"
          allowNegative
          onKeyDown={({ key, currentTarget }) => key === 'Enter' && currentTarget.blur()}
          onLeave={() => {
            const read = text === '' ? null : Number(text)
            if (!Number.isNaN(read)) leave(read)
          }}
        />
      )
    case 'date':
      return <DatePicker {...shared} value={readDay(value) ?? null} onDone={onChange} />
    case 'checkbox':
      return <Checkbox {...shared} checked={Boolean(value)} onCheckedChange={onChange} />
    case 'select':
      return (
        <Select
          {...shared}
          size="sm"
          placeholder="Select..."
          value={typeof value === 'string' ? value : null}
          onValueChange={(choice) => onChange(choice === clear ? null : choice)}
          options={[
            ...(value === null ? [] : [{ value: clear, label: 'Nothing' }]),
            ...choicesOf(options).map((choice) => ({ value: choice, label: choice })),
          ]}
        />
      )
    case 'text':
    case 'url':
      return <TextValue {...shared} field={field} value={value} onChange={onChange} />
    default:
      return null
  }
}

type TextValueProps = Pick<FieldValueProps, 'field' | 'value' | 'onChange'> &
  Pick<ComponentProps<typeof Input>, 'aria-label' | 'disabled'>

function TextValue({ field: { field_type, options }, value, onChange, ...shared }: TextValueProps) {
  const draft = useDraft(value === null ? '' : String(value), (text) => onChange(text || null))
  const isAddress = field_type === 'url'
  return (
    <Input
      {...shared}
      {...draft}
      type={isAddress ? 'url' : 'text'}
      maxLength={2000}
      placeholder={
        isAddress ? 'https://...' : readText(readObject(options).placeholder, 'Enter value...')
      }
    />
  )
}

/** Stands for no choice at all, which no option can be called. */
const clear = '\u0000'
