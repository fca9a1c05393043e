import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { type Engine, isDiskFull } from './engine.ts'
import { hostSchema } from './hostSchema.ts'

/** The migrations of a folder, in their order. */
export const migrationsIn = async (folder: string): Promise<string[]> =>
  (await readdir(folder)).filter((name) => name.endsWith('.sql')).sort()

/**
 * Renews the host's own schema, then applies what is new in the folder, in the order of the file
 * names, each file whole or not at all.
 */
export async function migrate(
  engine: Engine,
  folder: string,
  files?: readonly string[],
): Promise<string[]> {
  const own = await hostSchema()
  await engine
    .asOwner((db) =>
      db.exec(`
      ${own}
      create schema if not exists supabase_migrations;
      create table if not exists supabase_migrations.schema_migrations (version text primary key, name text);
    `),
    )
    .catch((error) => {
      // On a full disk people can still read, with what is there from the last start.
      if (!isDiskFull(error)) throw error
    })
  const done = await engine.asOwner((db) =>
    db.query<{ version: string }>('select version from supabase_migrations.schema_migrations'),
  )
  const known = new Set(done.rows.map((row) => row.version))
  const applied: string[] = []
  for (const file of files ?? (await migrationsIn(folder))) {
    const [, version, name] = /^(\d+)_(.+)\.sql$/.exec(file) ?? []
    // Two files of one version would pass for one, and the second would never run.
    if (applied.some((other) => other.startsWith(`${version}_`))) {
      throw new Error(`Migration ${file} has the version of another one`)
    }
    if (!version || known.has(version)) continue
    const sql = await readFile(join(folder, file), 'utf8')
    try {
      await engine.asOwner(async (db) => {
        await db.exec(sql)
        await db.query('insert into supabase_migrations.schema_migrations values ($1, $2)', [
          version,
          name,
        ])
      })
    } catch (cause) {
      throw new Error(`Migration ${file} failed: ${(cause as Error).message}`, { cause })
    }
    applied.push(file)
  }
  // The REST interface keeps what it knows of tables and functions until it is told otherwise.
  if (applied.length > 0) await engine.asOwner((db) => db.exec(`notify pgrst, 'reload schema'`))
  return applied
}
