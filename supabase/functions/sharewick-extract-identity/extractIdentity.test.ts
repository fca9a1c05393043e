import { serve } from '@hono/node-server'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
let asked: { messages: { content: unknown }[] }
let model: ReturnType<typeof serve>

/** A service that reads the same term sheet in everything. */
const answer = {
  doc_kind: 'term_sheet',
  confidence: 'high',
  round: { name: 'Series A', raised_amount: 5_000_000, round_date: null },
}

beforeAll(async () => {
  const port = await new Promise<number>((listening) => {
    const fetch = async (request: Request) => {
      asked = await request.json()
      return Response.json({ choices: [{ message: { content: JSON.stringify(answer) } }] })
    }
    model = serve({ fetch, port: 0, hostname: '127.0.0.1' }, (info) => listening(info.port))
  })
  backend = await openTestBackend({ AI_BASE_URL: `http://127.0.0.1:${port}`, AI_MODEL: 'small' })
  ann = await backend.user('ann')
})
afterAll(async () => {
  model.close()
  await backend.close()
})

const extract = (client: TestUser['client'], body: object) =>
  client.functions.invoke('sharewick-extract-identity', { body })

it('reads pasted text and scanned files for people who are signed in', async () => {
  expect((await extract(ann.client, { text: ' Series A: 5m ' })).data).toEqual(answer)
  expect(asked.messages.at(-1)?.content).toBe('Series A: 5m')

  const photo = { fileBase64: 'AAAA', mimeType: 'image/jpeg', fileName: 'sheet.jpg' }
  expect((await extract(ann.client, photo)).data).toEqual(answer)
  expect(asked.messages.at(-1)?.content).toContainEqual({
    type: 'image_url',
    image_url: { url: 'data:image/jpeg;base64,AAAA' },
  })
  expect((await extract(backend.client(), photo)).error.context.status).toBe(401)
  expect((await extract(ann.client, { text: ' ' })).error.context.status).toBe(400)
})
