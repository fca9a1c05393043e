import { beforeEach, expect, it, vi } from 'vitest'
import { objectStoreOf } from './files/objectStoreOf.ts'
import { reply } from './reply.ts'
import { requireService } from './rights/caller.ts'
import { serveHosted } from './serveHosted.ts'

const keys: Record<string, string> = {
  SUPABASE_PUBLISHABLE_KEYS: '{"default": "public"}',
  SUPABASE_SECRET_KEYS: '{"default": "secret", "timer": "second secret"}',
  SUPABASE_SERVICE_ROLE_KEY: 'older secret',
}

let serve: (request: Request) => Promise<Response>
beforeEach(() => {
  vi.stubGlobal('Deno', {
    env: { get: (name: string) => keys[name] },
    serve: (handler: typeof serve) => {
      serve = handler
    },
  })
  vi.stubGlobal('fetch', async () => Response.json([]))
})

it('takes each of the project’s own keys for the backend itself, and nothing else', async () => {
  serveHosted(async (request, host) => {
    requireService(request, host)
    return reply({})
  })
  const call = async (key: string, apikey = key) => {
    const headers = { authorization: `Bearer ${key}`, apikey }
    return (await serve(new Request('http://project.test', { headers, method: 'POST' }))).status
  }
  for (const key of ['secret', 'second secret', 'older secret']) expect(await call(key)).toBe(200)
  expect(await call('public')).toBe(403)
  expect(await call('a person', 'public')).toBe(403)
  expect(await call('a guess')).toBe(401)
})

it('names every setting that is missing', async () => {
  serveHosted(async (_, host) => reply(objectStoreOf(host)))
  const headers = { authorization: 'Bearer secret' }
  const response = await serve(new Request('http://project.test', { headers }))
  expect(response.status).toBe(503)
  expect((await response.json()).detail).toMatch(
    /STORAGE_URL \(.*Not set either: PAGE_URL, SMTP_HOST, MAIL_FROM, STORAGE_KEY_ID, STORAGE_SECRET/,
  )
})
