import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'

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

async function addPage(
  who: TestUser,
  title: string,
  { parent = null as string | null, space = 'workspace' } = {},
): Promise<string> {
  const row = { workspace_id: workspaceId, title, parent_id: parent, space }
  const { data, error } = await who.client.from('pages').insert(row).select('id').single()
  if (error) throw error
  return data.id
}
const titles = async (who: TestUser, ids: string[]) => {
  const { data } = await who.client.from('pages').select('title').in('id', ids).order('title')
  return data?.map(({ title }) => title)
}
const move = (who: TestUser, id: string, parent: string | null, space: string, order = [id]) =>
  who.client.rpc('move_page', {
    p_page_id: id,
    p_parent_id: parent as string,
    p_space: space,
    p_order: order,
  })

it('keeps a private page and all that lies below it from colleagues, whatever its space says', async () => {
  const diary = await addPage(ann, 'Diary', { space: 'private' })
  const monday = await addPage(ann, 'Monday', { parent: diary, space: 'workspace' })
  const plans = await addPage(ann, 'Plans')
  const budget = await addPage(ben, 'Budget', { parent: plans })
  const all = [diary, monday, plans, budget]
  const { data: database } = await ann.client
    .from('databases')
    .insert({ page_id: monday, name: 'Moods' })
    .select()
    .single()
  await ann.client.from('database_rows').insert({ database_id: database!.id })
  await ann.client.from('page_comments').insert({ page_id: monday, content: 'Hm' })
  await ann.client.from('page_references').insert({
    source_page_id: monday,
    target_page_id: plans,
    workspace_id: workspaceId,
    reference_type: 'link',
  })

  expect(await titles(ben, all)).toEqual(['Budget', 'Plans'])
  for (const table of ['databases', 'database_rows', 'page_comments', 'page_references'] as const) {
    expect((await ben.client.from(table).select()).data, table).toEqual([])
    expect((await ann.client.from(table).select()).data, table).toHaveLength(1)
  }
  const intrusion = await ben.client
    .from('pages')
    .insert({ workspace_id: workspaceId, parent_id: diary, title: 'Hello' })
  expect(intrusion.error?.code).toBe('42501')

  // Nobody makes a colleague's page private, not in two steps either, and what else is below one follows it.
  expect((await move(ben, plans, null, 'private')).error?.code).toBe('42501')
  const own = await addPage(ben, 'Drafts', { space: 'private' })
  expect((await move(ben, plans, own, 'workspace')).error?.code).toBe('42501')
  expect((await move(ben, budget, own, 'workspace')).error).toBeNull()
  expect(await titles(ann, all)).toEqual(['Diary', 'Monday', 'Plans'])
  expect((await move(ben, budget, plans, 'workspace')).error).toBeNull()
  const trap = await addPage(ben, 'Trap')
  expect((await move(ben, plans, trap, 'workspace')).error).toBeNull()
  expect((await move(ben, trap, null, 'private')).error).toBeNull()
  expect(await titles(ann, [...all, trap])).toEqual(['Budget', 'Diary', 'Monday', 'Plans'])
  expect((await move(ann, plans, diary, 'workspace')).error).toBeNull()
  expect(await titles(ben, all)).toEqual(['Budget'])
  expect((await move(ann, diary, null, 'workspace')).error).toBeNull()
  expect(await titles(ben, all)).toEqual(['Budget', 'Diary', 'Monday', 'Plans'])
})

it('finds pages by their words, and private ones for their writer alone', async () => {
  const text = (...lines: string[]) => ({
    type: 'doc',
    content: lines.map((line) => ({ type: 'paragraph', content: [{ type: 'text', text: line }] })),
  })
  const [open, secret] = [
    await addPage(ann, 'Harvest'),
    await addPage(ann, 'Notes', { space: 'private' }),
  ]
  const document = text('Pick the "Bohnapfel" late.', 'Store it cool.')
  for (const id of [open, secret]) {
    await ann.client.from('pages').update({ content_tiptap: document }).eq('id', id)
  }
  const trip = await addPage(ann, 'Trip')
  const spring = { content_tiptap: text('Zürich in spring') }
  await ann.client.from('pages').update(spring).eq('id', trip)
  const search = async (who: TestUser, ...p_words: string[]) =>
    (await who.client.rpc('search_pages', { p_workspace_id: workspaceId, p_words })).data
  expect((await search(ann, 'bohnAPFEL', 'store'))?.map(({ id }) => id).sort()).toEqual(
    [open, secret].sort(),
  )
  expect(await search(ben, '"bohnapfel"', 'harvest')).toEqual([
    {
      id: open,
      title: 'Harvest',
      icon: null,
      excerpt: 'Pick the "Bohnapfel" late. Store it cool.',
    },
  ])
  const [found] = (await search(ann, 'zurich')) ?? []
  expect(found?.excerpt).toBe('Zürich in spring')
  // A pasted passage is found by how it begins, and keeps nobody waiting.
  const passage = [...Array(20).fill('spring'), ...Array(3000).fill('elsewhere')]
  expect((await search(ann, ...passage))?.map(({ id }) => id)).toEqual([trip])
  // What every stored document is made of is no word of it.
  expect(await search(ben, 'paragraph')).toEqual([])
})

it('moves, numbers and throws away pages together with what is below them', async () => {
  const [a, b, c] = [await addPage(ann, 'A'), await addPage(ann, 'B'), await addPage(ann, 'C')]
  const below = await addPage(ann, 'A1', { parent: a })
  await move(ann, c, null, 'workspace', [c, a, b])
  const { data } = await ann.client.from('pages').select('id, position').in('id', [a, b, c])
  expect(new Map(data?.map(({ id, position }) => [id, position]))).toEqual(
    new Map([
      [a, 1],
      [b, 2],
      [c, 0],
    ]),
  )
  expect((await move(ann, a, below, 'workspace')).error?.code).toBe('23514')

  const trash = (id: string, deleted_at: string | null) =>
    ann.client.from('pages').update({ deleted_at }).eq('id', id)
  const thrownAway = async () => {
    const { data } = await ann.client
      .from('pages')
      .select('title')
      .in('id', [a, below])
      .not('deleted_at', 'is', null)
      .order('title')
    return data?.map(({ title }) => title)
  }
  await trash(a, new Date().toISOString())
  expect(await thrownAway()).toEqual(['A', 'A1'])
  const { data: thrown } = await ann.client.from('pages').select('deleted_by').in('id', [a, below])
  expect(thrown).toEqual([{ deleted_by: ann.id }, { deleted_by: ann.id }])
  // Back without the page above it, it stands at the top.
  await trash(below, null)
  const { data: restored } = await ann.client.from('pages').select().eq('id', below).single()
  expect(restored).toMatchObject({ parent_id: null, deleted_at: null })
})

it('refuses to store a document over one that the writer has not seen', async () => {
  const id = await addPage(ann, 'Minutes')
  const text = (words: string) => ({
    type: 'doc',
    content: [{ type: 'paragraph', content: [{ type: 'text', text: words }] }],
  })
  const save = async (who: TestUser, p_revision: number, words: string) => {
    const args = { p_page_id: id, p_revision, p_document: text(words), p_steps: [{ id: words }] }
    return (await who.client.rpc('save_page_document', args).single()).data
  }
  expect(await save(ann, 0, 'One')).toMatchObject({ is_saved: true, revision: 1 })
  expect(await save(ben, 0, 'Two')).toEqual({
    is_saved: false,
    revision: 1,
    document: text('One'),
    steps: [{ id: 'One' }],
  })
  expect(await save(ben, 1, 'Two')).toMatchObject({ is_saved: true, revision: 2 })
})

it('tells colleagues nothing of what was deleted before a private page became theirs', async () => {
  const id = await addPage(ann, 'Pay', { space: 'private' })
  const p_document = { type: 'doc', content: [{ type: 'paragraph' }] }
  const args = { p_page_id: id, p_revision: 0, p_document, p_steps: [{ text: 'a secret' }] }
  await ann.client.rpc('save_page_document', args)
  const edits = async (who: TestUser) =>
    (await who.client.from('page_edits').select('steps').eq('page_id', id)).data
  expect([(await edits(ann))?.length, await edits(ben)]).toEqual([1, []])
  await move(ann, id, null, 'workspace', [id])
  expect(await edits(ben)).toEqual([])
})

it('stores what people write, whatever steps someone else has made up', async () => {
  const id = await addPage(ann, 'Minutes')
  const made = { page_id: id, revision: 1, steps: [] }
  expect((await ben.client.from('page_edits').insert(made)).error?.code).toBe('42501')
  await backend.service.from('page_edits').insert(made)
  const args = { p_page_id: id, p_revision: 0, p_document: { type: 'doc' }, p_steps: [{ id: 1 }] }
  const saved = await ann.client.rpc('save_page_document', args).single()
  expect(saved.data).toMatchObject({ is_saved: true, revision: 1 })
})

it('keeps the answers of others when a comment is deleted', async () => {
  const page_id = await addPage(ann, 'Talk')
  const say = async (who: TestUser, content: string, parent_id?: string) => {
    const row = { page_id, content, parent_id }
    const { data } = await who.client.from('page_comments').insert(row).select().single()
    return data!.id
  }
  const question = await say(ben, 'Why?')
  const answer = await say(ann, 'For three reasons', question)
  await ben.client.from('page_comments').delete().eq('id', question)
  const { data } = await ann.client
    .from('page_comments')
    .select('id, parent_id')
    .eq('page_id', page_id)
  expect(data).toEqual([{ id: answer, parent_id: null }])
})

it('shows and gives the cover of a private page to nobody else', async () => {
  const picture = new Blob(['sunset'], { type: 'image/png' })
  const covers = (who: TestUser) => who.client.storage.from('page-covers')
  const [diary, plans] = [
    await addPage(ann, 'Diary', { space: 'private' }),
    await addPage(ann, 'Plans'),
  ]
  const [own, shared] = [diary, plans].map((id) => `${workspaceId}/${id}-1767225600000-a.png`)
  for (const path of [own!, shared!]) {
    expect((await covers(ann).upload(path, picture, { upsert: true })).error).toBeNull()
  }
  const { data: listed } = await covers(ben).list(workspaceId)
  expect(listed?.map(({ name }) => `${workspaceId}/${name}`)).toEqual([shared])
  expect((await covers(ben).download(own!)).error).not.toBeNull()
  expect((await covers(ben).upload(own!, picture, { upsert: true })).error).not.toBeNull()
  expect((await covers(ben).remove([own!])).data).toEqual([])
  expect((await covers(ben).upload(shared!, picture, { upsert: true })).error).toBeNull()
})

it('keeps the one page that holds the spreadsheets', async () => {
  const row = { workspace_id: workspaceId, title: '__gridmere_databases__', position: -1 }
  const { data } = await ann.client.from('pages').insert(row).select().single()
  expect((await ben.client.from('pages').insert(row)).error?.code).toBe('23505')
  const now = new Date().toISOString()
  for (const change of [
    { title: 'Mine' },
    { deleted_at: now },
    { archived_at: now },
    { position: 3 },
  ]) {
    const { error } = await ann.client.from('pages').update(change).eq('id', data!.id)
    expect(error, JSON.stringify(change)).not.toBeNull()
  }
  expect((await ann.client.from('pages').delete().eq('id', data!.id)).error?.code).toBe('42501')
  expect((await ann.client.from('workspaces').delete().eq('id', workspaceId)).error).toBeNull()
})
