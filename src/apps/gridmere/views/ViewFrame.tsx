import type { LucideIcon } from 'lucide-react'
import { CopyPlus, ListChecks, Settings2, Trash2 } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { DialogBody, Sheet } from '#core/ui/Dialog.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Select } from '#core/ui/Select.tsx'
import { SelectionBar } from '#core/ui/SelectionBar.tsx'
import type { DatabaseProperty } from '#lib/databases/model.ts'
import { useSheet } from '../workbook/useSheet.ts'
import { InlineAddItem } from './InlineAddItem.tsx'
import type { RowView } from './useRowView.tsx'

export interface MissingColumn {
  icon: LucideIcon
  title: string
  description: string
  /** Makes the column that is needed. */
  actionLabel: string
  onAction: () => unknown
}

interface ViewFrameProps {
  view: RowView
  /** The title of its settings, and the settings. */
  name: string
  settings: ReactNode
  /** Why nothing can be shown yet. */
  missing?: MissingColumn
  empty: { icon: LucideIcon; title: string; description: string }
  /** Adds a row by its name. */
  onAdd?: (title: string) => void
  children: ReactNode
}

/** What stands around every view of the rows: settings, a way to add, and what can be done to a selection. */
export function ViewFrame({
  view,
  name,
  settings,
  missing,
  empty,
  onAdd,
  children,
}: ViewFrameProps) {
  const { data, canEdit } = useSheet()
  const [isOpen, setOpen] = useState(false)
  const { rows, selection, menu, onSelected } = view
  const { selectedCount, selectAll, clearSelection } = selection
  const configure = { label: 'Configure View', onClick: () => setOpen(true) }
  const hasFilters = data.rows.length > 0
  return (
    <>
      <div className="flex h-10 shrink-0 items-center gap-2 border-b px-3">
        {canEdit && onAdd && !missing && <InlineAddItem onAdd={onAdd} />}
        <span className="ml-auto text-muted-foreground text-xs tabular-nums">
          {writeFigure(rows.length)} {rows.length === 1 ? 'row' : 'rows'}
        </span>
        <Button variant="ghost" size="sm" onClick={configure.onClick}>
          <Settings2 aria-hidden /> {configure.label}
        </Button>
      </div>
      <div className="flex min-h-0 flex-1 flex-col overflow-auto p-3">
        {missing ? (
          <EmptyState
            icon={missing.icon}
            title={missing.title}
            description={missing.description}
            className="m-auto"
            {...(canEdit && { actionLabel: missing.actionLabel, onAction: missing.onAction })}
          />
        ) : rows.length === 0 ? (
          <EmptyState
            icon={empty.icon}
            title={hasFilters ? 'No row passes the filters' : empty.title}
            description={hasFilters ? 'Change or remove a filter to see more.' : empty.description}
            secondaryAction={configure}
            className="m-auto"
          />
        ) : (
          children
        )}
      </div>
      {selectedCount > 0 && (
        <SelectionBar
          count={selectedCount}
          unit={['row', 'rows']}
          onClear={clearSelection}
          commands={[
            {
              id: 'gridmere.select-all',
              label: `Select all ${writeFigure(rows.length)}`,
              icon: ListChecks,
              available: selectedCount < rows.length,
              run: () => selectAll(rows.map(({ id }) => id)),
            },
            {
              id: 'gridmere.duplicate-rows',
              label: 'Duplicate',
              icon: CopyPlus,
              available: canEdit,
              run: onSelected((ids) => data.duplicateRows(ids)),
            },
            {
              id: 'gridmere.delete-rows',
              label: 'Delete',
              icon: Trash2,
              available: canEdit,
              destructive: true,
              run: onSelected((ids) => void data.deleteRows(ids)),
            },
          ]}
        />
      )}
      {menu}
      <Sheet
        isLive
        open={isOpen}
        onOpenChange={setOpen}
        title={name}
        description="How this view shows the rows. Save the view to keep it."
      >
        <DialogBody className="gap-5 pb-5">{settings}</DialogBody>
      </Sheet>
    </>
  )
}

const noColumn = '-'

interface ColumnSettingProps {
  label: string
  help?: string
  properties: readonly DatabaseProperty[]
  /** Only columns of these types can be chosen. */
  types?: readonly string[]
  value: DatabaseProperty | undefined
  /** What stands for no column, where there need not be one. */
  none?: string
  onChange: (id: string) => void
}

/** A setting that names a column. */
export function ColumnSetting({
  label,
  help,
  properties,
  types,
  value,
  none,
  onChange,
}: ColumnSettingProps) {
  const fitting = types ? properties.filter(({ type }) => types.includes(type)) : properties
  return (
    <Field label={label} help={help}>
      <Select
        options={[
          ...(none ? [{ value: noColumn, label: none }] : []),
          ...fitting.map(({ id, name }) => ({ value: id, label: name })),
        ]}
        value={value?.id ?? (none ? noColumn : null)}
        placeholder="Select a column"
        onValueChange={(id) => onChange(id === noColumn ? '' : id)}
      />
    </Field>
  )
}

interface ColumnsSettingProps {
  label: string
  properties: readonly DatabaseProperty[]
  value: readonly DatabaseProperty[]
  onChange: (ids: string[]) => void
}

/** A setting that names several columns, in the order in which they are ticked. */
export function ColumnsSetting({ label, properties, value, onChange }: ColumnsSettingProps) {
  const ids = value.map(({ id }) => id)
  return (
    <fieldset className="flex flex-col gap-2">
      <legend className="mb-2 font-medium">{label}</legend>
      {properties.map(({ id, name }) => (
        <Checkbox
          key={id}
          label={name}
          checked={ids.includes(id)}
          onCheckedChange={(isOn) =>
            onChange(isOn ? [...ids, id] : ids.filter((each) => each !== id))
          }
        />
      ))}
    </fieldset>
  )
}
