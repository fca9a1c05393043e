import { type DatabaseProperty, optionOf, titleProperty } from '#lib/databases/model.ts'
import { readList, readObject, readText } from '#lib/read.ts'

export type ViewType = 'kanban' | 'gallery' | 'calendar' | 'timeline'

/** A view's settings, as far as they name columns that still exist. */
export interface ViewSettings {
  column: (key: string) => DatabaseProperty | undefined
  columns: (key: string) => DatabaseProperty[]
  text: (key: string, fallback: string) => string
  flag: (key: string, fallback: boolean) => boolean
  list: (key: string) => string[]
  has: (key: string) => boolean
}

export function readSettings(
  stored: unknown,
  properties: readonly DatabaseProperty[],
): ViewSettings {
  const config = readObject(stored)
  const find = (id: unknown) => properties.find((property) => property.id === id)
  const list = (key: string) => readList(config[key]).filter((each) => typeof each === 'string')
  return {
    column: (key) => find(config[key]),
    columns: (key) => list(key).flatMap((id) => find(id) ?? []),
    text: (key, fallback) => readText(config[key], fallback),
    flag: (key, fallback) => (typeof config[key] === 'boolean' ? config[key] : fallback),
    list,
    has: (key) => key in config,
  }
}

/** Columns that can hold a picture. */
export const coverTypes = ['url', 'attachment']

const isShown = (property: DatabaseProperty) => optionOf(property, 'hidden') !== true

/** The column that names a row. */
export const titleOfView = (
  settings: ViewSettings,
  properties: readonly DatabaseProperty[],
): DatabaseProperty | undefined =>
  settings.column('titlePropertyId') ?? titleProperty(properties) ?? properties[0]

/** The columns on a card: those chosen, or the first few that people see in the table. */
export function cardColumns(
  settings: ViewSettings,
  key: 'subtitlePropertyIds' | 'visiblePropertyIds',
  properties: readonly DatabaseProperty[],
  others: readonly (DatabaseProperty | undefined)[],
): DatabaseProperty[] {
  if (settings.has(key)) return settings.columns(key)
  return properties.filter((each) => isShown(each) && !others.includes(each)).slice(0, 3)
}
