/*
 * Shows frameworks made of headed lists, and writes changes to them back into the element's
 * content. ListCell draws one list and knows nothing of where it is stored: it hands a whole new
 * array to onItems. ListGrid keeps each list under its own key of the content, while QuadrantGrid
 * keeps its lists inside one quadrants array and has to rewrite that array for any change. Both
 * pass handlers only while the element is active, and without them a cell has no buttons to add or
 * remove.
 */
import { Plus, X } from 'lucide-react'
import { type CSSProperties, useRef } from 'react'
import { readText } from '#lib/read.ts'
import type { BoardElement } from '../../records/elements.ts'
import { legible } from '../colors.ts'
import { textsIn, withText } from '../contentRows.ts'
import { changeContent, useElementWork } from '../elementActions.ts'
import type { ContentList } from '../elementKind.ts'
import { InlineField } from '../InlineField.tsx'
import { WidgetCard } from '../WidgetCard.tsx'
import { goOnWriting, writeInNew } from '../writeNext.ts'

interface CellProps {
  label: string
  color: string
  subtitle?: string
  /**
   * Items are told apart by their position alone, so of two equal texts only the one clicked is
   * removed.
   */
  items: readonly string[]
  /** Missing while the element only shows itself. */
  onItems?: (items: string[]) => void
  onLabel?: (label: string) => void
  /**
   * The text a fresh item starts with, both from the Add button and when writing goes on from one
   * item to the next.
   */
  newItem?: string
  style?: CSSProperties
}

/** A heading and what belongs under it, in a colour of their own. */
export function ListCell({
  label,
  color,
  subtitle,
  items,
  onItems,
  onLabel,
  newItem = '',
  style,
}: CellProps) {
  // Renewed on every render, so that the getter given to goOnWriting reads the items as they are
  // when it is called, not those of the render in which the handler was made.
  const latest = useRef(items)
  latest.current = items
  // Mixing in CSS takes any colour notation, variables included, where appending alpha digits
  // would need a hex colour.
  const tint = (share: number) => `color-mix(in srgb, ${color} ${share}%, transparent)`
  return (
    <section
      data-list-box
      className="min-h-0 min-w-0 overflow-clip rounded-md border p-2"
      style={{ ...style, borderColor: tint(19), background: tint(6) }}
    >
      <h4 className="font-semibold" style={{ color: legible(color) }}>
        <InlineField label="Heading" value={label} onChange={onLabel} />
      </h4>
      {subtitle && <p className="text-[0.8em] text-muted-foreground">{subtitle}</p>}
      <ul className="mt-1 space-y-0.5 text-[0.92em]">
        {items.map((item, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the items are plain texts in an order
          <li key={i} data-line className="group/item flex items-start gap-1.5">
            <span aria-hidden style={{ color }}>
              ●
            </span>
            <InlineField
              label={`${label}, item ${i + 1}`}
              value={item}
              onChange={onItems && ((text, seen) => onItems(withText(items, i, text, seen)))}
              onEnter={
                onItems &&
                ((field) => goOnWriting(field, i, newItem, () => latest.current, onItems))
              }
              className="flex-1"
            />
            {onItems && (
              <button
                type="button"
                aria-label={`Remove ${item || 'item'}`}
                className="opacity-60 not-group-hover/item:out-of-sight"
                onClick={() => onItems(items.filter((_, k) => k !== i))}
              >
                <X aria-hidden className="size-[1em]" />
              </button>
            )}
          </li>
        ))}
      </ul>
      {onItems && (
        <button
          type="button"
          className="mt-1 flex items-center gap-1 text-[0.85em] opacity-60 hover:opacity-100"
          onClick={({ currentTarget }) =>
            writeInNew(currentTarget.parentElement, () => onItems([...items, newItem]))
          }
        >
          <Plus aria-hidden className="size-[1em]" /> Add
        </button>
      )}
    </section>
  )
}

interface ListGridProps {
  element: BoardElement
  title: string
  /**
   * A list's key is the content field that holds its items and, when areas are given, also the
   * name of its grid area.
   */
  lists: readonly ContentList[]
  /** How the lists stand, as CSS has it; two beside each other unless told otherwise. */
  areas?: readonly string[]
  /**
   * Counts only without areas, which bring their own columns.
   */
  columns?: number
}

/** A framework of several lists. */
export function ListGrid({ element, title, lists, areas, columns = 2 }: ListGridProps) {
  // The assertion on actions below leans on isActive: the handler that uses it exists only while
  // that is true.
  const { actions, isActive } = useElementWork(element.id)
  // Five lists in two columns need ceil(5 / 2) = 3 rows. The tracks are minmax(0, 1fr), so a long
  // list is clipped in its cell and doesn't stretch its row.
  const rows = Math.ceil(lists.length / columns)
  return (
    <WidgetCard element={element} title={title}>
      <div
        className="grid size-full gap-1.5"
        style={
          areas
            ? {
                gridTemplateAreas: areas.map((row) => `"${row}"`).join(' '),
                gridAutoRows: 'minmax(0, 1fr)',
                gridAutoColumns: 'minmax(0, 1fr)',
              }
            : {
                gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`,
                gridTemplateRows: `repeat(${rows}, minmax(0, 1fr))`,
              }
        }
      >
        {lists.map(({ key, label, color }) => (
          <ListCell
            key={key}
            label={label}
            color={color}
            items={textsIn(element.content, key)}
            onItems={
              isActive ? (items) => changeContent(actions!, element, { [key]: items }) : undefined
            }
            style={areas && { gridArea: key }}
          />
        ))}
      </div>
    </WidgetCard>
  )
}

interface Quadrant {
  label: string
  subtitle: string
  color: string
  items: string[]
}

/**
 * The spread comes first, so fields unknown here survive a later write, and the checked values
 * then replace their raw ones. An entry that is null becomes an empty quadrant, and a colour other
 * than # with six hex digits becomes the default.
 */
const quadrantsIn = (content: Record<string, unknown>): Quadrant[] =>
  (Array.isArray(content.quadrants) ? content.quadrants : []).map((quadrant) => ({
    ...quadrant,
    label: readText(quadrant?.label, ''),
    subtitle: readText(quadrant?.subtitle, ''),
    color: /^#[\da-f]{6}$/i.test(quadrant?.color) ? quadrant.color : '#6366f1',
    items: textsIn(quadrant ?? {}, 'items'),
  }))

/** Four lists whose headings are people's own. */
export function QuadrantGrid({
  element,
  title,
  newItem,
}: {
  element: BoardElement
  title: string
  newItem: string
}) {
  const { actions, isActive } = useElementWork(element.id)
  const quadrants = quadrantsIn(element.content)
  // Content holds the quadrants as one array, so the others have to go along unchanged. Entries
  // past the fourth aren't drawn but are still kept by this.
  const write = (at: number, change: Partial<Quadrant>) =>
    changeContent(actions!, element, {
      quadrants: quadrants.map((quadrant, i) => (i === at ? { ...quadrant, ...change } : quadrant)),
    })
  return (
    <WidgetCard element={element} title={title}>
      <div className="grid size-full grid-cols-2 grid-rows-2 gap-1.5">
        {[0, 1, 2, 3].map((i) => {
          const quadrant = quadrants[i]
          // With fewer than four quadrants stored, an empty span takes the cell.
          if (!quadrant) return <span key={i} />
          return (
            <ListCell
              key={i}
              {...quadrant}
              newItem={newItem}
              onItems={isActive ? (items) => write(i, { items }) : undefined}
              onLabel={isActive ? (label) => write(i, { label }) : undefined}
            />
          )
        })}
      </div>
    </WidgetCard>
  )
}
