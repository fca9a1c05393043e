// @vitest-environment jsdom
import { createClient } from '@supabase/supabase-js'
import { Editor } from '@tiptap/core'
import { sign } from 'hono/jwt'
import { expect, it, vi } from 'vitest'
import { connect, supabase } from '#core/data/client.ts'
import { extensionsOf } from '#core/richText/extensions.ts'
import { keeperOf } from './pageText.ts'

it('keeps what could not be stored for its writer, and stores it in nobody else’s name', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  let isOnline = false
  const stored: string[] = []
  const answer = async (input: RequestInfo | URL, init?: RequestInit) => {
    const address = String(input)
    if (address.includes('/token')) {
      const { email } = JSON.parse(String(init?.body))
      const exp = Math.floor(Date.now() / 1000) + 3600
      const access_token = await sign({ sub: email, exp }, 'a secret', 'HS256')
      const user = { id: email, email }
      const session = { access_token, refresh_token: 'once', token_type: 'bearer', user }
      return Response.json({ ...session, expires_in: 3600 })
    }
    if (!isOnline) throw new TypeError('Failed to fetch')
    if (!address.includes('save_page_document')) return Response.json([])
    const token = new Headers(init?.headers).get('authorization')!.split('.')[1]!
    stored.push(JSON.parse(atob(token)).sub)
    return Response.json([{ is_saved: true, revision: 2, document: null }])
  }
  connect(createClient('http://backend.test', 'key', { global: { fetch: answer } }))
  const signIn = (email: string) => supabase.auth.signInWithPassword({ email, password: 'secret' })

  await signIn('ann')
  const page = { id: 'diary', workspace_id: 'home' }
  const text = { type: 'doc' as const, content: [{ type: 'paragraph' }] }
  localStorage.setItem(
    'jotwell-unsaved/ann/home/diary',
    JSON.stringify({ revision: 1, document: null, typed: text }),
  )
  const keeper = keeperOf(page, { revision: 1, document: null }, 'ann')
  await keeper.flush()
  expect(keeper.state().status).toBe('failed')

  await supabase.auth.signOut({ scope: 'local' })
  await signIn('ben')
  isOnline = true
  await vi.advanceTimersByTimeAsync(60_000)
  expect(stored).toEqual([])
  const drafts = () => Object.keys(localStorage).filter((key) => key.startsWith('jotwell-unsaved'))
  expect(drafts()).toHaveLength(1)

  await signIn('ann')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(stored).toEqual(['ann'])
  expect(drafts()).toEqual([])
  vi.useRealTimers()
})

it('brings together what two windows could not store before they closed', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const textOf = (text: string) => ({
    type: 'doc' as const,
    content: [{ type: 'paragraph', content: [{ type: 'text', text }] }],
  })
  const began = { revision: 1, document: textOf('The plan') }
  const start = 'jotwell-unsaved/ann/home/plan'
  const leave = (window: string, typed: string) =>
    localStorage.setItem(`${start}/${window}`, JSON.stringify({ ...began, typed: textOf(typed) }))
  leave('one', 'The new plan')
  leave('two', 'The plan holds')
  let stored = began
  const answer = async (input: RequestInfo | URL, init?: RequestInit) => {
    if (!String(input).includes('save_page_document')) return Response.json([])
    const { p_revision, p_document } = JSON.parse(String(init?.body))
    const is_saved = p_revision === stored.revision
    if (is_saved) stored = { revision: p_revision + 1, document: p_document }
    return Response.json([{ is_saved, ...stored, steps: null }])
  }
  const { data } = await supabase.auth.getSession()
  connect(createClient('http://backend.test', 'key', { global: { fetch: answer } }))
  vi.spyOn(supabase.auth, 'getSession').mockResolvedValue({ data, error: null } as never)

  const keeper = keeperOf({ id: 'plan', workspace_id: 'home' }, began, 'ann')
  const editor = new Editor({ extensions: extensionsOf(), content: keeper.content() })
  const end = keeper.follow(editor)
  await vi.advanceTimersByTimeAsync(5000)
  expect(JSON.stringify(stored.document)).toContain('The new plan holds')
  expect(Object.keys(localStorage).filter((key) => key.startsWith(start))).toEqual([])
  end()
  editor.destroy()
  vi.useRealTimers()
})
