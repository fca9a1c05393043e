import { useState } from 'react'
import { flushSync } from 'react-dom'
import type { TableName } from '#core/data/client.ts'
import { refreshTables } from '#core/data/queries.ts'
import { useDirtyFlag } from './UnsavedChangesGuard.tsx'

/**
 * Edits of a panel, laid over what is stored: where nothing was typed, what others change meanwhile
 * shows through. They are asked about before the panel is left.
 */
export function useEdits<Values extends object>(panel: string, stored: Values) {
  const [{ edits, opened }, set] = useState<Edits<Values>>(untouched)
  const changed = (Object.keys(edits) as (keyof Values)[]).filter(
    (key) => edits[key] !== stored[key],
  )
  useDirtyFlag(panel, changed.length > 0)
  return {
    values: { ...stored, ...edits },
    /** The fields that differ from what is stored. */
    changed,
    /** What stood there when somebody began to write: others may have saved theirs since. */
    opened: { ...stored, ...opened },
    edit: (change: Partial<Values>) =>
      set((now) => ({
        edits: { ...now.edits, ...change },
        opened: { ...pick(stored, Object.keys(change)), ...now.opened },
      })),
    discard: () => set(untouched),
    /**
     * Lets go of saved edits once they are read back, or the old values would flash up between. What was typed while
     * they were being saved stays.
     */
    settle: async (...tables: TableName[]) => {
      await refreshTables(tables)
      // At once, or whoever goes on to another view is asked about what has just been saved.
      flushSync(() =>
        set((now) => {
          const later = Object.keys(now.edits).filter(
            (key) => now.edits[key as never] !== edits[key as never],
          )
          // What is still being written goes on from what was saved.
          return { edits: pick(now.edits, later), opened: pick({ ...now.opened, ...edits }, later) }
        }),
      )
    },
  }
}

interface Edits<Values> {
  edits: Partial<Values>
  opened: Partial<Values>
}
const untouched = () => ({ edits: {}, opened: {} })

const pick = <Values extends object>(values: Values, keys: readonly string[]) =>
  Object.fromEntries(keys.map((key) => [key, values[key as keyof Values]])) as Partial<Values>
