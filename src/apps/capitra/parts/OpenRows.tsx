/*
 * Draws groups of rows in which a row can unfold its content in place. The ids of open rows are
 * held once, above the groups, and passed down with a toggle, so opening a row in one group can
 * close a row in another. Each group shortens its own list and decides row by row whether there is
 * something to unfold, something to press, or only a line to read.
 */
import { type ReactNode, useState } from 'react'
import { Collapsible } from '#core/ui/Collapsible.tsx'
import { useFirst } from './useFirst.tsx'

export interface OpenGroup<Row> {
  /**
   * Must differ between groups, as React tells them apart by it.
   */
  key: string
  /** Above its rows. */
  heading?: ReactNode
  rows: readonly Row[]
}

interface OpenRowsProps<Row> {
  groups: readonly OpenGroup<Row>[]
  /** Before a row, such as a button that moves it on. */
  lead?: (row: Row) => ReactNode
  head: (row: Row) => ReactNode
  /**
   * Called for each listed row at every render, open or not, since an empty result is what makes a
   * row one that doesn't open.
   */
  body?: (row: Row) => ReactNode
  /** Behind a row, before its menu: what can be pressed without opening it. */
  trail?: (row: Row) => ReactNode
  menu?: (row: Row) => ReactNode
  /** A press on a row that has nothing to open. */
  onPress?: (row: Row) => void
  keepsOpen?: boolean
}

/** Rows that open where they stand; of all of them one at a time, unless they keep open. */
export function OpenRows<Row extends { id: string }>({
  groups,
  keepsOpen,
  ...parts
}: OpenRowsProps<Row>) {
  // Ids from all groups together, so an id should not occur twice among them, or both rows would
  // open at once.
  const [open, setOpen] = useState<readonly string[]>([])
  const toggle = (id: string, isOpen: boolean) =>
    setOpen((before) => {
      // The id is taken out first in either case, so opening a row twice can't list it twice.
      const others = before.filter((one) => one !== id)
      // With 'a' open, opening 'b' gives ['b'], or ['a', 'b'] when rows keep open. Closing 'b'
      // removes it alone.
      return isOpen ? [...(keepsOpen ? others : []), id] : others
    })
  // Groups without rows are left out along with their headings, so an empty list of groups draws
  // nothing.
  return groups
    .filter(({ rows }) => rows.length > 0)
    .map(({ key, ...group }) => (
      <GroupOfRows key={key} {...group} {...parts} open={open} onToggle={toggle} />
    ))
}

/**
 * The key is left out because React keeps it for itself, and keepsOpen because the toggle already
 * acts on it.
 */
interface GroupOfRowsProps<Row>
  extends Omit<OpenRowsProps<Row>, 'groups' | 'keepsOpen'>,
    Omit<OpenGroup<Row>, 'key'> {
  open: readonly string[]
  onToggle: (id: string, isOpen: boolean) => void
}

function GroupOfRows<Row extends { id: string }>({
  heading,
  rows,
  lead,
  head,
  body,
  trail,
  menu,
  onPress,
  open,
  onToggle,
}: GroupOfRowsProps<Row>) {
  // The hook gives the rows to draw and an element that goes below the list.
  const { first, more } = useFirst(rows)
  return (
    <section className="flex flex-col gap-2">
      {heading}
      <ul className="divide-y rounded-lg border bg-card">
        {first.map((row) => {
          const content = body?.(row)
          // The same trailing controls serve both kinds of row: as actions of the collapsible, or
          // beside the line. Neither place is inside the button for onPress, so they can be
          // pressed by themselves.
          const end = (
            <span className="flex items-center gap-1 self-center">
              {trail?.(row)}
              {menu?.(row)}
            </span>
          )
          const line = <span className="min-w-0 flex-1">{head(row)}</span>
          // A row with content ignores onPress, since a press on it unfolds it.
          return (
            <li key={row.id} className="flex items-start gap-2 px-3 py-1.5">
              {lead && <span className="flex min-h-8 items-center">{lead(row)}</span>}
              {content ? (
                <Collapsible
                  className="min-w-0 flex-1"
                  title={line}
                  actions={end}
                  open={open.includes(row.id)}
                  onOpenChange={(isOpen) => onToggle(row.id, isOpen)}
                >
                  {content}
                </Collapsible>
              ) : (
                <div className="flex min-h-8 min-w-0 flex-1 items-center gap-1 pl-5.5">
                  {onPress ? (
                    <button
                      type="button"
                      className="flex min-h-8 min-w-0 flex-1 items-center rounded-md text-left"
                      onClick={() => onPress(row)}
                    >
                      {line}
                    </button>
                  ) : (
                    line
                  )}
                  {end}
                </div>
              )}
            </li>
          )
        })}
      </ul>
      {more}
    </section>
  )
}
