import { constants } from 'node:fs'
import { copyFile, mkdir, readdir, rm, stat, utimes } from 'node:fs/promises'
import { join } from 'node:path'

/** Says where PostgreSQL's log begins after a crash. */
export const controlFile = join('global', 'pg_control')
export const logFolder = 'pg_wal'

/** A file that was written to more recently than this, in milliseconds, may change again without its time showing it. */
const settled = 2000

/**
 * Copies a folder that is written to meanwhile: a file that vanishes is left out. What an earlier copy has already isn't
 * copied again, and what is gone since is removed there.
 */
export async function copyFolder(
  source: string,
  target: string,
  leaveOut: readonly string[],
): Promise<void> {
  await mkdir(target, { recursive: true })
  const isCopied = (path: string) =>
    !leaveOut.some((name) => path === name || path.startsWith(join(name, '/')))
  const list = async (folder: string) => {
    const entries = await readdir(folder, { recursive: true, withFileTypes: true })
    const found = entries.map(
      (entry) =>
        [join(entry.parentPath, entry.name).slice(folder.length + 1), entry.isDirectory()] as const,
    )
    return new Map(found.filter(([path]) => isCopied(path)))
  }
  const [here, there] = [await list(source), await list(target)]
  for (const [path, isFolder] of there) {
    if (!here.has(path) && !isFolder) await rm(join(target, path), { force: true })
  }
  for (const [path, isFolder] of here) {
    if (isFolder && !there.has(path)) await mkdir(join(target, path), { recursive: true })
  }

  const files = [...here].flatMap(([path, isFolder]) => (isFolder ? [] : path))
  const copy = async (path: string) => {
    const [from, to] = [join(source, path), join(target, path)]
    const { mtime, size } = await stat(from)
    const known = there.has(path) ? await stat(to) : undefined
    if (known?.size === size && known.mtime.getTime() === mtime.getTime()) return
    // Windows notes the time of a change when the file is closed, and PostgreSQL keeps its files open.
    const isSettled = process.platform !== 'win32' && mtime.getTime() < Date.now() - settled
    await copyFile(from, to, constants.COPYFILE_FICLONE)
    if (isSettled) await utimes(to, mtime, mtime)
  }
  const copyNext = async () => {
    for (let file = files.pop(); file; file = files.pop()) {
      await copy(file).catch((error) => {
        if (error.code !== 'ENOENT') throw error
      })
    }
  }
  await Promise.all(Array.from({ length: 8 }, copyNext))
}
