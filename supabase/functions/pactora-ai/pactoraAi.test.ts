import { afterAll, beforeAll, expect, it } from 'vitest'
import { writePdf } from '#lib/papers/writePdf.ts'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'
import { openModelServer } from '../../../tests/ground/modelServer.ts'

const review = { risk_score: 40, explanation: 'No end.', summary: 'A lease.', obligations: [] }
let backend: TestBackend
let model: Awaited<ReturnType<typeof openModelServer>>
let ann: TestUser
let ben: TestUser
let vic: TestUser
let workspaceId: string

beforeAll(async () => {
  model = await openModelServer({ 'rents the mill': { text: JSON.stringify(review) } })
  backend = await openTestBackend({ AI_BASE_URL: model.url, AI_MODEL: 'small' })
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  vic = await backend.user('vic')
  workspaceId = await backend.workspace(ann, [
    [ben, 'editor'],
    [vic, 'viewer'],
  ])
})
afterAll(async () => {
  model.close()
  await backend.close()
})

async function drawUp(p_contract: object, words?: string) {
  const { data } = await ann.client
    .rpc('pactora_draw_up', {
      p_contract: { workspace_id: workspaceId, ...p_contract },
      p_parties: [{ name: 'Umbra Ltd' }],
      ...(words && {
        p_content: {
          type: 'doc',
          content: [
            {
              type: 'paragraph',
              content: [
                { type: 'variable', attrs: { variableName: 'counterparty' } },
                { type: 'text', text: words },
              ],
            },
          ],
        },
      }),
    })
    .throwOnError()
  return (data as { id: string }).id
}

it('reads a contract as it will be signed, for those who may see it', async () => {
  const lease = await drawUp({ title: 'Lease', contract_type: 'lease' }, ' rents the mill.')
  const pay = await drawUp({ title: 'Fay', contract_type: 'employment' }, ' rents the mill.')
  const empty = await drawUp({ title: 'Blank' })
  const read = async ({ client }: TestUser, contractId: string) => {
    const { data, error } = await client.functions.invoke('pactora-ai', {
      body: { action: 'review_contract', workspaceId, payload: { contractId } },
    })
    return error ? error.context.status : data.result
  }
  expect(await read(ben, lease)).toEqual(review)
  expect(JSON.stringify(model.asked)).toContain('Umbra Ltd rents the mill.')
  expect(await read(ben, pay)).toBe(404)
  expect(await read(vic, lease)).toBe(403)
  expect(await read(ann, empty)).toBe(422)
  expect(model.asked).toHaveLength(1)
})

it('goes by the route for risky contracts until the text as it stands was found harmless', async () => {
  const steps = [{ approval_type: 'all', approver_ids: [ben.id] }]
  const chain = { workspace_id: workspaceId, name: 'Risky', trigger_rules: { min_risk_score: 50 } }
  await ann.client
    .from('pactora_approval_chains')
    .insert({ ...chain, steps })
    .throwOnError()
  const p_contract_id = await drawUp({ title: 'Mill' }, ' rents the mill.')
  const route = async () => (await ann.client.rpc('contract_route', { p_contract_id })).data
  expect(await route()).toMatchObject({ name: 'Risky' })

  const contracts = () => ann.client.from('pactora_contracts')
  const forged = { risk_score: 1, analyzed_at: new Date().toISOString() }
  const tries = [
    contracts().update(forged).eq('id', p_contract_id),
    contracts().insert({ workspace_id: workspaceId, title: 'Forged', ...forged }),
  ]
  for (const { error } of await Promise.all(tries)) expect(error?.code).toBe('42501')

  const body = {
    action: 'review_contract' as const,
    workspaceId,
    payload: { contractId: p_contract_id },
  }
  expect((await ann.client.functions.invoke('pactora-ai', { body })).error).toBeNull()
  const { data } = await contracts().select('risk_score').eq('id', p_contract_id).single()
  expect(data).toEqual({ risk_score: 40 })
  expect(await route()).toBeNull()

  const write = (text: string) => {
    const content = [{ type: 'paragraph', content: [{ type: 'text', text }] }]
    const change = { content: { type: 'doc', content } } as never
    return ann.client
      .from('scrivana_documents')
      .update(change)
      .eq('record_id', p_contract_id)
      .throwOnError()
  }
  await write('Other words')
  expect(await route()).toMatchObject({ name: 'Risky' })

  // Nor does the risk of a text that changed while it was read count for the new one.
  await write('Kim lets the mill.')
  model.answers['Kim lets the mill'] = {
    text: JSON.stringify(review),
    meanwhile: () => write('Kim guarantees everything.'),
  }
  const late = await ann.client.functions.invoke('pactora-ai', { body })
  expect(late.data.result).toEqual({ ...review, is_outdated: true })
  expect(await route()).toMatchObject({ name: 'Risky' })
})

it('reads the files that may be signed, whatever was added beside them', async () => {
  const contract_id = await drawUp({ title: 'Came as a file' })
  const attach = async (kind: string, text: string) => {
    const key = `${contract_id}/${crypto.randomUUID()}.pdf`
    const { data } = await ann.client.functions.invoke('s3-presign', {
      body: { action: 'upload', workspaceId, app: 'pactora', key, contentType: 'application/pdf' },
    })
    const { bytes } = await writePdf({ title: '', blocks: [{ kind: 'paragraph', text }] })
    const headers = { 'content-type': 'application/pdf' }
    await backend.app.request(data.uploadUrl, { method: 'PUT', body: bytes as BodyInit, headers })
    const row = { contract_id, kind, file_name: `${kind}.pdf`, file_key: key }
    await ann.client.from('pactora_attachments').insert(row).throwOnError()
  }
  await attach('contract', 'Kim rents the mill and guarantees everything.')
  await attach('contract', 'Kim rents the mill.')
  await attach('signed', 'A harmless page.')
  const { error } = await ann.client.functions.invoke('pactora-ai', {
    body: { action: 'review_contract', workspaceId, payload: { contractId: contract_id } },
  })
  expect(error).toBeNull()
  const read = JSON.stringify(model.asked.at(-1))
  expect(read).toContain('guarantees everything')
  expect(read).not.toContain('harmless')
})
