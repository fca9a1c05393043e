import { execFile, spawn } from 'node:child_process'
import { mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { createClient } from '@supabase/supabase-js'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { type RunningBackend, startBackend, startOrJoinBackend } from './startBackend.ts'

let data: string
let page: string
let backend: RunningBackend
const log = vi.fn()
beforeAll(async () => {
  data = await mkdtemp(join(tmpdir(), 'data-'))
  page = await mkdtemp(join(tmpdir(), 'page-'))
  await writeFile(join(page, 'index.html'), '<html><head><title>Page</title></head></html>')
  await writeFile(join(page, 'logo.svg'), '<svg/>')
  backend = await startBackend({ data, page, port: 0, env: {}, log })
})
afterAll(async () => {
  await backend.close()
  await Promise.all([data, page].map((folder) => rm(folder, { recursive: true })))
})

const main = join(import.meta.dirname, 'main.ts')
const person = { email: 'ann@example.com', password: 'correct horse' }

it('runs functions and due work by itself', async () => {
  const client = createClient(backend.url, backend.anonKey)
  expect((await client.auth.signUp(person)).error).toBeNull()
  const { data: answer } = await client.functions.invoke('send-welcome-email')
  expect(answer).toEqual({ scheduled: true })
  await vi.waitFor(
    async () =>
      expect(log).toHaveBeenCalledWith(
        'Mail to ann@example.com: Welcome to Orvane',
        // Where to read it, and none of its links: they sign people in.
        { file: expect.stringContaining(join(data, 'mail')) },
      ),
    10_000,
  )
  const letters = (await readdir(join(data, 'mail'))).filter((name) => name.endsWith('.html'))
  expect(letters).toHaveLength(1)
  expect(await readFile(join(data, 'mail', letters[0]!), 'utf8')).toContain(backend.url)
})

it('keeps its secrets to the owner', async () => {
  for (const name of ['settings.env', 'backend.json']) {
    expect((await stat(join(data, name))).mode & 0o77).toBe(0)
  }
  expect(await readFile(join(data, 'backend.json'), 'utf8')).not.toContain(backend.serviceKey)
})

it('is joined, never doubled, on the same folder', async () => {
  const joined = await startOrJoinBackend({ data })
  expect(joined).toMatchObject({ url: backend.url, anonKey: backend.anonKey })
  await joined.close()
  expect((await fetch(`${backend.url}/health`)).ok).toBe(true)

  const second = await promisify(execFile)(process.execPath, [main, '--data', data]).catch((e) => e)
  expect(second.code).toBe(1)
  expect(second.stderr).toMatch(/^The data folder .* is in use .*\n$/)
})

it('serves the page with its settings, and nothing beside it', async () => {
  const get = async (path: string) => {
    const response = await fetch(backend.url + path)
    return [response.status, response.headers.get('content-type'), await response.text()]
  }
  const shown = [200, 'text/html; charset=utf-8', expect.stringContaining(backend.anonKey)]
  expect(await get('/')).toEqual(shown)
  expect(await get('/sharewick/learn/x')).toEqual(shown)
  expect(await get('/%2e%2e%2f%2e%2e%2fetc%2fpasswd')).toEqual(shown)
  expect(await get('/%')).toEqual(shown)
  expect(await get('/logo.svg')).toEqual([200, 'image/svg+xml; charset=utf-8', '<svg/>'])
  expect((await get('/assets/gone.js'))[0]).toBe(404)
  expect((await get('/rest/v1/nothing'))[0]).toBe(404)
})

it('starts from the command line, finds everything again, and stops when asked', async () => {
  // What is being done while it stops is taken up by the next start.
  const begun = { kind: 'begun', status: 'running', due_at: new Date(Date.now() + 600_000) }
  const before = createClient(backend.url, backend.serviceKey!)
  expect((await before.from('due_work').insert(begun)).error).toBeNull()
  await backend.close()
  const child = spawn(process.execPath, [main, '--data', data, '--print-keys'])
  const line = await new Promise<string>((done) =>
    child.stdout.once('data', (text) => done(`${text}`)),
  )
  const { url, anonKey, serviceKey } = JSON.parse(line)
  expect({ url, anonKey, serviceKey }).toEqual({
    url: backend.url,
    anonKey: backend.anonKey,
    serviceKey: backend.serviceKey,
  })
  const { error } = await createClient(url, anonKey).auth.signInWithPassword(person)
  expect(error).toBeNull()
  const work = createClient(url, serviceKey).from('due_work').select('last_error')
  await vi.waitFor(
    async () => expect((await work.eq('kind', 'begun').single()).data?.last_error).toBeTruthy(),
    10_000,
  )

  const code = new Promise((done) => child.once('exit', done))
  child.kill('SIGTERM')
  expect(await code).toBe(0)
}, 60_000)
