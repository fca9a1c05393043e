import { useMemo, useState } from 'react'
import { type ColumnLook, inOrder, movedTo, usualLook } from './columnLook.ts'
import { columnsWithRoom, columnWidths } from './columnWidths.ts'
import type { Column } from './DataRow.tsx'

/** A column never gets so narrow that its edge can't be found again. */
const leastWidth = 48

interface ColumnLookOptions<Row> {
  columns: readonly Column<Row>[]
  /** For the columns, in pixels at the usual size of text; 0 until it is known. */
  room: number
  /** What the figures of a column need that it would cut. */
  figures: Readonly<Record<string, number>>
  /** Where a screen remembers it. */
  look: ColumnLook | undefined
  onLook: ((look: ColumnLook) => void) | undefined
}

/** Which columns a table shows, in which order and how wide, and what changes that. */
export function useColumnLook<Row>({
  columns: all,
  room,
  figures,
  ...given
}: ColumnLookOptions<Row>) {
  const [own, setOwn] = useState(usualLook)
  const look = given.look ?? own
  const change = (next: Partial<ColumnLook>) => (given.onLook ?? setOwn)({ ...look, ...next })

  const columns = useMemo(() => {
    const ordered = inOrder(all, look).map((column) => ({ ...column, figure: figures[column.id] }))
    if (look.hidden) return ordered.filter(({ id }) => !look.hidden!.includes(id))
    const usual = ordered.filter((column) => !column.hidden)
    return room ? columnsWithRoom(usual, room) : [...usual]
  }, [all, look, room, figures])

  /** While an edge is pulled. */
  const [pulled, setPulled] = useState<ColumnLook['widths']>()
  const widths = columnWidths(columns, room, pulled ?? look.widths)
  /** What stands left of the edge keeps its width, or the edge would move away under the pointer. */
  const widened = (index: number, width: number) => ({
    ...look.widths,
    ...Object.fromEntries(columns.slice(0, index).map(({ id }, i) => [id, widths[i]!])),
    [columns[index]!.id]: Math.max(leastWidth, width),
  })

  const isShown = (id: string) => columns.some((column) => column.id === id)

  return {
    columns,
    widths,
    isShown,
    show: (id: string, shown: boolean) => {
      const hidden = all.map((column) => column.id).filter((each) => !isShown(each))
      change({ hidden: shown ? hidden.filter((each) => each !== id) : [...hidden, id] })
    },
    pull: (index: number, width: number) => setPulled(widened(index, width)),
    release: () => {
      if (pulled) change({ widths: pulled })
      setPulled(undefined)
    },
    widen: (index: number, by: number) => change({ widths: widened(index, widths[index]! + by) }),
    resetWidth: (index: number) => {
      const { [columns[index]!.id]: _, ...others } = look.widths
      change({ widths: others })
    },
    /** To the place of another column in view. */
    move: (id: string, target: string) =>
      change({
        order: movedTo(
          inOrder(all, look).map((column) => column.id),
          id,
          target,
        ),
      }),
  }
}

export type ColumnControls = Omit<ReturnType<typeof useColumnLook>, 'columns'>
