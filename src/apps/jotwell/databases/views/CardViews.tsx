import { LayoutGrid, List, Plus } from 'lucide-react'
import { useCallback } from 'react'
import { useSignedStorageUrl } from '#core/files/useSignedStorageUrl.ts'
import { Button } from '#core/ui/Button.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { CardGrid } from '#core/views/CardGrid.tsx'
import { CardTitle } from '#core/views/CardTitle.tsx'
import { cellOf, type LinkedTables } from '#lib/databases/model.ts'
import { readObject, readText } from '#lib/read.ts'
import type { PropertyRecord, RowRecord } from '../tableRecords.ts'
import { CardValue } from './CardValue.tsx'
import { type DatabaseView, isSorted, isTitle, layoutProperties } from './databaseView.ts'
import { RowCard, titleOf } from './RowCard.tsx'
import { type LayoutProps, useRowActions } from './rowActions.tsx'

interface CardViewProps extends LayoutProps {
  view: DatabaseView
}

/** What the gallery and the list have in common: an order that people set, and a way to add. */
function useCards(props: CardViewProps) {
  const { table, view, canEdit, onOpenRow } = props
  const { rows, allProperties } = table
  const { ask, menu } = useRowActions(props)
  const add = () => onOpenRow(table.addRows([{}])[0]!.id)
  const grid = {
    label: `${table.database?.name}: ${view.name}`,
    items: rows,
    itemId: ({ id }: RowRecord) => id,
    itemName: (row: RowRecord) => titleOf(row, allProperties) || 'Untitled',
    onOpen: ({ id }: RowRecord) => onOpenRow(id),
    onMenu: ask,
    ...(canEdit &&
      !isSorted(view, allProperties) && {
        onReorder: (row: RowRecord, index: number) => {
          const others = rows.filter(({ id }) => id !== row.id)
          table.moveAmong(row.id, others, index)
        },
      }),
  }
  return { grid, menu, add }
}

const NewButton = ({ onClick }: { onClick: () => void }) => (
  <Button
    variant="ghost"
    size="sm"
    onClick={onClick}
    className="w-full justify-start text-muted-foreground"
  >
    <Plus aria-hidden /> New
  </Button>
)

/** Rows as cards with a picture. */
export function GalleryView(props: CardViewProps) {
  const { table, view, canEdit } = props
  const { rows, properties, allProperties, linked } = table
  const { grid, menu, add } = useCards(props)
  const { cover } = layoutProperties(view, allProperties)
  const renderItem = useCallback(
    (row: RowRecord) => (
      <RowCard
        row={row}
        properties={properties.filter((property) => property !== cover)}
        linked={linked}
        cover={cover && <Cover value={cellOf(row, cover.id)} />}
      />
    ),
    [properties, linked, cover],
  )
  if (rows.length === 0) {
    return (
      <EmptyState
        icon={LayoutGrid}
        title="No items yet"
        description="Add your first item to see it in the gallery"
        {...(canEdit && { actionLabel: 'Add item', onAction: add })}
      />
    )
  }
  return (
    <div className="flex flex-col gap-1 text-sm">
      <CardGrid
        {...grid}
        renderItem={renderItem}
        minWidth={280}
        itemHeight={cover ? 220 : 84}
        itemClass="overflow-hidden rounded-lg border bg-card hover:border-input"
      />
      {canEdit && <NewButton onClick={add} />}
      {menu}
    </div>
  )
}

/** The first picture that a cell names. */
function Cover({ value }: { value: unknown }) {
  const first = Array.isArray(value) ? value[0] : value
  const address = readText(first, '') || readText(readObject(first).url, '')
  const { url } = useSignedStorageUrl(address ? { url: address } : null)
  const isSafe = /^(?:https?|blob):$/.test(URL.parse(url ?? '', location.href)?.protocol ?? '')
  return (
    <div className="h-32 overflow-hidden border-b bg-muted">
      {url && isSafe && (
        <img
          src={url}
          alt=""
          loading="lazy"
          draggable={false}
          referrerPolicy="no-referrer"
          // A cell may name something that is no picture.
          onError={({ currentTarget }) => {
            currentTarget.hidden = true
          }}
          // Pictures of the text around it have a look of their own.
          className="size-full max-w-none object-cover"
        />
      )}
    </div>
  )
}

/** One line for each row. */
export function ListView(props: CardViewProps) {
  const { table, canEdit } = props
  const { rows, properties, linked } = table
  const { grid, menu, add } = useCards(props)
  const renderItem = useCallback(
    (row: RowRecord) => <ListRow row={row} properties={properties} linked={linked} />,
    [properties, linked],
  )
  if (rows.length === 0) {
    return (
      <EmptyState
        icon={List}
        title="No items yet"
        description="Add your first item to the list"
        {...(canEdit && { actionLabel: 'Add item', onAction: add })}
      />
    )
  }
  return (
    <div className="flex flex-col gap-1 text-sm">
      <CardGrid
        {...grid}
        renderItem={renderItem}
        itemHeight={36}
        itemClass="hover:bg-muted"
        className="rounded-lg border"
      />
      {canEdit && <NewButton onClick={add} />}
      {menu}
    </div>
  )
}

interface ListRowProps {
  row: RowRecord
  properties: readonly PropertyRecord[]
  linked: LinkedTables
}

const ListRow = ({ row, properties, linked }: ListRowProps) => (
  <div className="flex h-9 items-center gap-3 border-b px-3">
    <CardTitle className="min-w-0 flex-1 truncate font-medium">
      {titleOf(row, properties) || <span className="text-muted-foreground">Untitled</span>}
    </CardTitle>
    <span className="flex max-w-2/3 shrink-0 items-center gap-2 overflow-hidden text-muted-foreground text-xs *:shrink-0">
      {properties.map(
        (property) =>
          !isTitle(property) && (
            <CardValue key={property.id} property={property} row={row} linked={linked} />
          ),
      )}
    </span>
  </div>
)
