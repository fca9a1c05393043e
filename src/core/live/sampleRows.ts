import { useState, useSyncExternalStore } from 'react'
import { changedRow, inverseOf, type KeptChange, type KeptRow, stepsOf } from './keptChange.ts'
import type { Step } from './keptList.ts'
import type { KeptListKind } from './listKind.ts'
import { recordStep, wordsFor } from './offerUndo.ts'

/**
 * Stands in place of a record's id where an app shows samples. They live as long as the page, are marked
 * (`SampleMark`), and never stand beside real rows: an app shows them while there are none.
 */
export const sampleScope = 'samples'

type SampleKind<Row extends KeptRow> = Pick<
  KeptListKind<Row>,
  'order' | 'nameOf' | 'fieldOf' | 'patch'
>

/** Rows that live as long as the page, changed like those of a kept list. */
export function openSampleRows<Row extends KeptRow>(kind: SampleKind<Row>, first: readonly Row[]) {
  let rows: readonly Row[] = [...first].sort(kind.order)
  const listeners = new Set<() => void>()
  const apply = (change: KeptChange<Row>) => {
    const known = new Map(rows.map((row) => [row.id, row]))
    for (const id of stepsOf(change).keys()) {
      const row = changedRow(known.get(id), id, change, kind)
      if (row) known.set(id, row)
      else known.delete(id)
    }
    rows = [...known.values()].sort(kind.order)
    for (const listener of listeners) listener()
    return Promise.resolve()
  }
  return {
    rows: () => rows,
    subscribe(listener: () => void) {
      listeners.add(listener)
      return () => {
        listeners.delete(listener)
      }
    },
    change(change: KeptChange<Row>): Step {
      const rowOf = (id: string) => rows.find((row) => row.id === id)
      const back = inverseOf(change, rowOf, kind)
      const words = wordsFor(change, kind, rowOf)
      const step = { stored: apply(change), undo: () => apply(back), redo: () => apply(change) }
      recordStep(change, step, words, () => listeners.size > 0)
      return step
    },
  }
}

const ready = { data: true, error: null, refetch: () => undefined }
const nothing = { questions: [], refusals: [], waitingCount: 0 }

/** Sample rows on screen, in the form of `useKeptList`. */
export function useSampleRows<Row extends KeptRow>(kind: SampleKind<Row>, first: readonly Row[]) {
  const [list] = useState(() => openSampleRows(kind, first))
  const rows = useSyncExternalStore(list.subscribe, list.rows)
  return { ...nothing, rows, query: ready, change: list.change }
}
