/*
 * Calls the handler of proselo-check directly with a made-up host, so that neither a database nor
 * a model has to run. The host answers each request by its address and notes which model was asked
 * and who was to pay. The test then compares the findings that are left, their places in the text,
 * the model and the payer.
 */
import { expect, it } from 'vitest'
import { DEFAULT_SETTINGS } from '#lib/writing/settings.ts'
import type { FunctionHost } from '../_shared/host.ts'
import check from './index.ts'

/**
 * "tesst" stands here twice, at 35 and at 50, so the word alone doesn't tell which one is meant.
 */
const text = 'Das ist ein Test. Er ist ein guter tesst, und der tesst hat 3 Feler.'
const workspaceId = crypto.randomUUID()
/**
 * Two of the four may remain. "und der" points to the second "tesst"; the style finding falls away
 * because that check isn't turned on, and "nowhere" because the text doesn't contain it.
 */
const found = [
  { type: 'spelling', original: 'tesst', before: 'und der', correction: 'Test', reason: 'r' },
  { type: 'spelling', original: 'Feler', before: '', correction: 'Fehler', reason: 'r' },
  { type: 'style', original: 'guter', before: '', correction: 'feiner', reason: 'r' },
  { type: 'grammar', original: 'nowhere', before: '', correction: 'here', reason: 'r' },
]

/** A host whose model gives the findings above, and which notes what it is asked for. */
function hostThatNotes() {
  const asked: { model: string; payer: Record<string, unknown> } = { model: '', payer: {} }
  const settings: Record<string, string> = {
    SUPABASE_URL: 'http://database.test',
    SUPABASE_ANON_KEY: 'key',
    SUPABASE_SERVICE_ROLE_KEY: 'key',
    AI_BASE_URL: 'http://model.test',
    AI_MODEL: 'small, gemini-2.5-pro',
  }
  const host: FunctionHost = {
    env: (name) => settings[name],
    // The order matters: sign-in and membership lie under the database's address too and need
    // answers of their own. Whatever isn't for the database goes to the model. The body is read
    // only after the first two, as a request without one would fail to parse.
    fetch: async (input, init) => {
      const address = input instanceof Request ? input.url : String(input)
      if (address.includes('/auth/')) return Response.json({ id: 'ann', email: 'ann@example.com' })
      if (address.includes('workspace_members')) return Response.json({ role: 'viewer' })
      const body = JSON.parse(String(init?.body))
      if (address.includes('begin_ai_call')) asked.payer = body
      if (address.startsWith(settings.SUPABASE_URL!)) return Response.json({ id: 'call' })
      asked.model = body.model
      const content = JSON.stringify({ issues: found })
      return Response.json({ choices: [{ message: { content } }] })
    },
    sendMail: async () => false,
    finishLater: () => {},
  }
  return { host, asked }
}

it('asks the chosen model on the workspace’s budget, and looks up where its findings stand', async () => {
  const { host, asked } = hostThatNotes()
  const settings = { ...DEFAULT_SETTINGS, enabledChecks: { spelling: true, grammar: true } }
  const request = new Request('http://functions.test/proselo-check', {
    method: 'POST',
    headers: { authorization: 'Bearer token', 'content-type': 'application/json' },
    body: JSON.stringify({
      workspaceId,
      text,
      language: 'de',
      model: 'google/gemini-2.5-pro',
      settings,
    }),
  })
  const response = await check(request, host)
  const { issues } = await response.json()
  expect(
    issues.map((issue: { original: string; startIndex: number }) => [
      issue.original,
      issue.startIndex,
    ]),
  ).toEqual([
    ['tesst', text.lastIndexOf('tesst')],
    ['Feler', text.indexOf('Feler')],
  ])
  // The id came with its maker, "google/", and names the second model of the settings. Taking
  // simply the first would give "small".
  expect(asked.model).toBe('gemini-2.5-pro')
  expect(asked.payer).toMatchObject({
    p_user_id: 'ann',
    p_workspace_id: workspaceId,
    p_app: 'proselo',
  })
})
