import { expect, it } from 'vitest'
import { classifyAiError, classifyAiFetchError } from './aiErrors.ts'

const body = (value: object) => JSON.stringify(value)

it.each([
  [402, 'no JSON', 'cap_exceeded', 'the full monthly AI budget'],
  [401, body({ error: 'spend_cap_exceeded', cap: 20 }), 'cap_exceeded', 'the full $20.00 monthly'],
  [402, body({ error: 'budget_too_low', cap: 20, detail: '$1 is free.' }), 'cap_exceeded', '$1 is'],
  [503, body({ error: 'service_refused', detail: 'Its key is wrong.' }), 'server', 'Its key'],
  [401, '', 'unauthorized', 'sign in again'],
  [429, body({ error: 'provider_disabled' }), 'model_unavailable', 'disabled'],
  [500, body({ error: 'Throttled' }), 'throttled', 'over capacity'],
  [500, body({ error: 'safety_stop' }), 'content_filtered', 'rephrasing'],
  [400, body({ error: 'Content-Filter' }), 'content_filtered', 'rephrasing'],
  [500, body({ error: 'x', detail: 'The disk is full.' }), 'server', 'The disk is full.'],
  [404, '', 'unknown', '(404)'],
])('tells what an answer with %i %s means', async (status, text, kind, message) => {
  const response = new Response(text, { status })
  const found = await classifyAiError(response)
  expect(found).toMatchObject({ kind, message: expect.stringContaining(message) })
  // Its caller can still read it.
  expect(await response.text()).toBe(text)
})

it.each([
  [new DOMException('', 'AbortError'), 'network', 'Cancelled', undefined],
  [new TypeError('Failed to fetch'), 'network', 'Network error', 'Retry'],
  ['connect econnrefused', 'network', 'Network error', 'Retry'],
  [new Error(''), 'unknown', 'Something went wrong', 'Retry'],
])('tells what it means that %o was thrown', (thrown, kind, title, label) => {
  const found = classifyAiFetchError(thrown)
  expect(found).toMatchObject({ kind, title })
  expect(found.remediation?.label).toBe(label)
  expect(found.message).not.toBe('')
})
