import { useMemo } from 'react'
import { optionOf } from '#lib/databases/model.ts'
import type { PropertyRecord } from '#lib/databases/sheetChange.ts'
import type { SheetActions } from './sheetActions.ts'

export const isFrozenColumn = (property: PropertyRecord): boolean =>
  optionOf(property, 'frozen') === true

/** The columns that stay in view at the left. However many change, it is one step to undo. */
export function useFrozenColumns(
  properties: readonly PropertyRecord[],
  commit: SheetActions['commit'],
) {
  return useMemo(() => {
    const find = (id: string) => properties.filter((property) => property.id === id)
    const set = (some: readonly PropertyRecord[], isFrozen: boolean): Promise<void> => {
      const changed = some.filter((property) => isFrozenColumn(property) !== isFrozen)
      if (changed.length === 0) return Promise.resolve()
      const options = { frozen: isFrozen || null }
      const what = changed.length === 1 ? `"${changed[0]!.name}"` : `${changed.length} columns`
      return commit(
        { properties: Object.fromEntries(changed.map(({ id }) => [id, { options }])) },
        'columns',
        `${isFrozen ? 'Freeze' : 'Unfreeze'} ${what}`,
      )
    }
    return {
      frozenCount: properties.filter(isFrozenColumn).length,
      isFrozen: (id: string) => find(id).some(isFrozenColumn),
      freezeColumn: (id: string) => set(find(id), true),
      unfreezeColumn: (id: string) => set(find(id), false),
      freezeUpToColumn: (id: string) => {
        const last = properties.findIndex((property) => property.id === id)
        return set(properties.slice(0, last + 1), true)
      },
      unfreezeAll: () => set(properties, false),
      toggleFreeze: (id: string) => set(find(id), !find(id).some(isFrozenColumn)),
    }
  }, [properties, commit])
}

export type FrozenColumns = ReturnType<typeof useFrozenColumns>
