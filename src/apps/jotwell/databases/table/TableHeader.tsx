import { Plus } from 'lucide-react'
import { type PointerEvent, type RefObject, useRef, useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { iconOfType } from '#core/ui/propertyIcons.ts'
import type { Cells } from '#lib/databases/model.ts'
import type { PropertyRecord } from '../tableRecords.ts'
import type { InlineDatabase } from '../useInlineDatabase.ts'
import { newCondition } from '../view/filterEdits.ts'
import type { TableView } from '../view/useTableView.ts'
import { ColumnHeaderMenu } from './ColumnHeaderMenu.tsx'
import { addWidth, leadWidth, leastWidth, rowHeight, widthOf } from './layout.ts'
import { useDragPlace } from './useDragPlace.ts'

/** How the table is looked at, and what changes that. */
export interface ViewControl extends TableView {
  onChange: (change: Partial<TableView>) => void
}

interface TableHeaderProps {
  table: InlineDatabase
  view: ViewControl
  canEdit: boolean
  isAllSelected: boolean
  isSomeSelected: boolean
  onSelectAll: (all: boolean) => void
  scroller: HTMLElement | null
  /** Opens the settings of a column, or of a new one at a place. */
  onEdit: (asked: { property?: PropertyRecord; place?: number }) => void
}

export function TableHeader({
  table,
  view,
  canEdit,
  isAllSelected,
  isSomeSelected,
  onSelectAll,
  scroller,
  onEdit,
}: TableHeaderProps) {
  const { properties, allProperties, rows, rowCount } = table
  const line = useRef<HTMLDivElement>(null)
  let left = leadWidth
  const edges = [left, ...properties.map((property) => (left += widthOf(property)))]
  const { drag, begin } = useDragPlace({
    scroller,
    gapAt: ({ x }) => {
      const at = x - (line.current?.getBoundingClientRect().left ?? 0)
      const isPast = (edge: number, column: number) => at > (edge + (edges[column + 1] ?? edge)) / 2
      return edges.slice(0, -1).filter(isPast).length
    },
    onDrop: (id, gap) => table.moveProperty(id, properties[gap]?.id ?? null),
  })
  const remove = async (property: PropertyRecord) => {
    const count = rowCount === 1 ? '1 row' : `${rowCount} rows`
    const from = rowCount ? ` from ${count}` : ''
    const agreed = await confirm({
      title: `Delete column "${property.name}"?`,
      description: `This will permanently delete the column and all its data${from}. This action cannot be undone.`,
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (agreed) await table.deleteProperty(property.id)
  }
  const [asked, setAsked] = useState<string>()
  const pressed = useRef<HTMLButtonElement>(null) as RefObject<HTMLButtonElement | null>
  const property = properties.find(({ id }) => id === asked)
  return (
    // biome-ignore lint/a11y/useFocusableInteractive: its buttons are what can be reached.
    // biome-ignore lint/a11y/useSemanticElements: the rows below are no table's either.
    <div
      ref={line}
      role="row"
      style={{ height: rowHeight }}
      className="sticky top-0 z-10 flex border-b bg-background text-muted-foreground"
    >
      <div style={{ width: leadWidth }} className="flex shrink-0 items-center pl-5.5">
        {canEdit && rows.length > 0 && (
          <Checkbox
            aria-label="Select all rows"
            checked={isAllSelected}
            indeterminate={isSomeSelected && !isAllSelected}
            onCheckedChange={onSelectAll}
          />
        )}
      </div>
      {properties.map((property) => {
        const Icon = iconOfType(property.type)
        const label = (
          <>
            <Icon aria-hidden className="size-3.5 shrink-0" />
            <span className="truncate">{property.name}</span>
          </>
        )
        const look = 'flex h-full w-full min-w-0 items-center gap-1.5 px-2 text-left font-medium'
        return (
          // biome-ignore lint/a11y/useFocusableInteractive: as above.
          // biome-ignore lint/a11y/useSemanticElements: as above.
          <div
            key={property.id}
            role="columnheader"
            style={{ width: widthOf(property) }}
            className="relative shrink-0 border-l"
          >
            {canEdit ? (
              <button
                type="button"
                aria-haspopup="menu"
                aria-expanded={asked === property.id}
                onPointerDown={(event) => begin(event, property.id)}
                onClick={({ currentTarget }) => {
                  pressed.current = currentTarget
                  setAsked(property.id)
                }}
                className={`${look} hover:bg-muted`}
              >
                {label}
              </button>
            ) : (
              <span className={look}>{label}</span>
            )}
            {canEdit && (
              <ColumnResizeHandle
                width={widthOf(property)}
                onResized={(width) => void table.changeOptions(property, { width })}
              />
            )}
          </div>
        )
      })}
      {drag && (
        <div
          aria-hidden
          style={{ left: edges[drag.gap]! - 1 }}
          className="pointer-events-none absolute inset-y-0 z-1 w-0.5 bg-primary"
        />
      )}
      <div style={{ width: addWidth }} className="flex shrink-0 items-center border-l pl-1.5">
        {canEdit && (
          <IconButton icon={Plus} label="Add column" size="icon-sm" onClick={() => onEdit({})} />
        )}
      </div>
      {property && (
        <ColumnHeaderMenu
          key={property.id}
          property={property}
          anchor={pressed}
          onClose={() => setAsked(undefined)}
          onRename={(name) => void table.updateProperty(property.id, { name })}
          onChangeType={(type) => void table.updateProperty(property.id, { type })}
          onEditProperty={() => onEdit({ property })}
          onSort={(direction) => view.onChange({ sorts: [{ propertyId: property.id, direction }] })}
          onFilter={() => {
            const filters = [...view.filter.filters, newCondition(property)]
            view.onChange({ filter: { ...view.filter, filters } })
          }}
          onHide={() =>
            view.onChange({ hiddenPropertyIds: [...view.hiddenPropertyIds, property.id] })
          }
          onInsertLeft={() => onEdit({ place: allProperties.indexOf(property) })}
          onInsertRight={() => onEdit({ place: allProperties.indexOf(property) + 1 })}
          onDuplicate={() =>
            void table.addProperty(
              `${property.name} copy`,
              property.type,
              copiedOptions(property),
              allProperties.indexOf(property) + 1,
            )
          }
          onDelete={() => void remove(property)}
        />
      )}
    </div>
  )
}

/** The other side of a relation belongs to the first column alone. */
function copiedOptions(property: PropertyRecord): Cells {
  const {
    backRelationPropertyId,
    sourceRelationPropertyId,
    isBackRelation,
    isBidirectional,
    ...rest
  } = property.options as Cells
  return rest
}

interface ColumnResizeHandleProps {
  width: number
  onResized: (width: number) => void
}

/** A line follows the pointer, and the column takes its width when it is let go. */
function ColumnResizeHandle({ width, onResized }: ColumnResizeHandleProps) {
  const [drag, setDrag] = useState<{ from: number; by: number }>()
  const by = drag ? Math.max(drag.by, leastWidth - width) : 0
  const move = ({ clientX }: PointerEvent) => drag && setDrag({ ...drag, by: clientX - drag.from })
  return (
    <div
      aria-hidden
      onPointerDown={(event) => {
        event.preventDefault()
        event.currentTarget.setPointerCapture(event.pointerId)
        setDrag({ from: event.clientX, by: 0 })
      }}
      onPointerMove={move}
      onPointerUp={() => {
        if (by) onResized(Math.round(width + by))
        setDrag(undefined)
      }}
      onPointerCancel={() => setDrag(undefined)}
      style={{ transform: `translateX(${by}px)` }}
      className={`absolute inset-y-0 -right-0.5 z-10 w-1 cursor-col-resize hover:bg-primary ${drag ? 'bg-primary' : ''}`}
    />
  )
}
