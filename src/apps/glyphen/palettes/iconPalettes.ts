import { deviceRecord, useDeviceRecord } from '#core/data/deviceRecord.ts'
import { moved } from '#core/icons/iconPreferences.ts'
import { isObject, readList, readNumber, readText } from '#lib/read.ts'

/** Icons that somebody gathered under a name. */
export interface IconPalette {
  id: string
  name: string
  icons: string[]
  /** Milliseconds since 1970, like `updatedAt`. */
  createdAt: number
  updatedAt: number
}

const record = deviceRecord<IconPalette[]>({
  key: 'glyphen-icon-palettes',
  read: (stored) =>
    readList(stored).flatMap((entry) =>
      isObject(entry)
        ? [
            {
              id: readText(entry.id, ''),
              name: readText(entry.name, 'Palette'),
              icons: readList(entry.icons).filter((icon) => typeof icon === 'string'),
              createdAt: readNumber(entry.createdAt, 0),
              updatedAt: readNumber(entry.updatedAt, 0),
            },
          ]
        : [],
    ),
})

/** Changes one palette and stamps it; one that comes out the same stays as it was. */
function change(id: string, edit: (palette: IconPalette) => Partial<IconPalette> | undefined) {
  record.set(
    record.get().map((palette) => {
      const changed = palette.id === id ? edit(palette) : undefined
      return changed ? { ...palette, ...changed, updatedAt: Date.now() } : palette
    }),
  )
}

const operations = {
  createPalette(name: string): IconPalette {
    const now = Date.now()
    const id = `palette-${now}-${crypto.randomUUID().slice(0, 8)}`
    const palette = { id, name, icons: [], createdAt: now, updatedAt: now }
    record.set([...record.get(), palette])
    return palette
  },
  deletePalette: (id: string) => record.set(record.get().filter((palette) => palette.id !== id)),
  /** Puts a deleted one back where it was. */
  restorePalette: (palette: IconPalette, at: number) =>
    record.set(record.get().toSpliced(at, 0, palette)),
  renamePalette: (id: string, name: string) => change(id, () => ({ name })),
  addIconToPalette: (id: string, icon: string) =>
    change(id, ({ icons }) => (icons.includes(icon) ? undefined : { icons: [...icons, icon] })),
  removeIconFromPalette: (id: string, icon: string) =>
    change(id, ({ icons }) => ({ icons: icons.filter((other) => other !== icon) })),
  reorderPaletteIcons: (id: string, from: number, to: number) =>
    change(id, ({ icons }) => ({ icons: moved(icons, from, to) })),
}

export function useIconPalettes() {
  const palettes = useDeviceRecord(record)
  const getPalette = (id: string) => palettes.find((palette) => palette.id === id)
  return {
    ...operations,
    palettes,
    getPalette,
    isIconInPalette: (id: string, icon: string) => getPalette(id)?.icons.includes(icon) ?? false,
  }
}
