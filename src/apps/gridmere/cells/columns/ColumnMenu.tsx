import { Eye, MoveHorizontal } from 'lucide-react'
import { useRef, useState } from 'react'
import { MenuAt, MenuItem, MenuSeparator, Submenu } from '#core/ui/Menu.tsx'
import { optionOf } from '#lib/databases/model.ts'
import { readList, readObject } from '#lib/read.ts'
import type { ColumnMenuProps } from '../../workbook/sheetParts.ts'
import { isFrozenColumn } from '../../workbook/useFrozenColumns.ts'
import { useSheet } from '../../workbook/useSheet.ts'
import { ValidationRulesDialog } from '../validation/ValidationRulesDialog.tsx'
import { buildColumnMenuItems } from './buildColumnMenuItems.tsx'
import { ColumnDialog } from './ColumnDialog.tsx'
import { RenameColumn } from './RenameColumn.tsx'

type Step = 'menu' | 'edit' | 'rename' | 'validation'

/** The menu of a column, and what its commands open. */
export default function ColumnMenu({ propertyId, anchor, onClose }: ColumnMenuProps) {
  const { data, view, frozen, grid, canEdit } = useSheet()
  const [step, setStep] = useState<Step>('menu')
  /** Set before the menu closes, which would else end all of it. */
  const next = useRef<Step>(undefined)
  const field = useRef(anchor.closest('.gridmere-grid')?.querySelector('textarea') ?? null)
  const property = data.properties.find(({ id }) => id === propertyId)
  if (!property) return null

  const end = () => {
    onClose()
    setTimeout(() => grid.current?.focus())
  }
  if (step === 'edit') return <ColumnDialog property={property} onClose={end} />
  if (step === 'rename') {
    return (
      <RenameColumn
        property={property}
        header={anchor.closest('.ag-header-cell') ?? anchor}
        onRename={(name) => void data.onUpdateProperty(propertyId, { name })}
        onClose={() => {
          // At once: the next key is for the table.
          grid.current?.focus()
          onClose()
        }}
      />
    )
  }
  if (step === 'validation') {
    return (
      <ValidationRulesDialog
        open
        onOpenChange={end}
        property={property}
        onUpdateProperty={data.onUpdateProperty}
      />
    )
  }

  const go = (to: Step) => () => {
    next.current = to
    field.current = null
    setStep(to)
  }
  const options = readObject(property.options)
  const insert = async (place: number) => {
    const names = new Set(data.properties.map(({ name }) => name))
    let number = data.properties.length + 1
    while (names.has(`Column ${number}`)) number += 1
    const added = await data.onAddProperty(`Column ${number}`, 'text', {}, place)
    grid.current?.goTo(view.activeCell?.rowId ?? view.filteredRows[0]?.id, added.id)
  }
  const sortDirection = view.sort?.propertyId === propertyId ? view.sort.direction : undefined
  const sort = (direction: 'asc' | 'desc') => view.setSort({ propertyId, direction })
  const hidden = data.properties.filter((each) => optionOf(each, 'hidden') === true)
  const after = data.properties[data.properties.indexOf(property) + 1]
  return (
    <MenuAt
      open
      anchor={anchor}
      align="start"
      returnFocus={field}
      onClose={() => next.current === undefined && onClose()}
    >
      {canEdit ? (
        buildColumnMenuItems(MenuItem, MenuSeparator, {
          property,
          isFormula: property.type === 'formula',
          isFrozen: isFrozenColumn(property),
          sortDirection,
          hasValidation: readList(readObject(optionOf(property, 'validation')).rules).length > 0,
          onOpenEditDialog: go('edit'),
          onStartRename: go('rename'),
          onSort: sort,
          onEditFormula() {
            grid.current?.goTo(view.activeCell?.rowId ?? view.filteredRows[0]?.id, propertyId)
            setTimeout(() => grid.current?.edit(), 80)
          },
          onInsertLeft: () => void insert(property.position),
          onInsertRight: () => void insert(after ? after.position : property.position + 1),
          onDuplicate: () => void data.onDuplicateProperty(propertyId),
          onOpenValidation: go('validation'),
          onFreezeColumn: frozen.freezeColumn,
          onFreezeUpToColumn: frozen.freezeUpToColumn,
          onUnfreezeColumn: frozen.unfreezeColumn,
          onUnfreezeAllColumns: frozen.unfreezeAll,
          onHide: () =>
            void data.onUpdateProperty(propertyId, { options: { ...options, hidden: true } }),
          onDelete: () => void data.onDeleteProperty(propertyId),
        })
      ) : (
        <>
          <MenuItem onClick={() => sort('asc')}>
            Sort A → Z{sortDirection === 'asc' && ' ✓'}
          </MenuItem>
          <MenuItem onClick={() => sort('desc')}>
            Sort Z → A{sortDirection === 'desc' && ' ✓'}
          </MenuItem>
        </>
      )}
      {canEdit && (
        <>
          <MenuSeparator />
          <Submenu icon={MoveHorizontal} label="Move and resize">
            <MenuItem shortcut="⌥←" onClick={() => grid.current?.moveColumn(propertyId, -1)}>
              Move left
            </MenuItem>
            <MenuItem shortcut="⌥→" onClick={() => grid.current?.moveColumn(propertyId, 1)}>
              Move right
            </MenuItem>
            <MenuItem shortcut="⌥⇧→" onClick={() => grid.current?.widenColumn(propertyId, 1)}>
              Wider
            </MenuItem>
            <MenuItem shortcut="⌥⇧←" onClick={() => grid.current?.widenColumn(propertyId, -1)}>
              Narrower
            </MenuItem>
          </Submenu>
        </>
      )}
      {canEdit && hidden.length > 0 && (
        <Submenu icon={Eye} label="Show hidden columns">
          {hidden.map(({ id, name, options: held }) => (
            <MenuItem
              key={id}
              onClick={() =>
                void data.onUpdateProperty(id, {
                  options: { ...readObject(held), hidden: undefined },
                })
              }
            >
              {name}
            </MenuItem>
          ))}
        </Submenu>
      )}
    </MenuAt>
  )
}
