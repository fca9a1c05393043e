import { readFile, realpath, rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { isDiskFull } from './engine/engine.ts'

const openNote = (folder: string) => join(folder, 'open')
const movedNote = (folder: string) => join(folder, 'moved.txt')
const copyNote = (folder: string) => join(folder, 'copy-of.txt')
const read = (file: string) => readFile(file, 'utf8').catch(() => undefined)

/**
 * Notes while a data folder is open which one it is, and returns how to take that back. No copy has the number that
 * the disk gave the folder: one that was made meanwhile says so, once, before it is used.
 */
export async function noteOpen(folder: string): Promise<() => Promise<void>> {
  const note = openNote(folder)
  const own = String((await stat(folder, { bigint: true })).ino)
  const before = await read(note)
  if (before !== own) {
    await writeFile(note, own).catch((error) => {
      // A full disk can still be read, so the backend starts.
      if (!isDiskFull(error)) throw error
    })
  }
  if (before && before !== own) {
    throw new Error(
      `The data in ${folder} were copied while they were in use, so records may be missing. A whole copy is made by "npm run backup". To use this one all the same, start again.`,
    )
  }
  return () => rm(note, { force: true })
}

/** Shuts a data folder whose contents live elsewhere now: what people added here could not follow. */
export const noteMoved = (folder: string, place: string): Promise<void> =>
  writeFile(
    movedNote(folder),
    `Everything in this folder moved to ${place} on ${new Date().toISOString().slice(0, 10)}. Work goes on there.\n`,
    { flush: true },
  )

export async function refuseMoved(folder: string): Promise<void> {
  const note = await read(movedNote(folder))
  if (note === undefined) return
  throw new Error(
    `${note.trim()} To go back to what was here on that day, delete ${movedNote(folder)} and start again.`,
  )
}

export const noteCopy = async (copy: string, source: string): Promise<void> =>
  writeFile(copyNote(copy), `${await realpath(source)}\n`)

/**
 * The folder that this one is a copy of, for as long as it lies elsewhere. What was due then has been done since, so a
 * copy that people only look into must not write to customers again.
 */
export async function copiedFrom(folder: string): Promise<string | undefined> {
  const source = (await read(copyNote(folder)))?.trim()
  if (!source || source !== (await realpath(folder))) return source
  await rm(copyNote(folder))
  return undefined
}

export const howToUseCopy = (folder: string, source: string): string =>
  `This is a copy of ${source}, to look into: nothing goes out by itself, and no reminders, schedules or rules are at work. To go on with it as your own data, delete ${copyNote(folder)} and start again.`
