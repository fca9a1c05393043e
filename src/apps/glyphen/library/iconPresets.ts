/*
 * Keeps named library filters: a fixed set of built-in ones in code, and the user's own in a
 * device record. A second record holds the id of the active preset. Both records live at module
 * level, so the functions that change them work outside components, while useIconPresets
 * subscribes to them and joins the two lists. Setting the active id does not apply a filter; the
 * component that uses the hook does that with the preset's config.
 */
import {
  Bookmark,
  Briefcase,
  Folder,
  Globe,
  Heart,
  Layers,
  type LucideIcon,
  Palette,
  PenLine,
  Sparkles,
  Star,
  Zap,
} from 'lucide-react'
import { deviceRecord, useDeviceRecord } from '#core/data/deviceRecord.ts'
import { type StyleFilter, styleFilters } from '#core/icons/iconSearch.ts'
import { isObject, readList, readObject, readOneOf, readText } from '#lib/read.ts'

export interface PresetConfig {
  /** Prefixes; without them all collections. */
  collections?: string[]
  /**
   * Always present, with 'all' for no limit, whereas collections may be left out.
   */
  style: StyleFilter
}

/** How the library was filtered, under a name. */
export interface IconPreset {
  /**
   * Links the preset to the stored active id, so it has to stay the same between visits.
   */
  id: string
  name: string
  description: string
  /** One of `presetIcons`. */
  icon: string
  /** ISO 8601 */
  createdAt: string
  config: PresetConfig
  /**
   * Decides whether the menu offers deletion. It is set by code and not taken from storage: stored
   * entries are read as false.
   */
  isBuiltIn: boolean
}

/**
 * The keys are saved in presets and shown as labels in the save dialog. Renaming one makes presets
 * saved under the old name fall back to the bookmark.
 */
export const presetIcons: Record<string, LucideIcon> = {
  Bookmark,
  Star,
  Heart,
  Folder,
  Sparkles,
  Palette,
  Layers,
  Zap,
  Briefcase,
  Globe,
  PenLine,
}

/**
 * Built-in presets have no time of creation, so createdAt stays empty instead of holding an ISO
 * date.
 */
const builtIn = (
  id: string,
  name: string,
  icon: string,
  description: string,
  config: PresetConfig,
): IconPreset => ({ id, name, description, icon, createdAt: '', config, isBuiltIn: true })

/**
 * The order matters: the first entry is the default active preset, and the menu lists them as they
 * stand here.
 */
export const builtInPresets: readonly IconPreset[] = [
  builtIn('duo-solar', 'Solar Duotone', 'Sparkles', 'Two tones, softly drawn', {
    collections: ['solar'],
    style: 'duotone',
  }),
  builtIn('fine-lines', 'Fine Lines', 'PenLine', 'Light outlines that go together', {
    collections: ['lucide', 'tabler', 'iconoir'],
    style: 'outline',
  }),
  builtIn('solid', 'Solid', 'Layers', 'Filled icons, clear at any size', {
    collections: ['heroicons', 'ph', 'ri'],
    style: 'solid',
  }),
  builtIn('material', 'Material', 'Palette', 'Both material collections', {
    collections: ['mdi', 'material-symbols'],
    style: 'all',
  }),
]

/**
 * Takes the message first and returns the handler, which logs it together with the error.
 */
const tell = (text: string) => (error: unknown) => console.error(text, error)

const userPresets = deviceRecord<IconPreset[]>({
  key: 'glyphen-icon-presets',
  onLoadFailure: tell('Failed to load icon presets:'),
  onSaveFailure: tell('Failed to save icon presets:'),
  // Rebuilds each stored entry field by field, as storage may hold anything. Entries that are not
  // objects are dropped, and missing texts get defaults. With collections [7] and style 5, the
  // number is filtered out, the then empty list is omitted, which means all collections, and the
  // style becomes 'all'.
  read: (stored) =>
    readList(stored).flatMap((entry) => {
      if (!isObject(entry)) return []
      const config = readObject(entry.config)
      const collections = readList(config.collections).filter((id) => typeof id === 'string')
      return [
        {
          id: readText(entry.id, ''),
          name: readText(entry.name, 'Preset'),
          description: readText(entry.description, ''),
          icon: readText(entry.icon, 'Bookmark'),
          createdAt: readText(entry.createdAt, ''),
          config: {
            ...(collections.length > 0 && { collections }),
            style: readOneOf(config.style, styleFilters, 'all'),
          },
          isBuiltIn: false,
        },
      ]
    }),
})

const firstPreset = builtInPresets[0]!.id

/** Empty once it was cleared, until the page starts anew. */
const activeId = deviceRecord<string>({
  key: 'glyphen-active-preset',
  onSaveFailure: tell('Failed to save active preset:'),
  read: (stored) => readText(stored, firstPreset),
})
if (!activeId.get()) activeId.set(firstPreset)

const clearActivePreset = () => activeId.set('')

/**
 * Stores a copy of the filter under a name and returns the preset, so the caller can activate it
 * by id; it does not become active by itself.
 */
function createPreset(
  name: string,
  description: string,
  icon: string,
  config: PresetConfig,
): IconPreset {
  // One instant serves both the id and createdAt, so the two agree.
  const now = new Date()
  const preset = {
    id: `preset-${now.getTime()}`,
    name,
    description,
    icon,
    createdAt: now.toISOString(),
    config,
    isBuiltIn: false,
  }
  // Sets a new array instead of pushing onto the stored one, so the change goes through the
  // record.
  userPresets.set([...userPresets.get(), preset])
  return preset
}

function deletePreset(id: string): void {
  userPresets.set(userPresets.get().filter((preset) => preset.id !== id))
  // Only the active preset's deletion clears the active id, which would otherwise name a preset
  // that is gone.
  if (activeId.get() === id) clearActivePreset()
}

export function useIconPresets() {
  const own = useDeviceRecord(userPresets)
  const activePresetId = useDeviceRecord(activeId)
  // Built-in presets come first, so a lookup by id finds them before the user's own.
  const presets = [...builtInPresets, ...own]
  return {
    presets,
    userPresets: own,
    builtInPresets,
    activePresetId,
    createPreset,
    deletePreset,
    getPreset: (id: string) => presets.find((preset) => preset.id === id),
    setActivePreset: activeId.set,
    clearActivePreset,
  }
}

/** "2 collections · outline" */
export function summaryOf({ collections, style }: PresetConfig): string {
  // Both undefined and 0 lead to "All". One collection gives "1 collection", three give "3
  // collections".
  const count = collections?.length
  const which = count ? `${count} collection${count > 1 ? 's' : ''}` : 'All'
  return `${which} · ${style === 'all' ? 'All styles' : style}`
}
