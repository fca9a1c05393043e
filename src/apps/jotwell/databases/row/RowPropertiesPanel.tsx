import { iconOfType } from '#core/ui/propertyIcons.ts'
import type { Cells } from '#lib/databases/model.ts'
import { cellOf, type LinkedTables } from '#lib/databases/model.ts'
import { CellEditor } from '../cells/CellEditor.tsx'
import type { PropertyRecord, RowRecord } from '../tableRecords.ts'

interface RowPropertiesPanelProps {
  /** With the results of its computed columns. */
  row: RowRecord
  /** Those to show, in order. */
  properties: readonly PropertyRecord[]
  linked: LinkedTables
  canEdit: boolean
  onUpdateCell: (propertyId: string, value: unknown) => void
  /** Changes some settings of a column; the others stay. */
  onUpdateOptions: (property: PropertyRecord, patch: Cells) => void
}

/** One row's cells as a column of labelled lines. */
export function RowPropertiesPanel({
  row,
  properties,
  linked,
  canEdit,
  onUpdateCell,
  onUpdateOptions,
}: RowPropertiesPanelProps) {
  if (properties.length === 0) return <p className="text-muted-foreground">No properties</p>
  return (
    <dl className="flex flex-col gap-0.5">
      {properties.map((property) => {
        const { id, type, name } = property
        const Icon = iconOfType(type)
        return (
          <div key={id} className="flex min-h-8 items-center">
            <dt className="flex w-40 shrink-0 items-center gap-2 pr-2 text-muted-foreground">
              <Icon aria-hidden className="size-4 shrink-0" />
              <span title={name} className="truncate">
                {name}
              </span>
            </dt>
            <dd className="min-w-0 flex-1">
              <CellEditor
                property={property}
                value={cellOf(row, id)}
                linked={linked}
                canEdit={canEdit}
                onChange={(value) => onUpdateCell(id, value)}
                onOptions={(options) => onUpdateOptions(property, { options })}
                className="hover:bg-muted"
              />
            </dd>
          </div>
        )
      })}
    </dl>
  )
}
