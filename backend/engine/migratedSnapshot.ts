import { createHash, randomUUID } from 'node:crypto'
import { existsSync, globSync } from 'node:fs'
import { mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { migrate } from './migrate.ts'
import { openEngine } from './openEngine.ts'

const root = join(import.meta.dirname, '../..')
const cache = join(root, '.cache')
/** What the migrated database is made from, and known by. */
export const snapshotSources = [
  'supabase/migrations/*.sql',
  'backend/**/*.sql',
  'backend/engine/snapshot.ts',
  'package-lock.json',
]

/** Where the migrated database is kept, under a name that changes with the scripts that make it. */
async function snapshotFile(): Promise<string> {
  const fingerprint = createHash('sha256')
  for (const file of globSync(snapshotSources, { cwd: root }).sort()) {
    fingerprint.update(await readFile(join(root, file)))
  }
  return join(cache, `migrated-${fingerprint.digest('hex').slice(0, 16)}.db`)
}

/** The migrated database as a file, if the build or a test has made it. */
export async function findMigratedSnapshot(): Promise<string | undefined> {
  const file = await snapshotFile()
  return existsSync(file) ? file : undefined
}

/** A file with the migrated database: opening it takes a moment, making a new one several seconds. */
export async function migratedSnapshot(): Promise<string> {
  const file = await snapshotFile()
  if (existsSync(file)) return file

  const engine = await openEngine()
  await migrate(engine, join(root, 'supabase/migrations'))
  const contents = await engine.dump()
  await engine.close()
  await mkdir(cache, { recursive: true })
  const outdated = globSync('migrated-*.db', { cwd: cache })
  // Several processes may get here at once: each writes its own, and the last one stays.
  const own = `${file}.${randomUUID()}`
  await writeFile(own, contents)
  await rename(own, file)
  for (const name of outdated) {
    if (join(cache, name) !== file) await rm(join(cache, name), { force: true })
  }
  return file
}
