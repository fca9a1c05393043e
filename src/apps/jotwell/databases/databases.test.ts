import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
let pageId: string

beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  const workspace_id = await backend.workspace(ann)
  const page = await ann.client.from('pages').insert({ workspace_id }).select().single()
  pageId = page.data!.id
})
afterAll(() => backend.close())

async function addDatabase(name: string, rows: number) {
  const { client } = ann
  const { data } = await client
    .from('databases')
    .insert({ page_id: pageId, name })
    .select()
    .single()
  const added = await client
    .from('database_rows')
    .insert(Array.from({ length: rows }, (_, position) => ({ database_id: data!.id, position })))
    .select('id')
    .order('position')
  return { id: data!.id, rows: added.data!.map(({ id }) => id) }
}
async function addProperty(database_id: string, name: string, type = 'text', options = {}) {
  const row = { database_id, name, type, options }
  const { data } = await ann.client.from('database_properties').insert(row).select().single()
  return data!.id
}
const cell = async (row: string, property: string) => {
  const { data } = await ann.client.from('database_rows').select('data').eq('id', row).single()
  return (data!.data as Record<string, unknown>)[property]
}
const write = async (cells: Record<string, Record<string, unknown>>) => {
  const { data, error } = await ann.client.rpc('write_cells', { p_cells: cells as never })
  if (error) throw error
  return data
}

it('writes single cells of many rows and leaves the others as they are', async () => {
  const { id, rows } = await addDatabase('Stock', 2)
  const [first, second] = rows as [string, string]
  const [size, colour] = [await addProperty(id, 'Size'), await addProperty(id, 'Colour')]
  await write({ [first]: { [size]: 'L' }, [second]: { [size]: 'S' } })
  const gone = crypto.randomUUID()
  expect(await write({ [first]: { [colour]: 'red' }, [gone]: { [size]: 'M' } })).toEqual([first])
  expect([await cell(first, size), await cell(first, colour)]).toEqual(['L', 'red'])
  expect(await cell(second, size)).toBe('S')
})

it('keeps both sides of a relation in step', async () => {
  const books = await addDatabase('Books', 3)
  const people = await addDatabase('People', 2)
  const [b1, b2, b3] = books.rows as [string, string, string]
  const [p1, p2] = people.rows as [string, string]
  // A book has one author, and an author many books.
  const author = await addProperty(books.id, 'Author', 'relation', {
    relatedDatabaseId: people.id,
    relationType: 'one',
    isBidirectional: true,
  })
  const { data: made } = await ann.client.rpc('add_back_relation', { p_property_id: author })
  expect(made).toMatchObject([{ database_id: people.id, name: '← Books', position: 0 }])
  const written = made![0]!.id

  await write({ [b1]: { [author]: [p1] }, [b2]: { [author]: [p1] }, [b3]: { [author]: [p2] } })
  expect(new Set((await cell(p1, written)) as string[])).toEqual(new Set([b1, b2]))
  // Given to the second author, the book leaves the first.
  await write({ [p2]: { [written]: [b3, b1] } })
  expect(await cell(b1, author)).toEqual([p2])
  expect(await cell(p1, written)).toEqual([b2])
  await write({ [b2]: { [author]: null } })
  expect(await cell(p1, written)).toBeNull()

  await ann.client.from('database_rows').delete().eq('id', b3)
  expect(await cell(p2, written)).toEqual([b1])
  await ann.client.from('database_properties').delete().eq('id', author)
  const { data: left } = await ann.client.from('database_properties').select().eq('id', written)
  expect(left).toEqual([])
})

it('lets a relation reach no table that does not name it as well', async () => {
  const own = await addDatabase('Own', 1)
  const other = await addDatabase('Other', 1)
  const target = await addProperty(other.id, 'Notes', 'relation')
  const link = await addProperty(own.id, 'Link', 'relation', {
    relatedDatabaseId: other.id,
    backRelationPropertyId: target,
  })
  await write({ [own.rows[0]!]: { [link]: other.rows } })
  expect(await cell(other.rows[0]!, target)).toBeUndefined()
})

it('throws a row’s page away with the row, and no other page', async () => {
  const { id, rows } = await addDatabase('Tasks', 1)
  const { data: parent } = await ann.client.from('pages').select().eq('id', pageId).single()
  const taken = await ann.client
    .from('database_rows')
    .update({ page_id: pageId })
    .eq('id', rows[0]!)
  expect(taken.error?.code).toBe('42501')
  const { data: page } = await ann.client
    .from('pages')
    .insert({ workspace_id: parent!.workspace_id, parent_id: pageId, is_database_row: true })
    .select()
    .single()
  await ann.client.from('database_rows').update({ page_id: page!.id }).eq('id', rows[0]!)
  await ann.client.from('databases').delete().eq('id', id)
  const { data: left } = await ann.client.from('pages').select('id')
  expect(left).toEqual([{ id: pageId }])
})

it('gives a row and its page one name, whichever of them is renamed', async () => {
  const { id, rows } = await addDatabase('Plans', 1)
  const row = rows[0]!
  const { client } = ann
  const column = { database_id: id, name: 'Name', type: 'title', is_title: true }
  const { data: title } = await client.from('database_properties').insert(column).select().single()
  const { data: parent } = await client.from('pages').select().eq('id', pageId).single()
  const { data: page } = await client
    .from('pages')
    .insert({ workspace_id: parent!.workspace_id, parent_id: pageId, is_database_row: true })
    .select()
    .single()
  await client.from('database_rows').update({ page_id: page!.id }).eq('id', row)
  const pageTitle = async () =>
    (await client.from('pages').select('title').eq('id', page!.id).single()).data!.title

  await write({ [row]: { [title!.id]: 'Move' } })
  expect(await pageTitle()).toBe('Move')
  await client.from('pages').update({ title: 'Move house' }).eq('id', page!.id)
  expect(await cell(row, title!.id)).toBe('Move house')
  await write({ [row]: { [title!.id]: null } })
  expect(await pageTitle()).toBe('Untitled')
  // The name of the page that holds the spreadsheets would be refused, and the cell with it.
  await write({ [row]: { [title!.id]: '__gridmere_databases__' } })
  expect([await pageTitle(), await cell(row, title!.id)]).toEqual([
    'Untitled',
    '__gridmere_databases__',
  ])
})

it('parts a row from its page once that is private', async () => {
  const ben = await backend.user('ben')
  const { data: home } = await ann.client.from('pages').select().eq('id', pageId).single()
  const { workspace_id } = home!
  await backend.service
    .from('workspace_members')
    .insert({ workspace_id, user_id: ben.id, role: 'editor' })
  const { id, rows } = await addDatabase('Topics', 1)
  const row = rows[0]!
  const column = { database_id: id, name: 'Name', type: 'title', is_title: true }
  const { data: title } = await ben.client
    .from('database_properties')
    .insert(column)
    .select()
    .single()
  const { data: page } = await ann.client
    .from('pages')
    .insert({ workspace_id, title: 'Thoughts' })
    .select()
    .single()
  // A colleague hangs the page on a row of theirs while they can still see it.
  const own = () => ann.client.from('pages').select('title').eq('id', page!.id).single()
  await ben.client.from('pages').update({ is_database_row: true }).eq('id', page!.id)
  const hung = await ben.client.from('database_rows').update({ page_id: page!.id }).eq('id', row)
  expect(hung.error).toBeNull()

  await ann.client.from('pages').update({ space: 'private' }).eq('id', page!.id)
  await ann.client.from('pages').update({ title: 'Letting Ben go' }).eq('id', page!.id)
  expect(await cell(row, title!.id)).toBeUndefined()
  await ben.client.rpc('write_cells', { p_cells: { [row]: { [title!.id]: 'Mine' } } })
  await ben.client.from('database_rows').delete().eq('id', row)
  expect((await own()).data?.title).toBe('Letting Ben go')
})

it('lets nobody change a private table through the shared one that it is linked with', async () => {
  const ben = await backend.user('bo')
  const { data: home } = await ann.client.from('pages').select().eq('id', pageId).single()
  const { workspace_id } = home!
  await backend.service
    .from('workspace_members')
    .insert({ workspace_id, user_id: ben.id, role: 'editor' })
  const people = await addDatabase('Staff', 2)
  const [one, two] = people.rows as [string, string]
  const { data: diary } = await ann.client
    .from('pages')
    .insert({ workspace_id, space: 'private' })
    .select()
    .single()
  const { data: table } = await ann.client
    .from('databases')
    .insert({ page_id: diary!.id, name: 'Talks' })
    .select()
    .single()
  const { data: talk } = await ann.client
    .from('database_rows')
    .insert({ database_id: table!.id })
    .select()
    .single()
  const talks = await addProperty(people.id, 'Talks', 'relation', {
    relatedDatabaseId: table!.id,
    isBidirectional: true,
  })
  const { data: made } = await ann.client.rpc('add_back_relation', { p_property_id: talks })
  const back = made![0]!.id
  await write({ [talk!.id]: { [back]: [one] } })
  expect(await cell(one, talks)).toEqual([talk!.id])

  const cells = { [one]: { [talks]: null }, [two]: { [talks]: [talk!.id] } }
  expect((await ben.client.rpc('write_cells', { p_cells: cells as never })).error).toBeNull()
  expect(await cell(talk!.id, back)).toEqual([one])
  await ben.client.from('database_properties').delete().eq('id', talks)
  const { data: left } = await ann.client.from('database_properties').select().eq('id', back)
  expect(left).toHaveLength(1)
  expect(await cell(talk!.id, back)).toEqual([one])
})

it('keeps a colleague’s table off a private page', async () => {
  const ben = await backend.user('bea')
  const workspace_id = await backend.workspace(ann, [[ben, 'editor']])
  const add = async ({ client }: TestUser, space: string) =>
    (await client.from('pages').insert({ workspace_id, space }).select().single()).data!.id
  const [plans, diary] = [await add(ann, 'workspace'), await add(ben, 'private')]
  const hang = async (maker: TestUser) => {
    const table = { page_id: plans, name: 'Stock' }
    const { data } = await maker.client.from('databases').insert(table).select().single()
    return ben.client.from('databases').update({ page_id: diary }).eq('id', data!.id).select()
  }
  expect((await hang(ann)).error?.code).toBe('42501')
  expect((await hang(ben)).data).toHaveLength(1)
})

it('adds a column at its place, and the other side of a relation with it', async () => {
  const [books, people] = [await addDatabase('Books', 0), await addDatabase('People', 0)]
  const [title, year] = [await addProperty(books.id, 'Title'), await addProperty(books.id, 'Year')]
  await ann.client.rpc('order_properties', { p_database_id: books.id, p_ids: [title, year] })
  const add = (relatedDatabaseId: string) =>
    ann.client.rpc('add_property', {
      p_database_id: books.id,
      p_name: 'Author',
      p_type: 'relation',
      p_options: { relatedDatabaseId, isBidirectional: true },
      p_before_id: year,
    })
  const { data: added } = await add(people.id)
  expect(added![0]!.options).toMatchObject({ backRelationPropertyId: expect.any(String) })
  const { data } = await ann.client
    .from('database_properties')
    .select('name')
    .in('database_id', [books.id, people.id])
    .order('database_id', { ascending: books.id < people.id })
    .order('position')
  expect(data?.map(({ name }) => name)).toEqual(['Title', 'Author', 'Year', '← Books'])
})

it('gives a row one page, however many windows ask for it at once', async () => {
  const { rows } = await addDatabase('Tasks', 2)
  const open = (p_row_id: string, who = ann) =>
    who.client.rpc('open_row_page', { p_row_id, p_title: 'Call Halden' })
  const [first, second] = await Promise.all([open(rows[0]!), open(rows[0]!)])
  expect(first.data).toEqual(expect.any(String))
  expect(second.data).toBe(first.data)
  const named = () =>
    ann.client.from('pages').select('parent_id, blocks (content)').eq('title', 'Call Halden')
  expect((await named()).data).toEqual([{ parent_id: pageId, blocks: [{ content: { text: '' } }] }])
  expect((await open(rows[1]!, await backend.user('eve'))).error?.code).toBe('42501')
  expect((await named()).data).toHaveLength(1)
})

it('writes a cell in each of 10,000 rows at once, also where relations have two sides', async () => {
  const tasks = await addDatabase('Tasks', 5000)
  const { data: people } = await ann.client
    .from('databases')
    .insert({ page_id: pageId })
    .select()
    .single()
  const owner = await addProperty(tasks.id, 'Owner', 'relation', { relatedDatabaseId: people!.id })
  await ann.client.rpc('add_back_relation', { p_property_id: owner })
  await ann.client
    .from('database_rows')
    .insert(Array.from({ length: 5000 }, () => ({ database_id: tasks.id })))
  const { data: rows } = await ann.client.rpc('read_table_rows', { p_database_id: tasks.id })
  const ids = (rows as [string][]).map(([id]) => id)
  // What the database learns from a single cell mustn't slow it down for many.
  await write({ [ids[0]!]: { [owner]: null } })
  const cells = Object.fromEntries(ids.map((id) => [id, { note: 'x' }]))
  expect(await write(cells)).toHaveLength(10_000)
}, 30_000)

it('moves a table with the page that it is pasted into, and copies one that is still shown', async () => {
  const { client } = ann
  const { id, rows } = await addDatabase('Sprint 1', 2)
  const size = await addProperty(id, 'Size')
  const double = await addProperty(id, 'Double', 'rollup', { relationPropertyId: size })
  await write({ [rows[0]!]: { [size]: 'L' } })
  await client.from('database_views').insert({ database_id: id, hidden_property_ids: [size] })
  const workspace_id = (await client.from('pages').select().eq('id', pageId).single()).data!
    .workspace_id
  const other = (await client.from('pages').insert({ workspace_id }).select().single()).data!.id
  const place = async (isSecond: boolean) => {
    const args = { p_database_id: id, p_page_id: other, p_is_second: isSecond }
    return (await client.rpc('place_table', args)).data
  }
  const show = (databaseId?: string) =>
    client
      .from('pages')
      .update({ content_tiptap: { type: 'doc', content: [{ attrs: { databaseId } }] } })
      .eq('id', pageId)
  const off = async (p_page_id: string) =>
    (await client.rpc('tables_off_page', { p_page_id })).data?.map((table) => table.id)

  await show(id)
  expect(await off(pageId)).not.toContain(id)
  const copy = (await place(false))!
  expect(copy).not.toBe(id)
  const columns = await client.from('database_properties').select().eq('database_id', copy)
  const [newSize, newDouble] = ['Size', 'Double'].map(
    (name) => columns.data!.find((column) => column.name === name)!,
  )
  expect(newDouble!.options).toEqual({ relationPropertyId: newSize!.id })
  const views = await client.from('database_views').select().eq('database_id', copy).single()
  expect(views.data!.hidden_property_ids).toEqual([newSize!.id])
  const copied = await client
    .from('database_rows')
    .select()
    .eq('database_id', copy)
    .order('position')
  expect(copied.data!.map(({ data }) => data)).toEqual([{ [newSize!.id]: 'L' }, {}])
  expect([double, size]).not.toContain(newSize!.id)

  await show()
  expect(await off(pageId)).toContain(id)
  expect(await place(false)).toBe(id)
  expect(await off(pageId)).not.toContain(id)
  expect((await off(other))!.sort()).toEqual([copy, id].sort())
})

it('writes nothing through a relation for someone who has left the other workspace', async () => {
  const leaver = await backend.user('leaver')
  const shared = await backend.workspace(ann, [[leaver, 'editor']])
  const tableOf = async (workspace_id: string) => {
    const page = await leaver.client.from('pages').insert({ workspace_id }).select('id').single()
    const row = { page_id: page.data!.id, name: 'Table' }
    return (await leaver.client.from('databases').insert(row).select('id').single()).data!.id
  }
  const [theirs, own] = [await tableOf(shared), await tableOf(await backend.workspace(leaver))]
  const [link, back] = [crypto.randomUUID(), crypto.randomUUID()]
  const relation = { name: 'Link', type: 'relation' }
  await leaver.client.from('database_properties').insert([
    { ...relation, id: link, database_id: own, options: { backRelationPropertyId: back } },
    { ...relation, id: back, database_id: theirs, options: { sourceRelationPropertyId: link } },
  ])
  const rows = ann.client.from('database_rows')
  const row = (await rows.insert({ database_id: theirs }).select('id').single()).data!.id
  const point = () =>
    leaver.client.from('database_rows').insert({ database_id: own, data: { [link]: [row] } })
  await point()
  expect(await cell(row, back)).toHaveLength(1)
  const gone = { p_workspace_id: shared, p_user_id: leaver.id }
  expect((await ann.client.rpc('remove_from_workspace', gone)).error).toBeNull()
  expect((await point()).error).toBeNull()
  expect(await cell(row, back)).toHaveLength(1)
})
