/**
 * Says which functions of `supabase/schemas/` no migration has brought to the database yet, and where the core names what
 * belongs to an app.
 */
import { migratedSnapshot } from '../backend/engine/migratedSnapshot.ts'
import { openEngine } from '../backend/engine/openEngine.ts'
import { namesOfApps } from './coreFunctions.ts'
import { bringFunctions, functionFiles } from './databaseFunctions.ts'
import { whenChanged } from './whenChanged.ts'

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
        `The core's functions know no apps, and name what is theirs:\n  ${ofApps.join('\n  ')}\n` +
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
