import { Columns3 } from 'lucide-react'
import { useCallback, useMemo, useState } from 'react'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { Board, type BoardColumn } from '#core/views/Board.tsx'
import { type SelectOption, selectOptions } from '#lib/databases/model.ts'
import { groupRows } from '#lib/databases/sorts.ts'
import { TagChip } from '../../pages/tags/TagChip.tsx'
import { SelectOptionEditor } from '../cells/SelectOptionEditor.tsx'
import { starterOptions } from '../createDatabase.ts'
import type { PropertyRecord, RowRecord } from '../tableRecords.ts'
import { AddBoardColumn } from './AddBoardColumn.tsx'
import { type DatabaseView, isSorted, layoutProperties } from './databaseView.ts'
import { RowCard, titleOf } from './RowCard.tsx'
import { type LayoutProps, useRowActions } from './rowActions.tsx'

interface BoardViewProps extends LayoutProps {
  view: DatabaseView
}

/** The column of the rows that have no option. */
const uncategorized = ''

/** Rows as cards, in a column for each option of a select property. */
export function BoardView(props: BoardViewProps) {
  const { table, view, canEdit } = props
  const { groupBy } = layoutProperties(view, table.allProperties)
  if (groupBy) return <GroupedBoard {...props} groupBy={groupBy} />
  return (
    <EmptyState
      icon={Columns3}
      title="Nothing to group by yet"
      description="A board has a column for each option of a select property."
      {...(canEdit && {
        actionLabel: 'Add a status',
        onAction: () => table.addProperty('Status', 'select', { options: starterOptions() }),
      })}
    />
  )
}

function GroupedBoard(props: BoardViewProps & { groupBy: PropertyRecord }) {
  const { table, view, groupBy, canEdit, onOpenRow } = props
  const { rows, properties, allProperties, linked } = table
  const { ask, menu } = useRowActions(props)
  const hasOrder = !isSorted(view, allProperties)
  const columns = useMemo(
    () =>
      groupRows(rows, groupBy, linked).map(
        ({ key, label, rows: cards }): BoardColumn<RowRecord> => ({
          id: key ?? uncategorized,
          name: key === null ? 'Uncategorized' : label,
          cards,
          isFixed: key === null,
          isOrdered: hasOrder,
        }),
      ),
    [rows, groupBy, linked, hasOrder],
  )
  const options = selectOptions(groupBy)
  const storeOptions = (next: readonly SelectOption[]) =>
    table.changeOptions(groupBy, { options: next })

  const shown = useMemo(
    () => properties.filter((property) => property.id !== groupBy.id),
    [properties, groupBy.id],
  )
  const renderCard = useCallback(
    (row: RowRecord) => <RowCard row={row} properties={shown} linked={linked} />,
    [shown, linked],
  )
  return (
    <div className="text-sm">
      <Board
        label={`${table.database?.name}: ${view.name}`}
        columns={columns}
        cardId={({ id }) => id}
        cardName={(row) => titleOf(row, allProperties) || 'Untitled'}
        renderCard={renderCard}
        renderName={({ id, name }) => {
          const option = options.find((each) => each.id === id)
          if (!option) return null
          return canEdit ? (
            <OptionHead
              option={option}
              onUpdate={(next) =>
                void storeOptions(options.map((each) => (each.id === id ? next : each)))
              }
              onDelete={() => void storeOptions(options.filter((each) => each.id !== id))}
            />
          ) : (
            <TagChip color={option.color}>
              <span className="truncate font-medium">{name}</span>
            </TagChip>
          )
        }}
        onOpen={({ id }) => onOpenRow(id)}
        onMenu={ask}
        {...(canEdit && {
          onMoveCard: (row: RowRecord, columnId: string, index: number) => {
            const column = columns.find(({ id }) => id === columnId)!
            if (!column.cards.includes(row)) {
              const option = columnId === uncategorized ? null : columnId
              table.writeCells(new Map([[row.id, { [groupBy.id]: option }]]))
            }
            if (!hasOrder) return
            const others = column.cards.filter(({ id }) => id !== row.id)
            table.moveAmong(row.id, others, index)
          },
          onMoveColumn: (columnId: string, index: number) => {
            const from = options.findIndex(({ id }) => id === columnId)
            void storeOptions(options.toSpliced(from, 1).toSpliced(index, 0, options[from]!))
          },
          onAdd: (columnId: string) => {
            const cells = columnId === uncategorized ? {} : { [groupBy.id]: columnId }
            onOpenRow(table.addRows([cells])[0]!.id)
          },
          end: (
            <AddBoardColumn
              onAdd={(name, color) =>
                storeOptions([...options, { id: crypto.randomUUID(), name, color }])
              }
            />
          ),
        })}
      />
      {menu}
    </div>
  )
}

interface OptionHeadProps {
  option: SelectOption
  onUpdate: (option: SelectOption) => void
  onDelete: (id: string) => void
}

/** A column's name, which opens what changes it. */
function OptionHead({ option, onUpdate, onDelete }: OptionHeadProps) {
  const [open, setOpen] = useState(false)
  return (
    <Popover
      open={open}
      onOpenChange={setOpen}
      className="p-2"
      trigger={
        <button type="button" className="flex min-w-0 cursor-grab rounded-sm">
          <TagChip color={option.color}>
            <span className="truncate font-medium">{option.name}</span>
          </TagChip>
        </button>
      }
    >
      <SelectOptionEditor
        option={option}
        onUpdate={onUpdate}
        onDelete={onDelete}
        onClose={() => setOpen(false)}
      />
    </Popover>
  )
}
