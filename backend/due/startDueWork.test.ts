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

it('does what is due though one date was typed with the year 24', async () => {
  const { context, service, close } = await openTestBackend()
  await service.rpc('schedule_work', { p_kind: 'test', p_due_at: '0024-01-05T00:00:00Z' })
  const called = Promise.withResolvers<void>()
  const stop = await startDueWork(context, async () => {
    called.resolve()
    return new Response()
  })
  await called.promise
  await stop()
  await close()
})
