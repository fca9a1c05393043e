import { LayoutGrid } from 'lucide-react'
import { useCallback } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { CardGrid } from '#core/views/CardGrid.tsx'
import { cellOf } from '#lib/databases/model.ts'
import { cellText } from '#lib/databases/propertyTypes.ts'
import type { RowRecord } from '#lib/databases/sheetChange.ts'
import { useSheet } from '../workbook/useSheet.ts'
import { CardFace } from './CardFace.tsx'
import { useRowView } from './useRowView.tsx'
import { ColumnSetting, ColumnsSetting, ViewFrame } from './ViewFrame.tsx'
import { cardColumns, coverTypes } from './viewConfig.ts'

const leastWidth: Record<string, number> = { small: 180, medium: 260 }

/** Rows as cards side by side. */
export default function GalleryView() {
  const { data, view: tab, canEdit } = useSheet()
  const view = useRowView('gallery')
  const { rows, properties, linked, settings, title, selection, configure, open, ask } = view
  const coverFit = settings.text('coverFit', 'none')
  const cover = coverFit === 'none' ? undefined : settings.column('coverPropertyId')
  const shown = cardColumns(settings, 'visiblePropertyIds', properties, [title, cover]).filter(
    (property) => property !== title,
  )
  const size = settings.text('cardSize', 'medium')
  const { isSelected } = selection
  const shownKey = shown.map(({ id }) => id).join()
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same columns may come as a new list.
  const renderItem = useCallback(
    (row: RowRecord) => (
      <CardFace
        row={row}
        title={title}
        properties={shown}
        linked={linked}
        isSelected={isSelected(row.id)}
        hasNames={size !== 'small'}
        cover={cover}
        coverFit={coverFit}
      />
    ),
    [title, shownKey, cover, coverFit, properties, linked, isSelected, size],
  )
  return (
    <ViewFrame
      view={view}
      name="Gallery"
      empty={{ icon: LayoutGrid, title: 'No cards yet', description: 'Every row is a card here.' }}
      onAdd={(text) => data.onAddRow(title ? { [title.id]: text } : {})}
      settings={
        <>
          <ColumnSetting
            label="Title"
            properties={properties}
            value={title}
            onChange={(id) => configure({ titlePropertyId: id })}
          />
          <Field label="Size of the cards">
            <SegmentedControl
              label="Size of the cards"
              value={size}
              onValueChange={(cardSize) => configure({ cardSize })}
              options={[
                { value: 'small', label: 'Small' },
                { value: 'medium', label: 'Medium' },
              ]}
            />
          </Field>
          <ColumnSetting
            label="Cover"
            help="A link to a picture, or a file that is one."
            properties={properties}
            types={coverTypes}
            none="No cover"
            value={cover}
            onChange={(id) =>
              configure({
                coverPropertyId: id,
                coverFit: id ? (coverFit === 'none' ? 'cover' : coverFit) : 'none',
              })
            }
          />
          {cover && (
            <Field label="Pictures">
              <SegmentedControl
                label="Pictures"
                value={coverFit}
                onValueChange={(fit) => configure({ coverFit: fit })}
                options={[
                  { value: 'cover', label: 'Fill the frame' },
                  { value: 'contain', label: 'Show whole' },
                ]}
              />
            </Field>
          )}
          <ColumnsSetting
            label="On the cards"
            properties={properties.filter((each) => each !== title)}
            value={shown}
            onChange={(ids) => configure({ visiblePropertyIds: ids })}
          />
        </>
      }
    >
      <CardGrid
        label="Gallery"
        items={rows}
        itemId={({ id }) => id}
        itemName={(row) => (title && cellText(title, cellOf(row, title.id))) || 'Untitled'}
        renderItem={renderItem}
        minWidth={leastWidth[size] ?? 260}
        itemHeight={(size === 'small' ? 84 : 44 + 24 * shown.length) + (cover ? 112 : 0)}
        itemClass="rounded-md border bg-card hover:border-input"
        className="max-h-none min-h-0 flex-1 text-sm"
        onOpen={(row, keys) => open(row.id, keys)}
        onMenu={(row, anchor) => ask(row.id, anchor)}
        {...(canEdit &&
          !tab.sort && {
            onReorder: (row: RowRecord, index: number) => {
              const next = rows.filter(({ id }) => id !== row.id)[index]
              data.moveRows(new Set([row.id]), next?.id ?? null)
            },
          })}
      />
    </ViewFrame>
  )
}
