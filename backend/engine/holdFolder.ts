import { mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import { DatabaseSync } from 'node:sqlite'

export class FolderInUse extends Error {}

/**
 * Keeps other processes away from a data folder; returns how to let go. The system itself frees
 * this lock when the process ends, however it ends, so none is ever left behind.
 */
export function holdFolder(folder: string): () => void {
  mkdirSync(dirname(folder), { recursive: true })
  const lock = new DatabaseSync(`${folder}.lock`)
  try {
    // A journal in a file needs room, and a full disk would pass for a folder in use.
    lock.exec('pragma journal_mode = memory; begin exclusive')
  } catch (cause) {
    lock.close()
    throw new FolderInUse(
      `The data folder ${folder} is in use by another running copy. End it first, or choose another folder.`,
      { cause },
    )
  }
  return () => lock.close()
}
