/** Says which functions of `supabase/schemas/` no migration has brought to the database yet. */
import { migratedSnapshot } from '../backend/engine/migratedSnapshot.ts'
import { openEngine } from '../backend/engine/openEngine.ts'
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
