import { mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import { DatabaseSync } from 'node:sqlite'

/**
 * Keeps other processes away from a data folder; returns how to let go. The system itself frees
 * this lock when the process ends, however it ends, so none is ever left behind.
 */
export function holdFolder(folder: string): () => void {
  mkdirSync(dirname(folder), { recursive: true })
  const lock = new DatabaseSync(`${folder}.lock`)
  try {
    lock.exec('begin exclusive')
  } catch (cause) {
    lock.close()
    throw new Error(`The data folder ${folder} is in use by another running copy.`, { cause })
  }
  return () => lock.close()
}
