/** A process for the test of a full disk: reads there what was written last, and has not been read yet. */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { openEngine } from './openEngine.ts'

const [, , disk = '', snapshot] = process.argv
const service = { role: 'service_role' } as const
const engine = await openEngine({ folder: join(disk, 'database'), snapshot })
await engine.asOwner((db) =>
  db.exec(
    `create table fresh as select n from generate_series(1, 5000) n; grant all on fresh to service_role`,
  ),
)
try {
  for (;;) writeFileSync(join(disk, 'filler'), Buffer.alloc(4096), { flag: 'a' })
} catch {}
const count = engine.statement(service, 'select count(*) from fresh', [], { readOnly: true })
console.log(JSON.stringify((await count).rows))
process.exit()
