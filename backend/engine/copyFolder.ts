import { constants } from 'node:fs'
import { copyFile, mkdir, readdir } from 'node:fs/promises'
import { join } from 'node:path'

/** Says where PostgreSQL's log begins after a crash. */
export const controlFile = join('global', 'pg_control')
export const logFolder = 'pg_wal'

/** Copies a folder that is written to meanwhile: a file that vanishes is left out. */
export async function copyFolder(
  source: string,
  target: string,
  leaveOut: readonly string[],
): Promise<void> {
  await mkdir(target, { recursive: true })
  const files: string[] = []
  for (const entry of await readdir(source, { recursive: true, withFileTypes: true })) {
    const path = join(entry.parentPath, entry.name).slice(source.length + 1)
    if (leaveOut.some((name) => path === name || path.startsWith(join(name, '/')))) continue
    if (entry.isDirectory()) await mkdir(join(target, path), { recursive: true })
    else files.push(path)
  }
  const copyNext = async () => {
    for (let file = files.pop(); file; file = files.pop()) {
      await copyFile(join(source, file), join(target, file), constants.COPYFILE_FICLONE).catch(
        (error) => {
          if (error.code !== 'ENOENT') throw error
        },
      )
    }
  }
  await Promise.all(Array.from({ length: 8 }, copyNext))
}
