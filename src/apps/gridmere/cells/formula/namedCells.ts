import { useSyncExternalStore } from 'react'
import { shadeOf } from '#core/ui/shades.ts'
import type { Area } from './formulaText.ts'

/** The colours of the cells that a formula names, in the formula and in the grid. */
const shades = ['blue', 'green', 'purple', 'orange', 'pink', 'brown'].map(shadeOf)
export const referenceColor = (shade: number): string => shades[shade % shades.length]!

export interface NamedCells {
  databaseId: string
  areas: readonly (Area & { shade: number })[]
}

/** What the formula that is being written names. One formula at most is written at a time. */
let named: NamedCells | undefined
const listeners = new Set<() => void>()

export function showNamedCells(next: NamedCells | undefined): void {
  if (next === named) return
  named = next
  for (const listener of listeners) listener()
}

export const useNamedCells = (): NamedCells | undefined =>
  useSyncExternalStore(
    (listener) => {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    () => named,
  )
