import { useMemo } from 'react'
import { deviceRecord, useDeviceRecord } from '#core/data/deviceRecord.ts'
import { readList, readObject, readOneOf, readText } from '#lib/read.ts'
import { POPULAR_ICONS, type StyleFilter, styleFilters } from './iconSearch.ts'

const mostRecent = 24
const mostColors = 12

const readTexts = (stored: unknown): string[] =>
  readList(stored).filter((entry): entry is string => typeof entry === 'string')

const note = (text: string) => (error: unknown) => console.error(text, error)

const textList = (key: string) =>
  deviceRecord<string[]>({
    key,
    read: readTexts,
    onLoadFailure: note('Failed to load icon preferences:'),
  })

const favorites = textList('orvane-icon-favorites')
const recent = textList('orvane-recent-icons')
const recentColors = textList('orvane-recent-glyph-colors')

/** How the picker was left: the collection and the style that it shows. */
interface IconSettings {
  collection: string
  style: StyleFilter
}

const settings = deviceRecord<IconSettings>({
  key: 'orvane-icon-settings',
  read: (stored) => {
    const { collection, style } = readObject(stored)
    return { collection: readText(collection, ''), style: readOneOf(style, styleFilters, 'all') }
  },
  onLoadFailure: note('Failed to load icon preferences:'),
})

/** A list with something at its front, without its older copy. */
export const withFirst = (list: readonly string[], first: string, most: number): string[] =>
  [first, ...list.filter((other) => other !== first)].slice(0, most)

export const addToRecent = (name: string): void =>
  recent.set(withFirst(recent.get(), name, mostRecent))

export function addToRecentColors(color: string): void {
  if (color === 'currentColor') return
  recentColors.set(withFirst(recentColors.get(), color.toLowerCase(), mostColors))
}

export function toggleFavorite(name: string): void {
  const list = favorites.get()
  favorites.set(list.includes(name) ? list.filter((other) => other !== name) : [...list, name])
}

/** What somebody likes and used, on this device. */
export function useIconPreferences() {
  const held = {
    favorites: useDeviceRecord(favorites),
    recent: useDeviceRecord(recent),
    settings: useDeviceRecord(settings),
    recentColors: useDeviceRecord(recentColors),
  }
  return {
    ...held,
    toggleFavorite,
    isFavorite: (name: string) => held.favorites.includes(name),
    addToRecent,
    clearRecent: () => recent.set([]),
    clearFavorites: () => favorites.set([]),
    updateSettings: (changed: Partial<IconSettings>) =>
      settings.set({ ...settings.get(), ...changed }),
    addToRecentColors,
    clearRecentColors: () => recentColors.set([]),
  }
}

/** The icons that the picker offers as those of the house. */
export interface BrandIconSet {
  icons: string[]
  isCustomized: boolean
  /** ISO 8601 */
  lastModified: string
}

export const mostBrandIcons = 24

const setOf = (icons: readonly string[], isCustomized: boolean): BrandIconSet => ({
  icons: icons.slice(0, mostBrandIcons),
  isCustomized,
  lastModified: new Date().toISOString(),
})

const brandSet = deviceRecord<BrandIconSet>({
  key: 'orvane-brand-icons',
  read: (stored) => {
    const { icons, isCustomized, lastModified } = readObject(stored)
    if (!Array.isArray(icons)) return setOf(POPULAR_ICONS.slice(0, 12), false)
    return {
      icons: readTexts(icons).slice(0, mostBrandIcons),
      isCustomized: isCustomized !== false,
      lastModified: readText(lastModified, ''),
    }
  },
  onLoadFailure: note('Failed to load brand icons:'),
  onSaveFailure: note('Failed to save brand icons:'),
})

const updateBrandIcons = (icons: readonly string[]) => brandSet.set(setOf(icons, true))

function addBrandIcon(name: string): void {
  const { icons } = brandSet.get()
  if (!icons.includes(name) && icons.length < mostBrandIcons) updateBrandIcons([...icons, name])
}

export function useBrandIcons() {
  const { icons, isCustomized } = useDeviceRecord(brandSet)
  return useMemo(
    () => ({
      brandIcons: icons,
      isCustomized,
      updateBrandIcons,
      resetToDefault: () => brandSet.set(setOf(POPULAR_ICONS.slice(0, 12), false)),
      addIcon: addBrandIcon,
      removeIcon: (name: string) => updateBrandIcons(icons.filter((other) => other !== name)),
      reorderIcons: (from: number, to: number) => updateBrandIcons(moved(icons, from, to)),
    }),
    [icons, isCustomized],
  )
}

/** A list with one entry at another place, those between moved up by one. */
export function moved<Item>(list: readonly Item[], from: number, to: number): Item[] {
  const next = [...list]
  next.splice(to, 0, ...next.splice(from, 1))
  return next
}
