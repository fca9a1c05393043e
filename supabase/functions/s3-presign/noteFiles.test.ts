import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
let ben: TestUser
let workspaceId: string
beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  workspaceId = await backend.workspace(ann, [[ben, 'editor']])
})
afterAll(() => backend.close())

const app = 'editor/images'
const key = '1767225600000-scan.png'
const presign = async (who: TestUser, body: object) => {
  const place = { workspaceId, app, key, contentType: 'image/png' }
  const { error } = await who.client.functions.invoke('s3-presign', { body: { ...place, ...body } })
  return error ? (error.context.status as number) : 200
}
async function write(who: TestUser, space: string) {
  const place = { 'data-s3-workspace': workspaceId, 'data-s3-app': app, 'data-s3-key': key }
  const quote = { type: 'blockquote', content: [{ type: 'image', attrs: place }] }
  const row = {
    workspace_id: workspaceId,
    space,
    content_tiptap: { type: 'doc', content: [quote] },
  }
  const { data, error } = await who.client.from('pages').insert(row).select('id').single()
  if (error) throw error
  return data.id
}

it('gives a page’s files to its readers, and to nobody who only knows their names', async () => {
  expect(await presign(ann, { action: 'upload' })).toBe(200)
  const diary = await write(ann, 'private')
  const attempts = [
    { action: 'get' },
    { action: 'download', key: `${workspaceId}/${app}/${key}` },
    { action: 'get', app: 'editor', key: `images/${key}` },
    { action: 'upload' },
    { action: 'delete', keys: [key] },
  ]
  for (const attempt of attempts) expect(await presign(ben, attempt), attempt.action).toBe(403)
  expect(await presign(ann, { action: 'get' })).toBe(200)
  expect(await presign(ann, { action: 'upload' })).toBe(403)

  // A page that names the file opens it neither for its writer nor for people outside.
  const trap = await write(ben, 'workspace')
  expect(await presign(ben, { action: 'get' })).toBe(403)
  const { data: link } = await ben.client
    .from('page_links')
    .insert({ page_id: trap })
    .select()
    .single()
  const { data: asset } = await backend.client().functions.invoke('jotwell-public-asset', {
    body: { token: link!.token, keys: [`${workspaceId}/${app}/${key}`] },
  })
  expect(asset.items).toEqual([expect.not.objectContaining({ signedUrl: expect.anything() })])

  // Whoever may read it can show it to others, as by copying it to a page of all.
  const shared = await write(ann, 'workspace')
  expect(await presign(ben, { action: 'get' })).toBe(200)
  await ann.client.from('pages').delete().eq('id', shared)
  expect(await presign(ben, { action: 'get' })).toBe(403)
  await ann.client.from('pages').delete().eq('id', diary)
  expect(await presign(ben, { action: 'get' })).toBe(403)
})

it('keeps files in the cells of a private table with the table', async () => {
  const pageId = await write(ann, 'private')
  const { data: table } = await ann.client
    .from('databases')
    .insert({ page_id: pageId })
    .select()
    .single()
  const file = { app: 'jotwell', key: `tables/${table!.id}/1/a.pdf` }
  expect(await presign(ann, { action: 'upload', ...file })).toBe(200)
  expect(await presign(ann, { action: 'get', ...file })).toBe(200)
  expect(await presign(ben, { action: 'get', ...file })).toBe(403)
  expect(await presign(ben, { action: 'upload', ...file })).toBe(403)
})
