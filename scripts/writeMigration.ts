/**
 * Writes the functions that changed in `supabase/schemas/` into a migration:
 *
 *     npm run migration <name>
 *
 * What else the migration does is written into it by hand: tables above the functions, and what needs the
 * functions, like triggers and row rules, below them. Called again, it writes the functions anew, and moves the
 * file behind those that came meanwhile.
 */
import { spawnSync } from 'node:child_process'
import { readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { migrationsIn } from '../backend/engine/migrate.ts'
import { migratedSnapshot } from '../backend/engine/migratedSnapshot.ts'
import { openEngine } from '../backend/engine/openEngine.ts'
import { bringFunctions } from './databaseFunctions.ts'

const folder = join(import.meta.dirname, '../supabase/migrations')
const first =
  '-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.\n'
const last = '-- End of the functions.\n'

const name = process.argv[2]
if (!name || !/^[a-z][a-z0-9_]*$/.test(name)) {
  console.error('Name the migration: npm run migration <name>, in small letters, digits and "_".')
  process.exit(2)
}

const files = await migrationsIn(folder)
const own = files.findLast((file) => file.replace(/^\d+_/, '') === `${name}.sql`)
if (own && isOnMain(own)) {
  console.error(`${own} is on main, and people's data has been through it. Take another name.`)
  process.exit(2)
}
const others = files.filter((file) => file !== own)
const newest = Number.parseInt(others.at(-1) ?? '0', 10)
const version = own && Number.parseInt(own, 10) > newest ? Number.parseInt(own, 10) : newest + 100

const written = own ? await readFile(join(folder, own), 'utf8') : ''
const start = written.indexOf(first)
const end = written.indexOf(last)
const above = start < 0 ? written : written.slice(0, start)
const below = start < 0 ? '' : written.slice(end + last.length)

const engine = await openEngine({ snapshot: await migratedSnapshot(others) })
try {
  const functions = await engine.asOwner(async (db) => {
    await db.exec(`savepoint untouched; ${above}`)
    const { dropped, statements } = await bringFunctions(db)
    await db.exec('rollback to savepoint untouched')
    return [...dropped.map((signature) => `drop function ${signature}`), ...statements]
  })
  const section =
    functions.length === 0
      ? ''
      : `${first}set check_function_bodies = off;\n${functions.map((sql) => `${sql};\n`).join('\n')}set check_function_bodies = on;\n${last}`
  await engine.asOwner((db) => db.exec(above + section + below))
  const file = `${version}_${name}.sql`
  if (own && own !== file) await rm(join(folder, own))
  await writeFile(join(folder, file), above + section + below)
  console.log(`supabase/migrations/${file}: ${functions.length} statements for functions.`)
} finally {
  await engine.close()
}

function isOnMain(file: string) {
  return spawnSync('git', ['cat-file', '-e', `main:supabase/migrations/${file}`]).status === 0
}
