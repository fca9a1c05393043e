import { fork } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openEngine } from './openEngine.ts'

let folder: string
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'engine-'))
})
afterAll(() => rm(folder, { recursive: true }))

it('keeps every confirmed write when it is killed in the middle of writing', async () => {
  const writer = fork(join(import.meta.dirname, 'writeUntilKilled.ts'), [folder], {
    stdio: 'ignore',
  })
  let confirmed = 0
  await new Promise<void>((ended) => {
    writer.on('message', (count: number) => {
      confirmed = count
      if (count === 300) writer.kill('SIGKILL')
    })
    writer.on('exit', () => ended())
  })
  const engine = await openEngine({ folder })
  const { rows } = await engine.asOwner((db) =>
    db.query<{ count: number }>('select count(*)::int as count from written'),
  )
  await engine.close()
  expect(confirmed).toBeGreaterThanOrEqual(300)
  expect(rows[0]?.count).toBeGreaterThanOrEqual(confirmed)
})

it('ends a statement that takes too long, and goes on with the work that waits', async () => {
  const engine = await openEngine({ folder, statementLimit: 1000 })
  const service = { role: 'service_role' } as const
  await engine.asOwner((db) =>
    db.exec('create table kept (n int); grant all on kept to service_role'),
  )
  await engine.as(service, (db) => db.query('insert into kept values (1)'))
  const endless = engine.as(service, (db) =>
    db.query('select count(*) from generate_series(1, 100000000000)'),
  )
  const waiting = engine.as(service, (db) => db.query('select n from kept'))
  await expect(endless).rejects.toMatchObject({ code: '57014' })
  expect((await waiting).rows).toEqual([{ n: 1 }])
  await engine.close()
})

it('undoes all of a unit of work that fails', async () => {
  const engine = await openEngine({ folder })
  const half = engine.asOwner(async (db) => {
    await db.query('insert into kept values (2)')
    await db.query('insert into kept values ($1)', ['no number'])
  })
  await expect(half).rejects.toThrow()
  expect((await engine.asOwner((db) => db.query('select n from kept'))).rows).toEqual([{ n: 1 }])
  await engine.close()
})
