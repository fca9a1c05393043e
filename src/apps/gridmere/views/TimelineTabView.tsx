import { ChartGantt } from 'lucide-react'
import { useMemo } from 'react'
import { writeFigure } from '#core/ui/notation.ts'
import { shadeOf } from '#core/ui/shades.ts'
import { changeDates, spanOf } from '#core/views/rowDates.ts'
import type { SpanPart } from '#core/views/spans.ts'
import { Timeline, type TimelineItem } from '#core/views/Timeline.tsx'
import { cellOf, type DatabaseProperty, findOption } from '#lib/databases/model.ts'
import { cellText } from '#lib/databases/propertyTypes.ts'
import type { RowRecord } from '#lib/databases/sheetChange.ts'
import { groupRows } from '#lib/databases/sorts.ts'
import { localToday } from '#lib/day.ts'
import { useSheet } from '../workbook/useSheet.ts'
import { type RowView, useRowView } from './useRowView.tsx'
import { ColumnSetting, ViewFrame } from './ViewFrame.tsx'

/** Rows as bars from their first to their last day, in groups where a column gives them. */
export default function TimelineTabView() {
  const { data } = useSheet()
  const view = useRowView('timeline')
  const { properties, settings, title, configure } = view
  const dates = properties.filter(({ type }) => type === 'date')
  const start = settings.column('startDatePropertyId') ?? dates[0]
  const end = settings.column('endDatePropertyId') ?? dates.find((date) => date !== start) ?? start
  // A row with several options would need several bars.
  const groups = properties.filter(({ type }) => type !== 'multiselect')
  const groupBy = groups.find((each) => each === settings.column('groupByPropertyId'))
  return (
    <ViewFrame
      view={view}
      name="Timeline"
      missing={
        start
          ? undefined
          : {
              icon: ChartGantt,
              title: 'No dates yet',
              description: 'Each row is a bar over the days that its dates give it.',
              actionLabel: 'Add a date column',
              onAction: () => data.onAddProperty('Date', 'date'),
            }
      }
      empty={{
        icon: ChartGantt,
        title: 'Nothing planned yet',
        description: 'Each row is a bar over the days that its dates give it.',
      }}
      onAdd={(text) => {
        const today = localToday()
        data.onAddRow({
          ...(title && { [title.id]: text }),
          ...(start && { [start.id]: today }),
          ...(end && { [end.id]: today }),
        })
      }}
      settings={
        <>
          <ColumnSetting
            label="First day"
            properties={properties}
            types={['date']}
            value={start}
            onChange={(id) => configure({ startDatePropertyId: id })}
          />
          <ColumnSetting
            label="Last day"
            help="The same column gives bars of one day."
            properties={properties}
            types={['date']}
            value={end}
            onChange={(id) => configure({ endDatePropertyId: id })}
          />
          <ColumnSetting
            label="Title"
            properties={properties}
            value={title}
            onChange={(id) => configure({ titlePropertyId: id })}
          />
          <ColumnSetting
            label="Group by"
            properties={groups}
            value={groupBy}
            none="No groups"
            onChange={(id) => configure({ groupByPropertyId: id })}
          />
        </>
      }
    >
      {start && <Bars view={view} start={start} end={end} groupBy={groupBy} />}
    </ViewFrame>
  )
}

interface BarsProps {
  view: RowView
  start: DatabaseProperty
  end: DatabaseProperty | undefined
  groupBy: DatabaseProperty | undefined
}

const zooms = ['day', 'week', 'month', 'quarter', 'year'] as const

function Bars({ view, start, end, groupBy }: BarsProps) {
  const { data, canEdit } = useSheet()
  const { rows, byId, properties, linked, title, selection, open, ask } = view
  const { isSelected } = selection
  const last = end === start ? undefined : end
  const color =
    groupBy?.type === 'select' ? groupBy : properties.find(({ type }) => type === 'select')
  const items = useMemo(() => {
    const bar = (row: RowRecord): TimelineItem => {
      const option = color && findOption(color, cellOf(row, color.id))
      return {
        id: row.id,
        title: (title && cellText(title, cellOf(row, title.id), linked)) || 'Untitled',
        span: spanOf(row, { start, end: last }),
        color: option && shadeOf(option.color),
        isSelected: isSelected(row.id),
        isFilled: true,
      }
    }
    if (!groupBy) return rows.map(bar)
    return groupRows(rows, groupBy, linked).flatMap(({ key, label, rows: group }) => {
      if (group.length === 0) return []
      const heading = `${label || `No ${groupBy.name}`} (${writeFigure(group.length)})`
      return [{ id: `group-${key}`, title: heading, isHeading: true }, ...group.map(bar)]
    })
  }, [rows, groupBy, linked, color, title, start, last, isSelected])
  return (
    <Timeline
      label="Timeline"
      className="flex-1"
      items={items}
      zooms={zooms}
      hasColumns
      canResize={last !== undefined}
      onOpen={(id, keys) =>
        open(
          id,
          keys,
          items.map((item) => item.id).filter((each) => byId.has(each)),
        )
      }
      onMenu={ask}
      {...(canEdit && {
        onChange: (id: string, part: SpanPart, days: number) => {
          const row = byId.get(id)
          if (!row) return
          const cells = changeDates(row, { start, end: last }, part, days)
          void data.writeCells(new Map([[id, cells]]), `Edit ${start.name}`)
        },
      })}
    />
  )
}
