import {
  ArrowDown,
  ArrowLeftToLine,
  ArrowRightToLine,
  ArrowUp,
  Copy,
  EyeOff,
  ListFilter,
  Replace,
  SlidersHorizontal,
  Trash2,
} from 'lucide-react'
import { type RefObject, useRef, useState } from 'react'
import { Input } from '#core/ui/Input.tsx'
import { MenuAt, MenuItem, MenuSeparator, Submenu } from '#core/ui/Menu.tsx'
import type { PropertyRecord } from '../tableRecords.ts'
import { PropertyTypeMenu } from './PropertyTypeMenu.tsx'

interface ColumnHeaderMenuProps {
  property: PropertyRecord
  /** The pressed head of the column. */
  anchor: RefObject<HTMLElement | null>
  onClose: () => void
  onRename: (name: string) => void
  onChangeType: (type: string) => void
  onEditProperty: () => void
  onSort?: (direction: 'asc' | 'desc') => void
  onFilter?: () => void
  onHide?: () => void
  onInsertLeft?: () => void
  onInsertRight?: () => void
  onDuplicate?: () => void
  onDelete?: () => void
}

/** What can be done with a column. There is one menu for all of them, and only while it is open. */
export function ColumnHeaderMenu({ property, anchor, onClose, ...on }: ColumnHeaderMenuProps) {
  const [name, setName] = useState(property.name)
  /** What wasn't typed here is nobody's wish: the column may have got a new name meanwhile. */
  const isTyped = useRef(false)
  const isTitle = property.is_title || property.type === 'title'
  const commit = () => {
    const typed = name.trim()
    if (isTyped.current && typed && typed !== property.name) on.onRename(typed)
    isTyped.current = false
  }
  const close = () => {
    commit()
    onClose()
  }
  return (
    <MenuAt
      open
      align="start"
      anchor={anchor.current!}
      returnFocus={anchor}
      onClose={close}
      className="w-60"
    >
      <Input
        aria-label="Column name"
        value={name}
        onValueChange={(text) => {
          isTyped.current = true
          setName(text)
        }}
        onBlur={commit}
        onKeyDown={(event) => {
          // The menu would look for an entry that begins with the letter.
          if (event.key !== 'Tab') event.stopPropagation()
          if (event.key === 'Enter') {
            // The head of the column has the focus next, and would take the key for a press.
            event.preventDefault()
            close()
          }
          if (event.key === 'Escape') {
            isTyped.current = false
            onClose()
          }
        }}
        className="mb-1 w-full"
      />
      <MenuItem icon={SlidersHorizontal} onClick={on.onEditProperty}>
        Edit property
      </MenuItem>
      {!isTitle && (
        <Submenu icon={Replace} label="Change type">
          <PropertyTypeMenu
            selectedType={property.type}
            onSelect={(type) => {
              if (type !== property.type) on.onChangeType(type)
              close()
            }}
          />
        </Submenu>
      )}
      <MenuSeparator />
      {on.onFilter && (
        <MenuItem icon={ListFilter} onClick={on.onFilter}>
          Filter
        </MenuItem>
      )}
      {on.onSort && (
        <>
          <MenuItem icon={ArrowUp} onClick={() => on.onSort?.('asc')}>
            Sort ascending
          </MenuItem>
          <MenuItem icon={ArrowDown} onClick={() => on.onSort?.('desc')}>
            Sort descending
          </MenuItem>
        </>
      )}
      {(on.onFilter || on.onSort) && <MenuSeparator />}
      {on.onHide && !isTitle && (
        <MenuItem icon={EyeOff} onClick={on.onHide}>
          Hide in view
        </MenuItem>
      )}
      {on.onInsertLeft && (
        <MenuItem icon={ArrowLeftToLine} onClick={on.onInsertLeft}>
          Insert left
        </MenuItem>
      )}
      {on.onInsertRight && (
        <MenuItem icon={ArrowRightToLine} onClick={on.onInsertRight}>
          Insert right
        </MenuItem>
      )}
      {on.onDuplicate && !isTitle && (
        <MenuItem icon={Copy} onClick={on.onDuplicate}>
          Duplicate property
        </MenuItem>
      )}
      {on.onDelete && !isTitle && (
        <>
          <MenuSeparator />
          <MenuItem icon={Trash2} destructive onClick={on.onDelete}>
            Delete property
          </MenuItem>
        </>
      )}
    </MenuAt>
  )
}
