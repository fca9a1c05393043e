import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import type { DatabaseProperty } from '#lib/databases/model.ts'
import { typeOf } from '#lib/databases/propertyTypes.ts'
import { readRowLimit, type TableConfig } from './widgets.ts'

interface AddTableWidgetDialogProps {
  databaseId: string
  properties: readonly DatabaseProperty[]
  onAdd: (title: string, config: TableConfig) => void
  onClose: () => void
}

/** Chooses what a mini table shows. It is rendered while it is open, and so begins anew each time. */
export function AddTableWidgetDialog({
  databaseId,
  properties,
  onAdd,
  onClose,
}: AddTableWidgetDialogProps) {
  const [title, setTitle] = useState('Table')
  const [limit, setLimit] = useState('10')
  const [chosen, setChosen] = useState(() => properties.slice(0, 5).map(({ id }) => id))
  const isNew = (id: string) => !chosen.includes(id)
  return (
    <FormDialog
      title="Add Table Widget"
      description="Display a mini-table view of your data with selected columns"
      submitLabel="Add Widget"
      size="sm"
      canSubmit={chosen.length > 0}
      onSubmit={async () =>
        onAdd(title.trim(), { databaseId, visibleProperties: chosen, limit: readRowLimit(limit) })
      }
      onClose={onClose}
    >
      <Field label="Widget Title">
        <Input placeholder="Enter widget title..." value={title} onValueChange={setTitle} />
      </Field>
      <fieldset className="min-w-0">
        <div className="mb-1.5 flex items-center">
          <legend className="float-left mr-auto font-medium">Visible Columns</legend>
          <Button
            variant="link"
            size="sm"
            onClick={() => setChosen(properties.map(({ id }) => id))}
          >
            Select all
          </Button>
          <Button variant="link" size="sm" onClick={() => setChosen([])}>
            Clear
          </Button>
        </div>
        <div className="flex max-h-52 flex-col overflow-y-auto rounded-md border p-1">
          {properties.map((property) => (
            <div
              key={property.id}
              className="flex items-center justify-between gap-3 rounded-sm px-2 py-1 hover:bg-accent"
            >
              <Checkbox
                label={property.name}
                className="min-w-0 flex-1"
                checked={!isNew(property.id)}
                onCheckedChange={(isOn) =>
                  setChosen(
                    isOn ? [...chosen, property.id] : chosen.filter((id) => id !== property.id),
                  )
                }
              />
              <span className="text-muted-foreground text-xs">{typeOf(property).label}</span>
            </div>
          ))}
        </div>
        <p className="mt-1.5 text-muted-foreground text-xs">
          {chosen.length} of {properties.length} columns selected
        </p>
      </fieldset>
      <Field label="Row Limit" help="Maximum number of rows to display (1-100)">
        <Input type="number" min={1} max={100} value={limit} onValueChange={setLimit} />
      </Field>
    </FormDialog>
  )
}
