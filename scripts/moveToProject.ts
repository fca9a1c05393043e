/**
 * Takes everything of a data folder into a hosted project: accounts, the records of all apps, and files.
 *
 *     npm run move -- [--data <folder>]
 *
 * The folder is only read. A move that breaks off is called again, and goes on where it stopped.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { parseArgs } from 'node:util'
import { createClient } from '@supabase/supabase-js'
import postgres from 'postgres'
import { defaultDataFolder } from '../backend/dataFolder.ts'
import { copyFolder } from '../backend/engine/copyFolder.ts'
import { holdFolder } from '../backend/engine/holdFolder.ts'
import { migrate } from '../backend/engine/migrate.ts'
import { openEngine } from '../backend/engine/openEngine.ts'
import { objectStoreOf } from '../supabase/functions/_shared/files/objectStoreOf.ts'
import { presign } from '../supabase/functions/_shared/files/presign.ts'
import { moveAccounts } from './move/moveAccounts.ts'
import { moveFiles } from './move/moveFiles.ts'
import { moveRows } from './move/moveRows.ts'

const { values } = parseArgs({ options: { data: { type: 'string' } } })
const folder = resolve(values.data ?? defaultDataFolder())

const setting = (name: string) => {
  const value = process.env[name]
  if (!value) throw new Error(`Set ${name}: the README says where the project shows it.`)
  return value
}

async function move() {
  const project = createClient(setting('SUPABASE_URL'), setting('SUPABASE_SERVICE_ROLE_KEY'), {
    auth: { persistSession: false },
  })
  const target = postgres(setting('DATABASE_URL'), { max: 1, onnotice: () => {} })
  const store = process.env.STORAGE_URL
    ? objectStoreOf({ env: (name: string) => process.env[name] } as Parameters<
        typeof objectStoreOf
      >[0])
    : undefined

  const letGo = holdFolder(join(folder, 'database'))
  const home = await mkdtemp(join(tmpdir(), 'move-'))
  try {
    // The copy is brought up to date, the folder itself stays as it is.
    await copyFolder(join(folder, 'database'), join(home, 'database'), [])
    const source = await openEngine({ folder: join(home, 'database'), ownerLimit: Infinity })
    try {
      await migrate(source, join(import.meta.dirname, '../supabase/migrations'))
      const newPasswords = await moveAccounts(source, target)
      await moveRows(source, target, console.log)
      const files = await moveFiles(
        source,
        folder,
        project,
        async ({ bucket_id, name, type }, body) => {
          // Most files lie in the store that the functions' settings name, which may be another one.
          if (!store || bucket_id !== 'orvane-hub') return false
          const address = presign(store, {
            method: 'PUT',
            path: name,
            expiresIn: 3600,
            contentType: type,
          })
          const answer = await fetch(address, {
            method: 'PUT',
            headers: { 'content-type': type },
            body,
          })
          if (!answer.ok) throw new Error(`${name}: the store answered ${answer.status}.`)
          return true
        },
      )
      console.log(`${files} files`)
      console.log('Everything is there, the same on both sides.')
      if (newPasswords.length > 0) {
        console.log(`These people choose a new password first: ${newPasswords.join(', ')}`)
      }
    } finally {
      await source.close()
    }
  } finally {
    letGo()
    await target.end()
    await rm(home, { recursive: true, force: true })
  }
}

move().catch((error: Error) => {
  console.error(`The move stopped: ${error.message} Call it again to go on.`)
  process.exit(1)
})
