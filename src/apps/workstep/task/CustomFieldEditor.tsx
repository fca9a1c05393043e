/*
 * Shows one row for each custom field of the project, with an input bound to the task's value. The
 * field definitions come from the project and the values from the task, matched by field id, and
 * changes go back through `updateTask`.
 */
import { CustomFieldInput } from '#core/fields/CustomFieldInput.tsx'
import { fieldLooks } from '#core/fields/customField.ts'
import { cn } from '#core/ui/cn.ts'
import type { WorkstepTask } from '#lib/tasks/task.ts'
import { useProject } from '../project/projectTasks.ts'
import { useCustomFields } from '../projects/customFields.ts'

/** A task's values in the fields that its project has of its own. */
export function CustomFieldEditor({ task }: { task: WorkstepTask }) {
  const { projectId, canEdit, updateTask } = useProject()
  // Until the definitions have loaded the list is empty, so the section stays away instead of
  // showing an empty heading.
  const { data: fields = [] } = useCustomFields(projectId)
  if (fields.length === 0) return null
  return (
    <section aria-label="Custom fields" className="flex flex-col gap-1">
      {fields.map((field) => {
        // Each field type needs an entry in `fieldLooks`, or this destructuring throws. Reading
        // and writing use different keys: the value for id `abc` is read from `field_values.abc`,
        // but a change is sent as `field.abc`, naming that one field instead of the whole map.
        const { icon: Icon, color } = fieldLooks[field.type]
        return (
          <div key={field.id} className="grid min-h-8 grid-cols-[6.5rem_1fr] items-center gap-2">
            <span className="flex min-w-0 items-center gap-1 text-muted-foreground text-xs">
              <Icon aria-hidden className={cn('size-3.5 shrink-0', color)} />
              <span title={field.name} className="truncate">
                {field.name}
              </span>
              {field.isRequired && <span className="text-destructive">*</span>}
            </span>
            <CustomFieldInput
              field={field}
              value={task.field_values[field.id]}
              disabled={!canEdit}
              onChange={(next) => updateTask(task.id, { [`field.${field.id}`]: next })}
            />
          </div>
        )
      })}
    </section>
  )
}
