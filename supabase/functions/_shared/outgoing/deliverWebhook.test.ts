import { expect, it } from 'vitest'
import { openTestBackend } from '../../../../tests/ground/backend.ts'

it('leaves a receiver that gives no answer alone for a while, whatever waits for it', async () => {
  const backend = await openTestBackend({ ALLOW_LOCAL_CALLS: 'true' })
  const ann = await backend.user('ann')
  const p_workspace_id = await backend.workspace(ann)
  const webhook = { p_name: 'Gone', p_url: 'http://127.0.0.1:1/', p_events: ['result.graded'] }
  await ann.client.rpc('examora_make_webhook', { p_workspace_id, ...webhook }).throwOnError()
  const { data } = await ann.client.from('examora_webhooks').select('id').single().throwOnError()
  for (let i = 0; i < 5; i++) {
    await ann.client.rpc('examora_try_webhook', { p_id: data.id }).throwOnError()
  }
  expect((await backend.service.functions.invoke('run-due-work')).error).toBeNull()
  const tried = await backend.service.from('webhook_deliveries').select('attempts')
  expect(tried.data?.map(({ attempts }) => attempts).sort()).toEqual([0, 0, 0, 0, 1])
  await backend.close()
})
