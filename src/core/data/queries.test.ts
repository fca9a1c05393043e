// @vitest-environment jsdom
import { onlineManager, QueryObserver } from '@tanstack/react-query'
import { expect, it, vi } from 'vitest'
import { queryClient, refreshTables, tableQuery } from './queries.ts'
import { write } from './write.ts'

it('goes on reading on a machine without a network, on which the backend may run', async () => {
  const stop = onlineManager.subscribe(() => {})
  dispatchEvent(new Event('offline'))
  expect(onlineManager.isOnline()).toBe(false)
  const found = queryClient.fetchQuery({ queryKey: ['grants'], queryFn: async () => ['Ada'] })
  expect(await Promise.race([found, new Promise((done) => setTimeout(done, 500))])).toEqual(['Ada'])
  dispatchEvent(new Event('online'))
  stop()
})

it('reads again what was still being read for the first time when it changed', async () => {
  let title = 'Offer'
  let answer = () => {}
  const read = async () => {
    const found = title
    await new Promise<void>((done) => {
      answer = done
    })
    return found
  }
  const observer = new QueryObserver(
    queryClient,
    tableQuery({ key: ['titles'], tables: ['pages'], read }),
  )
  const stop = observer.subscribe(() => {})
  title = 'Offer to Halden'
  void refreshTables(['pages'])
  answer()
  await vi.waitFor(() => expect(observer.getCurrentResult().data).toBe('Offer'))
  await vi.waitFor(() => {
    answer()
    expect(observer.getCurrentResult().data).toBe('Offer to Halden')
  })
  stop()
})

it('ends a change once the screen shows it, where the next press is compared with that', async () => {
  let total = 100
  const read = async () => {
    const found = total
    await new Promise((done) => setTimeout(done, 20))
    return found
  }
  const key = ['totals']
  const observer = new QueryObserver(queryClient, tableQuery({ key, tables: ['pages'], read }))
  const stop = observer.subscribe(() => {})
  await vi.waitFor(() => expect(observer.getCurrentResult().data).toBe(100))
  await write({
    run: async () => {
      total = 90
    },
    changes: ['pages'],
    untilShown: true,
  })
  expect(observer.getCurrentResult().data).toBe(90)
  stop()
})
