import { afterAll, beforeAll, expect, it } from 'vitest'
import { z } from 'zod'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'
import { openModelServer } from '../../../../tests/ground/modelServer.ts'
import type { FunctionHost } from '../host.ts'
import { askModel } from './askModel.ts'
import { usageOf } from './service.ts'
import type { Payer } from './spend.ts'
import { type AnswerPart, streamModel } from './streamModel.ts'

let backend: TestBackend
let ann: TestUser
let workspaceId: string

beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  workspaceId = await backend.workspace(ann)
  const value = { monthly_usd_cap: 1 }
  await backend.service.from('app_settings').insert({ key: 'ai', value })
})
afterAll(() => backend.close())

/** A model that takes a dollar for a million tokens in, and 25 for a million out. */
function hostWith(answer: (signal: AbortSignal) => Promise<Response>): FunctionHost {
  const env: Record<string, string> = {
    SUPABASE_URL: backend.context.url,
    SUPABASE_SERVICE_ROLE_KEY: backend.context.serviceKey,
    AI_BASE_URL: 'http://model.test',
    AI_MODEL: 'small',
    AI_INPUT_PRICE: '1',
    AI_OUTPUT_PRICE: '25',
    ALLOW_LOCAL_CALLS: 'true',
  }
  return {
    env: (name) => env[name],
    fetch: async (input, init) =>
      String(input).startsWith(backend.context.url)
        ? backend.app.fetch(new Request(input, init))
        : answer(init!.signal!),
    sendMail: async () => false,
    finishLater: () => {},
  }
}
const payer = (): Payer => ({ userId: ann.id, app: 'inkseal', workspaceId })
const ask = (
  answer: () => Promise<Response>,
  to = payer(),
  signal = new AbortController().signal,
) =>
  askModel(hostWith(answer), {
    payer: to,
    task: 'Count.',
    input: ['One'],
    answer: z.object({ count: z.number() }),
    longest: 16_000,
    signal,
  })
const spend = async (_workspace_id = workspaceId) => {
  const args = { _user_id: ann.id, _workspace_id }
  return (await ann.client.rpc('get_current_month_spend', args)).data?.[0]
}
const counts = (usage: object) => async () =>
  Response.json({ choices: [{ message: { content: '{"count": 1}' } }], usage })

it('holds back what calls may cost, counts what they did cost, and stops at the cap', async () => {
  // Each holds back 40 cents: the third of those at the same moment would pass the dollar.
  const waiting = Promise.withResolvers<void>()
  const slow = async () => {
    await waiting.promise
    return counts({ prompt_tokens: 100_000, completion_tokens: 4000 })()
  }
  const running = [ask(slow), ask(slow)]
  await expect.poll(async () => (await spend())?.reserved_cost_usd).toBeGreaterThan(0.8)
  await expect(ask(slow)).rejects.toMatchObject({
    status: 402,
    code: 'budget_too_low',
    more: { cap: 1 },
    // Nothing is spent yet.
    message: 'This may cost up to $0.40, and only $0.20 of your $1.00 monthly AI budget is free.',
  })
  waiting.resolve()
  await Promise.all(running)
  expect(await spend()).toEqual({ total_cost_usd: 0.4, reserved_cost_usd: 0 })

  // A failure costs nothing, and a service that names its price is believed.
  await expect(ask(async () => new Response(null, { status: 500 }))).rejects.toThrow()
  await ask(counts({ prompt_tokens: 5, completion_tokens: 5, cost: 0.3 }))
  expect(await spend()).toEqual({ total_cost_usd: 0.7, reserved_cost_usd: 0 })
  await expect(ask(slow)).rejects.toMatchObject({ code: 'budget_too_low' })

  const { data } = await ann.client.from('ai_calls').select().order('created_at')
  expect(data?.map(({ status, http_status }) => [status, http_status])).toEqual([
    ['success', null],
    ['success', null],
    ['error', 500],
    ['success', null],
  ])
  expect(data?.[0]).toMatchObject({ app_key: 'inkseal', model: 'small', total_tokens: 104_000 })
  const others = await (await backend.user('ben')).client.from('ai_calls').select()
  expect(others.data).toEqual([])
})

it('believes no service that says it used less than nothing', () => {
  const counted = { input_tokens: 10, output_tokens: 20 }
  const stated = { prompt_tokens: -5, completion_tokens: -1e9, cost: -100 }
  expect(usageOf(stated, counted)).toEqual(counted)
})

/** A service that writes these pieces, and then no more until it is left. */
const writes =
  (pieces: readonly object[], isWhole: boolean) =>
  async (signal: AbortSignal): Promise<Response> => {
    const encoder = new TextEncoder()
    return new Response(
      new ReadableStream({
        start(stream) {
          for (const piece of pieces) {
            stream.enqueue(encoder.encode(`data: ${JSON.stringify(piece)}\n\n`))
          }
          if (isWhole) stream.close()
          else signal.addEventListener('abort', () => stream.error(new Error('left')))
        },
      }),
    )
  }
const word = (content: string, more = {}) => ({ choices: [{ delta: { content }, ...more }] })

it('counts a streamed answer by what was written, also when it is stopped or breaks', async () => {
  const bea = await backend.user('bea')
  const messages = [{ role: 'user', content: 'Tell me' }] as const
  const stopping = new AbortController()
  const open = (answer: ReturnType<typeof writes>, signal = stopping.signal) =>
    streamModel(hostWith(answer), { payer: { userId: bea.id, app: 'jotwell' }, messages, signal })
  const lastCall = async () => {
    const { data } = await bea.client.from('ai_calls').select().order('created_at').limit(9)
    return data?.at(-1)
  }
  const whole = [
    word('Yes', { finish_reason: 'stop' }),
    { usage: { prompt_tokens: 9, completion_tokens: 7 } },
  ]
  const read = async (answer: ReturnType<typeof writes>) => {
    const parts: AnswerPart[] = []
    for await (const part of await open(answer)) parts.push(part)
    return parts
  }
  expect(await read(writes(whole, true))).toMatchObject([
    { type: 'text', text: 'Yes' },
    { type: 'usage', inputTokens: 9, outputTokens: 7, costUsd: (9 + 7 * 25) / 1_000_000 },
  ])

  const call = { index: 4_294_967_294, id: 'a', function: { name: 'add', arguments: '{"n":1}' } }
  const called = { choices: [{ delta: { tool_calls: [call] }, finish_reason: 'tool_calls' }] }
  expect((await read(writes([called], true)))[1]).toMatchObject({ toolUseId: 'a', input: { n: 1 } })

  // Forty letters are ten tokens.
  const long = word('abcdefghij'.repeat(4))
  const cost = (2 + 10 * 25) / 1_000_000
  await expect(read(writes([long], true))).rejects.toThrow('broke off')
  expect(await lastCall()).toMatchObject({ status: 'error', cost_usd: cost })

  const answer = await open(writes([long], false))
  await answer.next()
  stopping.abort()
  await expect(answer.next()).rejects.toThrow()
  expect(await lastCall()).toMatchObject({
    status: 'cancelled',
    cost_usd: cost,
    is_streaming: true,
  })

  // Left without a word.
  const left = await open(writes([long], true), new AbortController().signal)
  await left.next()
  await left.return()
  expect(await lastCall()).toMatchObject({ status: 'cancelled', cost_usd: cost })
})

it('holds nothing back for questions that are stopped, come to nothing or can’t be used', async () => {
  const eve = await backend.user('eve')
  const model = await openModelServer({ One: { ends: 'never' } })
  const serve = (endpoint: string) =>
    backend.service.rpc('save_ai_services', {
      p_admin_id: ann.id,
      p_services: [
        {
          ...{ id: 'own', kind: 'custom', secrets: {} },
          settings: { name: 'Own', enabled: true, endpoint, models: ['tiny'] },
        },
      ],
      p_config: { defaultModel: 'ext:own:tiny', prices: { 'ext:own:tiny': [1, 25] } },
    })
  // Typed into the console, it is reached as other people's addresses are.
  expect((await serve(model.url)).error).toBeNull()
  const to: Payer = { userId: eve.id, app: 'workstep', workspaceId: await backend.workspace(eve) }
  const held = async () =>
    (await eve.client.rpc('get_current_month_spend', { _user_id: eve.id })).data?.[0]
      ?.reserved_cost_usd
  const calls = async () => (await eve.client.from('ai_calls').select().order('created_at')).data
  for (let i = 0; i < 3; i++) {
    const stopping = new AbortController()
    const answer = ask(async () => new Response(), to, stopping.signal)
    await expect.poll(() => model.asked.length).toBe(i + 1)
    stopping.abort()
    await expect(answer).rejects.toMatchObject({ status: 504 })
  }
  expect(await held()).toBe(0)
  expect((await calls())?.map(({ status }) => status)).toEqual(Array(3).fill('cancelled'))

  model.answers.One = { text: 'No idea.' }
  await expect(ask(async () => new Response(), to)).rejects.toThrow('no usable answer')
  model.close()
  await expect(ask(async () => new Response(), to)).rejects.toMatchObject({
    status: 502,
    message: "The AI service can't be reached.",
  })
  expect(await held()).toBe(0)
  // Two tries, which are paid, and one that reached nobody.
  expect((await calls())?.slice(3)).toMatchObject([
    { status: 'error', output_tokens: 100 },
    { status: 'error', output_tokens: 100 },
    { status: 'error', cost_usd: 0 },
  ])
  const none = { p_admin_id: ann.id, p_services: [], p_config: {} }
  await backend.service.rpc('save_ai_services', none)
})

it('holds the cap over twenty calls at once, in whichever workspace they are made', async () => {
  const cy = await backend.user('cy')
  const rooms = [await backend.workspace(cy), await backend.workspace(cy)]
  const answer = counts({ prompt_tokens: 0, completion_tokens: 16_000 })
  const results = await Promise.allSettled(
    Array.from({ length: 20 }, (_, i) =>
      ask(answer, { userId: cy.id, app: 'jotwell', workspaceId: rooms[i % 2]! }),
    ),
  )
  const { data } = await backend.service.from('ai_calls').select('cost_usd').eq('user_id', cy.id)
  expect(results.filter(({ status }) => status === 'fulfilled')).toHaveLength(2)
  expect(data?.reduce((sum, { cost_usd }) => sum + cost_usd, 0)).toBeCloseTo(0.8, 3)

  // A workspace's own limit binds its members once it is the nearer one; nobody else sets or reads it.
  const dan = await backend.user('dan')
  const workspace_id = await backend.workspace(cy, [[dan, 'editor']])
  const limit = { workspace_id, monthly_usd_cap: 0.1 }
  expect((await dan.client.from('ai_workspace_limits').insert(limit)).error?.code).toBe('42501')
  expect((await cy.client.from('ai_workspace_limits').insert(limit)).error).toBeNull()
  const own = { _user_id: dan.id, _workspace_id: workspace_id }
  expect((await dan.client.rpc('get_ai_effective_limit', own)).data).toEqual([
    { monthly_usd_cap: 0.1, hard_block: true, soft_warn_pct: 80, scope: 'workspace' },
  ])
  expect((await cy.client.rpc('get_current_month_spend', own)).data).toEqual([])
  await expect(
    ask(answer, { userId: dan.id, app: 'jotwell', workspaceId: workspace_id }),
  ).rejects.toMatchObject({ more: { cap: 0.1 } })
})
