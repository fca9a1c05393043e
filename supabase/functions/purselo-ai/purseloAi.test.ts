import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'
import { openModelServer } from '../../../tests/ground/modelServer.ts'

const breakdown = { sector_momentum: 20, stage_fit: 18.4, valuation_signals: 9, deal_quality: 25 }

let backend: TestBackend
let model: Awaited<ReturnType<typeof openModelServer>>
let ann: TestUser
let vic: TestUser
let workspaceId: string

beforeAll(async () => {
  model = await openModelServer({
    // One after the other, as they are asked for.
    'Acme Seed': [
      { text: JSON.stringify({ breakdown, reasoning: 'A strong team.' }) },
      { text: JSON.stringify({ text: '# Summary' }) },
    ],
  })
  backend = await openTestBackend({ AI_BASE_URL: model.url, AI_MODEL: 'small' })
  ann = await backend.user('ann')
  vic = await backend.user('vic')
  workspaceId = await backend.workspace(ann, [[vic, 'viewer']])
})
afterAll(async () => {
  model.close()
  await backend.close()
})

const ask = async ({ client }: TestUser, action: string) => {
  const body = { workspaceId, action, deal: { title: 'Acme Seed', checkSize: 2e6 } }
  const { data, error } = await client.functions.invoke('purselo-ai', { body })
  return error ? error.context.status : data
}

it('adds up the points of a score, drafts a memo, and does neither for a viewer', async () => {
  expect(await ask(ann, 'score')).toEqual({ score: 72, breakdown, reasoning: 'A strong team.' })
  expect(await ask(ann, 'memo')).toEqual({ text: '# Summary' })
  expect(await ask(vic, 'score')).toBe(403)
})
