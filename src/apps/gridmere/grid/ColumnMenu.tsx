import { ArrowDownAZ, ArrowUpAZ, EyeOff, PencilLine, Pin, PinOff, Trash2 } from 'lucide-react'
import { type RefObject, useRef, useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { MenuAt, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { readObject } from '#lib/read.ts'
import { sheetParts } from '../workbook/sheetParts.ts'
import { useSheet } from '../workbook/useSheet.ts'

interface ColumnMenuProps {
  propertyId: string
  anchor: Element
  returnFocus: RefObject<HTMLElement | null>
  onClose: () => void
}

/** What can be done with a column. A folder of the app may bring a richer menu. */
export function ColumnMenu({ propertyId, anchor, returnFocus, onClose }: ColumnMenuProps) {
  const { data, view, frozen, canEdit } = useSheet()
  const [name, setName] = useState<string>()
  /** The menu closes once its item was chosen; the dialog that follows it stays. */
  const isRenaming = useRef(false)
  const property = data.properties.find(({ id }) => id === propertyId)
  if (!property) return null
  if (sheetParts.ColumnMenu) {
    return <sheetParts.ColumnMenu propertyId={propertyId} anchor={anchor} onClose={onClose} />
  }
  if (name !== undefined) {
    return (
      <FormDialog
        title="Rename column"
        submitLabel="Rename"
        size="sm"
        canSubmit={name.trim() !== ''}
        onSubmit={() => data.onUpdateProperty(propertyId, { name: name.trim() })}
        onClose={onClose}
      >
        <Field label="Name">
          <Input value={name} onValueChange={setName} />
        </Field>
      </FormDialog>
    )
  }
  const isFrozen = frozen.isFrozen(propertyId)
  const sort = (direction: 'asc' | 'desc') => () => view.setSort({ propertyId, direction })
  const act = (work: () => unknown) => () => {
    void work()
    onClose()
  }
  return (
    <MenuAt
      open
      anchor={anchor}
      align="start"
      onClose={() => isRenaming.current || onClose()}
      returnFocus={returnFocus}
    >
      <MenuItem icon={ArrowDownAZ} onClick={act(sort('asc'))}>
        Sort ascending
      </MenuItem>
      <MenuItem icon={ArrowUpAZ} onClick={act(sort('desc'))}>
        Sort descending
      </MenuItem>
      {canEdit && (
        <>
          <MenuSeparator />
          <MenuItem
            icon={PencilLine}
            onClick={() => {
              isRenaming.current = true
              setName(property.name)
            }}
          >
            Rename
          </MenuItem>
          <MenuItem
            icon={isFrozen ? PinOff : Pin}
            onClick={act(() => frozen.toggleFreeze(propertyId))}
          >
            {isFrozen ? 'Unfreeze' : 'Freeze'}
          </MenuItem>
          <MenuItem
            icon={EyeOff}
            onClick={act(() =>
              data.onUpdateProperty(propertyId, {
                options: { ...readObject(property.options), hidden: true },
              }),
            )}
          >
            Hide
          </MenuItem>
          <MenuSeparator />
          <MenuItem
            icon={Trash2}
            destructive
            onClick={act(() => data.onDeleteProperty(propertyId))}
          >
            Delete column
          </MenuItem>
        </>
      )}
    </MenuAt>
  )
}
