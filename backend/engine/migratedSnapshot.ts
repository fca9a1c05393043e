import { createHash, randomUUID } from 'node:crypto'
import { existsSync, globSync } from 'node:fs'
import { mkdir, readFile, rename, rm, stat, utimes, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { migrate, migrationsIn } from './migrate.ts'
import { openEngine } from './openEngine.ts'

const root = join(import.meta.dirname, '../..')
const cache = join(root, '.cache')
const migrations = join(root, 'supabase/migrations')

/** What a database is made from before its first migration. */
const baseSources = ['backend/**/*.sql', 'backend/engine/snapshot.ts', 'package-lock.json']
/** What the migrated database is made from, and known by. */
export const snapshotSources = ['supabase/migrations/*.sql', ...baseSources]

/** The one that is used, and those with which a migration that is still being written begins. */
const keptSnapshots = 3

/**
 * Where the database is kept as it is after each of these migrations. The name tells the text of all that it has been
 * through, so that an edited migration leads to another one.
 */
async function snapshotFiles(files: readonly string[]): Promise<string[]> {
  const sources = globSync(baseSources, { cwd: root }).sort()
  const read = (file: string) => readFile(join(root, file))
  const base = createHash('sha256')
  for (const source of await Promise.all(sources.map(read))) base.update(source)
  let history = base.digest('hex')
  const scripts = await Promise.all(files.map((file) => readFile(join(migrations, file))))
  return files.map((file, index) => {
    const next = createHash('sha256')
      .update(`${history} ${file}\n`)
      .update(scripts[index] ?? '')
    history = next.digest('hex')
    return join(cache, `migrated-${history.slice(0, 16)}.db`)
  })
}

/** The migrated database as a file, if the build or a test has made it. */
export async function findMigratedSnapshot(): Promise<string | undefined> {
  const file = (await snapshotFiles(await migrationsIn(migrations))).at(-1)
  return file && existsSync(file) ? file : undefined
}

/**
 * A file with the database as these migrations make it, or all of them: opening it takes a moment. One that is not
 * there yet begins with the latest that has been through the same ones so far.
 */
export async function migratedSnapshot(files?: readonly string[]): Promise<string> {
  const wanted = files ?? (await migrationsIn(migrations))
  const known = await snapshotFiles(wanted)
  const file = known.at(-1)!
  const nearest = known.findLast((each) => existsSync(each))
  if (nearest) await utimes(nearest, new Date(), new Date())
  if (nearest === file) return file

  const engine = await openEngine({ snapshot: nearest })
  await migrate(engine, migrations, wanted)
  const contents = await engine.dump()
  await engine.close()
  await mkdir(cache, { recursive: true })
  // Several processes may get here at once: each writes its own, and the last one stays.
  const own = `${file}.${randomUUID()}`
  await writeFile(own, contents)
  await rename(own, file)
  await dropUnused(file)
  return file
}

/** All but the latest. Tests that move the clock on leave files that look newer than this one. */
async function dropUnused(latest: string): Promise<void> {
  const files = globSync('migrated-*.db', { cwd: cache })
    .map((name) => join(cache, name))
    .filter((file) => file !== latest)
  const used = await Promise.all(
    files.map(async (file) => ({ file, at: (await stat(file).catch(() => undefined))?.mtimeMs })),
  )
  const newestFirst = used.sort((a, b) => (b.at ?? 0) - (a.at ?? 0))
  for (const { file } of newestFirst.slice(keptSnapshots - 1)) await rm(file, { force: true })
}
