import { request } from 'node:http'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { WebSocket } from 'ws'
import { type RunningBackend, startBackend } from './startBackend.ts'

let backend: RunningBackend
const env = { PAGE_URL: 'https://equity.example.com', ALLOWED_ORIGINS: 'https://www.example.com' }
beforeAll(async () => {
  backend = await startBackend({ data: 'memory', port: 0, env })
})
afterAll(() => backend.close())

const foreign = 'https://evil.example'

/** Signs up as a browser does for the page at `origin`, which found the backend under the name `host`. */
const signUp = (origin: string, host?: string) =>
  new Promise<[number?, string?]>((done, fail) => {
    const { port } = new URL(backend.url)
    const body = JSON.stringify({
      email: `${Math.random()}@example.com`,
      password: 'correct horse',
    })
    const headers = {
      origin,
      host: host?.replace('PORT', port) ?? `127.0.0.1:${port}`,
      apikey: backend.anonKey,
      // Such a request needs no permission from us before a browser sends it.
      'content-type': 'text/plain',
    }
    const call = request(`${backend.url}/auth/v1/signup`, { method: 'POST', headers }, (answer) => {
      answer.resume()
      done([answer.statusCode, answer.headers['access-control-allow-origin']])
    })
    call.on('error', fail)
    call.end(body)
  })

it.each([
  ['a foreign page', foreign, undefined, 403],
  ['a page without an origin, as in a sandbox', 'null', undefined, 403],
  [
    'a foreign page that gave our address its own name',
    'http://evil.example:PORT',
    'evil.example:PORT',
    403,
  ],
  ['the development page', 'http://localhost:8080', undefined, 200],
  ['a desktop window', 'sharewick://desktop', undefined, 200],
  ['the page on the network', 'http://192.168.1.5:PORT', '192.168.1.5:PORT', 200],
  ['the public page', 'https://equity.example.com', 'equity.example.com', 200],
  ['a page that the settings name', 'https://www.example.com', undefined, 200],
])('lets %s in or not', async (_who, page, host, status) => {
  const origin = page.replace('PORT', new URL(backend.url).port)
  expect(await signUp(origin, host)).toEqual([status, status === 200 ? origin : undefined])
})

it.each([
  ['/storage/v1/object/public/heraldo-assets/none.png', false],
  ['/functions/v1/letter?open=none', false],
  ['/storage/v1/object/heraldo-exports/none.csv', true],
])('answers a frame without an origin at %s or refuses it', async (path, isRefused) => {
  const answer = await fetch(`${backend.url}${path}`, { headers: { origin: 'null' } })
  expect(answer.status === 403).toBe(isRefused)
})

it('opens no socket for a foreign page', async () => {
  const address = `${backend.url.replace('http', 'ws')}/realtime/v1/websocket?apikey=${backend.anonKey}`
  const socket = new WebSocket(address, { origin: foreign })
  const refusal = new Promise((done) => socket.once('error', ({ message }) => done(message)))
  expect(await refusal).toMatch('403')
})
