import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { gzipSync } from 'node:zlib'
import type { Plugin } from 'vite'
import { knownLogos, logoFileOf } from '../src/core/apps/providers/knownLogos.ts'

/** The icon collections that come along, in the order in which they are offered. */
const collections = {
  lucide: 'line',
  heroicons: 'general',
  tabler: 'general',
  ph: 'general',
  solar: 'general',
  mdi: 'material',
  'material-symbols': 'material',
  ri: 'line',
  iconoir: 'line',
}
/** Enough for a screen of neighbours in one file, and few enough for a single icon on a page. */
const pieceSize = 250

interface Source {
  width?: number
  height?: number
  icons: Record<string, { body: string; width?: number; height?: number; hidden?: boolean }>
  aliases?: Record<string, { parent: string }>
}

const root = new URL('../node_modules/', import.meta.url)
const read = (file: string) => JSON.parse(readFileSync(new URL(file, root), 'utf8'))

/** Every file by its name, packed: what the page asks for is small, whoever serves it. */
function makeFiles(): Map<string, Buffer> {
  const files = new Map<string, Buffer>()
  const pack = (value: unknown) => {
    const text = JSON.stringify(value)
    const name = `assets/icons/${createHash('sha256').update(text).digest('hex').slice(0, 12)}.bin`
    files.set(name, gzipSync(text))
    return name
  }
  const names: Record<string, string> = {}
  const index = Object.entries(collections).map(([id, group]) => {
    const { name } = read(`@iconify-json/${id}/info.json`)
    const source: Source = read(`@iconify-json/${id}/icons.json`)
    const { width = 16, height = 16 } = source
    const drawings = Object.entries(source.icons).map(([name, icon]) => {
      const [ownWidth, ownHeight] = [icon.width ?? width, icon.height ?? height]
      const isUsual = ownWidth === width && ownHeight === height
      const box = `<svg viewBox="0 0 ${ownWidth} ${ownHeight}">${icon.body}</svg>`
      return [name, isUsual ? icon.body : box]
    })
    const aliases = Object.entries(source.aliases ?? {}).map(([name, { parent }]) => [name, parent])
    const all = [...drawings, ...aliases].sort(([a = ''], [b = '']) => (a < b ? -1 : 1))
    const pieces: [string, string][] = []
    for (let at = 0; at < all.length; at += pieceSize) {
      const piece = all.slice(at, at + pieceSize)
      pieces.push([piece[0]![0]!, pack(Object.fromEntries(piece))])
    }
    names[id] = Object.keys(source.icons)
      .filter((icon) => !source.icons[icon]?.hidden)
      .join(' ')
    const count = names[id].split(' ').length
    return { id, name, group, count, viewBox: `0 0 ${width} ${height}`, pieces }
  })
  const lists = { collections: index, names: pack(names), emojis: pack(readEmojis()) }
  files.set('icons/index.json', Buffer.from(JSON.stringify(lists)))
  for (const [file, drawing] of drawLogos()) files.set(file, drawing)
  return files
}

function drawLogos(): Map<string, Buffer> {
  const logos = new Map<string, Buffer>()
  const sources: Record<string, Source> = {
    logos: read('@iconify-json/logos/icons.json'),
    'simple-icons': read('@iconify-json/simple-icons/icons.json'),
  }
  for (const [brand, logo = ''] of Object.entries(knownLogos)) {
    const [collection, name = ''] = logo.split(':')
    const source = sources[collection!]!
    const icon = source.icons[name]
    if (!icon) throw new Error(`There is no ${logo} for ${brand}.`)
    const [width, height] = [icon.width ?? source.width ?? 16, icon.height ?? source.height ?? 16]
    const box = `width="${width}" height="${height}" viewBox="0 0 ${width} ${height}"`
    const drawing = `<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" ${box}>${icon.body}</svg>`
    logos.set(logoFileOf(brand)!.slice(1), Buffer.from(drawing))
  }
  return logos
}
/** The groups of emojis, each sign with its name and the words under which people look for it. */
function readEmojis() {
  const signs: Record<string, { name: string; group: string; emoji_version: string }> = read(
    'unicode-emoji-json/data-by-emoji.json',
  )
  const words: Record<string, string[]> = read('emojilib/dist/emoji-en-US.json')
  const groups = Map.groupBy(
    // Newer ones are empty boxes on many devices.
    Object.entries(signs).filter(([, { emoji_version }]) => Number(emoji_version) <= 15),
    ([, { group }]) => group,
  )
  return Array.from(groups, ([name, entries]) => ({
    name,
    emojis: entries.map(([emoji, { name }]) => [
      emoji,
      name,
      ...(words[emoji] ?? [])
        .map((word) => word.replaceAll('_', ' '))
        .filter((word) => word !== name),
    ]),
  }))
}

/** Serves the icons and emojis that people choose from, in pieces that the page asks for when it shows them. */
export function iconPieces(): Plugin {
  let files: Map<string, Buffer> | undefined
  return {
    name: 'icon-pieces',
    generateBundle() {
      for (const [fileName, source] of makeFiles()) {
        this.emitFile({ type: 'asset', fileName, source })
      }
    },
    configureServer: ({ middlewares }) =>
      void middlewares.use((request, response, next) => {
        if (!/^\/(assets\/icons|icons|logos)\//.test(request.url ?? '')) return next()
        files ??= makeFiles()
        if (request.url!.endsWith('.svg')) response.setHeader('content-type', 'image/svg+xml')
        response.end(files.get(request.url!.slice(1)))
      }),
  }
}
