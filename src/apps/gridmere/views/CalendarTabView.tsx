import { CalendarDays } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Input } from '#core/ui/Input.tsx'
import { shadeOf } from '#core/ui/shades.ts'
import { CalendarDayView, type DayEvent } from '#core/views/CalendarDayView.tsx'
import { CalendarView } from '#core/views/CalendarView.tsx'
import { timeOfDay } from '#core/views/placeEvents.ts'
import { changeDates, moveToMoment, spanOf, timeOf } from '#core/views/rowDates.ts'
import { formatDay, type SpanPart } from '#core/views/spans.ts'
import { openingDay } from '#core/views/timelineScale.ts'
import {
  type Cells,
  cellOf,
  type DatabaseProperty,
  findOption,
  optionOf,
} from '#lib/databases/model.ts'
import { cellText } from '#lib/databases/propertyTypes.ts'
import { type Day, localToday } from '#lib/day.ts'
import { useSheet } from '../workbook/useSheet.ts'
import { CardFace } from './CardFace.tsx'
import { type RowView, useRowView } from './useRowView.tsx'
import { ColumnSetting, ViewFrame } from './ViewFrame.tsx'
import { cardColumns } from './viewConfig.ts'

/** Rows on the days that one of their columns gives them. */
export default function CalendarTabView() {
  const { data } = useSheet()
  const view = useRowView('calendar')
  const { properties, settings, title, configure } = view
  const start = settings.column('datePropertyId') ?? properties.find(({ type }) => type === 'date')
  const end = settings.column('endDatePropertyId')
  const color = settings.has('colorPropertyId')
    ? settings.column('colorPropertyId')
    : properties.find(({ type }) => type === 'select')
  return (
    <ViewFrame
      view={view}
      name="Calendar"
      missing={
        start
          ? undefined
          : {
              icon: CalendarDays,
              title: 'No dates yet',
              description: 'Rows stand on the days that a date column gives them.',
              actionLabel: 'Add a date column',
              onAction: () => data.onAddProperty('Date', 'date'),
            }
      }
      empty={{
        icon: CalendarDays,
        title: 'Nothing planned yet',
        description: 'Rows with a date stand on their days here.',
      }}
      settings={
        <>
          <ColumnSetting
            label="Date"
            properties={properties}
            types={['date']}
            value={start}
            onChange={(id) => configure({ datePropertyId: id })}
          />
          <ColumnSetting
            label="Last day"
            help="For what takes several days."
            properties={properties}
            types={['date']}
            value={end}
            none="Same day"
            onChange={(id) => configure({ endDatePropertyId: id })}
          />
          <ColumnSetting
            label="Title"
            properties={properties}
            value={title}
            onChange={(id) => configure({ titlePropertyId: id })}
          />
          <ColumnSetting
            label="Color"
            properties={properties}
            types={['select']}
            value={color}
            none="One color"
            onChange={(id) => configure({ colorMode: 'property', colorPropertyId: id })}
          />
        </>
      }
    >
      {start && <DatedRows view={view} start={start} end={end} color={color} />}
    </ViewFrame>
  )
}

interface DatedRowsProps {
  view: RowView
  start: DatabaseProperty
  end: DatabaseProperty | undefined
  color: DatabaseProperty | undefined
}

const momentAt = (day: Day, hour: number) => {
  const [year, month, date] = day.split('-').map(Number) as [number, number, number]
  return new Date(year, month - 1, date, hour)
}

function DatedRows({ view, start, end, color }: DatedRowsProps) {
  const { data, canEdit } = useSheet()
  const { rows, byId, properties, linked, settings, title, selection, open, ask } = view
  const { isSelected } = selection
  const items = useMemo(
    () =>
      rows
        .flatMap((row) => {
          const cell = cellOf(row, start.id)
          const span = spanOf(row, { start, end })
          if (!span) return []
          const option = color && findOption(color, cellOf(row, color.id))
          return {
            ...span,
            id: row.id,
            title: (title && cellText(title, cellOf(row, title.id), linked)) || 'Untitled',
            time: timeOf(start, cell),
            color: option && shadeOf(option.color),
            isSelected: isSelected(row.id),
            isFilled: true,
            minute: timeOfDay(cell)?.minute ?? 0,
          }
        })
        .sort((one, other) => one.minute - other.minute),
    [rows, start, end, color, title, linked, isSelected],
  )
  const events = useMemo(
    () => items.map((item): DayEvent => ({ ...item, day: item.start })),
    [items],
  )
  const write = (id: string, cells: Cells) =>
    void data.writeCells(new Map([[id, cells]]), `Edit ${start.name}`)
  const change = (id: string, part: SpanPart, days: number) => {
    const row = byId.get(id)
    if (row) write(id, changeDates(row, { start, end }, part, days))
  }
  const shown = cardColumns(settings, 'visiblePropertyIds', properties, [title])
  return (
    <CalendarView
      label="Calendar"
      begin={openingDay(items, localToday())}
      items={items}
      onOpen={(id, keys) => open(id, keys)}
      onMenu={ask}
      renderPreview={(id) => {
        const row = byId.get(id)
        return (
          row && (
            <CardFace
              row={row}
              title={title}
              properties={shown}
              linked={linked}
              isSelected={false}
              hasNames
            />
          )
        )
      }}
      hours={{
        isForWeeks: optionOf(start, 'includeTime') === true,
        render: (days) => (
          <CalendarDayView
            days={days}
            events={events}
            onRowClick={open}
            onMenu={ask}
            {...(canEdit && {
              onAddEvent: (day: Day, hour: number) =>
                data.onAddRow({ [start.id]: momentAt(day, hour).toISOString() }),
              onDropEvent: (id: string, day: Day, hour: number) => {
                const row = byId.get(id)
                if (row) write(id, moveToMoment(row, { start, end }, momentAt(day, hour)))
              },
            })}
          />
        ),
      }}
      {...(canEdit && {
        onMove: (id: string, days: number) => change(id, 'whole', days),
        ...(end && { onResize: change }),
        renderAdd: (day: Day, close: () => void) => (
          <AddEvent
            day={day}
            onAdd={(text) =>
              data.onAddRow({ [start.id]: day, ...(title && text && { [title.id]: text }) })
            }
            onClose={close}
          />
        ),
      })}
    />
  )
}

interface AddEventProps {
  day: Day
  onAdd: (title: string) => void
  onClose: () => void
}

function AddEvent({ day, onAdd, onClose }: AddEventProps) {
  const [text, setText] = useState('')
  return (
    <form
      onSubmit={(event) => {
        event.preventDefault()
        onAdd(text.trim())
        onClose()
      }}
      className="flex w-64 flex-col gap-2"
    >
      <div className="font-medium">
        {formatDay(day, { weekday: 'long', month: 'long', day: 'numeric' })}
      </div>
      <Input
        autoFocus
        aria-label="Title"
        placeholder="Title"
        value={text}
        onValueChange={setText}
      />
      <Button type="submit" size="sm" className="self-end">
        Add
      </Button>
    </form>
  )
}
