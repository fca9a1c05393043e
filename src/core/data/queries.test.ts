// @vitest-environment jsdom
import { onlineManager } from '@tanstack/react-query'
import { expect, it } from 'vitest'
import { queryClient } from './queries.ts'

it('goes on reading on a machine without a network, on which the backend may run', async () => {
  const stop = onlineManager.subscribe(() => {})
  dispatchEvent(new Event('offline'))
  expect(onlineManager.isOnline()).toBe(false)
  const found = queryClient.fetchQuery({ queryKey: ['grants'], queryFn: async () => ['Ada'] })
  expect(await Promise.race([found, new Promise((done) => setTimeout(done, 500))])).toEqual(['Ada'])
  dispatchEvent(new Event('online'))
  stop()
})
