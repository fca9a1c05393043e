// @vitest-environment jsdom
import { renderHook, waitFor } from '@testing-library/react'
import { afterAll, afterEach, beforeAll, expect, it, vi } from 'vitest'
import { connect } from '#core/data/client.ts'
import {
  openTestBackend,
  type TestBackend,
  type TestClient,
} from '../../../tests/ground/backend.ts'
import { openPort } from '../../../tests/ground/port.ts'
import { invokePresign } from './invokePresign.ts'
import { s3Bucket } from './s3Bucket.ts'
import { getCachedSignedUrl } from './signedUrls.ts'
import { parseS3Url, resolveStorageSource, type StorageSource } from './storageObjects.ts'
import { useS3Upload } from './useS3Upload.ts'
import { useSignedStorageUrl } from './useSignedStorageUrl.ts'

let backend: TestBackend
let port: Awaited<ReturnType<typeof openPort>>
let people: Record<'owner' | 'viewer' | 'stranger', TestClient>
let workspaceId: string
/** How often an address was asked for, and answers to give instead of the real one. */
let asked = 0
const answers: object[] = []
beforeAll(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  backend = await openTestBackend()
  // An upload reports its progress through XMLHttpRequest, which needs a real port.
  port = await openPort(backend, ({ method, url }) => {
    if (method !== 'POST' || !url.endsWith('/s3-presign')) return undefined
    asked += 1
    const answer = answers.shift()
    return answer && Response.json(answer)
  })
  globalThis.__SHAREWICK__ = { url: port.url, anonKey: backend.context.anonKey }

  const signUp = async (name: string) => {
    const client = port.client()
    const account = { email: `${name}@example.com`, password: 'correct horse' }
    const { data } = await client.auth.signUp(account)
    return { client, id: data.user!.id, email: account.email }
  }
  const [owner, viewer, stranger] = [await signUp('ann'), await signUp('ben'), await signUp('cat')]
  people = { owner: owner.client, viewer: viewer.client, stranger: stranger.client }
  workspaceId = await backend.workspace(owner, [[viewer, 'viewer']])
})
afterEach(() => vi.useRealTimers())
afterAll(async () => {
  port.close()
  await backend.close()
})

const be = (who: keyof typeof people) => connect(people[who])
const files = () => s3Bucket('sharewick', workspaceId)
const text = async (url: string | undefined) => (await fetch(url!)).text()

it('uploads with progress, and gives members an address to read from', async () => {
  be('owner')
  const onProgress = vi.fn()
  const file = new File(['cap table'], 'table.csv', { type: 'text/csv' })
  const { data, error } = await files().upload('docs/table (1).csv', file, { onProgress })
  expect(error).toBeNull()
  expect(data).toEqual({
    key: `${workspaceId}/sharewick/docs/table (1).csv`,
    publicUrl: files().getPublicUrl('docs/table (1).csv').data.publicUrl,
    shortKey: 'docs/table (1).csv',
    app: 'sharewick',
    workspaceId,
  })
  expect(onProgress).toHaveBeenLastCalledWith(100)
  expect(parseS3Url(data!.publicUrl)).toEqual({
    workspaceId,
    app: 'sharewick',
    key: 'docs/table (1).csv',
  })

  be('viewer')
  const signed = await files().createSignedUrl('docs/table (1).csv', 60)
  expect(await text(signed.data?.signedUrl)).toBe('cap table')
  expect(await text((await invokePresign('download', { key: data!.key })).signedUrl)).toBe(
    'cap table',
  )
  // A public address names the file without opening it.
  expect((await fetch(data!.publicUrl)).ok).toBe(false)
})

it('refuses who may not read or write, whatever is asked, and never throws', async () => {
  be('owner')
  await files().upload('secret.txt', new Blob(['secret']))
  const path = `${workspaceId}/sharewick/secret.txt`
  be('viewer')
  expect((await files().upload('x.txt', new Blob(['x']))).error?.message).toMatch(/^Only editors/)
  expect((await files().remove(['secret.txt'])).error?.message).toMatch(/^Only editors/)
  be('stranger')
  const refusal = /not a member/
  expect((await files().upload('x.txt', new Blob(['x']))).error?.message).toMatch(refusal)
  expect((await files().createSignedUrl('secret.txt', 60)).error?.message).toMatch(refusal)
  expect((await files().remove(['secret.txt'])).error?.message).toMatch(refusal)
  await expect(invokePresign('download', { key: path })).rejects.toThrow(refusal)
  const climbing = { key: `../../${path}`, workspaceId, app: 'x', expiresIn: 60 }
  await expect(invokePresign('get', climbing)).rejects.toThrow(/can't be stored/)
  connect(port.client())
  expect((await files().createSignedUrl('secret.txt', 60)).error?.message).toBe(
    'Not authenticated: please sign in to access storage.',
  )
  be('owner')
  expect((await files().remove(['secret.txt', 'none.txt'])).error).toBeNull()
  const { data } = await files().createSignedUrl('secret.txt', 60)
  expect((await fetch(data!.signedUrl)).status).toBe(404)
})

it('says why an upload failed', async () => {
  be('owner')
  vi.spyOn(console, 'error').mockImplementation(() => {})
  answers.push({ uploadUrl: `${port.url}/storage/v1/s3/orvane-hub/unsigned` })
  expect((await files().upload('a.txt', new Blob(['a']))).error?.message).toMatch(
    /^S3 upload failed: 403 Forbidden — <Error><Code>AccessDenied/,
  )
  answers.push({ uploadUrl: 'http://127.0.0.1:1/x' })
  expect((await files().upload('a.txt', new Blob(['a']))).error?.message).toMatch(
    /^Upload to 127.0.0.1:1 was blocked \(likely CORS\)\. The S3 bucket needs a CORS rule allowing PUT from http/,
  )
  answers.push({ error: 'The store is closed' })
  const { result } = renderHook(() => useS3Upload('sharewick', workspaceId))
  expect(await result.current.upload('a.txt', new Blob(['a']))).toBeUndefined()
  expect(result.current.lastError()?.message).toBe('The store is closed')
  await waitFor(() => expect(result.current).toMatchObject({ isUploading: false, error: {} }))
})

it.each([
  [
    'https://orvane-hub.s3.eu-west-1.amazonaws.com/ws1/sharewick/docs/a.pdf?X=1#p',
    'sharewick',
    'docs/a.pdf',
  ],
  ['https://orvane-storage.s3.amazonaws.com/ws1/editor/images/pic.png', 'editor/images', 'pic.png'],
  ['http://127.0.0.1:9/storage/v1/s3/orvane-hub/ws1/editor/images', 'editor', 'images'],
  ['https://other.s3.amazonaws.com/ws1/sharewick/a.pdf', undefined, undefined],
  ['https://example.com/orvane-hub/ws1/sharewick/a.pdf', undefined, undefined],
  ['https://orvane-hub.s3.amazonaws.com/ws1/sharewick', undefined, undefined],
  ['https://orvane-hub.s3.amazonaws.com//sharewick/a.pdf', undefined, undefined],
])('reads %s', (url, app, key) => {
  expect(parseS3Url(url)).toEqual(app && { workspaceId: 'ws1', app, key })
  expect(resolveStorageSource({ url })).toEqual(
    app ? { resolved: { workspaceId: 'ws1', app, key, ttlSeconds: 3600 } } : { passthrough: url },
  )
})

it('signs an object once for everyone who shows it, until its address is about to end', async () => {
  be('owner')
  vi.useFakeTimers({ toFake: ['Date'] })
  asked = 0
  const ask = () => getCachedSignedUrl('sharewick', workspaceId, 'cached.txt', 600)
  const [first, second] = await Promise.all([ask(), ask()])
  expect(second).toBe(first)
  vi.advanceTimersByTime((600 - 61) * 1000)
  expect(await ask()).toBe(first)
  expect(asked).toBe(1)
  vi.advanceTimersByTime(2000)
  expect(await ask()).not.toBe(first)
  answers.push({ error: 'Not now' })
  vi.advanceTimersByTime(600 * 1000)
  await expect(ask()).rejects.toThrow('Not now')
  expect(await ask()).toMatch(/cached\.txt/)
})

it('shows a stored file, and never the one before under its name', async () => {
  be('owner')
  await files().upload('one.txt', new Blob(['one']))
  const source = (key: string, ttlSeconds?: number): StorageSource => ({
    app: 'sharewick',
    workspaceId,
    key,
    ttlSeconds,
  })
  const { result, rerender, unmount } = renderHook(useSignedStorageUrl, {
    initialProps: source('one.txt') as StorageSource | undefined,
  })
  expect(result.current).toEqual({ url: undefined, isLoading: true })
  await waitFor(() => expect(result.current.isLoading).toBe(false))
  expect(await text(result.current.url)).toBe('one')

  be('stranger')
  rerender(source('two.txt'))
  expect(result.current).toEqual({ url: undefined, isLoading: true })
  await waitFor(() => expect(result.current.error).toBeInstanceOf(Error))
  expect(result.current.url).toBeUndefined()
  rerender({ url: 'blob:http://localhost/1' })
  expect(result.current).toEqual({ url: 'blob:http://localhost/1', isLoading: false })
  rerender(undefined)
  expect(result.current).toEqual({ url: undefined, isLoading: false })

  // A short life is renewed after half a minute, not at once, and without a loading state.
  be('owner')
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  asked = 0
  rerender(source('brief.txt', 60))
  await vi.waitFor(() => expect(result.current.url).toBeDefined())
  const before = result.current.url
  await vi.advanceTimersByTimeAsync(29_000)
  expect(asked).toBe(1)
  await vi.advanceTimersByTimeAsync(2000)
  await vi.waitFor(() => expect(asked).toBe(2))
  await vi.waitFor(() => expect(result.current.url).not.toBe(before))
  unmount()
  await vi.advanceTimersByTimeAsync(120_000)
  expect(asked).toBe(2)
})
