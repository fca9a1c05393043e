import { expect, it, vi } from 'vitest'
import { connect, supabase } from './client.ts'

it('lets the browser keep no answer on disk', async () => {
  const fetch = vi.fn(async (..._request: Parameters<typeof globalThis.fetch>) =>
    Response.json([{ salary: 4000 }]),
  )
  vi.stubGlobal('fetch', fetch)
  vi.stubGlobal('__SHAREWICK__', { url: 'http://backend.test', anonKey: 'key' })
  connect()
  expect((await supabase.from('ledgra_employees').select()).data).toHaveLength(1)
  expect(fetch.mock.lastCall?.[1]?.cache).toBe('no-store')
})
