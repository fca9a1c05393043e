/*
 * Moves brand logos in and out of zip archives. An import unpacks the pictures within size limits,
 * matches each file name to a brand, then cleans, uploads and records them one after the other. An
 * export gathers the chosen or default logo of each brand and names the entries so that an import
 * can match them again. In both, a picture that fails is passed over, while a failure of the
 * archive itself ends the work with a message.
 */
import { unzip, zip } from 'fflate'
import { logoFileOf } from '#core/apps/providers/knownLogos.ts'
import { refreshTables } from '#core/data/queries.ts'
import { readPicture } from '#core/files/readPicture.ts'
import { saveFile } from '#core/files/saveFile.ts'
import { toast } from '#core/ui/toast.tsx'
import { brandList, isListed, withOwnBrands } from './brandList.ts'
import { storeRow } from './brandLogos.ts'
import type { RunPlace } from './brandRuns.ts'
import { dashedName, fileSlugOf } from './brandSlug.ts'
import { cleanLogo, fileNameFor, type LogoFile, storeBrandLogo } from './storeBrandLogo.ts'

/**
 * Serves twice: its keys decide which files of an archive count as logos, and its values give the
 * unpacked bytes the type that cleanLogo looks at.
 */
const types: Record<string, string> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  svg: 'image/svg+xml',
  webp: 'image/webp',
  gif: 'image/gif',
}
/** What an archive may unpack to, and one picture in it. */
const [mostBytes, mostOfOne] = [200_000_000, 5_000_000]

const extensionOf = (path: string) => path.slice(path.lastIndexOf('.') + 1).toLowerCase()

/**
 * Leaves out the folder that macOS adds to archives, and files or folders that begin with a dot at
 * any depth.
 */
export const isLogoFile = (path: string): boolean =>
  extensionOf(path) in types && !/^(__MACOSX|\.)|\/\./.test(path)

const bare = (slug: string) => slug.replaceAll('-', '')

/** Whose logo a file is: the brand that is called so, or whatever the file is called. */
export function brandOfFile(path: string): string {
  const file = path.split('/').at(-1) ?? ''
  const base = file.slice(0, file.lastIndexOf('.'))
  const slug = dashedName(base)
  // Each brand is entered with its dashes and without. "Ab & Co" gives "ab---co" and "abco"; a
  // file "ab-co.png" misses the first, but without its dash it is "abco" and finds the brand.
  const byKey = new Map<string, string>()
  for (const { name } of brandList) {
    byKey.set(dashedName(name), name)
    byKey.set(bare(dashedName(name)), name)
  }
  return byKey.get(slug) ?? byKey.get(bare(slug)) ?? base
}

/** The pictures of an archive; what claims to be larger than a logo can be is left packed. */
async function unpack(file: File): Promise<[string, Uint8Array<ArrayBuffer>][]> {
  // What is left of the total, counted down by the size that each accepted entry declares. Forty
  // entries of 5,000,000 bytes bring it to exactly 0 and still pass; one more goes below and
  // throws.
  let room = mostBytes
  const packed = new Uint8Array(await file.arrayBuffer())
  const files = await new Promise<Record<string, Uint8Array>>((done, fail) =>
    unzip(
      packed,
      {
        // Runs before an entry is unpacked. A single large file is merely skipped, but going over
        // the total gives up the whole archive.
        filter: ({ name, originalSize }) => {
          if (!isLogoFile(name) || originalSize > mostOfOne) return false
          room -= originalSize
          if (room < 0) throw new Error('This archive unpacks to too much.')
          return true
        },
      },
      (error, found) => (error ? fail(error) : done(found)),
    ),
  )
  return Object.entries(files) as [string, Uint8Array<ArrayBuffer>][]
}

/** An archive from here holds the logos that come along, too. They stay what they are. */
async function isUsual(name: string, { content }: LogoFile, workspaceId: string): Promise<boolean> {
  const file = logoFileOf(name)
  if (!file) return false
  // The bundled logo goes through the same cleaning as the imported one, since the raw file could
  // differ from its cleaned form even where the picture is the same.
  const usual = await cleanLogo(await readPicture(file, workspaceId))
  return (await usual.content.text()) === (await content.text())
}

export async function importLogoArchive(file: File, place: RunPlace): Promise<void> {
  const { workspaceId, userId } = place
  if (!workspaceId || !userId) {
    toast.error('No workspace selected')
    return
  }
  try {
    const files = await unpack(file)
    if (files.length === 0) {
      toast.error('No image files found in zip')
      return
    }
    const progress = {
      total: files.length,
      done: 0,
      success: 0,
      errors: 0,
      currentBrand: '',
      mode: 'missing' as const,
    }
    for (const [path, bytes] of files) {
      place.onProgress({ ...progress })
      const name = brandOfFile(path)
      const base = path
        .split('/')
        .at(-1)!
        .replace(/\.[^.]*$/, '')
      // One picture that can't be read, cleaned or stored is counted as skipped, and the loop goes
      // on with the next.
      try {
        const picture = new Blob([bytes], { type: types[extensionOf(path)] })
        const logo = await cleanLogo(picture)
        // A picture equal to the bundled one is stored under the name that marks it as a copy. Any
        // other is stored under the name of its own file, while the row carries the brand's name.
        const slug = (await isUsual(name, logo, workspaceId))
          ? fileNameFor(name, logoFileOf(name))
          : fileSlugOf(base)
        const address = await storeBrandLogo(workspaceId, name, logo, slug)
        await storeRow(workspaceId, userId, name, address, 'manual')
        progress.success += 1
      } catch {
        progress.errors += 1
      }
      progress.done += 1
    }
    const skipped = progress.errors > 0 ? ` (${progress.errors} skipped)` : ''
    toast.success(`Uploaded ${progress.success} logos from zip${skipped}`)
  } catch (error) {
    const reason = (error instanceof Error && error.message) || 'An unexpected error occurred'
    toast.error(`Failed to process zip: ${reason}`)
  } finally {
    // Runs after success, failure and an empty archive alike. storeRow leaves the refresh to its
    // caller, and even an import that broke off may have written rows.
    void refreshTables(['emblaro_brand_logo_overrides'])
    place.onProgress(undefined)
  }
}

const endings = ['svg', 'png', 'jpg', 'jpeg', 'webp', 'ico']

/** What a logo's file is called at its end. */
export function endingOf(address: string, type: string): string {
  // A data address has no file ending, so the type of the picture decides. For others the query is
  // cut off first: "a.svg?v=7" gives "svg", and an ending that is not in the list gives "png".
  if (address.startsWith('data:')) {
    if (type.includes('svg')) return 'svg'
    return type.includes('jpeg') ? 'jpg' : 'png'
  }
  const ending = extensionOf(address.split('?')[0]!)
  return endings.includes(ending) ? ending : 'png'
}

/** An import finds the brand again by the name of its file. */
const entryOf = (name: string) => (isListed(name) ? dashedName(name) : name.replace(/[/\\]/g, '-'))

/** Every brand's logo as it is now, in one archive. */
export async function exportLogoArchive(
  workspaceId: string,
  chosen: ReadonlyMap<string, string>,
): Promise<void> {
  try {
    const files: Record<string, Uint8Array> = {}
    await Promise.all(
      withOwnBrands(chosen.keys()).map(async ({ name, logoUrl }) => {
        // The workspace's choice goes before the default logo; a brand with neither gets no entry.
        const address = chosen.get(name) ?? logoUrl
        if (!address) return
        // One that can't be had is left out.
        const picture = await readPicture(address, workspaceId).catch(() => undefined)
        if (!picture?.size) return
        files[`${entryOf(name)}.${endingOf(address, picture.type)}`] = new Uint8Array(
          await picture.arrayBuffer(),
        )
      }),
    )
    // Counted from the entries and not from the brands, since brands without a readable picture
    // have been left out by now.
    const count = Object.keys(files).length
    if (count === 0) {
      toast.error('No images could be downloaded — try fetching logos first')
      return
    }
    const packed = await new Promise<Uint8Array<ArrayBuffer>>((done, fail) =>
      zip(files, (error, data) => (error ? fail(error) : done(data as Uint8Array<ArrayBuffer>))),
    )
    saveFile('orvane-brand-logos.zip', new Blob([packed], { type: 'application/zip' }))
    toast.success(`Downloaded ${count} logos`)
  } catch (error) {
    toast.error(`Bulk download failed: ${(error as Error).message}`)
  }
}
