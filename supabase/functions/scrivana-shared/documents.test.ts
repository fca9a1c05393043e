import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
let boss: TestUser
let workspaceId: string

beforeAll(async () => {
  backend = await openTestBackend({
    PAGE_URL: 'https://office.example.com',
    STORAGE_URL: 'https://files.example.com/orvane-hub',
    STORAGE_KEY_ID: 'key',
    STORAGE_SECRET: 'secret',
  })
  ann = await backend.user('ann')
  boss = await backend.user('boss')
  workspaceId = await backend.workspace(ann, [[boss, 'viewer']])
})
afterAll(() => backend.close())

async function call(name: string, body: object, token?: string) {
  const response = await backend.app.fetch(
    new Request(`http://backend.test/functions/v1/${name}`, {
      method: 'POST',
      body: JSON.stringify(body),
      ...(token && { headers: { authorization: `Bearer ${token}` } }),
    }),
  )
  return { status: response.status, body: await response.json() }
}

const paragraph = (...content: object[]) => ({ type: 'paragraph', content })
const text = (words: string) => ({ type: 'text', text: words })
const picture = (workspace: string) => ({
  type: 'image',
  attrs: {
    src: 'x',
    'data-s3-key': 'a.png',
    'data-s3-app': 'editor/images',
    'data-s3-workspace': workspace,
  },
})

async function addDocument(content: object[] = [], values: object = {}) {
  const { data, error } = await ann.client
    .from('scrivana_documents')
    .insert({ workspace_id: workspaceId, content: { type: 'doc', content }, ...values } as never)
    .select('id, content_revision')
    .single()
  if (error) throw error
  return data
}

it('shows whoever has the link the document as it reads, and nothing else', async () => {
  const variable = { type: 'variable', attrs: { variableName: 'client' } }
  const secret = {
    type: 'conditional',
    attrs: { variable: 'client', operator: 'equals', value: 'Other Ltd' },
    content: [paragraph(text('half the price'))],
  }
  const stranger = crypto.randomUUID()
  const { id } = await addDocument(
    [paragraph(text('For '), variable), secret, picture(workspaceId), picture(stranger)],
    { variables: { client: 'Fjord' } },
  )
  await ann.client.from('scrivana_comments').insert({ document_id: id, content: 'too dear?' })
  const { data: link } = await ann.client
    .from('scrivana_share_links')
    .insert({ document_id: id })
    .select('id, token')
    .single()
  const open = () => call('scrivana-shared', { token: link!.token })

  const { status, body } = await open()
  expect(status).toBe(200)
  const [line, own, foreign] = body.content.content
  expect(line.content.map((part: { text: string }) => part.text).join('')).toBe('For Fjord')
  expect(own.attrs.src).toContain(`/${workspaceId}/editor/images/a.png?`)
  // A text can name any file; the link must not open those of others.
  expect(foreign.attrs.src).toBeNull()
  expect(JSON.stringify(body)).not.toMatch(/half the price|too dear|Other Ltd/)

  await open()
  const links = () => ann.client.from('scrivana_share_links')
  const read = await links().select('view_count').eq('id', link!.id).single()
  expect(read.data?.view_count).toBe(1)
  await links().update({ expires_at: '2020-01-01' }).eq('id', link!.id)
  expect((await open()).status).toBe(410)
  await links().update({ expires_at: null, is_active: false }).eq('id', link!.id)
  expect((await open()).status).toBe(404)
})

it('is approved by whoever was asked, for the text that they read', async () => {
  const { id, content_revision } = await addDocument([paragraph(text('Draft'))])
  const status = async () =>
    (await ann.client.from('scrivana_documents').select('status').eq('id', id).single()).data
      ?.status
  const { data: asked } = await ann.client
    .from('scrivana_approvals')
    .insert({ document_id: id, approver_id: boss.id })
    .select('id')
    .single()
  expect(await status()).toBe('in_review')

  const decide = (user: TestUser, decision: string, revision: number) =>
    user.client
      .from('scrivana_approvals')
      .update({ status: decision, content_revision: revision })
      .eq('id', asked!.id)
      .select('decided_at')
  expect((await decide(ann, 'approved', content_revision)).data).toEqual([])
  await ann.client
    .from('scrivana_documents')
    .update({ content: { type: 'doc', content: [{ type: 'paragraph' }] } })
    .eq('id', id)
  expect((await decide(boss, 'approved', content_revision)).error?.message).toMatch(/has changed/)
  const decided = await decide(boss, 'approved', content_revision + 1)
  expect(decided.data?.[0]?.decided_at).toBeTruthy()
  expect(await status()).toBe('approved')
  expect((await decide(boss, 'rejected', content_revision + 1)).error?.message).toMatch(/already/)
})

it('says in words that no AI is set up', async () => {
  const { data } = await ann.client.auth.getSession()
  const token = data.session?.access_token
  const { status, body } = await call(
    'scrivana-generate',
    { workspaceId, prompt: 'A lease' },
    token,
  )
  expect(status).toBe(503)
  expect(body.error).toMatch(/AI is not set up/)
})
