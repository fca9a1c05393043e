import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
let workspaceId: string

beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  workspaceId = await backend.workspace(ann)
})
afterAll(() => backend.close())

const ok = async <T>(answer: PromiseLike<{ data: T; error: unknown }>): Promise<NonNullable<T>> => {
  const { data, error } = await answer
  expect(error).toBeNull()
  return data!
}

async function addDocument(values: object = {}) {
  const row = { workspace_id: workspaceId, title: 'Deed', ...values }
  return (await ok(ann.client.from('scrivana_documents').insert(row).select('id').single())).id
}

it('moves what stood in a deleted folder to the one around it', async () => {
  const folder = async (name: string, parent_id: string | null = null) => {
    const row = { workspace_id: workspaceId, name, parent_id }
    return (await ok(ann.client.from('scrivana_folders').insert(row).select('id').single())).id
  }
  const clients = await folder('Clients')
  const halden = await folder('Halden', clients)
  const drafts = await folder('Drafts', halden)
  const document = await addDocument({ folder_id: halden })
  await ok(ann.client.from('scrivana_folders').delete().eq('id', halden).select('id'))
  const [found] = await ok(
    ann.client.from('scrivana_documents').select('folder_id').eq('id', document),
  )
  expect(found).toEqual({ folder_id: clients })
  const [inner] = await ok(ann.client.from('scrivana_folders').select('parent_id').eq('id', drafts))
  expect(inner).toEqual({ parent_id: clients })
})

it('gives the fields of a copy to the copy’s own recipients', async () => {
  const id = await addDocument()
  const recipient = await ok(
    ann.client
      .from('scrivana_recipients')
      .insert({ document_id: id, name: 'Piet', email: 'piet@example.com' })
      .select('id')
      .single(),
  )
  const content = {
    type: 'doc',
    content: [{ type: 'formField', attrs: { recipientId: recipient.id } }],
  }
  await ok(
    ann.client
      .from('scrivana_documents')
      .update({ content } as never)
      .eq('id', id)
      .select('id'),
  )
  const copy = await ok(ann.client.rpc('copy_scrivana_document', { p_document_id: id }))
  const [own] = await ok(
    ann.client.from('scrivana_recipients').select('id').eq('document_id', copy),
  )
  expect(own!.id).not.toBe(recipient.id)
  const [copied] = await ok(
    ann.client.from('scrivana_documents').select('title, content').eq('id', copy),
  )
  expect(copied!.title).toBe('Deed (Copy)')
  expect(JSON.stringify(copied!.content)).toContain(own!.id)
})

it('keeps a document in its workspace, also from whoever edits in two', async () => {
  const id = await addDocument()
  const ben = await backend.user('ben')
  const own = await backend.workspace(ben)
  await backend.service
    .from('workspace_members')
    .insert({ workspace_id: workspaceId, user_id: ben.id, role: 'editor' })
  const carry = (values: object) =>
    ben.client
      .from('scrivana_documents')
      .update(values as never)
      .eq('id', id)
      .select('title')
  expect((await carry({ workspace_id: own })).error?.code).toBe('42501')
  expect((await carry({ workspace_id: workspaceId, title: 'Lease' })).data).toHaveLength(1)
})

it('adds recipients with their requests whole or not at all, and removes both together', async () => {
  const id = await addDocument()
  const addBy = ({ client }: TestUser, ...names: string[]) =>
    client.rpc('add_scrivana_recipients', {
      p_document_id: id,
      p_recipients: names.map((name) => ({
        name,
        email: name === 'dan' ? '' : `${name}@example.com`,
        role: name === 'copy' ? 'cc' : 'signer',
        color: '#059669',
      })),
    })
  const add = (...names: string[]) => addBy(ann, ...names)
  const held = async (document = id) => {
    const [recipients, requests] = await Promise.all([
      ok(
        ann.client
          .from('scrivana_recipients')
          .select('id, name')
          .eq('document_id', document)
          .order('created_at'),
      ),
      ok(
        ann.client
          .from('scrivana_signatures')
          .select('signer_name, position')
          .eq('document_id', document)
          .order('position'),
      ),
    ])
    const names = recipients.map(({ name }) => name)
    return { recipients, said: [names, requests.map((each) => Object.values(each).join())] }
  }
  expect((await add('ann', ' ')).error).not.toBeNull()
  expect((await addBy(await backend.user('eve'), 'eve')).error?.code).toBe('42501')
  expect((await held()).said).toEqual([[], []])
  await ok(add('eva', 'copy', 'dan', 'bob'))
  await ok(add('cleo'))
  const all = [
    ['eva', 'copy', 'dan', 'bob', 'cleo'],
    ['eva,0', 'dan,1', 'bob,2', 'cleo,3'],
  ]
  const { recipients, said } = await held()
  expect(said).toEqual(all)
  const copy = await ok(ann.client.rpc('copy_scrivana_document', { p_document_id: id }))
  expect((await held(copy)).said).toEqual(all)
  const dan = recipients.find(({ name }) => name === 'dan')!.id
  await ann.client.rpc('remove_scrivana_recipient', { p_recipient_id: dan })
  expect((await held()).said).toEqual([
    ['eva', 'copy', 'bob', 'cleo'],
    ['eva,0', 'bob,2', 'cleo,3'],
  ])
})

it('asks a recipient to sign as they are listed, until the letter is sent', async () => {
  const id = await addDocument()
  const [recipient] = await ok(
    ann.client.rpc('add_scrivana_recipients', {
      p_document_id: id,
      p_recipients: [{ name: 'Dee', email: 'dee@example.com', role: 'signer', color: '#059669' }],
    }),
  )
  const asked = async (change: { name?: string; email?: string; role?: string }) => {
    await ok(ann.client.from('scrivana_recipients').update(change).eq('id', recipient!.id).select())
    const requests = ann.client.from('scrivana_signatures').select('signer_name, signer_email')
    return (await ok(requests.eq('document_id', id))).map((each) => Object.values(each).join())
  }
  const corrected = { name: 'Dee Lam', email: 'dee.lam@example.com' }
  expect(await asked(corrected)).toEqual(['Dee Lam,dee.lam@example.com'])
  expect(await asked({ role: 'cc' })).toEqual([])
  expect(await asked({ role: 'signer' })).toEqual(['Dee Lam,dee.lam@example.com'])
})

it('follows the signers of the agreement that a document was sent as', async () => {
  const id = await addDocument()
  const request = {
    document_id: id,
    signer_id: ann.id,
    signer_name: 'Old',
    signer_email: 'old@x.io',
  }
  await ok(ann.client.from('scrivana_signatures').insert(request).select('id'))
  const agreement = (await ok(
    ann.client.rpc('inkseal_add_envelope', {
      p_document: { workspace_id: workspaceId, title: 'Deed' },
      p_signers: [{ name: 'Piet', email: 'piet@example.com' }],
    }),
  )) as { id: string; signers: { id: string }[] }
  const sent = { p_document_id: id, p_agreement_id: agreement.id }
  const vic = await backend.user('vic')
  await backend.service
    .from('workspace_members')
    .insert({ workspace_id: workspaceId, user_id: vic.id, role: 'viewer' })
  const seenByViewer = async () =>
    (await vic.client.from('scrivana_documents').select('id').eq('id', id)).data?.length
  expect(await seenByViewer()).toBe(1)
  expect((await ann.client.rpc('link_scrivana_agreement', sent)).error).toBeNull()
  // What is closed as an agreement is closed as a document, too.
  expect(await seenByViewer()).toBe(0)
  const requests = () =>
    ok(ann.client.from('scrivana_signatures').select('signer_name, status').eq('document_id', id))
  expect(await requests()).toEqual([{ signer_name: 'Piet', status: 'pending' }])
  await backend.context.engine.asOwner((db) =>
    db.query("update public.inkseal_signers set status = 'signed' where id = $1", [
      agreement.signers[0]!.id,
    ]),
  )
  expect(await requests()).toEqual([{ signer_name: 'Piet', status: 'signed' }])
  // What was signed is on record.
  const { data } = await ann.client
    .from('scrivana_signatures')
    .delete()
    .eq('document_id', id)
    .select()
  expect(data).toEqual([])
})

it('takes versions in their order, and none twice', async () => {
  const id = await addDocument()
  const keep = (text: string) =>
    ok(ann.client.rpc('keep_scrivana_version', { p_document_id: id, p_content: { text } }))
  expect([await keep('a'), await keep('a'), await keep('b'), await keep('a')]).toEqual([1, 1, 2, 3])
  const { data } = await ann.client
    .from('scrivana_versions')
    .delete()
    .eq('document_id', id)
    .select()
  expect(data ?? []).toEqual([])
})

it('finds a document by the words of its text, and not by how it is stored', async () => {
  const text = (words: string) => ({ type: 'text', text: words })
  const cell = { type: 'tableCell', content: [{ type: 'paragraph', content: [text('Halden')] }] }
  const id = await addDocument({
    content: { type: 'doc', content: [{ type: 'table', content: [cell] }] },
  })
  const find = async (word: string) => {
    const query = ann.client.from('scrivana_documents').select('id')
    return (await ok(query.ilike('search_text', `%${word}%`))).map((found) => found.id)
  }
  expect(await find('halden')).toEqual([id])
  expect(await find('tableCell')).toEqual([])
})

it('takes no text for a locked document, also from someone who has it open', async () => {
  const id = await addDocument()
  const lock = (is_locked: boolean) =>
    ok(ann.client.from('scrivana_documents').update({ is_locked }).eq('id', id).select('id'))
  const save = async () => {
    const p_content = { type: 'doc', content: [{ type: 'paragraph' }] }
    const args = { p_document_id: id, p_revision: 0, p_content, p_word_count: 0, p_steps: [] }
    return (await ann.client.rpc('save_scrivana_text', args)).error?.message
  }
  await lock(true)
  expect(await save()).toContain('locked')
  await lock(false)
  expect(await save()).toBeUndefined()
})

it('deletes no locked document, and none that a colleague sent', async () => {
  const editor = await backend.user('editor')
  const member = { workspace_id: workspaceId, user_id: editor.id, role: 'editor' as const }
  await ok(backend.service.from('workspace_members').insert(member).select('id'))
  const locked = await addDocument({ is_locked: true })
  const sent = await addDocument()
  const p_document = { workspace_id: workspaceId, title: 'Deed' }
  const agreement = await ok(
    ann.client.rpc('inkseal_add_envelope', { p_document, p_signers: [{ name: 'Pia' }] }),
  )
  const p_agreement_id = (agreement as { id: string }).id
  const linked = { p_document_id: sent, p_agreement_id }
  expect((await ann.client.rpc('link_scrivana_agreement', linked)).error).toBeNull()
  const remove = async (who: TestUser, id: string) =>
    (await who.client.from('scrivana_documents').delete().eq('id', id)).error?.message
  expect(await remove(ann, locked)).toMatch('is locked')
  expect(await remove(editor, sent)).toMatch('Only its sender or an admin')
  expect(await remove(ann, sent)).toBeUndefined()
})
