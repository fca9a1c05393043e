import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { answerPageRequest } from './pageFiles.ts'

let root: string
beforeAll(async () => {
  root = await mkdtemp(join(tmpdir(), 'page-'))
  await mkdir(join(root, 'dist/assets'), { recursive: true })
  await writeFile(join(root, 'dist/index.html'), '<head></head>entry')
  await writeFile(join(root, 'dist/assets/a b.js'), 'script')
  await writeFile(join(root, 'secret.txt'), 'secret')
  await mkdir(join(root, 'dist-old'))
  await writeFile(join(root, 'dist-old/secret.txt'), 'secret')
})
afterAll(() => rm(root, { recursive: true }))

test.each([
  ['/assets/a%20b.js', 200, 'text/javascript', 'script'],
  ['/', 200, 'text/html', 'entry'],
  ['/sharewick/captable', 200, 'text/html', 'entry'],
  ['/assets', 200, 'text/html', 'entry'],
  ['/..%2Fsecret.txt', 200, 'text/html', 'entry'],
  ['/..%2Fdist-old%2Fsecret.txt', 200, 'text/html', 'entry'],
  ['/%E0%A4%A', 400, 'text/plain', 'cannot be read'],
])('%s is answered with %i and %s', async (path, status, type, content) => {
  const answer = await answerPageRequest(join(root, 'dist'), `sharewick://desktop${path}`)
  expect(answer.status).toBe(status)
  expect(answer.headers.get('content-type')).toContain(type)
  expect(await answer.text()).toContain(content)
})

test('the page learns its settings without being able to break out of the script', async () => {
  const settings = Promise.resolve({ anonKey: '</script>$&' })
  const answer = await answerPageRequest(join(root, 'dist'), 'sharewick://desktop/', settings)
  expect(await answer.text()).toBe(
    '<head><script>__SHAREWICK__={"anonKey":"\\u003c/script>$&"}</script></head>entry',
  )
})

test('a page whose backend is slow to start says so instead of staying empty', async () => {
  const slow = new Promise<object>(() => {})
  const answer = await answerPageRequest(join(root, 'dist'), 'sharewick://desktop/', slow)
  expect(await answer.text()).toContain('Preparing your workspace')
})
