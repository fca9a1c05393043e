import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { FunctionHost } from '../host.ts'
import { outgoingFetch } from './outgoingFetch.ts'

const hostWith = (env: Record<string, string>): FunctionHost => ({
  env: (name) => env[name],
  fetch,
  sendMail: async () => false,
  finishLater: () => {},
})

it.each([
  'http://example.com/',
  'ftp://example.com/',
  'example.com',
  'https://localhost/',
  'https://127.0.0.1/',
  'https://2130706433/',
  'https://0x7f.1/',
  'https://10.1.2.3/',
  'https://169.254.169.254/latest/meta-data',
  'https://[::1]/',
  'https://[::ffff:10.0.0.1]/',
  'https://[::127.0.0.1]/',
  'https://[fec0::1]/',
  'https://[64:ff9b:1::7f00:1]/',
  'https://[fd00::1]/',
])('refuses %s', async (address) => {
  await expect(outgoingFetch(hostWith({}), address)).rejects.toMatchObject({
    code: 'address_unreachable',
    message: expect.stringContaining('public'),
  })
})

let local: string
const server = createServer((request, response) => {
  const { url, method, headers } = request
  if (url === '/loop') response.writeHead(302, { location: '/loop' }).end()
  else if (url === '/moved') response.writeHead(303, { location: '/echo' }).end()
  else if (url === '/away') {
    response.writeHead(307, { location: `${local.replace('127.0.0.1', 'localhost')}/echo` }).end()
  } else if (url === '/long') response.end('x'.repeat(2000))
  else if (url === '/echo') response.end(JSON.stringify({ method, key: headers.authorization }))
})
beforeAll(async () => {
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  local = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
afterAll(() => {
  server.closeAllConnections()
  server.close()
})

it('follows redirects with care and keeps its limits', async () => {
  const host = hostWith({ ALLOW_LOCAL_CALLS: 'true' })
  const call = (path: string) =>
    outgoingFetch(host, local + path, {
      method: 'POST',
      body: 'x',
      headers: { authorization: 'key' },
      timeLimit: 500,
      sizeLimit: 1000,
    })
  expect(await (await call('/echo')).json()).toEqual({ method: 'POST', key: 'key' })
  expect(await (await call('/moved')).json()).toEqual({ method: 'GET', key: 'key' })
  expect(await (await call('/away')).json()).toEqual({ method: 'POST' })
  await expect(call('/loop')).rejects.toThrow('redirects too often')
  await expect(call('/long')).rejects.toThrow('too long')
  await expect(call('/silent')).rejects.toThrow('took too long')
})
