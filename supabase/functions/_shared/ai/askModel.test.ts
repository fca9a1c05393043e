import { expect, it, vi } from 'vitest'
import { z } from 'zod'
import type { FunctionHost } from '../host.ts'
import { askModel } from './askModel.ts'

const database: Record<string, string> = {
  SUPABASE_URL: 'http://database.test',
  SUPABASE_SERVICE_ROLE_KEY: 'key',
}
const settings: Record<string, string> = {
  ...database,
  AI_BASE_URL: 'http://model.test/v1/',
  AI_MODEL: 'small',
  AI_API_KEY: 'key',
}

function ask(answers: Response[], env = settings, timeLimit = 1000) {
  const fetch = vi.fn<typeof globalThis.fetch>(async (_, init) => {
    const answer = answers.shift()
    if (answer) return answer
    return new Promise((_, fail) =>
      init?.signal?.addEventListener('abort', () => fail(new Error('aborted'))),
    )
  })
  const host: FunctionHost = {
    env: (name) => env[name],
    // What a call costs is the other test's subject.
    fetch: async (input, init) =>
      String(input).startsWith('http://database.test')
        ? Response.json({ id: 'call' })
        : fetch(input, init),
    sendMail: async () => false,
    finishLater: () => {},
  }
  const result = askModel(host, {
    payer: { userId: 'ann', app: 'inkseal' },
    task: 'Read the name.',
    input: ['Acme Inc.', { picture: 'data:image/png;base64,AA==' }],
    answer: z.object({ name: z.string(), born: z.string().optional() }),
    timeLimit,
    signal: new AbortController().signal,
  })
  return { fetch, result }
}

const says = (content: string, more = {}) =>
  Response.json({ choices: [{ message: { content }, ...more }] })
const fails = (status: number, code = '') => Response.json({ error: { code } }, { status })

it('asks in the usual form and gives the checked answer', async () => {
  const { fetch, result } = ask([
    says('Sure! {"title": "Acme"}'),
    says('<think>{hm}</think>```json\n{"name": "Acme"}\n```'),
  ])
  expect(await result).toEqual({ name: 'Acme' })
  const [address, init] = fetch.mock.lastCall!
  expect(address).toBe('http://model.test/v1/chat/completions')
  expect(init?.headers).toMatchObject({ authorization: 'Bearer key' })
  const { model, messages } = JSON.parse(String(init?.body))
  expect(model).toBe('small')
  expect(messages[1].content).toEqual([
    { type: 'text', text: 'Acme Inc.' },
    { type: 'image_url', image_url: { url: 'data:image/png;base64,AA==' } },
  ])
  // The second try is told what was wrong with the first.
  expect(messages.at(-1).content).toContain('name')
})

it.each([
  ['a remark in brackets before it', '[a draft] Here you are: {"name": "Acme"} (or {so})'],
  ['null where there is nothing to say', '{"name": "Acme", "born": null}'],
])('takes an answer with %s', async (_, text) => {
  const { fetch, result } = ask([says(text)])
  expect(await result).toEqual({ name: 'Acme' })
  expect(fetch).toHaveBeenCalledOnce()
})

it('does without what a service refuses by its name', async () => {
  const refuse = (message: string) => Response.json({ error: { message } }, { status: 400 })
  const { fetch, result } = ask([
    refuse("'max_tokens' is not supported. Use 'max_completion_tokens' instead."),
    refuse('max_completion_tokens is too large'),
    says('{"name": "Acme"}'),
  ])
  await result
  expect(fetch.mock.calls.map(([, init]) => Object.keys(JSON.parse(String(init?.body))))).toEqual([
    ['model', 'messages', 'max_tokens'],
    ['model', 'messages', 'max_completion_tokens'],
    ['model', 'messages'],
  ])
})

it.each([
  ['nothing is set up', [], 503, 'model_unavailable', database],
  ['the key is refused', [fails(401)], 503, 'service_refused'],
  ['the model is unknown', [fails(404)], 503, 'service_refused'],
  ['the service is busy', [fails(429)], 429, 'throttled'],
  ['its account is empty', [fails(429, 'insufficient_quota')], 503, 'service_refused'],
  ['it fails in good form', [Response.json({ error: { code: 429 } })], 429, 'throttled'],
  ['the content is refused', [fails(400, 'content_filter')], 422, 'content_filtered'],
  [
    'the answer is held back',
    [says('', { finish_reason: 'content_filter' })],
    422,
    'content_filtered',
  ],
  ['the answer is cut', [says('{"name": "Ac"}', { finish_reason: 'length' })], 422, 'answer_cut'],
  ['the service fails', [fails(500)], 502, 'server_error'],
  ['the answers make no sense', [says('Hello'), says('{"name": 1}')], 502, 'server_error'],
  ['nothing comes', [], 504, 'server_error'],
])('says so when %s', async (_, answers, status, code, env = settings) => {
  await expect(ask(answers, env, 50).result).rejects.toMatchObject({ status, code })
})
