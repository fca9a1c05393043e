import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend } from '../../../tests/ground/backend.ts'

/** In the place of the icon service, as its documentation describes it. */
const answers: Record<string, object> = {
  '/collections': { emoji: { name: 'Emoji', total: 3 } },
  '/collection?prefix=emoji': {
    uncategorized: ['cat'],
    categories: { Wild: ['cat', 'fox', '<x>'], Odd: 5 },
  },
  '/emoji.json?icons=cat,fox': {
    width: 36,
    height: 36,
    icons: { cat: { body: '<path d="M0 0"/>' } },
    not_found: ['fox'],
  },
}
const service = createServer((request, response) => {
  response.statusCode = answers[request.url ?? ''] ? 200 : 404
  response.end(JSON.stringify(answers[request.url ?? ''] ?? 404))
})

let backend: TestBackend
const env: Record<string, string> = {}
beforeAll(async () => {
  await new Promise<void>((done) => service.listen(0, '127.0.0.1', done))
  backend = await openTestBackend(env)
})
afterAll(async () => {
  await backend.close()
  service.close()
})

it('offers further icons where a service is set, and only there', async () => {
  const ann = await backend.user('ann')
  const ask = async (body: object) => {
    const { data, error } = await ann.client.functions.invoke('glyphen-further-icons', { body })
    return error ? (await error.context.json()).error : data
  }
  expect(await ask({ ask: 'collections' })).toEqual({ collections: [] })
  expect(await ask({ ask: 'names', prefix: 'emoji' })).toBe('not_set_up')
  env.ICON_SERVER = `http://127.0.0.1:${(service.address() as AddressInfo).port}/`
  expect(await ask({ ask: 'collections' })).toEqual({
    collections: [{ id: 'emoji', name: 'Emoji', count: 3 }],
  })
  expect(await ask({ ask: 'names', prefix: 'emoji' })).toEqual({ names: ['cat', 'fox'] })
  const { drawings } = await ask({ ask: 'drawings', prefix: 'emoji', names: ['cat', 'fox'] })
  expect(drawings).toEqual([
    { name: 'cat', svg: expect.stringMatching(/viewBox="0 0 36 36"><path d="M0 0"\/><\/svg>$/) },
  ])
  expect(await ask({ ask: 'names', prefix: '../collections' })).toBe('invalid_request')
  expect(await ask({ ask: 'names', prefix: 'none' })).toBe('service_unreachable')
})
