/*
 * Sends webhook deliveries through the real queue and reads from their rows what became of them.
 * Each test opens a backend of its own: one webhook points to a port where nobody answers, the
 * other to a local server that always fails.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, it } from 'vitest'
import { openTestBackend } from '../../../../tests/ground/backend.ts'

it('leaves a receiver that gives no answer alone for a while, whatever waits for it', async () => {
  const backend = await openTestBackend({ ALLOW_LOCAL_CALLS: 'true' })
  const ann = await backend.user('ann')
  const p_workspace_id = await backend.workspace(ann)
  const webhook = { p_name: 'Gone', p_url: 'http://127.0.0.1:1/', p_events: ['result.graded'] }
  await ann.client.rpc('examora_make_webhook', { p_workspace_id, ...webhook }).throwOnError()
  const { data } = await ann.client.from('examora_webhooks').select('id').single().throwOnError()
  // Five deliveries wait for the same address. The first gets no status, which puts the webhook to
  // rest, so the other four stay at 0 attempts.
  for (let i = 0; i < 5; i++) {
    await ann.client.rpc('examora_try_webhook', { p_id: data.id }).throwOnError()
  }
  expect((await backend.service.functions.invoke('run-due-work')).error).toBeNull()
  const tried = await backend.service.from('webhook_deliveries').select('attempts')
  expect(tried.data?.map(({ attempts }) => attempts).sort()).toEqual([0, 0, 0, 0, 1])
  await backend.close()
})

it('keeps the beginning of what a receiver answered, for whoever looks for a mistake', async () => {
  const backend = await openTestBackend({ ALLOW_LOCAL_CALLS: 'true' })
  const ann = await backend.user('ann')
  const p_workspace_id = await backend.workspace(ann)
  // The answer has 1,500 characters, of which the first 500 are kept.
  const server = createServer((_, response) => response.writeHead(500).end('No '.repeat(500)))
  // Port 0 lets the system pick a free one, which is known only once the server listens.
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  const p_url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  const webhook = { p_name: 'Broken', p_url, p_events: ['result.graded'] }
  await ann.client.rpc('examora_make_webhook', { p_workspace_id, ...webhook }).throwOnError()
  const { data } = await ann.client.from('examora_webhooks').select('id').single().throwOnError()
  await ann.client.rpc('examora_try_webhook', { p_id: data.id }).throwOnError()
  expect((await backend.service.functions.invoke('run-due-work')).error).toBeNull()
  const tried = await ann.client.from('webhook_deliveries').select('status_code, answer, attempts')
  expect(tried.data).toEqual([
    { status_code: 500, answer: 'No '.repeat(500).slice(0, 500), attempts: 1 },
  ])
  // Connections kept alive would otherwise hold up the closing of the server.
  server.closeAllConnections()
  server.close()
  await backend.close()
})
