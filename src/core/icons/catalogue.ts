/** The icons and emojis that come along, as files that the page asks for when it shows them. */

export interface IconCollection {
  /** Before the ":" of its icons' names. */
  id: string
  name: string
  group: string
  count: number
  viewBox: string
  /** The first name in each piece, with the piece's file. */
  pieces: [first: string, file: string][]
}

export interface EmojiGroup {
  name: string
  /** Each sign, its name, and further words under which people look for it. */
  emojis: [emoji: string, name: string, ...words: string[]][]
}

interface Catalogue {
  collections: IconCollection[]
  names: string
  emojis: string
}

/** A drawing by its name within the collection; a text that is no markup names the icon of which it is an alias. */
type Piece = Record<string, string>

export interface Drawing {
  viewBox: string
  body: string
}

/** What was asked for, with its answer once that is there. A failed one is asked for again the next time. */
const asked = new Map<string, { promise: Promise<unknown>; value?: unknown }>()

function ask<T>(file: string): Promise<T> {
  const known = asked.get(file)
  if (known) return known.promise as Promise<T>
  const promise = read(file)
  const entry: { promise: Promise<unknown>; value?: unknown } = { promise }
  asked.set(file, entry)
  promise.then(
    (value) => {
      entry.value = value
    },
    () => asked.delete(file),
  )
  return promise as Promise<T>
}

async function read(file: string): Promise<unknown> {
  const response = await fetch(`/${file}`)
  if (!response.ok || !response.body) throw new Error(`The icons in ${file} can’t be read.`)
  if (file.endsWith('.json')) return response.json()
  return new Response(response.body.pipeThrough(new DecompressionStream('gzip'))).json()
}

const start = 'icons/index.json'
const heldCatalogue = () => asked.get(start)?.value as Catalogue | undefined

export const readCollections = async (): Promise<IconCollection[]> =>
  (await ask<Catalogue>(start)).collections

export const readEmojiGroups = async (): Promise<EmojiGroup[]> =>
  ask((await ask<Catalogue>(start)).emojis)

let fullNames: Promise<Map<string, string[]>> | undefined

/** The full names of all icons, such as "mdi:home", by their collection. */
export function readIconNames(): Promise<ReadonlyMap<string, readonly string[]>> {
  fullNames ??= ask<Catalogue>(start)
    .then(({ names }) => ask<Record<string, string>>(names))
    .then(
      (lists) =>
        new Map(
          Object.entries(lists).map(([id, names]) => [
            id,
            names.split(' ').map((name) => `${id}:${name}`),
          ]),
        ),
    )
  fullNames.catch(() => {
    fullNames = undefined
  })
  return fullNames
}

/** The collection and the file that would hold an icon. */
function placeOf(name: string) {
  const [id, own = ''] = name.split(':')
  const collection = heldCatalogue()?.collections.find((one) => one.id === id)
  return { collection, own, file: collection?.pieces.findLast(([first]) => first <= own)?.[1] }
}

/** An icon's drawing: null where there is none of the name, undefined while its piece isn't here. */
export function findDrawing(name: string): Drawing | null | undefined {
  if (!heldCatalogue()) return undefined
  const { collection, own, file } = placeOf(name)
  if (!collection || !file) return null
  const piece = asked.get(file)?.value as Piece | undefined
  if (!piece) return undefined
  const found = Object.hasOwn(piece, own) ? piece[own]! : ''
  if (!found) return null
  if (!found.startsWith('<')) return findDrawing(`${collection.id}:${found}`)
  return { viewBox: collection.viewBox, body: found }
}

/** Loads what an icon's drawing needs. Where that can't be read, it stays undefined. */
export async function loadDrawing(name: string): Promise<Drawing | null | undefined> {
  try {
    await ask(start)
    const { collection, own, file } = placeOf(name)
    const piece = file && (await ask<Piece>(file))
    const found = piece && Object.hasOwn(piece, own) ? piece[own]! : ''
    // An alias may lie in another piece than its icon.
    if (found && !found.startsWith('<')) return loadDrawing(`${collection!.id}:${found}`)
    return findDrawing(name)
  } catch {
    return undefined
  }
}

/** Brings all drawings of a collection into the browser's own store, where they last without a connection. */
export async function loadCollection(id: string): Promise<void> {
  const collection = (await readCollections()).find((one) => one.id === id)
  for (const [, file] of collection?.pieces ?? []) await ask(file)
}
