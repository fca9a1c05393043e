import { Columns3 } from 'lucide-react'
import { useCallback, useMemo } from 'react'
import { Switch } from '#core/ui/Switch.tsx'
import { Board } from '#core/views/Board.tsx'
import { cellOf, type DatabaseProperty } from '#lib/databases/model.ts'
import { cellText } from '#lib/databases/propertyTypes.ts'
import { placesAt, type RowRecord } from '#lib/databases/sheetChange.ts'
import { useSheet } from '../workbook/useSheet.ts'
import { CardFace, Chip } from './CardFace.tsx'
import { type BoardColumn, groupRowsIntoColumns, uncategorized } from './groupRowsIntoColumns.ts'
import { InlineAddItem } from './InlineAddItem.tsx'
import { type RowView, useRowView } from './useRowView.tsx'
import { ColumnSetting, ColumnsSetting, ViewFrame } from './ViewFrame.tsx'
import { cardColumns, coverTypes } from './viewConfig.ts'

const starterOptions = [
  { id: 'todo', name: 'To do', color: 'gray' },
  { id: 'doing', name: 'In progress', color: 'blue' },
  { id: 'done', name: 'Done', color: 'green' },
]

/** Rows as cards, in a column for each option of a choice. */
export default function BoardView() {
  const { data } = useSheet()
  const view = useRowView('kanban')
  const { properties, settings, title, configure } = view
  const choices = properties.filter(({ type }) => type === 'select')
  const groupBy = settings.column('groupByPropertyId') ?? choices[0]
  const tag = settings.column('tagPropertyId')
  const cover = settings.column('coverPropertyId')
  const shown = cardColumns(settings, 'subtitlePropertyIds', properties, [
    title,
    groupBy,
    tag,
    cover,
  ])
  return (
    <ViewFrame
      view={view}
      name="Board"
      missing={
        groupBy
          ? undefined
          : {
              icon: Columns3,
              title: 'Nothing to group by yet',
              description: 'A board has a column for each option of a select column.',
              actionLabel: 'Add a status column',
              onAction: () =>
                data.onAddProperty('Status', 'select', {
                  options: starterOptions.map((option) => ({ ...option, id: crypto.randomUUID() })),
                }),
            }
      }
      empty={{ icon: Columns3, title: 'No cards yet', description: 'Every row is a card here.' }}
      onAdd={(text) => data.onAddRow(title ? { [title.id]: text } : {})}
      settings={
        <>
          <ColumnSetting
            label="Columns from"
            help="The board has a column for each of its options."
            properties={properties}
            types={['select']}
            value={groupBy}
            onChange={(id) => configure({ groupByPropertyId: id, columnOrder: [] })}
          />
          <ColumnSetting
            label="Title"
            properties={properties}
            value={title}
            onChange={(id) => configure({ titlePropertyId: id })}
          />
          <ColumnSetting
            label="Tag"
            help="Its choices stand above the title."
            properties={properties}
            types={['select', 'multiselect']}
            none="No tag"
            value={tag}
            onChange={(id) => configure({ tagPropertyId: id })}
          />
          <ColumnSetting
            label="Cover"
            help="A link to a picture, or a file that is one."
            properties={properties}
            types={coverTypes}
            none="No cover"
            value={cover}
            onChange={(id) => configure({ coverPropertyId: id })}
          />
          <ColumnsSetting
            label="On the cards"
            properties={properties.filter((each) => each !== title)}
            value={shown}
            onChange={(ids) => configure({ subtitlePropertyIds: ids })}
          />
          <Switch
            label="Show rows without a status"
            checked={settings.flag('showUngrouped', true)}
            onCheckedChange={(showUngrouped) => configure({ showUngrouped })}
          />
        </>
      }
    >
      {groupBy && <Cards view={view} groupBy={groupBy} shown={shown} />}
    </ViewFrame>
  )
}

interface CardsProps {
  view: RowView
  groupBy: DatabaseProperty
  shown: readonly DatabaseProperty[]
}

function Cards({ view, groupBy, shown }: CardsProps) {
  const { data, view: tab, canEdit } = useSheet()
  const { rows, byId, linked, settings, title, selection, configure, open, ask } = view
  const tag = settings.column('tagPropertyId')
  const cover = settings.column('coverPropertyId')
  const order = settings.list('columnOrder')
  const orderKey = order.join()
  const showUngrouped = settings.flag('showUngrouped', true)
  const columns = useMemo(
    () =>
      groupRowsIntoColumns(rows, groupBy, orderKey ? orderKey.split(',') : [])
        .filter(({ id }) => showUngrouped || id !== uncategorized)
        .map((column) => ({
          ...column,
          name: column.label,
          isOrdered: !tab.sort,
          cards: column.rowIds.map((id) => byId.get(id)!),
        })),
    [rows, byId, groupBy, orderKey, showUngrouped, tab.sort],
  )
  const { isSelected } = selection
  const shownKey = shown.map(({ id }) => id).join()
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same columns may come as a new list.
  const renderCard = useCallback(
    (row: RowRecord) => (
      <CardFace
        row={row}
        title={title}
        properties={shown}
        linked={linked}
        isSelected={isSelected(row.id)}
        tag={tag}
        cover={cover}
      />
    ),
    [title, shownKey, tag, cover, data.properties, linked, isSelected],
  )
  const optionOfColumn = (columnId: string) => (columnId === uncategorized ? null : columnId)

  /** To another column, another place, or both: one change and one step to undo. */
  const move = (row: RowRecord, columnId: string, index: number) => {
    const cards = columns.find(({ id }) => id === columnId)!.cards
    const cells = new Map(
      cards.includes(row) ? [] : [[row.id, { [groupBy.id]: optionOfColumn(columnId) }]],
    )
    const others = cards.filter(({ id }) => id !== row.id)
    if (tab.sort || others.length === 0) {
      if (cells.size) void data.writeCells(cells, `Edit ${groupBy.name}`)
      return
    }
    const all = data.rows.filter(({ id }) => id !== row.id)
    const next = others[index]
    const target = next
      ? all.findIndex(({ id }) => id === next.id)
      : all.findIndex(({ id }) => id === others.at(-1)!.id) + 1
    const { places, positions } = placesAt(all, target, 1)
    const all_ = new Map([...(positions ?? []), [row.id, places[0]!] as const])
    void data.commit({ cells, positions: all_ }, 'rows', 'Move card')
  }
  return (
    <Board
      label="Board"
      className="max-h-none min-h-0 flex-1 text-sm"
      columns={columns}
      cardId={({ id }) => id}
      cardName={(row) => (title && cellText(title, cellOf(row, title.id))) || 'Untitled'}
      renderCard={renderCard}
      renderName={(column) => {
        const { color, label } = column as unknown as BoardColumn
        return color && <Chip color={color}>{label}</Chip>
      }}
      onOpen={(row, keys) => {
        const column = columns.find(({ cards }) => cards.includes(row))
        open(row.id, keys, column?.rowIds)
      }}
      onMenu={(row, anchor) => ask(row.id, anchor)}
      {...(canEdit && {
        onMoveCard: move,
        renderAdd: (columnId: string) => (
          <div className="flex p-1">
            <InlineAddItem
              onAdd={(text) =>
                data.onAddRow({
                  ...(title && { [title.id]: text }),
                  [groupBy.id]: optionOfColumn(columnId),
                })
              }
            />
          </div>
        ),
      })}
      onMoveColumn={(columnId, index) => {
        const ids = columns.map(({ id }) => id).filter((id) => id !== columnId)
        configure({ columnOrder: ids.toSpliced(index, 0, columnId) })
      }}
    />
  )
}
