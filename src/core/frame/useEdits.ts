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
  const [edits, setEdits] = useState<Partial<Values>>({})
  const changed = (Object.keys(edits) as (keyof Values)[]).filter(
    (key) => edits[key] !== stored[key],
  )
  useDirtyFlag(panel, changed.length > 0)
  return {
    values: { ...stored, ...edits },
    /** The fields that differ from what is stored. */
    changed,
    edit: (change: Partial<Values>) => setEdits((before) => ({ ...before, ...change })),
    discard: () => setEdits({}),
    /**
     * Lets go of saved edits once they are read back, or the old values would flash up between. What was typed while
     * they were being saved stays.
     */
    settle: async (...tables: TableName[]) => {
      await refreshTables(tables)
      const letGo = (now: Partial<Values>) => {
        const later = Object.entries(now).filter(([key, value]) => value !== edits[key as never])
        return Object.fromEntries(later) as Partial<Values>
      }
      // At once, or whoever goes on to another view is asked about what has just been saved.
      flushSync(() => setEdits(letGo))
    },
  }
}
