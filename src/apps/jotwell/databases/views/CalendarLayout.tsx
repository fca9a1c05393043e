import { CalendarDays, Copy, Pencil, Trash2 } from 'lucide-react'
import { useMemo } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { CalendarView } from '#core/views/CalendarView.tsx'
import { changeDates, spanOf, timeOf } from '#core/views/rowDates.ts'
import type { SpanPart } from '#core/views/spans.ts'
import { cellOf, findOption } from '#lib/databases/model.ts'
import type { Day } from '#lib/day.ts'
import { shadeOf } from '../../pages/tags/tagColors.ts'
import type { PropertyRecord, RowRecord } from '../tableRecords.ts'
import { type DatabaseView, isTitle, layoutProperties } from './databaseView.ts'
import { PreviewValue } from './PreviewValue.tsx'
import { QuickAddEvent } from './QuickAddEvent.tsx'
import { titleOf } from './RowCard.tsx'
import { type LayoutProps, useRowActions } from './rowActions.tsx'

interface CalendarLayoutProps extends LayoutProps {
  view: DatabaseView
}

/** Rows on their days. */
export function CalendarLayout(props: CalendarLayoutProps) {
  const { table, view, canEdit } = props
  const { start } = layoutProperties(view, table.allProperties)
  if (start) return <DatedRows {...props} start={start} />
  return (
    <EmptyState
      icon={CalendarDays}
      title="No dates yet"
      description="Rows stand on the days that a date property gives them."
      {...(canEdit && {
        actionLabel: 'Add a date',
        onAction: () => table.addProperty('Date', 'date'),
      })}
    />
  )
}

function DatedRows(props: CalendarLayoutProps & { start: PropertyRecord }) {
  const { table, view, start, canEdit, onOpenRow } = props
  const { rows, allProperties, properties } = table
  const { end, color } = layoutProperties(view, allProperties)
  const { ask, menu, duplicate, remove } = useRowActions(props, 'Edit event')
  const items = useMemo(() => {
    const events = rows.flatMap((row) => {
      const span = spanOf(row, { start, end })
      if (!span) return []
      const option = color && findOption(color, cellOf(row, color.id))
      const title = titleOf(row, allProperties) || 'Untitled'
      const time = timeOf(start, cellOf(row, start.id))
      return {
        ...span,
        id: row.id,
        title,
        time,
        color: option && shadeOf(option.color),
        at: time ? Date.parse(String(cellOf(row, start.id))) : 0,
      }
    })
    // What has no time takes the whole day, and stands above the rest.
    return events.sort((one, other) => one.at - other.at)
  }, [rows, allProperties, start, end, color])
  const rowOf = (id: string) => rows.find((row) => row.id === id)
  const change = (id: string, part: SpanPart, days: number) => {
    const row = rowOf(id)
    if (row) table.writeCells(new Map([[id, changeDates(row, { start, end }, part, days)]]))
  }
  const add = (day: Day, title: string, optionId: string | undefined) => {
    const name = allProperties.find(isTitle)
    table.addRows([
      {
        [start.id]: day,
        ...(name && title && { [name.id]: title }),
        ...(color && optionId && { [color.id]: optionId }),
      },
    ])
  }
  return (
    <>
      <CalendarView
        label={`${table.database?.name}: ${view.name}`}
        items={items}
        onOpen={onOpenRow}
        onMenu={(id, anchor) => {
          const row = rowOf(id)
          if (row) ask(row, anchor)
        }}
        renderPreview={(id) => {
          const row = rowOf(id)
          return (
            row && (
              <EventHoverCard
                row={row}
                properties={properties}
                onOpen={() => onOpenRow(id)}
                {...(canEdit && {
                  onDuplicate: () => duplicate(row),
                  onDelete: () => void remove(row),
                })}
              />
            )
          )
        }}
        {...(canEdit && {
          onMove: (id: string, days: number) => change(id, 'whole', days),
          onResize: change,
          renderAdd: (day: Day, close: () => void) => (
            <QuickAddEvent day={day} color={color} onAdd={add} onClose={close} />
          ),
        })}
      />
      {menu}
    </>
  )
}

interface EventHoverCardProps {
  row: RowRecord
  properties: readonly PropertyRecord[]
  onOpen: () => void
  onDuplicate?: () => void
  onDelete?: () => void
}

/** Values beyond these are counted. */
const mostValues = 5

function EventHoverCard({ row, properties, onOpen, onDuplicate, onDelete }: EventHoverCardProps) {
  const filled = properties.filter(
    (property) => !isTitle(property) && (cellOf(row, property.id) ?? null) !== null,
  )
  return (
    <div className="flex flex-col gap-2">
      <div className="line-clamp-2 font-medium">{titleOf(row, properties) || 'Untitled'}</div>
      {filled.length > 0 && (
        <dl className="grid grid-cols-[5.5rem_minmax(0,1fr)] gap-x-2 gap-y-1 text-xs">
          {filled.slice(0, mostValues).map((property) => (
            <div key={property.id} className="contents">
              <dt className="truncate text-muted-foreground leading-5.5">{property.name}</dt>
              <dd className="min-w-0 truncate leading-5.5">
                <PreviewValue property={property} value={cellOf(row, property.id)} />
              </dd>
            </div>
          ))}
        </dl>
      )}
      {filled.length > mostValues && (
        <div className="text-muted-foreground text-xs">
          +{filled.length - mostValues} more properties
        </div>
      )}
      <div className="flex items-center gap-0.5 border-t pt-2">
        <Button variant="outline" size="sm" onClick={onOpen} className="mr-auto">
          <Pencil aria-hidden /> Edit
        </Button>
        {onDuplicate && (
          <IconButton icon={Copy} size="icon-sm" label="Duplicate" onClick={onDuplicate} />
        )}
        {onDelete && <IconButton icon={Trash2} size="icon-sm" label="Delete" onClick={onDelete} />}
      </div>
    </div>
  )
}
