import { expect, it, vi } from 'vitest'
import { openTestBackend } from '../../tests/ground/backend.ts'
import { startDueWork } from './startDueWork.ts'

it('soon does again what was being done when one piece of work brought down all', async () => {
  const { context, service, close } = await openTestBackend()
  const crash = async () => {
    await service.rpc('claim_work').throwOnError()
    return new Response(null, { status: 500 })
  }
  await service.rpc('schedule_work', { p_kind: 'test', p_due_at: new Date(0).toISOString() })
  const stop = await startDueWork(context, crash)
  const left = () => service.from('due_work').select().eq('kind', 'test').single()
  await vi.waitFor(async () =>
    expect((await left()).data).toMatchObject({ status: 'waiting', attempts: 1 }),
  )
  const { data } = await left()
  expect(Date.parse(data!.due_at)).toBeLessThan(Date.now() + 61_000)
  await stop()
  await close()
})
