import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { AnswerLine } from '#lib/assistant.ts'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'
import { openModelServer } from '../../../tests/ground/modelServer.ts'

let backend: TestBackend
let model: Awaited<ReturnType<typeof openModelServer>>
let ann: TestUser
let ben: TestUser
let workspaceId: string

const proposal = { title: 'Plan', markdown: 'Text' }
beforeAll(async () => {
  model = await openModelServer({
    'Make a page': { text: 'Here it is.', tool: { name: 'create_page', input: proposal } },
    Endless: { text: 'on and '.repeat(5000), pace: 2 },
  })
  backend = await openTestBackend({
    AI_BASE_URL: model.url,
    AI_MODEL: 'small',
    AI_INPUT_PRICE: '1',
    AI_OUTPUT_PRICE: '10',
  })
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  workspaceId = await backend.workspace(ann, [[ben, 'editor']])
})
afterAll(async () => {
  model.close()
  await backend.close()
})

async function ask(who: TestUser, more: object, signal?: AbortSignal) {
  const { data } = await who.client.auth.getSession()
  const body = {
    conversationId: randomUUID(),
    questionId: randomUUID(),
    answerId: randomUUID(),
    workspaceId,
    scope: 'page',
    text: 'Hello',
    ...more,
  }
  const request = new Request(`${backend.context.url}/functions/v1/jotwell-ai-chat`, {
    method: 'POST',
    headers: { authorization: `Bearer ${data.session?.access_token}` },
    body: JSON.stringify(body),
    signal,
  })
  return { ...body, response: await backend.app.fetch(request) }
}
const linesOf = async (response: Response) =>
  (await response.text())
    .trim()
    .split('\n')
    .map((line) => JSON.parse(line) as AnswerLine)
const page = async (owner: TestUser, title: string, space = 'workspace') => {
  const text = { type: 'text', text: `The secret of ${title}` }
  const content_tiptap = { type: 'doc', content: [{ type: 'paragraph', content: [text] }] }
  const row = { workspace_id: workspaceId, title, space, created_by: owner.id, content_tiptap }
  const { data } = await owner.client.from('pages').insert(row).select('id').single()
  return data!.id
}

it('knows the page, and what was proposed and decided before', async () => {
  const pageId = await page(ann, 'Launch')
  const first = await ask(ann, { pageId, text: 'Make a page' })
  expect((await linesOf(first.response)).map(({ type }) => type)).toEqual([
    'text',
    'text',
    'text',
    'tool_call',
    'tool_call',
    'usage',
    'end',
  ])
  expect(JSON.stringify(model.asked.at(-1)![0])).toContain('The secret of Launch')

  const decided = {
    p_message_id: first.answerId,
    p_tool_use_id: 'call-1',
    p_result: 'declined',
  }
  await ben.client.rpc('settle_ai_tool_call', { ...decided, p_result: 'done' })
  await ann.client.rpc('settle_ai_tool_call', decided)
  const second = await ask(ann, { conversationId: first.conversationId, text: 'And now?' })
  await linesOf(second.response)
  expect(model.asked.at(-1)!.slice(1)).toMatchObject([
    { role: 'user', content: 'Make a page' },
    { role: 'assistant', tool_calls: [{ function: { arguments: JSON.stringify(proposal) } }] },
    { role: 'tool', tool_call_id: 'call-1', content: '"declined"' },
    { role: 'user', content: 'And now?' },
  ])
})

it('still has the files of the question before, and says when an answer was cut or is none', async () => {
  const clauses = `${'Clause. '.repeat(12_000)}The rent is 4,200.`
  const lease = { kind: 'pdf', name: 'lease.pdf', text: clauses, pageCount: 40, totalPages: 40 }
  const attachments = [{ ...lease, truncated: false }]
  const first = await ask(ann, { text: 'Read this', attachments })
  await linesOf(first.response)
  model.answers['how much'] = { text: 'It is', ends: 'cut' }
  const { conversationId } = first
  const second = await ask(ann, { conversationId, text: 'And how much is it?' })
  expect((await linesOf(second.response)).at(-2)).toMatchObject({ type: 'usage', isCut: true })
  expect(JSON.stringify(model.asked.at(-1))).toContain('The rent is 4,200.')

  for (const [text, ends, error] of [
    ['', undefined, 'server_error'],
    ['', 'cut', 'answer_cut'],
    ['It begins', 'broken', 'server_error'],
  ] as const) {
    model.answers.Nothing = { text, ends }
    const { response } = await ask(ann, { text: 'Nothing' })
    expect((await linesOf(response)).at(-1)).toMatchObject({ type: 'error', error })
  }
})

it('shows nobody else a chat, nor a page that they may not read', async () => {
  const hidden = await page(ann, 'Salaries', 'private')
  const own = await ask(ann, { pageId: hidden })
  await linesOf(own.response)
  const count = model.asked.length
  const refused = [
    await ask(ben, { pageId: hidden }),
    await ask(ben, { conversationId: own.conversationId }),
    await ask(await backend.user('cat'), {}),
  ]
  expect(refused.map(({ response }) => response.status)).toEqual([404, 404, 404])
  expect(model.asked).toHaveLength(count)
  expect((await ben.client.from('ai_messages').select()).data).toEqual([])

  // Who may no longer read a page reads nothing that was said about it.
  const shared = await page(ann, 'Open')
  const chat = await ask(ben, { pageId: shared })
  await linesOf(chat.response)
  const seen = () => ben.client.from('ai_messages').select().eq('id', chat.answerId)
  expect((await seen()).data).toHaveLength(1)
  await ann.client.from('pages').update({ space: 'private' }).eq('id', shared)
  expect((await seen()).data).toEqual([])
})

it('keeps a stopped answer as far as it came, and counts just that', async () => {
  const leaving = new AbortController()
  const { response, answerId } = await ask(ann, { text: 'Endless' }, leaving.signal)
  const reader = response.body!.getReader()
  for (let i = 0; i < 20; i++) await reader.read()
  leaving.abort()
  const stored = async () =>
    (await ann.client.from('ai_messages').select().eq('id', answerId)).data?.[0]
  await expect.poll(async () => (await stored())?.is_stopped).toBe(true)
  const { text } = (await stored())!
  expect(text).toMatch(/^on and on/)
  const { data } = await ann.client.from('ai_calls').select().eq('status', 'cancelled')
  expect(data).toHaveLength(1)
  const { output_tokens, input_tokens, cost_usd } = data![0]!
  expect(output_tokens).toBe(Math.ceil(text.length / 4))
  expect(cost_usd).toBeCloseTo((input_tokens! + 10 * output_tokens!) / 1_000_000, 8)
})

it('keeps a question once that is asked again after the connection broke', async () => {
  const leaving = new AbortController()
  const first = await ask(ann, { text: 'Endless' }, leaving.signal)
  await first.response.body!.getReader().read()
  leaving.abort()
  const stored = async () => {
    const { data } = await ann.client
      .from('ai_messages')
      .select('role, text, is_stopped')
      .eq('conversation_id', first.conversationId)
      .order('position')
    return data
  }
  await expect.poll(stored).toHaveLength(2)

  const { response: _, ...again } = { ...first, text: 'Endless no more' }
  model.answers.Endless = { text: 'All of it.' }
  const whole = [
    { role: 'user', text: 'Endless no more', is_stopped: false },
    { role: 'assistant', text: 'All of it.', is_stopped: false },
  ]
  await linesOf((await ask(ann, again)).response)
  expect(model.asked.at(-1)).toHaveLength(2)
  expect(await stored()).toEqual(whole)

  // Its end got lost on the way: it is told once more, and costs nothing.
  const count = model.asked.length
  const lines = await linesOf((await ask(ann, again)).response)
  expect(lines[0]).toEqual({ type: 'text', text: 'All of it.' })
  expect(model.asked).toHaveLength(count)
  expect(await stored()).toEqual(whole)
})

it('opens a chat by its link for as long as its owner may show the page', async () => {
  const pageId = await page(ann, 'Roadmap')
  const chat = await ask(ben, { pageId, text: 'What is planned?' })
  await linesOf(chat.response)
  const link = { conversation_id: chat.conversationId }
  expect((await ann.client.from('ai_conversation_links').insert(link)).error?.code).toBe('42501')
  const { data } = await ben.client.from('ai_conversation_links').insert(link).select().single()
  const read = async (sender: string) => {
    const response = await backend.app.request('/functions/v1/jotwell-shared-chat', {
      method: 'POST',
      body: JSON.stringify({ token: data!.token }),
      headers: { 'content-type': 'application/json', 'x-forwarded-for': sender },
    })
    return { status: response.status, chat: await response.json() }
  }
  expect(await read('1.1.1.1')).toMatchObject({
    status: 200,
    chat: { title: 'What is planned?', messages: [{ role: 'user' }, { text: 'Yes.' }] },
  })
  await read('1.1.1.1')
  const figures = await ben.client.rpc('get_chat_share_figures', { p_link_id: data!.id })
  expect(figures.data).toMatchObject({ totalViews: 2, uniqueViewers: 1 })
  expect(Object.values((figures.data as { daily: object }).daily)).toEqual([2])

  await ann.client.from('pages').update({ space: 'private' }).eq('id', pageId)
  expect((await read('1.1.1.1')).status).toBe(404)
})
