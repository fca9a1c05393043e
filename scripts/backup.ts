/**
 * Copies everything of a data folder, also while people work in it:
 *
 *     npm run backup -- <new folder> [--data <folder>]
 *
 * The copy is a data folder itself.
 */
import { existsSync, readdirSync } from 'node:fs'
import { mkdir, readFile, rename, rm } from 'node:fs/promises'
import { request } from 'node:http'
import { join, resolve } from 'node:path'
import { text } from 'node:stream/consumers'
import { parseArgs, parseEnv } from 'node:util'
import { projectKey } from '../backend/callers.ts'
import { defaultDataFolder, readWhereabouts } from '../backend/dataFolder.ts'
import { FolderInUse, holdFolder } from '../backend/engine/holdFolder.ts'
import { noteCopy } from '../backend/folderNotes.ts'
import { copyData, copyPlace } from '../backend/wholeCopy.ts'

async function backUp() {
  const { values, positionals } = parseArgs({
    options: { data: { type: 'string' } },
    allowPositionals: true,
  })
  if (positionals.length !== 1) throw new Error('Name one folder for the copy.')
  const target = resolve(positionals[0]!)
  const folder = resolve(values.data ?? (process.env.BACKEND_DATA || defaultDataFolder()))
  if (!existsSync(join(folder, 'database/PG_VERSION'))) {
    throw new Error(`There are no data in ${folder}. Name their folder by --data.`)
  }
  if (existsSync(target) && readdirSync(target).length > 0) {
    throw new Error(`${target} holds something already. Name a new folder.`)
  }

  const place = copyPlace(folder)
  // Two at once would take each other's copy away.
  const letGo = holdFolder(place)
  const unfinished = `${target}.part`
  try {
    const letDataGo = hold(folder)
    if (!letDataGo) await askForCopy(folder)
    await rm(unfinished, { recursive: true, force: true })
    await mkdir(unfinished, { recursive: true, mode: 0o700 })
    await copyData(letDataGo ? folder : place, unfinished)
    await noteCopy(unfinished, folder)
    letDataGo?.()
    // Only what is whole gets the name.
    await rm(target, { recursive: true, force: true })
    await rename(unfinished, target)
    console.log(`Everything is copied to ${target}`)
  } finally {
    await rm(unfinished, { recursive: true, force: true })
    await rm(place, { recursive: true, force: true })
    letGo()
  }
}

/** Keeps the data from being opened; undefined while they are in use. */
function hold(folder: string) {
  try {
    return holdFolder(join(folder, 'database'))
  } catch (error) {
    if (error instanceof FolderInUse) return undefined
    throw error
  }
}

/** Has the system that runs lay a copy beside its data. However long that takes, this waits for it. */
async function askForCopy(folder: string): Promise<void> {
  const { SECRET = '' } = {
    ...parseEnv(await readFile(join(folder, 'settings.env'), 'utf8')),
    ...process.env,
  }
  const port = (await readWhereabouts(folder))?.port
  const key = await projectKey('service_role', SECRET)
  const { promise, resolve, reject } = Promise.withResolvers<void>()
  const headers = { authorization: `Bearer ${key}` }
  const options = { host: '127.0.0.1', port, path: '/backup', method: 'POST', headers }
  request(options, async (answer) => {
    const told = await text(answer).catch(String)
    if (answer.statusCode === 204) resolve()
    else reject(new Error(`The running system could not copy its data: ${told}`))
  })
    .on('error', reject)
    .end()
  await promise
}

backUp().catch((error: Error) => {
  console.error(`Nothing was copied: ${error.message}`)
  process.exit(1)
})
