import { ChartGantt } from 'lucide-react'
import { useMemo } from 'react'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { changeDates, spanOf } from '#core/views/rowDates.ts'
import type { SpanPart } from '#core/views/spans.ts'
import { Timeline } from '#core/views/Timeline.tsx'
import { cellOf, findOption } from '#lib/databases/model.ts'
import { shadeOf } from '../../pages/tags/tagColors.ts'
import type { PropertyRecord } from '../tableRecords.ts'
import { type DatabaseView, layoutProperties } from './databaseView.ts'
import { titleOf } from './RowCard.tsx'
import { type LayoutProps, useRowActions } from './rowActions.tsx'

interface TimelineViewProps extends LayoutProps {
  view: DatabaseView
}

/** Rows as bars from their first to their last day. */
export function TimelineView(props: TimelineViewProps) {
  const { table, view, canEdit } = props
  const { start } = layoutProperties(view, table.allProperties)
  if (start && table.rows.length > 0) return <Bars {...props} start={start} />
  return (
    <EmptyState
      icon={ChartGantt}
      title={start ? 'No items yet' : 'No dates yet'}
      description="Each row is a bar over the days that its dates give it."
      {...(canEdit && {
        actionLabel: start ? 'Add item' : 'Add a date',
        onAction: () => {
          if (!start) return table.addProperty('Date', 'date')
          props.onOpenRow(table.addRows([{}])[0]!.id)
        },
      })}
    />
  )
}

function Bars(props: TimelineViewProps & { start: PropertyRecord }) {
  const { table, view, start, canEdit, onOpenRow } = props
  const { rows, allProperties } = table
  const { end, color } = layoutProperties(view, allProperties)
  const { ask, menu } = useRowActions(props)
  const items = useMemo(
    () =>
      rows.map((row) => {
        const option = color && findOption(color, cellOf(row, color.id))
        return {
          id: row.id,
          title: titleOf(row, allProperties) || 'Untitled',
          span: spanOf(row, { start, end }),
          color: option && shadeOf(option.color),
        }
      }),
    [rows, allProperties, start, end, color],
  )
  const rowOf = (id: string) => rows.find((row) => row.id === id)
  return (
    <>
      <Timeline
        label={`${table.database?.name}: ${view.name}`}
        items={items}
        canResize={end !== undefined}
        onOpen={onOpenRow}
        onMenu={(id, anchor) => {
          const row = rowOf(id)
          if (row) ask(row, anchor)
        }}
        {...(canEdit && {
          onChange: (id: string, part: SpanPart, days: number) => {
            const row = rowOf(id)
            if (row) table.writeCells(new Map([[id, changeDates(row, { start, end }, part, days)]]))
          },
        })}
      />
      {menu}
    </>
  )
}
