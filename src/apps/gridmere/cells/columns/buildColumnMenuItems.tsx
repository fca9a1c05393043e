import {
  ArrowDownAZ,
  ArrowDownZA,
  ArrowLeftToLine,
  ArrowRightToLine,
  Calculator,
  Copy,
  EyeOff,
  PencilLine,
  Pin,
  PinOff,
  ShieldCheck,
  SlidersHorizontal,
  Trash2,
} from 'lucide-react'
import type { ComponentType, ReactNode } from 'react'
import type { Icon } from '#core/ui/icon.ts'
import type { DatabaseProperty } from '#lib/databases/model.ts'

interface ItemProps {
  icon?: Icon
  destructive?: boolean
  onClick?: () => void
  children: ReactNode
}

export interface ColumnMenuParameters {
  property: DatabaseProperty
  isFormula: boolean
  isFrozen: boolean
  sortDirection: 'asc' | 'desc' | undefined
  hasValidation: boolean
  onOpenEditDialog: () => void
  onStartRename: () => void
  onSort: (direction: 'asc' | 'desc') => void
  onEditFormula?: (propertyId: string) => void
  onInsertLeft: () => void
  onInsertRight: () => void
  onDuplicate: () => void
  onOpenValidation: () => void
  onFreezeColumn: (propertyId: string) => void
  onFreezeUpToColumn: (propertyId: string) => void
  onUnfreezeColumn: (propertyId: string) => void
  onUnfreezeAllColumns: () => void
  onHide: () => void
  onDelete: () => void
}

/** What can be done with a column, for any menu that has items and separators. */
export function buildColumnMenuItems(
  Item: ComponentType<ItemProps>,
  Separator: ComponentType,
  { property, isFormula, isFrozen, sortDirection, hasValidation, ...on }: ColumnMenuParameters,
): ReactNode {
  const { id, is_title: isTitle } = property
  return (
    <>
      {!isTitle && (
        <>
          <Item icon={SlidersHorizontal} onClick={on.onOpenEditDialog}>
            Edit column
          </Item>
          <Item icon={PencilLine} onClick={on.onStartRename}>
            Rename column
          </Item>
        </>
      )}
      <Item icon={ArrowDownAZ} onClick={() => on.onSort('asc')}>
        Sort A → Z{sortDirection === 'asc' && ' ✓'}
      </Item>
      <Item icon={ArrowDownZA} onClick={() => on.onSort('desc')}>
        Sort Z → A{sortDirection === 'desc' && ' ✓'}
      </Item>
      <Separator />
      {isFormula && on.onEditFormula && (
        <>
          <Item icon={Calculator} onClick={() => on.onEditFormula?.(id)}>
            Edit formula
          </Item>
          <Separator />
        </>
      )}
      <Item icon={ArrowLeftToLine} onClick={on.onInsertLeft}>
        Insert column left
      </Item>
      <Item icon={ArrowRightToLine} onClick={on.onInsertRight}>
        Insert column right
      </Item>
      {!isTitle && (
        <Item icon={Copy} onClick={on.onDuplicate}>
          Duplicate column
        </Item>
      )}
      <Separator />
      {!isTitle && !isFormula && (
        <>
          <Item icon={ShieldCheck} onClick={on.onOpenValidation}>
            {hasValidation ? 'Edit validation' : 'Set validation'}
          </Item>
          <Separator />
        </>
      )}
      {isFrozen ? (
        <>
          <Item icon={PinOff} onClick={() => on.onUnfreezeColumn(id)}>
            Unfreeze column
          </Item>
          <Item icon={PinOff} onClick={on.onUnfreezeAllColumns}>
            Unfreeze all columns
          </Item>
        </>
      ) : (
        <>
          <Item icon={Pin} onClick={() => on.onFreezeColumn(id)}>
            Freeze column
          </Item>
          <Item icon={Pin} onClick={() => on.onFreezeUpToColumn(id)}>
            Freeze up to here
          </Item>
        </>
      )}
      <Separator />
      <Item icon={EyeOff} onClick={on.onHide}>
        Hide column
      </Item>
      {!isTitle && (
        <>
          <Separator />
          <Item icon={Trash2} destructive onClick={on.onDelete}>
            Delete column
          </Item>
        </>
      )}
    </>
  )
}
