/*
 * Keeps favorites, saved shapes and recently used shapes in device records and offers the
 * functions that change them. What is read from storage passes through checks that drop or fill in
 * damaged entries. Changes read the record, build a new list and set it, leaving the held list
 * untouched. Shapes are told apart by id throughout.
 */
import { deviceRecord } from '#core/data/deviceRecord.ts'
import { isObject, readBoolean, readList, readNumber, readObject, readText } from '#lib/read.ts'
import type { BoardElement } from '../records/elements.ts'
import type { ShapeDefinition } from './shapeDefinition.ts'

// What somebody keeps of the library on this device.

const readShape = (stored: unknown): ShapeDefinition[] => {
  // Gives a list of one shape or none, so that flatMap drops entries without a text id and type
  // while the other fields get a default. The group is not read back.
  if (!isObject(stored) || typeof stored.type !== 'string' || typeof stored.id !== 'string')
    return []
  const { id, type, label, category, width, height, style, content, preview } = stored
  return [
    {
      id,
      type,
      label: readText(label, type),
      category: readText(category, 'custom'),
      width: readNumber(width, 100),
      height: readNumber(height, 100),
      style: readObject(style),
      content: readObject(content),
      preview: readText(preview, 'rect'),
    },
  ]
}

export const favorites = deviceRecord<string[]>({
  key: 'slatewell-favorites',
  read: (stored) => readList(stored).filter((id): id is string => typeof id === 'string'),
})

export const toggleFavorite = (id: string): void => {
  const held = favorites.get()
  favorites.set(held.includes(id) ? held.filter((each) => each !== id) : [...held, id])
}

export const customShapes = deviceRecord<ShapeDefinition[]>({
  key: 'slatewell-custom-shapes',
  read: (stored) => readList(stored).flatMap(readShape),
})

/**
 * Touches the saved shapes only. Recent entries carry their own copy of the shape, so one deleted
 * here can still be added from there.
 */
export const deleteCustomShape = (id: string): void =>
  customShapes.set(customShapes.get().filter((shape) => shape.id !== id))

const previews = ['ellipse', 'diamond', 'triangle', 'star', 'hexagon']

/** Keeps an element to be put on other boards, too. Saved again, it takes its former place. */
export function saveToLibrary(element: BoardElement): void {
  const { id, type, width, height, style, content } = element
  // The id comes from that of the element, so saving the same element again gives the same id: e7
  // becomes custom-e7 each time. The type must not be empty, as its first letter is capitalised
  // for the label: star gives "Star (saved)".
  const shape: ShapeDefinition = {
    id: `custom-${id}`,
    label: `${type[0]!.toUpperCase()}${type.slice(1)} (saved)`,
    category: 'custom',
    type,
    width,
    height,
    style,
    content,
    preview: previews.includes(type) ? type : 'rect',
  }
  // An earlier copy is taken out and the new one goes to the end, so an id is not held twice.
  customShapes.set([...customShapes.get().filter((held) => held.id !== shape.id), shape])
}

export interface RecentShapeEntry {
  item: ShapeDefinition
  timestamp: number
  pinned: boolean
}

const mostRecent = 30

export const recentShapes = deviceRecord<RecentShapeEntry[]>({
  key: 'slatewell-recent-shapes',
  read: (stored) =>
    readList(stored).flatMap((entry) => {
      const { item, timestamp, pinned } = readObject(entry)
      return readShape(item).map((shape) => ({
        item: shape,
        timestamp: readNumber(timestamp, 0),
        pinned: readBoolean(pinned, false),
      }))
    }),
})

/**
 * Puts the shape in front and keeps its pin from an earlier use. The limit goes by position and
 * pinned entries are exempt: of 31 entries the last is dropped unless pinned, so the list can grow
 * beyond 30.
 */
export function noteRecent(item: ShapeDefinition): void {
  const held = recentShapes.get()
  const pinned = held.find((entry) => entry.item.id === item.id)?.pinned ?? false
  const others = held.filter((entry) => entry.item.id !== item.id)
  const next = [{ item, timestamp: Date.now(), pinned }, ...others]
  recentShapes.set(next.filter((entry, i) => entry.pinned || i < mostRecent))
}

/** Pinned ones first, and of both the latest. */
export const inRecentOrder = (entries: readonly RecentShapeEntry[]): RecentShapeEntry[] =>
  entries.toSorted((a, b) => Number(b.pinned) - Number(a.pinned) || b.timestamp - a.timestamp)
