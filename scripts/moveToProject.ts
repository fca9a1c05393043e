/**
 * Takes everything of a data folder into a hosted project: accounts, the records of all apps, and files.
 *
 *     npm run move -- [--data <folder>]
 *
 * The folder is only read, and shut in the end. A move that breaks off is called again, and goes on where it stopped.
 */
import { existsSync, rmSync } from 'node:fs'
import { mkdtemp, readFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { parseArgs, parseEnv } from 'node:util'
import { createClient } from '@supabase/supabase-js'
import postgres from 'postgres'
import { defaultDataFolder, readWhereabouts } from '../backend/dataFolder.ts'
import { copyFolder } from '../backend/engine/copyFolder.ts'
import { holdFolder } from '../backend/engine/holdFolder.ts'
import { migrate } from '../backend/engine/migrate.ts'
import { openEngine } from '../backend/engine/openEngine.ts'
import { noteMoved } from '../backend/folderNotes.ts'
import { objectStoreOf } from '../supabase/functions/_shared/files/objectStoreOf.ts'
import { lostCodes } from './move/lostCodes.ts'
import { moveAccounts } from './move/moveAccounts.ts'
import { moveAddresses } from './move/moveAddresses.ts'
import { moveFiles } from './move/moveFiles.ts'
import { moveRows } from './move/moveRows.ts'
import { requireOpenProject, shutProject } from './move/shutProject.ts'

const { env } = process
const { values } = parseArgs({ options: { data: { type: 'string' } } })
const folder = resolve(values.data ?? (env.BACKEND_DATA || defaultDataFolder()))

const setting = (name: string) => {
  const value = env[name]
  if (!value) throw new Error(`Set ${name}: the README says where the project shows it.`)
  return value
}

async function move() {
  const url = setting('SUPABASE_URL')
  const project = createClient(url, setting('SUPABASE_SERVICE_ROLE_KEY'), {
    auth: { persistSession: false },
  })
  const store = env.STORAGE_URL ? objectStoreOf({ env: (name) => env[name] }) : undefined
  const address = setting('DATABASE_URL')
  // Opening a folder that isn't there would make one, and an empty system would move.
  if (!existsSync(join(folder, 'database/PG_VERSION'))) {
    throw new Error(`There are no data in ${folder}. Name their folder by --data.`)
  }

  const letGo = holdFolder(join(folder, 'database'))
  const target = postgres(address, { max: 1, onnotice: () => {} })
  const home = await mkdtemp(join(tmpdir(), 'move-'))
  // A copy of everything must not stay behind, however this ends.
  process.once('exit', () => rmSync(home, { recursive: true, force: true, maxRetries: 5 }))
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    process.once(signal, () => process.exit(1))
  }
  try {
    await requireOpenProject(target)
    console.log('A move that breaks off is called again, and goes on where it stopped.')
    // The copy is brought up to date, the folder itself stays as it is.
    await copyFolder(join(folder, 'database'), join(home, 'database'), [])
    const source = await openEngine({ folder: join(home, 'database'), ownerLimit: Infinity })
    try {
      await migrate(source, join(import.meta.dirname, '../supabase/migrations'))
      await moveAddresses(source, await ownAddresses(), url)
      const newPasswords = await moveAccounts(source, target)
      const { count, lost } = await moveFiles(source, folder, project, store)
      console.log(`${count} files`)
      await moveRows(source, target, console.log)
      // The folder first: a move that breaks off here can be called again.
      await noteMoved(folder, env.PAGE_URL || url)
      await shutProject(target)
      console.log('Everything is there, the same on both sides.')
      tell('These people choose a new password first', newPasswords)
      tell('These files were missing in the folder already', lost)
      tell('Withdraw and send anew, since their access codes are lost', await lostCodes(source))
    } finally {
      await source.close()
    }
  } finally {
    letGo()
    await target.end()
  }
}

function tell(what: string, which: readonly string[]) {
  if (which.length > 0) console.log(`${what}: ${which.join(', ')}`)
}

/** Where people have found this machine until now. */
async function ownAddresses(): Promise<string[]> {
  const settings = parseEnv(await readFile(join(folder, 'settings.env'), 'utf8').catch(() => ''))
  const last = await readWhereabouts(folder)
  return [settings.BACKEND_URL, last?.url, last?.publicUrl].filter(
    (address) => !!address,
  ) as string[]
}

move().catch((error: Error) => {
  console.error(`The move stopped: ${error.message}`)
  process.exit(1)
})
