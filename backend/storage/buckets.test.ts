import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTestBackend, type TestBackend, type TestPeople } from '../../tests/ground/backend.ts'

let backend: TestBackend
let people: TestPeople
let workspaceId: string
beforeAll(async () => {
  backend = await openTestBackend()
  ;({ people, workspaceId } = await backend.people())
})
afterAll(() => backend.close())

const documents = (who: keyof typeof people) => people[who].client.storage.from('inkseal-documents')
const at = (name: string) => `${workspaceId}/${name}`
const fetchFrom = async (url: string, init?: RequestInit) =>
  backend.app.fetch(new Request(url, init))

test('an editor stores, lists, moves, copies and removes files of the workspace', async () => {
  const files = documents('owner')
  const pdf = new Blob(['%PDF first'], { type: 'application/pdf' })
  const stored = await files.upload(at('deals/plan é (1).pdf'), pdf, { cacheControl: '60' })
  expect(stored.error).toBeNull()
  expect(stored.data?.fullPath).toBe(`inkseal-documents/${at('deals/plan é (1).pdf')}`)

  expect((await files.upload(at('deals/plan é (1).pdf'), pdf)).error).toMatchObject({
    statusCode: '409',
    message: 'The resource already exists',
  })
  const second = new TextEncoder().encode('%PDF second')
  await files.upload(at('deals/plan é (1).pdf'), second, {
    upsert: true,
    contentType: 'application/pdf',
  })
  const read = await files.download(at('deals/plan é (1).pdf'))
  expect(await read.data?.text()).toBe('%PDF second')
  expect(read.data?.type).toBe('application/pdf')

  expect((await files.copy(at('deals/plan é (1).pdf'), at('deals/copy.pdf'))).error).toBeNull()
  expect((await files.move(at('deals/copy.pdf'), at('final.pdf'))).error).toBeNull()
  expect((await files.list(workspaceId)).data).toMatchObject([
    { name: 'deals', id: null },
    { name: 'final.pdf', metadata: { size: 11, mimetype: 'application/pdf' } },
  ])
  expect((await files.remove([at('final.pdf'), at('gone.pdf')])).data).toHaveLength(1)
  expect((await files.exists(at('final.pdf'))).data).toBe(false)
})

test('who may not read or write a file is refused, whatever the call', async () => {
  const secret = at('secret.txt')
  await documents('owner').upload(secret, 'cap table')
  const stranger = documents('stranger')
  const refusals = await Promise.all([
    stranger.download(secret),
    stranger.createSignedUrl(secret, 60),
    stranger.upload(at('mine.txt'), 'x'),
    stranger.upload(secret, 'x', { upsert: true }),
    stranger.createSignedUploadUrl(at('mine.txt')),
    stranger.copy(secret, at('mine.txt')),
    stranger.move(secret, at('mine.txt')),
    // Agreements say what people are paid.
    documents('viewer').download(secret),
    documents('viewer').upload(at('mine.txt'), 'x'),
    documents('viewer').move(secret, at('mine.txt')),
    backend.client().storage.from('inkseal-documents').download(secret),
    documents('owner').upload(`${workspaceId}/..%2Fother/mine.txt`, 'x'),
    documents('owner').upload('no-workspace.txt', 'x'),
    people.owner.client.storage.from('nowhere').upload(at('mine.txt'), 'x'),
    // The presigned store has its own door.
    people.owner.client.storage.from('orvane-hub').upload(at('mine.txt'), 'x'),
  ])
  expect(refusals.filter(({ error }) => !error)).toEqual([])
  expect((await stranger.list(workspaceId)).data).toEqual([])
  expect((await stranger.remove([secret])).data).toEqual([])
  expect(await (await documents('owner').download(secret)).data?.text()).toBe('cap table')
  const all = await documents('owner').list(workspaceId, { search: 'mine' })
  expect(all.data).toEqual([])
})

test('signed addresses open one object each, for one use, while they last', async () => {
  const files = documents('owner')
  await files.upload(at('one.txt'), 'one')
  await files.upload(at('two.txt'), 'two')
  const { data: signed } = await files.createSignedUrls([at('one.txt'), at('none.txt')], 60)
  expect(signed?.map((each) => Boolean(each.signedUrl))).toEqual([true, false])
  const url = signed![0]!.signedUrl!
  expect(await (await fetchFrom(url)).text()).toBe('one')
  expect((await fetchFrom(url.replace('one.txt', 'two.txt'))).status).toBe(403)
  expect((await fetchFrom(url, { method: 'PUT', body: 'x' })).ok).toBe(false)
  expect((await files.createSignedUrl(at('one.txt'), 8 * 24 * 3600)).error?.message).toBe(
    'A signed link lasts seven days at most.',
  )
  const { data: late } = await files.createSignedUrl(at('one.txt'), 0.001)
  await new Promise((done) => setTimeout(done, 1100))
  expect((await fetchFrom(late!.signedUrl)).status).toBe(403)

  const { data: ticket } = await files.createSignedUploadUrl(at('sent.txt'))
  const guest = backend.client().storage.from('inkseal-documents')
  const sent = await guest.uploadToSignedUrl(
    at('sent.txt'),
    ticket!.token,
    new Blob(['from a guest']),
  )
  expect(sent.error).toBeNull()
  expect((await guest.uploadToSignedUrl(at('one.txt'), ticket!.token, 'x')).error).not.toBeNull()
  expect(
    (await guest.uploadToSignedUrl(at('sent.txt'), ticket!.token, 'again')).error,
  ).not.toBeNull()
  expect(await (await files.download(at('sent.txt'))).data?.text()).toBe('from a guest')
})

test('an upload address ends with the right to it', async () => {
  const contract = at('contract.pdf')
  await documents('owner').upload(contract, 'as signed')
  const { data: ticket } = await documents('owner').createSignedUploadUrl(contract, {
    upsert: true,
  })
  const sent = await people.owner.client.rpc('inkseal_add_envelope', {
    p_document: {
      workspace_id: workspaceId,
      title: 'Contract',
      status: 'sent',
      file_url: `${backend.context.url}/storage/v1/object/inkseal-documents/${contract}`,
    },
    p_signers: [{ name: 'Dee', email: 'dee@example.com' }],
  })
  expect(sent.error).toBeNull()
  const late = await documents('owner').uploadToSignedUrl(contract, ticket!.token, 'another')
  expect(late.error).toMatchObject({ statusCode: '403' })
  expect(await (await documents('owner').download(contract)).data?.text()).toBe('as signed')
})

test('an avatar is public, and an uploaded page can run nothing in this origin', async () => {
  const { id, client } = people.viewer
  const avatars = client.storage.from('avatars')
  const page = new Blob(['<script>steal()</script>'], { type: 'text/html' })
  await avatars.upload(`${id}/logo.png`, new Blob(['png'], { type: 'image/png' }))
  expect((await avatars.upload(`${people.owner.id}/logo.png`, page)).error).not.toBeNull()

  const image = await fetchFrom(avatars.getPublicUrl(`${id}/logo.png`).data.publicUrl)
  expect(image.headers.get('content-disposition')).toMatch(/^inline/)
  // Of a list of types browsers take the last.
  for (const contentType of ['text/html', 'image/png, text/html', 'image/png;a, text/html']) {
    const options = { contentType, upsert: true }
    expect((await avatars.upload(`${id}/page`, '<script>', options)).error).toBeNull()
    const { headers } = await fetchFrom(avatars.getPublicUrl(`${id}/page`).data.publicUrl)
    expect(headers.get('content-disposition'), contentType).toMatch(/^attachment/)
    expect(headers.get('content-security-policy')).toMatch(/^sandbox;/)
    expect(headers.get('x-content-type-options')).toBe('nosniff')
  }
  const hidden = documents('owner').getPublicUrl(at('secret.txt')).data.publicUrl
  expect((await fetchFrom(hidden)).status).toBe(404)
})

test('a file over the limit is refused and leaves nothing behind', async () => {
  const huge = new Uint8Array(51 * 1024 * 1024)
  for (const body of [huge, new Blob([huge])]) {
    const { error } = await documents('owner').upload(at('huge.bin'), body)
    expect(error).toMatchObject({ statusCode: '413' })
  }
  expect((await documents('owner').exists(at('huge.bin'))).data).toBe(false)
})
