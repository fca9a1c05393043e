/** A process for the test of a full disk: reads there what was written last, and has not been read yet. */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { holdFolder } from './holdFolder.ts'
import { openEngine } from './openEngine.ts'

const [, , disk = '', snapshot] = process.argv
const service = { role: 'service_role' } as const
const engine = await openEngine({ folder: join(disk, 'database'), snapshot })
await engine.asOwner((db) =>
  db.exec('create table fresh (n int, note text); grant all on fresh to service_role'),
)
// More than the log has room for, which a checkpoint empties each time.
for (let i = 0; i < 10; i += 1) {
  await engine.asOwner((db) =>
    db.exec(`insert into fresh select n, repeat('x', 1000) from generate_series(1, 9000) n`),
  )
  await engine.asOwner((db) => db.exec('checkpoint'))
}
try {
  for (;;) writeFileSync(join(disk, 'filler'), Buffer.alloc(4096), { flag: 'a' })
} catch {}
// A full disk doesn't look like a folder in use.
holdFolder(join(disk, 'other'))()
const count = engine.statement(service, 'select count(*) from fresh', [], { readOnly: true })
console.log(JSON.stringify((await count).rows))
await engine.close()
