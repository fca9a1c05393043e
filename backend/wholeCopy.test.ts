import { execFile } from 'node:child_process'
import { appendFile, mkdtemp, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { createClient } from '@supabase/supabase-js'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { migratedSnapshot } from './engine/migratedSnapshot.ts'
import { noteMoved } from './folderNotes.ts'
import { type RunningBackend, startBackend } from './startBackend.ts'

let home: string
beforeAll(async () => {
  await migratedSnapshot()
  home = await mkdtemp(join(tmpdir(), 'copies-'))
})
afterAll(() => rm(home, { recursive: true, maxRetries: 5 }))

const start = (name: string) =>
  startBackend({ data: join(home, name), port: 0, env: {}, log: () => {} })
const clientOf = ({ url, serviceKey }: RunningBackend) =>
  createClient(url, serviceKey!, { auth: { persistSession: false } })
const backUp = (...args: string[]) =>
  promisify(execFile)(process.execPath, [
    join(import.meta.dirname, '../scripts/backup.ts'),
    ...args,
  ])

it('copies a folder whole while people work in it, and opens no half copy without a word', async () => {
  const backend = await start('own')
  const own = clientOf(backend)
  let written = 0
  let isOver = false
  const write = async () => {
    for (; !isOver; written += 1) {
      const name = String(written).padStart(6, '0')
      const file = await own.storage.from('orvane-hub').upload(name, name)
      const row = await own.from('due_work').insert({ kind: name, due_at: '2100-01-01' })
      if (file.error || row.error) throw file.error ?? row.error
      // What is replaced or deleted meanwhile must not be missed by the copy.
      if (written > 20)
        await own.storage.from('orvane-hub').remove([String(written - 20).padStart(6, '0')])
    }
  }
  const writing = write()
  while (written < 40) await new Promise((done) => setTimeout(done, 20))
  const before = written
  await backUp(join(home, 'copy'), '--data', join(home, 'own'))
  // What any other program would bring along from a folder that is open.
  const note = await readFile(join(home, 'own/open'))
  isOver = true
  await writing
  expect(written).toBeGreaterThan(before)
  await backend.close()

  await writeFile(join(home, 'copy/open'), note)
  await expect(start('copy')).rejects.toThrow('records may be missing')
  const opened = await start('copy')
  const copy = clientOf(opened)
  const { count } = await copy
    .from('due_work')
    .select('*', { count: 'exact', head: true })
    .gte('due_at', '2100-01-01')
  expect(count).toBeGreaterThanOrEqual(before)
  const { data: files } = await copy.storage.from('orvane-hub').list()
  expect(files!.length).toBeGreaterThanOrEqual(20)
  for (const { name } of files!) {
    const { data } = await copy.storage.from('orvane-hub').download(name)
    expect(await data?.text()).toBe(name)
  }
  await opened.close()
}, 120_000)

it('copies a folder that nobody has open, never over another copy, and lets copies rest', async () => {
  const args = [join(home, 'second'), '--data', join(home, 'own')]
  const page = 'https://equity.example.com'
  await appendFile(join(home, 'own/settings.env'), `PAGE_URL=${page}\n`)
  await backUp(...args)
  await expect(backUp(...args)).rejects.toMatchObject({
    stderr: expect.stringContaining('holds something already'),
  })

  const due = { kind: 'trial', due_at: '2020-01-01' }
  const tried = async (name: string, patience: number) => {
    const opened = await start(name)
    const work = clientOf(opened).from('due_work')
    await work.insert(due).throwOnError()
    const isDone = async () =>
      (await work.select().match({ kind: 'trial' })).data!.some(
        ({ status, attempts }) => status !== 'waiting' || attempts > 0,
      )
    for (const end = Date.now() + patience; Date.now() < end && !(await isDone()); ) {
      await new Promise((done) => setTimeout(done, 100))
    }
    const answer = { isDone: await isDone(), leadsTo: opened.publicUrl }
    await opened.close()
    return answer
  }
  // Whoever looks into a copy must not send again what went out since. In the place of the lost one, it goes on.
  expect(await tried('second', 1500)).toEqual({
    isDone: false,
    leadsTo: expect.stringMatching('127.0.0.1'),
  })
  await rename(join(home, 'own'), join(home, 'lost'))
  await rename(join(home, 'second'), join(home, 'own'))
  expect(await tried('own', 20_000)).toEqual({ isDone: true, leadsTo: page })
}, 120_000)

it('says where everything went when a folder is opened after a move', async () => {
  await noteMoved(join(home, 'own'), 'https://equity.example.com')
  await expect(start('own')).rejects.toThrow('moved to https://equity.example.com on')
})
