import { GripVertical, Maximize2 } from 'lucide-react'
import { type RefObject, useEffect, useState } from 'react'
import type { RowRecord } from '../tableRecords.ts'
import { leadWidth, rowHeight } from './layout.ts'
import { RowTick } from './RowTick.tsx'

interface RowHandlesProps {
  /** The element around all rows. */
  body: RefObject<HTMLElement | null>
  rows: readonly RowRecord[]
  selected: ReadonlySet<string>
  /** The row of the selected cell, for those who don't use a pointer. */
  activeRow: number | undefined
  canEdit: boolean
  onOpen: (rowId: string) => void
  onToggle: (rowId: string, range: boolean) => void
}

const rowUnder = (target: EventTarget | null) => {
  const row = (target as Element | null)?.closest('[data-row]')?.getAttribute('data-row')
  return row ? Number(row) : undefined
}

/** What moves, selects and opens a row: once for the whole table, at the row under the pointer. */
export function RowHandles({
  body,
  rows,
  selected,
  activeRow,
  canEdit,
  onOpen,
  onToggle,
}: RowHandlesProps) {
  const [pointed, setPointed] = useState<number>()
  useEffect(() => {
    const element = body.current!
    const follow = ({ target }: MouseEvent) => setPointed(rowUnder(target))
    const leave = () => setPointed(undefined)
    element.addEventListener('mousemove', follow)
    element.addEventListener('mouseleave', leave)
    return () => {
      element.removeEventListener('mousemove', follow)
      element.removeEventListener('mouseleave', leave)
    }
  }, [body])
  const index = pointed ?? activeRow
  const row = index === undefined ? undefined : rows[index]
  if (index === undefined || !row) return null
  const isSelected = selected.has(row.id)
  const button = 'pointer-events-auto shrink-0 rounded-sm text-muted-foreground hover:bg-accent'
  return (
    <div
      data-row={index}
      style={{ top: index * rowHeight, height: rowHeight }}
      className="pointer-events-none absolute inset-x-0 bg-foreground/3"
    >
      <div style={{ width: leadWidth }} className="flex h-full items-center gap-1 pl-1">
        <button
          type="button"
          data-grip={index}
          aria-label={`Menu of row ${index + 1}`}
          title={canEdit ? 'Drag to move, press for more' : undefined}
          className={`${button} cursor-grab py-1`}
        >
          <GripVertical aria-hidden className="size-3.5" />
        </button>
        {canEdit && (
          // biome-ignore lint/a11y/useSemanticElements: a native box can't take the theme's look.
          <button
            type="button"
            role="checkbox"
            aria-checked={isSelected}
            aria-label={`Select row ${index + 1}`}
            onClick={({ shiftKey }) => onToggle(row.id, shiftKey)}
            className={button}
          >
            <RowTick isOn={isSelected} />
          </button>
        )}
        <button
          type="button"
          aria-label={`Open row ${index + 1}`}
          title="Open row"
          onClick={() => onOpen(row.id)}
          className={`${button} p-1 hover:text-foreground`}
        >
          <Maximize2 aria-hidden className="size-3.5" />
        </button>
      </div>
    </div>
  )
}
