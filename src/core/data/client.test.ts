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

it('asks again when the server gave a change up for that of someone else', async () => {
  const deadlock = { code: '40P01', message: 'deadlock detected' }
  const fetch = vi
    .fn()
    .mockImplementationOnce(async () => Response.json(deadlock, { status: 500 }))
    .mockImplementation(async () => Response.json([{ id: 'a' }]))
  vi.stubGlobal('fetch', fetch)
  connect()
  const { data } = await supabase.from('pages').update({ title: 'New' }).eq('id', 'a').select('id')
  expect(data).toEqual([{ id: 'a' }])
  expect(fetch.mock.calls[1]).toEqual(fetch.mock.calls[0])
})
