/**
 * Says which functions of `supabase/schemas/` no migration has brought to the database yet, and where the core names what
 * belongs to an app.
 */
import { globSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { migratedSnapshot } from '../backend/engine/migratedSnapshot.ts'
import { openEngine } from '../backend/engine/openEngine.ts'
import { bringFunctions, functionFiles } from './databaseFunctions.ts'
import { whenChanged } from './whenChanged.ts'

const schemas = join(import.meta.dirname, '../supabase/schemas')

/** How the tables of an app begin that don't bear its name. */
const otherNames = ['ledgra_', 'page', 'database', 'notion_']
/** The addresses to which no app may write. Marketing shows them, and gave the list its name. */
const shared = ['heraldo_suppressions']

async function namesOfApps(): Promise<string[]> {
  const apps = globSync('*/', { cwd: schemas }).map((folder) => basename(folder))
  const names = [...apps.filter((app) => app !== 'core').map((app) => `${app}_`), ...otherNames]
  const ofApp = new RegExp(`\\bpublic\\.((?:${names.join('|')})\\w*)`, 'g')
  const files = globSync('core/*.sql', { cwd: schemas }).sort()
  const found = await Promise.all(
    files.map(async (file) =>
      [...(await readFile(join(schemas, file), 'utf8')).matchAll(ofApp)]
        .filter(([, name]) => !shared.includes(name!))
        .map(([, name]) => `${file}: ${name}`),
    ),
  )
  return [...new Set(found.flat())]
}

await whenChanged(
  'functions',
  {
    sources: [
      functionFiles,
      'src/lib/settingDefaults.ts',
      'src/lib/{ledger,equity}/*.ts',
      'supabase/migrations/*.sql',
      'scripts/*unctions.ts',
    ],
    result: 'supabase/schemas',
  },
  async () => {
    const ofApps = await namesOfApps()
    if (ofApps.length > 0) {
      console.error(
        `The core knows no apps, and names what is theirs:\n  ${ofApps.join('\n  ')}\n` +
          'Move the function to its app, or let apps answer by a row: see supabase/schemas/core/questions.sql.',
      )
      process.exit(1)
    }
    const engine = await openEngine({ snapshot: await migratedSnapshot() })
    const { changed, dropped } = await engine.asOwner(bringFunctions).finally(() => engine.close())
    const waiting = [...changed, ...dropped.map((signature) => `${signature} (gone)`)]
    if (waiting.length === 0) return
    console.error(
      `No migration has caught up with these functions of supabase/schemas/:\n  ${waiting.join('\n  ')}\n` +
        'Write it with: npm run migration <name>',
    )
    process.exit(1)
  },
)
