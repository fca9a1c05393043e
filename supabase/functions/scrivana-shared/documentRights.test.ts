import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
let ben: TestUser
let boss: TestUser
let guest: TestUser
let workspaceId: string

beforeAll(async () => {
  backend = await openTestBackend({
    STORAGE_URL: 'https://files.example.com/hub',
    STORAGE_KEY_ID: 'key',
    STORAGE_SECRET: 'secret',
  })
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  boss = await backend.user('boss')
  guest = await backend.user('guest')
  workspaceId = await backend.workspace(ann, [
    [ben, 'editor'],
    [boss, 'viewer'],
    [guest, 'guest'],
  ])
})
afterAll(() => backend.close())

const textOf = (text: string) => ({
  type: 'doc',
  content: [{ type: 'paragraph', content: [{ type: 'text', text }] }],
})

async function ok<Data>(
  answer: PromiseLike<{ data: Data; error: unknown }>,
): Promise<NonNullable<Data>> {
  const { data, error } = await answer
  if (error) throw error
  return data!
}

const documents = (who: TestUser) => who.client.from('scrivana_documents')
const addDocument = (who: TestUser, content: object = textOf('An offer')) =>
  ok(
    documents(who)
      .insert({ workspace_id: workspaceId, content } as never)
      .select('id')
      .single(),
  ).then(({ id }) => id)
const changed = (id: string, values: object) =>
  documents(ben)
    .update(values as never)
    .eq('id', id)
    .select('status, content_revision')
    .single()

it('counts a document as approved only while it says what was approved', async () => {
  const id = await addDocument(ann)
  const approve = async (revision?: number) => {
    const asked = { document_id: id, approver_id: boss.id }
    const request = await ok(
      ben.client.from('scrivana_approvals').insert(asked).select('id').single(),
    )
    const { content_revision } = await ok(
      documents(boss).select('content_revision').eq('id', id).single(),
    )
    return boss.client
      .from('scrivana_approvals')
      .update({ status: 'approved', content_revision: revision ?? content_revision })
      .eq('id', request.id)
  }
  const later: object[] = [{ variables: { price: '9,900' } }, { content: textOf('Another offer') }]
  for (const change of later) {
    expect((await approve()).error).toBeNull()
    expect((await changed(id, { is_starred: true })).data?.status).toBe('approved')
    expect((await changed(id, change)).data?.status).toBe('draft')
    expect((await changed(id, { status: 'approved' })).error?.message).toMatch(/Not everyone/)
  }
  // A price that changed after the approver read it.
  expect((await approve(1)).error?.message).toMatch(/has changed/)
})

it('keeps a question to an approver open until whoever asked takes it back', async () => {
  const asked = { document_id: await addDocument(ann), approver_id: boss.id }
  const { id } = await ok(ann.client.from('scrivana_approvals').insert(asked).select('id').single())
  const withdraw = (who: TestUser) =>
    ok(who.client.from('scrivana_approvals').delete().eq('id', id).select('id'))
  expect(await withdraw(ben)).toEqual([])
  const own = { ...asked, approver_id: ben.id }
  expect((await ben.client.from('scrivana_approvals').insert(own)).error?.code).toBe('42501')
  expect(await withdraw(ann)).toEqual([{ id }])
  // Nor does anybody ask themselves, or someone who can't read it.
  for (const { id: approver_id } of [ann, guest]) {
    const { error } = await ann.client.from('scrivana_approvals').insert({ ...asked, approver_id })
    expect(error?.code).toBe('42501')
  }
})

it('lets nobody write its history, or versions that keep others from being taken', async () => {
  const id = await addDocument(ann)
  for (const action of ['approved', 'signed_by_all', 'status_changed']) {
    const forged = { document_id: id, action }
    expect((await ben.client.from('scrivana_activity').insert(forged)).error, action).not.toBeNull()
  }
  await changed(id, { status: 'in_review' })
  const history = ben.client.from('scrivana_activity').select('action, details, created_by')
  expect(await ok(history.eq('document_id', id))).toEqual([
    { action: 'status_changed', details: { from: 'draft', to: 'in_review' }, created_by: ben.id },
  ])

  const last = { document_id: id, version_number: 2 ** 31 - 1, content: textOf('x') }
  await ben.client.from('scrivana_versions').insert(last)
  const version = { p_document_id: id, p_content: textOf('An offer') }
  expect(await ok(ann.client.rpc('keep_scrivana_version', version))).toBe(1)
  expect((await boss.client.rpc('keep_scrivana_version', version)).error).not.toBeNull()

  const { content_revision } = await ok(
    documents(ann).select('content_revision').eq('id', id).single(),
  )
  const steps = { document_id: id, revision: content_revision + 1, steps: [] }
  expect((await ben.client.from('scrivana_edits').insert(steps)).error?.code).toBe('42501')
})

it('closes a sent document, its pictures and its recipients to whom a company holds back', async () => {
  const held = await backend.user('held')
  const shared = await backend.workspace(ann, [[held, 'editor']])
  const company = await backend.company(ann, shared)
  const place = { workspaceId: shared, app: 'editor/images', key: 'pay.png' }
  const src = `https://files.example.com/hub/${shared}/${place.app}/${place.key}`
  const content = { type: 'doc', content: [{ type: 'image', attrs: { src } }] }
  const row = { workspace_id: shared, content } as never
  const { id } = await ok(documents(ann).insert(row).select('id').single())
  const tries = async () => {
    const version = { p_document_id: id, p_content: textOf(crypto.randomUUID()) }
    const more = [{ name: 'Held', email: held.email, role: 'signer', color: '#000000' }]
    const answers = await Promise.all([
      held.client.rpc('keep_scrivana_version', version),
      held.client.rpc('add_scrivana_recipients', { p_document_id: id, p_recipients: more }),
      held.client.functions.invoke('s3-presign', { body: { action: 'get', ...place } }),
    ])
    return answers.map(({ error }) => error === null)
  }
  await ok(
    ann.client.rpc('sharewick_merge_settings', {
      p_company_id: company,
      p_patch: { access: { people: [{ email: held.email, role: 'employee' }] } },
    }),
  )
  expect(await tries()).toEqual([true, true, true])
  const agreement = (await ok(
    ann.client.rpc('inkseal_add_envelope', {
      p_document: { workspace_id: shared, title: 'Salary' },
      p_signers: [{ name: 'Piet', email: 'piet@example.com' }],
    }),
  )) as { id: string }
  const link = { p_document_id: id, p_agreement_id: agreement.id }
  expect((await ann.client.rpc('link_scrivana_agreement', link)).error).toBeNull()
  expect(await tries()).toEqual([false, false, false])

  // The next letter is written over a copy of the last one.
  const copy = await ok(ann.client.rpc('copy_scrivana_document', { p_document_id: id }))
  const read = (who: TestUser) => ok(documents(who).select('id').eq('id', copy))
  expect([await read(ann), await read(held)]).toEqual([[{ id: copy }], []])
})

it('follows its own agreement, and no other', async () => {
  const stranger = await backend.user('stranger')
  const elsewhere = await backend.workspace(stranger, [])
  const agreementOf = async (who: TestUser, workspace: string) =>
    (await ok(
      who.client.rpc('inkseal_add_envelope', {
        p_document: { workspace_id: workspace, title: 'Deed' },
        p_signers: [{ name: 'Piet', email: 'piet@example.com' }],
      }),
    )) as { id: string }
  const id = await addDocument(ann)
  const foreign = await agreementOf(stranger, elsewhere)
  expect((await changed(id, { agreement_id: foreign.id })).error).not.toBeNull()

  const { id: agreement } = await agreementOf(ann, workspaceId)
  const link = { p_document_id: id, p_agreement_id: agreement }
  expect((await ben.client.rpc('link_scrivana_agreement', link)).error?.code).toBe('42501')
  expect((await ann.client.rpc('link_scrivana_agreement', link)).error).toBeNull()
  const move = (status: string) =>
    backend.context.engine.asOwner((db) =>
      db.query('update public.inkseal_documents set status = $1 where id = $2', [
        status,
        agreement,
      ]),
    )
  const status = async () =>
    (await ok(documents(ann).select('status').eq('id', id).single())).status
  expect(await status()).toBe('draft')
  await move('sent')
  expect(await status()).toBe('sent')
  expect((await changed(id, { status: 'completed' })).error?.message).toMatch(/signed yet/)
  await move('completed')
  expect(await status()).toBe('completed')
})

it('keeps the answers of others when a comment is deleted', async () => {
  const id = await addDocument(ann)
  const comments = (who: TestUser) => who.client.from('scrivana_comments')
  const question = { document_id: id, content: 'Too dear?' }
  const { id: parent_id } = await ok(comments(ann).insert(question).select('id').single())
  await comments(ben).insert({ document_id: id, content: 'Fair.', parent_id })
  await comments(ann).delete().eq('id', parent_id)
  const left = await ok(comments(ann).select('content').eq('document_id', id))
  expect(left).toEqual([{ content: 'Fair.' }])
})

it('shows its pictures to its readers, and opens none that its writer may not see', async () => {
  const picture = (key: string) => ({
    type: 'doc',
    content: [
      {
        type: 'image',
        attrs: {
          'data-s3-workspace': workspaceId,
          'data-s3-app': 'editor/images',
          'data-s3-key': key,
        },
      },
    ],
  })
  const presign = async (who: TestUser, body: object) => {
    const place = { workspaceId, app: 'editor/images', contentType: 'image/png', ...body }
    const { error } = await who.client.functions.invoke('s3-presign', { body: place })
    return error ? error.context.status : 200
  }
  const shownOutside = async (id: string) => {
    const links = ben.client.from('scrivana_share_links')
    const { token } = await ok(links.insert({ document_id: id }).select('token').single())
    const { data } = await backend.client().functions.invoke('scrivana-shared', { body: { token } })
    return data.content.content[0].attrs.src
  }
  const diary = { workspace_id: workspaceId, space: 'private', content_tiptap: picture('own.png') }
  await ok(ann.client.from('pages').insert(diary).select('id'))
  expect(await shownOutside(await addDocument(ben, picture('own.png')))).toBeNull()
  expect(await presign(ben, { action: 'get', key: 'own.png' })).toBe(403)

  const copied = await addDocument(ann, picture('own.png'))
  expect(await presign(boss, { action: 'get', key: 'own.png' })).toBe(200)
  expect(await presign(guest, { action: 'get', key: 'own.png' })).toBe(403)
  expect(await shownOutside(copied)).toContain('/own.png?')

  // A price list that is shown as a picture is part of what was approved.
  await addDocument(ann, picture('prices.png'))
  expect(await presign(ben, { action: 'upload', key: 'prices.png' })).toBe(403)
  expect(await presign(ben, { action: 'delete', keys: ['prices.png'] })).toBe(403)
})

it('spends no money of a workspace for its guests', async () => {
  const body = { workspaceId, action: 'improve', text: 'A text' }
  const { error } = await guest.client.functions.invoke('scrivana-write', { body })
  expect(error.context.status).toBe(403)
})

it('leaves a file with its workspace, whoever names it elsewhere', async () => {
  const thief = await backend.user('thief')
  const elsewhere = await backend.workspace(thief, [])
  const attrs = { src: `https://files.example.com/hub/${workspaceId}/editor/images/loose.png` }
  const content = { type: 'doc', content: [{ type: 'image', attrs }] }
  await ok(
    thief.client
      .from('pages')
      .insert({ workspace_id: elsewhere, content_tiptap: content })
      .select('id'),
  )
  await thief.client
    .from('scrivana_documents')
    .insert({ workspace_id: elsewhere, content } as never)
  const place = { action: 'get', workspaceId, app: 'editor/images', key: 'loose.png' }
  const { error } = await ann.client.functions.invoke('s3-presign', { body: place })
  expect(error).toBeNull()
})
