import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'
import { openModelServer } from '../../../tests/ground/modelServer.ts'

const held = 'A clause excuses only what it names.'
const answers = {
  claims: [
    { text: 'Only named events excuse.', sources: [{ id: 'S2', quote: held }] },
    {
      text: 'A storm always excuses.',
      sources: [{ id: 'S2', quote: 'Storms excuse everything.' }],
    },
    {
      text: 'So it was held in Varghese v. China Southern Airlines.',
      sources: [{ id: 'S2', quote: held }],
    },
  ],
  unverified: [{ name: 'Mata v. Avianca', why: 'About invented decisions' }],
}
const findings = [
  { number: 1, status: 'compliant', details: 'The law of Norway.', quote: 'Norway’s law applies' },
  { number: 2, status: 'compliant', details: 'A court in Oslo.', quote: 'Courts of Oslo decide' },
]

let backend: TestBackend
let model: Awaited<ReturnType<typeof openModelServer>>
let ann: TestUser
let vic: TestUser
let workspaceId: string

beforeAll(async () => {
  model = await openModelServer({
    'Does a storm': { text: JSON.stringify(answers) },
    'Governing law': { text: JSON.stringify({ findings }) },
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

const ask = async ({ client }: TestUser, body: object) => {
  const { data, error } = await client.functions.invoke('juriva-ai', {
    body: { workspaceId, ...body },
  })
  return error ? error.context.status : data
}

async function writePaper(client: string, words: string) {
  const { data: matter } = await ann.client
    .rpc('juriva_open_matter', {
      p_matter: { workspace_id: workspaceId, title: `Case of ${client}` },
      p_parties: [{ name: client, role: 'client' }] as never,
    })
    .throwOnError()
  const { data: paper } = await ann.client
    .from('juriva_documents')
    .insert({ workspace_id: workspaceId, matter_id: matter!.id, title: `Paper of ${client}` })
    .select()
    .single()
    .throwOnError()
  const paragraph = { type: 'paragraph', content: [{ type: 'text', text: words }] }
  await ann.client
    .rpc('open_record_text', {
      p_table: 'juriva_documents',
      p_record_id: paper.id,
      p_content: { type: 'doc', content: [paragraph] },
    })
    .throwOnError()
  return { matterId: matter!.id, documentId: paper.id }
}

it('answers from sources that exist, and never passes off what the model made up', async () => {
  const own = await writePaper('Umbra', 'The storm took the roof.')
  await writePaper('Borealis', 'We hid the survey.')
  const data = { case_name: 'Kel Kim v. Central Markets', citation: '70 N.Y.2d 900', summary: held }
  const entry = { workspace_id: workspaceId, kind: 'precedent', data }
  await ann.client.from('juriva_entries').insert(entry).throwOnError()

  const question = { question: 'Does a storm excuse a late delivery?', matterId: own.matterId }
  const answer = await ask(ann, { action: 'research', ...question })
  expect(answer.claims.map(({ text }: { text: string }) => text)).toEqual([
    'Only named events excuse.',
  ])
  expect(JSON.stringify(answer.unverified)).toMatch(/Mata v. Avianca.*Varghese v. China Southern/)
  const told = JSON.stringify(model.asked)
  expect(told).toContain('took the roof')
  expect(told).not.toMatch(/Borealis|hid the survey/)

  const log = await ann.client.from('history').select('event, actor_name, details')
  expect(log.data).toContainEqual({
    event: 'researched',
    actor_name: 'ann',
    details: { message: question.question },
  })

  const found = await ask(ann, { action: 'search', ...question })
  expect(found.found[0]).toMatchObject({ kind: 'document', quote: 'The storm took the roof.' })
  expect(await ask(vic, { action: 'search', ...question })).toBe(403)
})

it('takes nothing for met that the document doesn’t say', async () => {
  const { documentId } = await writePaper('Nord', 'Norway’s law applies to this contract.')
  const requirements = ['Governing law', 'Court'].map((requirement) => ({
    requirement,
    category: 'Core Terms',
    severity: 'high',
  }))
  await ask(ann, { action: 'check', documentId, requirements })
  const found = async () =>
    (await ann.client.from('juriva_findings').select().order('position')).data!
  expect(await found()).toMatchObject([
    { status: 'compliant', quote: 'Norway’s law applies' },
    { status: 'warning', quote: null },
  ])

  // A new reading that is broken off after its first step loses nothing; one that ends drops what nobody asks for now.
  await ask(ann, { action: 'check', documentId, requirements: [] })
  expect(await found()).toHaveLength(2)
  const last = { requirements: [], readFor: ['Governing law'] }
  await ask(ann, { action: 'check', documentId, ...last })
  expect(await found()).toMatchObject([{ requirement: 'Governing law' }])
})
