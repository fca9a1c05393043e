/** A process for the test of a full disk: fills it, tries to read and write, and makes room again. */
import { rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { openEngine } from './openEngine.ts'

const [, , disk = '', snapshot] = process.argv
const folder = join(disk, 'database')
const service = { role: 'service_role' } as const
const seen: unknown[] = []
const note = async (work: Promise<{ rows: unknown[] }>) =>
  seen.push(
    await work.then(
      ({ rows }) => rows,
      ({ code }) => code,
    ),
  )
const attempt = async (engine: Awaited<ReturnType<typeof openEngine>>) => {
  // The log grows by more than a file of its own holds.
  for (let i = 0; i < 10; i += 1) {
    await engine
      .asOwner((db) => db.query(`select pg_logical_emit_message(true, '', repeat('x', 2000000))`))
      .catch(() => {})
  }
  await note(engine.statement(service, 'insert into kept values (2)'))
  await note(engine.as(service, (db) => db.query('insert into kept values (3)')))
  await note(engine.statement(service, 'select n from kept', [], { readOnly: true }))
}

const engine = await openEngine({ folder, snapshot })
await engine.asOwner((db) =>
  db.exec(
    'create table kept (n int); insert into kept values (1); grant all on kept to service_role',
  ),
)
const filler = join(disk, 'filler')
const fill = () => {
  try {
    for (;;) writeFileSync(filler, Buffer.alloc(100_000), { flag: 'a' })
  } catch {}
}
fill()
await attempt(engine)
// A statement without end has the data opened again, which takes room too.
await engine.statement(service, 'select count(*) from generate_series(1, 1e12)').catch(() => {})
fill()
await attempt(engine)
rmSync(filler)
await note(engine.statement(service, 'insert into kept values (4)'))
await note(engine.statement(service, 'select n from kept', [], { readOnly: true }))
console.log(JSON.stringify(seen))
await engine.close()
