import { copyFile, link, mkdir, readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { copyFolder } from './engine/copyFolder.ts'
import { type Engine, isDiskFull } from './engine/engine.ts'
import { unfinished } from './storage/objectFiles.ts'

/** Where a running system lays the copy of itself, on its own disk: from there it may go to a slow one. */
export const copyPlace = (folder: string): string => join(folder, 'backup')

const folders = ['database', 'files']
const small = ['settings.env', 'backend.json']

/** Copies what a data folder can't do without, while nobody writes to it; the rest is made again. */
export async function copyData(source: string, target: string): Promise<void> {
  for (const name of folders) await copyFolder(join(source, name), join(target, name), [])
  await copySmall(source, target)
}

async function copySmall(source: string, target: string): Promise<void> {
  await copyFolder(join(source, 'mail'), join(target, 'mail'), []).catch(unlessGone)
  for (const name of small) await copyFile(join(source, name), join(target, name)).catch(unlessGone)
}

const unlessGone = (error: NodeJS.ErrnoException) => {
  if (error.code !== 'ENOENT') throw error
}

/** A long statement that is ended meanwhile has the data opened again, and the copy begins anew. */
const attempts = 5

/**
 * Copies a data folder while people work in it: the records as they are at one moment, with every file that they
 * name then. Stored files never change, so a second name for each is enough.
 */
export async function makeWholeCopy(engine: Engine, folder: string): Promise<void> {
  const target = copyPlace(folder)
  const [files, kept] = [join(folder, 'files'), join(target, 'files')]
  async function keepFiles() {
    const known = new Set(await readdir(kept))
    for (const name of await readdir(files)) {
      if (known.has(name) || name.endsWith(unfinished)) continue
      const [from, to] = [join(files, name), join(kept, name)]
      // Some disks know no second names.
      await link(from, to)
        .catch((error) => (error.code === 'ENOENT' ? undefined : copyFile(from, to)))
        .catch(unlessGone)
    }
  }

  await rm(target, { recursive: true, force: true, maxRetries: 5 })
  await mkdir(kept, { recursive: true, mode: 0o700 })
  // Most are kept before, so that nobody waits long for those that came meanwhile.
  await keepFiles()
  const database = join(target, 'database')
  for (let attempt = 1; ; attempt += 1) {
    try {
      await engine.copyTo(database, keepFiles)
      break
    } catch (error) {
      await rm(database, { recursive: true, force: true, maxRetries: 5 })
      if (isDiskFull(error) || attempt === attempts) throw error
    }
  }
  await copySmall(folder, target)
}
