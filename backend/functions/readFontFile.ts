import { readFile } from 'node:fs/promises'
import { join } from 'node:path'

const root = join(import.meta.dirname, '../..')

/** A file of the fonts that documents load in pieces: from their packages, else from the built page. */
export async function readFontFile(name: string): Promise<Uint8Array> {
  const [, font = ''] = /^(noto-(?:emoji|sans-[a-z]+))-[\w-]+\.woff$/.exec(name) ?? []
  if (!font) throw new Error(`${name} is no file of a font`)
  return readFile(join(root, 'node_modules/@fontsource', font, 'files', name)).catch(() =>
    readFile(join(root, 'dist/fonts', name)),
  )
}
