import { createHash, randomUUID } from 'node:crypto'
import { existsSync, globSync } from 'node:fs'
import { mkdir, readFile, rename, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { migrate } from '../../backend/engine/migrate.ts'
import { openEngine } from '../../backend/engine/openEngine.ts'

const root = join(import.meta.dirname, '../..')

/** A file with the migrated database, so that a test starts from it in a moment. Made anew when a script changes. */
export async function migratedSnapshot(): Promise<string> {
  const fingerprint = createHash('sha256')
  const scripts = globSync(
    [
      'supabase/migrations/*.sql',
      'backend/**/*.sql',
      'backend/engine/snapshot.ts',
      'package-lock.json',
    ],
    {
      cwd: root,
    },
  )
  for (const file of scripts.sort()) fingerprint.update(await readFile(join(root, file)))
  const file = join(root, '.cache', `migrated-${fingerprint.digest('hex').slice(0, 16)}.db`)
  if (existsSync(file)) return file

  const engine = await openEngine()
  await migrate(engine, join(root, 'supabase/migrations'))
  const contents = await engine.dump()
  await engine.close()
  await mkdir(join(root, '.cache'), { recursive: true })
  // Several test files may get here at once: each writes its own, and the last one stays.
  const own = `${file}.${randomUUID()}`
  await writeFile(own, contents)
  await rename(own, file)
  return file
}
