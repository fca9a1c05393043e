import { useMemo } from 'react'
import { optionOf } from '#lib/databases/model.ts'
import type { PropertyRecord } from '#lib/databases/sheetChange.ts'
import { readObject } from '#lib/read.ts'

export const isFrozenColumn = (property: PropertyRecord): boolean =>
  optionOf(property, 'frozen') === true

type Update = (propertyId: string, change: { options: unknown }) => Promise<void>

/** The columns that stay in view at the left. */
export function useFrozenColumns(properties: readonly PropertyRecord[], onUpdateProperty: Update) {
  return useMemo(() => {
    const find = (id: string) => properties.find((property) => property.id === id)
    const set = (property: PropertyRecord | undefined, isFrozen: boolean) => {
      if (!property) return Promise.resolve()
      const { frozen: _, ...others } = readObject(property.options)
      const options = isFrozen ? { ...others, frozen: true } : others
      return onUpdateProperty(property.id, { options })
    }
    const setAll = (some: readonly PropertyRecord[], isFrozen: boolean) =>
      Promise.all(some.map((property) => set(property, isFrozen)))
    return {
      frozenCount: properties.filter(isFrozenColumn).length,
      isFrozen: (id: string) => properties.some((each) => each.id === id && isFrozenColumn(each)),
      freezeColumn: (id: string) => set(find(id), true),
      unfreezeColumn: (id: string) => set(find(id), false),
      freezeUpToColumn: (id: string) => {
        const last = properties.findIndex((property) => property.id === id)
        const some = properties.slice(0, last + 1).filter((property) => !isFrozenColumn(property))
        return setAll(some, true)
      },
      unfreezeAll: () => setAll(properties.filter(isFrozenColumn), false),
      toggleFreeze: (id: string) => {
        const property = find(id)
        return set(property, property !== undefined && !isFrozenColumn(property))
      },
    }
  }, [properties, onUpdateProperty])
}

export type FrozenColumns = ReturnType<typeof useFrozenColumns>
