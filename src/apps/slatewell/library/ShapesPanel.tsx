/*
 * Draws the library panel of a board and turns a pressed or dragged tile into a new element. The
 * shape tabs hand their lists to one grid, which shows tiles with a button in the corner. A press
 * notes the shape as recently used and creates the element at the middle of the view; a drag notes
 * it and packs the definition as JSON into the drag data. Favorites, saved and recent shapes live
 * in device records, which the corner buttons change and the tabs read. Stickers have their own
 * picker and are not noted as recent.
 */
import { Star, X } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { useDeviceRecord } from '#core/data/deviceRecord.ts'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Tabs } from '#core/ui/Tabs.tsx'
import { toast } from '#core/ui/toast.tsx'
import { matchesSearch } from '#lib/text.ts'
import { useBoard } from '../board/boardContext.ts'
import { newOfKind } from '../board/boardControl.ts'
import { lookOf } from '../elements/look.ts'
import { isShape, shapeParts } from '../elements/shapeParts.ts'
import { BoardPanel } from '../panels/BoardPanel.tsx'
import {
  customShapes,
  deleteCustomShape,
  favorites,
  inRecentOrder,
  noteRecent,
  recentShapes,
  toggleFavorite,
} from './libraryStore.ts'
import { type ShapeDefinition, shapeFormat } from './shapeDefinition.ts'
import { baseShapes, shapeSets, stickerCategories } from './shapeSets.ts'

type Tab = 'shapes' | 'mine' | 'recent' | 'stickers'

const tabs: { value: Tab; label: string }[] = [
  { value: 'shapes', label: 'Shapes' },
  { value: 'mine', label: 'Mine' },
  { value: 'recent', label: 'Recent' },
  { value: 'stickers', label: 'Stickers' },
]

/**
 * Built once as the module loads, in the order of the sets. Saved shapes are not in it, so the
 * search does not reach them, and the favorites have to add them separately.
 */
const allShapes = shapeSets.flatMap(({ items }) => [...items])

/** Ready-made shapes, to be pressed or dragged onto the board. */
export function ShapesPanel({ onClose }: { onClose: () => void }) {
  const board = useBoard()
  const [tab, setTab] = useState<Tab>('shapes')
  // Shared by the Shapes and Stickers tabs, so a word typed in one still filters the other. Mine
  // and Recent have no field and ignore it.
  const [search, setSearch] = useState('')
  const starred = useDeviceRecord(favorites)
  const own = useDeviceRecord(customShapes)
  const recent = useDeviceRecord(recentShapes)
  // The middle is asked for at the moment of the press, so the shape lands in the part of the
  // board then in view.
  const add = (shape: ShapeDefinition) => {
    noteRecent(shape)
    board.create([newOfShape(shape, board.stage.view.middle())])
    toast.success(`Added ${shape.label}`)
  }
  const found = allShapes.filter(({ label, category }) => matchesSearch(search, [label, category]))
  // Favorites are stored as bare ids, so the definitions are looked up here. They appear in
  // library order, saved ones last, not in the order of starring; an id that matches no shape
  // shows nothing.
  const starredShapes = [...allShapes, ...own].filter(({ id }) => starred.includes(id))
  // Without a corner the grid falls back to its favorite star; Mine passes a delete button instead
  // and Recent a pin.
  const grid = (
    items: readonly ShapeDefinition[],
    corner?: (shape: ShapeDefinition) => ReactNode,
  ) => <ShapeGrid items={items} onAdd={add} corner={corner} />
  // A search of spaces alone counts as none and keeps the favorites and sets in view. Clearing the
  // recent shapes spares the pinned ones, so the list may still have entries afterwards.
  return (
    <BoardPanel title="Shape library" onClose={onClose}>
      <Tabs
        label="Parts of the library"
        tabs={tabs}
        value={tab}
        onValueChange={setTab}
        className="-mt-2 mb-3"
      />
      {(tab === 'shapes' || tab === 'stickers') && (
        <SearchField
          label="Search"
          value={search}
          onValueChange={setSearch}
          className="mb-3 w-full"
        />
      )}
      {tab === 'shapes' &&
        (search.trim() ? (
          grid(found)
        ) : (
          <div className="flex flex-col gap-4">
            {starredShapes.length > 0 && (
              <PanelSection title="Favorites">{grid(starredShapes)}</PanelSection>
            )}
            {shapeSets.map(({ key, label, items }) => (
              <PanelSection key={key} title={label}>
                {grid(items)}
              </PanelSection>
            ))}
          </div>
        ))}
      {tab === 'mine' && (
        <div className="flex flex-col gap-4">
          {own.length > 0 && (
            <PanelSection title="My Library">
              {grid(own, ({ id, label }) => (
                <CornerButton label={`Delete ${label}`} onClick={() => deleteCustomShape(id)}>
                  <X aria-hidden className="size-3.5" />
                </CornerButton>
              ))}
            </PanelSection>
          )}
          <PanelSection title="Basic">{grid(baseShapes)}</PanelSection>
        </div>
      )}
      {tab === 'recent' &&
        (recent.length ? (
          <PanelSection
            title="Recently Used"
            action={
              <Button
                variant="ghost"
                size="sm"
                onClick={() => recentShapes.set(recent.filter(({ pinned }) => pinned))}
              >
                Clear
              </Button>
            }
          >
            {grid(
              inRecentOrder(recent).map(({ item }) => item),
              ({ id, label }) => {
                // The grid passes on only the definition, so the pin is looked up again in the
                // entries by shape id.
                const isPinned = recent.some(({ item, pinned }) => item.id === id && pinned)
                // Pinning flips the flag and leaves the timestamp alone, so an unpinned shape
                // falls back to where its last use puts it among the others.
                return (
                  <CornerButton
                    label={`${isPinned ? 'Unpin' : 'Pin'} ${label}`}
                    isOn={isPinned}
                    onClick={() =>
                      recentShapes.set(
                        recent.map((entry) =>
                          entry.item.id === id ? { ...entry, pinned: !entry.pinned } : entry,
                        ),
                      )
                    }
                  >
                    <Star
                      aria-hidden
                      className={cn('size-3.5', isPinned && 'fill-amber-400 text-amber-500')}
                    />
                  </CornerButton>
                )
              },
            )}
          </PanelSection>
        ) : (
          <EmptyState
            icon={Star}
            title="No recently used shapes"
            description="Drag shapes from other tabs to see them here"
          />
        ))}
      {tab === 'stickers' && (
        <StickerPicker
          search={search}
          onAddSticker={(emoji) =>
            board.create([newOfKind('sticker', board.stage.view.middle(), { content: { emoji } })])
          }
        />
      )}
    </BoardPanel>
  )
}

/**
 * Turns a definition into the fields of a new element centred on the given point, as x and y are
 * its upper left corner. A shape of 120 by 80 put at (300, 200) gets x 240 and y 160. The id,
 * label, category, preview and group stay behind, so the library id is not taken for that of the
 * element.
 */
export const newOfShape = (
  { type, width, height, style, content }: ShapeDefinition,
  { x, y }: { x: number; y: number },
) => ({
  type,
  width,
  height,
  style,
  content,
  x: x - width / 2,
  y: y - height / 2,
})

interface PanelSectionProps {
  title: string
  /**
   * Stands at the right end of the heading's row.
   */
  action?: ReactNode
  children: ReactNode
}

const PanelSection = ({ title, action, children }: PanelSectionProps) => (
  <section>
    <div className="mb-1.5 flex items-center justify-between">
      <h3 className="font-medium text-2xs text-muted-foreground uppercase tracking-wide">
        {title}
      </h3>
      {action}
    </div>
    {children}
  </section>
)

interface CornerButtonProps {
  label: string
  /**
   * Keeps the button in sight without hovering, as for a starred or pinned shape.
   */
  isOn?: boolean
  onClick: () => void
  children: ReactNode
}

/**
 * Needs a parent that is positioned and carries the group/tile class, as the grid's list items do;
 * without them it would sit in the wrong place and not appear on hover. While hidden it is only
 * transparent, so the keyboard still reaches it and focus makes it visible. The grid puts it
 * beside the tile's button, not inside, so pressing it does not also add the shape.
 */
const CornerButton = ({ label, isOn, onClick, children }: CornerButtonProps) => (
  <button
    type="button"
    aria-label={label}
    title={label}
    className={cn(
      'absolute top-1 right-1 rounded bg-popover/80 p-0.5 focus-visible:opacity-100 group-hover/tile:opacity-100',
      !isOn && 'opacity-0',
    )}
    onClick={onClick}
  >
    {children}
  </button>
)

interface ShapeGridProps {
  items: readonly ShapeDefinition[]
  onAdd: (shape: ShapeDefinition) => void
  /** In place of the star. */
  corner?: (shape: ShapeDefinition) => ReactNode
}

function ShapeGrid({ items, onAdd, corner }: ShapeGridProps) {
  const starred = useDeviceRecord(favorites)
  // Groups come in the order in which their names first turn up, and shapes keep their order
  // within them. Items of groups A, B, A give A with two tiles, then B with one.
  const groups = Map.groupBy(items, ({ group }) => group ?? '')
  // The corner of a tile when the caller gives none; in the Shapes tab this is how a favorite is
  // set and removed.
  const star = ({ id }: ShapeDefinition) => {
    const isOn = starred.includes(id)
    return (
      <CornerButton
        label={isOn ? 'Remove from favorites' : 'Add to favorites'}
        isOn={isOn}
        onClick={() => toggleFavorite(id)}
      >
        <Star aria-hidden className={cn('size-3.5', isOn && 'fill-amber-400 text-amber-500')} />
      </CornerButton>
    )
  }
  return [...groups].map(([group, some]) => (
    <div key={group} className="mb-2 last:mb-0">
      {group && <h4 className="mb-1 text-muted-foreground text-xs">{group}</h4>}
      <ul className="grid grid-cols-3 gap-1.5">
        {some.map((shape) => (
          <li key={shape.id} className="group/tile relative">
            <button
              type="button"
              draggable
              aria-label={`${shape.label} shape`}
              title={`${shape.label} ${shape.width}×${shape.height} · ${shape.category}`}
              className="flex w-full cursor-grab flex-col items-center gap-1 rounded-lg border p-2 hover:bg-accent"
              onDragStart={({ dataTransfer, currentTarget }) => {
                // The whole definition travels, not just its id, so the receiver need not look it
                // up. Style and content must therefore survive JSON.
                dataTransfer.setData(shapeFormat, JSON.stringify(shape))
                dataTransfer.effectAllowed = 'copy'
                // Holds the picture of the tile by its middle, wherever in the tile the drag
                // began.
                dataTransfer.setDragImage(
                  currentTarget,
                  currentTarget.offsetWidth / 2,
                  currentTarget.offsetHeight / 2,
                )
                // Noted as the drag starts, so a shape counts as recently used even if it is never
                // dropped.
                noteRecent(shape)
              }}
              onClick={() => onAdd(shape)}
            >
              <ShapeThumbnail shape={shape} />
              <span className="w-full truncate text-center text-2xs">{shape.label}</span>
            </button>
            {(corner ?? star)(shape)}
          </li>
        ))}
      </ul>
    </div>
  ))
}

/** A shape as it will look, small. */
function ShapeThumbnail({ shape }: { shape: ShapeDefinition }) {
  // A type that the shape drawing does not know is shown as a rectangle, so a saved element of
  // another kind still gets a tile.
  const type = isShape(shape.type) ? shape.type : 'rectangle'
  const look = lookOf({ type, style: shape.style })
  const { width, height } = shape
  // The view box leaves 4 units around the shape for its outline: 100 by 60 gives "-4 -4 108 68".
  // Line widths grow with the longer side, as the drawing is scaled down to a fixed tile height: a
  // line of 2 on a shape 120 wide is drawn 4 units thick, and one of 0 not at all. A white fill is
  // left out, so the tile's own background shows through.
  return (
    <svg aria-hidden viewBox={`-4 -4 ${width + 8} ${height + 8}`} className="h-9 w-full">
      {shapeParts(type, shape, look).map(({ d, isFilled, width: line }, i) => (
        <path
          // biome-ignore lint/suspicious/noArrayIndexKey: a shape's lines have an order and no names
          key={i}
          d={d}
          style={{
            fill: isFilled && look.fill !== '#ffffff' ? look.fill : 'none',
            stroke: line ? look.stroke : 'none',
          }}
          strokeWidth={(line * Math.max(width, height)) / 60}
        />
      ))}
    </svg>
  )
}

function StickerPicker({
  search,
  onAddSticker,
}: {
  search: string
  onAddSticker: (emoji: string) => void
}) {
  // Undefined stands for all categories, which is when the All chip is lit.
  const [chosen, setChosen] = useState<string>()
  // Both filters must agree, so a search can leave nothing of the chosen category. The text is
  // compared with category names only, ignoring case and outer spaces; it does not find single
  // stickers.
  const shown = stickerCategories.filter(
    ({ name }) =>
      (!chosen || name === chosen) && name.toLowerCase().includes(search.trim().toLowerCase()),
  )
  // The label doubles as key, so category names have to differ. Pressing the lit category again
  // goes back to all.
  const chip = (label: string, isOn: boolean, onClick: () => void) => (
    <button
      key={label}
      type="button"
      aria-pressed={isOn}
      className={cn(
        'rounded-full border px-2 py-0.5 text-xs',
        isOn && 'border-primary bg-primary-tint text-primary',
      )}
      onClick={onClick}
    >
      {label}
    </button>
  )
  return (
    <div className="flex flex-col gap-3">
      <div className="flex flex-wrap gap-1">
        {chip('All', !chosen, () => setChosen(undefined))}
        {stickerCategories.map(({ name }) =>
          chip(name, chosen === name, () => setChosen(chosen === name ? undefined : name)),
        )}
      </div>
      {shown.map(({ name, emoji }) => (
        <PanelSection key={name} title={name}>
          <div className="grid grid-cols-8">
            {emoji.map((each) => (
              <button
                key={each}
                type="button"
                title={`Add ${each}`}
                className="aspect-square rounded text-xl hover:bg-accent"
                onClick={() => onAddSticker(each)}
              >
                {each}
              </button>
            ))}
          </div>
        </PanelSection>
      ))}
      {shown.length === 0 && (
        <p className="text-center text-muted-foreground">No matching categories</p>
      )}
    </div>
  )
}
