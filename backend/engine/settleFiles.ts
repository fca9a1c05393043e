import { open, readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'

/**
 * Brings what changed in a data folder since a time to the disk, beside the thread that holds the database. A
 * checkpoint waits for each changed file, and everybody for the checkpoint, so little is left to it this way.
 */
export async function settleFiles(folder: string, since: number): Promise<void> {
  const base = join(folder, 'base')
  for (const name of await readdir(base, { recursive: true })) {
    try {
      const path = join(base, name)
      const found = await stat(path)
      if (!found.isFile() || found.mtimeMs < since) continue
      const file = await open(path, 'r+')
      await file.datasync().finally(() => file.close())
    } catch (error) {
      // Dropped meanwhile.
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error
    }
  }
}
