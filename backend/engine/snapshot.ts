import { existsSync, mkdirSync, renameSync, rmdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { MemoryFS, type PGlite } from '@electric-sql/pglite'

const home = '/pglite/data'

/** Left out: a lock of the running database, and the templates of further ones, which nobody makes. */
const dispensable = ['/postmaster.pid', '/base/1', '/base/4']

interface Entry {
  path: string
  /** Absent for a folder. */
  size?: number
  /** How much of the file is kept here; the rest is zeros, as in a fresh write-ahead log. */
  kept?: number
}

/** All files of a database in one piece: the length of the index, the index, the contents. */
export async function packFiles(pglite: PGlite): Promise<Uint8Array> {
  // A new log file lets the checkpoint drop the old one.
  await pglite.exec('select pg_switch_wal(); checkpoint')
  const { FS } = pglite.Module
  const entries: Entry[] = []
  const contents: Uint8Array[] = []
  const visit = (path: string) => {
    for (const name of FS.readdir(home + path)) {
      const inner = `${path}/${name}`
      if (name === '.' || name === '..' || dispensable.includes(inner)) continue
      if (FS.isDir(FS.stat(home + inner).mode)) {
        entries.push({ path: inner })
        visit(inner)
      } else {
        const file: Uint8Array = FS.readFile(home + inner)
        const kept = Math.min(
          file.length,
          Math.ceil((file.findLastIndex((byte) => byte !== 0) + 1) / 8192) * 8192,
        )
        entries.push({ path: inner, size: file.length, kept })
        contents.push(file.subarray(0, kept))
      }
    }
  }
  visit('')
  const index = Buffer.from(JSON.stringify(entries))
  const length = Buffer.alloc(4)
  length.writeUInt32LE(index.length)
  return Buffer.concat([length, index, ...contents])
}

function* filesOf(packed: Uint8Array): Generator<{ path: string; file?: Uint8Array }> {
  const length = Buffer.from(packed.buffer, packed.byteOffset).readUInt32LE()
  let at = 4 + length
  const index: Entry[] = JSON.parse(Buffer.from(packed.subarray(4, at)).toString())
  for (const { path, size, kept = 0 } of index) {
    if (size === undefined) yield { path }
    else {
      const start = packed.subarray(at, at + kept)
      at += kept
      if (kept === size) yield { path, file: start }
      else {
        const file = new Uint8Array(size)
        file.set(start)
        yield { path, file }
      }
    }
  }
}

/** Makes the folder whole or not at all, so that a start that was cut off can be tried again. */
export function unpackFiles(packed: Uint8Array, folder: string): void {
  const unfinished = `${folder}.new`
  rmSync(unfinished, { recursive: true, force: true })
  mkdirSync(unfinished, { recursive: true, mode: 0o700 })
  // A thousand small files are written faster in one go than each by a call to another thread.
  for (const { path, file } of filesOf(packed)) {
    if (file) writeFileSync(join(unfinished, path), file, { mode: 0o600 })
    else mkdirSync(join(unfinished, path), { mode: 0o700 })
  }
  // Refuses to replace a folder that holds anything else.
  if (existsSync(folder)) rmdirSync(folder)
  renameSync(unfinished, folder)
}

/** A database in memory that starts with these files. */
export class SnapshotFs extends MemoryFS {
  readonly #packed: Uint8Array

  constructor(packed: Uint8Array) {
    super()
    this.#packed = packed
  }

  override async initialSyncFs() {
    const FS = this.pg!.Module.FS
    FS.mkdirTree(home, 0o700)
    for (const { path, file } of filesOf(this.#packed)) {
      if (file) FS.writeFile(home + path, file, { canOwn: true } as object)
      else FS.mkdir(home + path, 0o700)
    }
  }
}
