import { type Cells, optionOf } from './model.ts'
import type { NewProperty, PropertyPatch, PropertyRecord, SheetChange } from './sheetChange.ts'

/** As many as can be chosen for a column. */
const most = 4

const placesOf = (value: unknown): number => {
  if (typeof value !== 'number') return 0
  const fraction = /^-?\d+\.(\d+)$/.exec(String(value))?.[1]
  return Math.min(fraction?.length ?? 0, most)
}

/**
 * A number column shows whole numbers until someone chooses its places. So that a typed 3.7 doesn't stand
 * there as 4, a column without a choice takes the places of what is written into it.
 */
export function withShownPlaces(
  change: SheetChange,
  columns: readonly PropertyRecord[],
): SheetChange {
  const { cells, added = [], columns: made = [], properties = {} } = change
  const settled = ({ id, options }: { id: string; options?: unknown }): Cells | undefined => {
    const column = { id, name: '', type: 'number', options: options as never }
    const chosen = optionOf(column, 'decimalPlaces')
    if (chosen !== undefined && optionOf(column, 'placesFollow') !== true) return undefined
    if (optionOf(column, 'format') === 'currency') return undefined
    let places = 0
    for (const patch of cells?.values() ?? []) places = Math.max(places, placesOf(patch[id]))
    for (const { data } of added) places = Math.max(places, placesOf(data[id]))
    return places > Number(chosen ?? 0) ? { decimalPlaces: places, placesFollow: true } : undefined
  }
  const patches: Record<string, PropertyPatch> = {}
  for (const column of columns) {
    const patch = properties[column.id]
    if ((patch?.type ?? column.type) !== 'number') continue
    const options = { ...(column.options as Cells | null), ...patch?.options }
    const places = settled({ id: column.id, options })
    if (places) patches[column.id] = { ...patch, options: { ...patch?.options, ...places } }
  }
  const next = made.map((column): NewProperty => {
    const places = column.type === 'number' ? settled(column) : undefined
    return places ? { ...column, options: { ...column.options, ...places } } : column
  })
  return {
    ...change,
    ...(made.length && { columns: next }),
    ...(Object.keys(patches).length && { properties: { ...properties, ...patches } }),
  }
}
