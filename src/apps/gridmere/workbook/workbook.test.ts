/*
 * Tests how workbooks are stored, shared and protected, mostly by calling database functions on a
 * test backend as an owner, a viewer and a stranger. One backend, one set of people and the sheet
 * "Plans" are set up first and serve all the tests, so each test that needs a table adds its own
 * to that sheet. The tests on formulas and saved views call plain functions and need no backend.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { rewrittenFormulas } from '#lib/databases/rewrittenFormulas.ts'
import type { PropertyRecord } from '#lib/databases/sheetChange.ts'
import { openTestBackend, type TestBackend } from '../../../../tests/ground/backend.ts'
import { changedWidgets } from './dashboardChanges.ts'
import { readViewConfig } from './useSheetViews.ts'

let backend: TestBackend
let people: Awaited<ReturnType<TestBackend['people']>>
let sheetId: string

beforeAll(async () => {
  backend = await openTestBackend()
  people = await backend.people()
  const { owner } = people.people
  // Either call may win, so the answers are sorted before they are compared; false comes before
  // true.
  const opened = await Promise.all(
    [1, 2].map(() => owner.client.rpc('open_sheets', { p_workspace_id: people.workspaceId })),
  )
  // Two windows come first at the same moment: one of them fills the workspace.
  expect(opened.map(({ data }) => data).sort()).toEqual([false, true])
  const row = { workspace_id: people.workspaceId, name: 'Plans' }
  const added = await owner.client.from('sheets').insert(row).select('id').single()
  sheetId = added.data!.id
})
afterAll(() => backend.close())

/**
 * Adds a table with one column and one row at place 0 to the shared sheet. A packed row is its id,
 * its place and then its cells in the order of `columns`. Later counts include this first row.
 */
async function addTab() {
  const id = crypto.randomUUID()
  const { data } = await people.people.owner.client.rpc('add_sheet_tab', {
    p_sheet_id: sheetId,
    p_name: 'One',
    p_properties: [{ id, name: 'Name' }],
    p_rows: [{ columns: [id], rows: [[crypto.randomUUID(), 0, 'first']] }],
  })
  return { ...(data as unknown as { id: string; database_id: string }), column: id }
}

it('fills a new workspace once and whole, though several come first at the same moment', async () => {
  const { owner } = people.people
  const p_workspace_id = await backend.workspace(owner)
  const sheet = (name: string, id: string = crypto.randomUUID()) => ({
    name,
    tabs: [{ name, properties: [{ id, name: 'Name' }], rows: [], views: [] }],
  })
  // The id of the middle sheet's column is no uuid, so that sheet must fail without taking its
  // neighbours along.
  const p_sheets = [sheet('First'), sheet('Broken', 'no id'), sheet('Last')]
  const fill = () => owner.client.rpc('fill_sheets', { p_workspace_id, p_sheets, p_only_new: true })
  const filled = await Promise.all([fill(), fill()])
  // One call fills the workspace and reports its failures by sheet name; the other finds it filled
  // and gives null. Which is which is left open.
  expect(filled.map(({ data }) => data)).toContainEqual({ Broken: expect.stringMatching(/uuid/) })
  expect(filled.map(({ data }) => data)).toContain(null)
  const made = owner.client
    .from('sheets')
    .select('name, is_sample')
    .eq('workspace_id', p_workspace_id)
  // Each name stands here once; had both calls filled the workspace, there would be two of each.
  expect((await made.order('name')).data).toEqual([
    { name: 'First', is_sample: true },
    { name: 'Last', is_sample: true },
  ])
})

it('lets nobody change a table who may not, though the change passes the row rules', async () => {
  const { database_id, column } = await addTab()
  const row = [crypto.randomUUID(), 1, 'mine']
  const change = { added: [{ columns: [column], rows: [row] }] }
  const { owner, viewer, stranger } = people.people
  for (const { client } of [viewer, stranger]) {
    const { error } = await client.rpc('change_table', {
      p_database_id: database_id,
      p_change: change,
    })
    // 42501 is PostgreSQL's code for insufficient privilege.
    expect(error?.code).toBe('42501')
  }
  const read = { p_database_id: database_id }
  // Reading is not refused with an error: a stranger gets an empty list, while the viewer sees the
  // one row from `addTab`, which also shows that the refused changes left nothing behind.
  expect((await stranger.client.rpc('read_table_rows', read)).data).toEqual([])
  expect((await viewer.client.rpc('read_table_rows', read)).data).toHaveLength(1)
  // Sent again after a lost answer, it changes nothing more.
  for (let n = 0; n < 2; n += 1) {
    const { error } = await owner.client.rpc('change_table', {
      p_database_id: database_id,
      p_change: change,
    })
    expect(error).toBeNull()
  }
  expect((await owner.client.rpc('read_table_rows', read)).data).toHaveLength(2)
})

it('gives a long table in parts that hold each row once', async () => {
  const { client } = people.people.owner
  const { database_id: p_database_id, column } = await addTab()
  // Many at the same place: their ids decide.
  const rows = Array.from({ length: 2500 }, (_, n) => [crypto.randomUUID(), n >> 4, n])
  const p_change = { added: [{ columns: [column], rows }] }
  expect((await client.rpc('change_table', { p_database_id, p_change })).error).toBeNull()
  const places = await client.rpc('read_table_places', { p_database_id, p_step: 1000 })
  const ends = places.data as [number, string][]
  expect(ends).toHaveLength(2)
  const parts = [0, 1, 2].map(async (part) => {
    // The first part has no `after` and the last no `until`, since those indexes lie outside
    // `ends`. An inner end closes one part and opens the next, so the row there must count in just
    // one of them.
    const [after, until] = [ends[part - 1], ends[part]]
    const { data } = await client.rpc('read_table_rows', {
      p_database_id,
      ...(after && { p_after_position: after[0], p_after_id: after[1] }),
      ...(until && { p_until_position: until[0], p_until_id: until[1] }),
    })
    return (data as [string][]).map(([id]) => id)
  })
  const found = await Promise.all(parts)
  // 2500 added rows and the one from `addTab` make 2501. The set of ids shows that no row comes
  // twice.
  expect(found.map(({ length }) => length)).toEqual([1000, 1000, 501])
  expect(new Set(found.flat()).size).toBe(2501)
})

it('takes a table along with its tab, and keeps one default view', async () => {
  const { client } = people.people.owner
  const { id, database_id } = await addTab()
  // Both are inserted as default, one after the other; the later one takes the mark from the
  // earlier.
  for (const name of ['A', 'B']) {
    await client.from('gridmere_views').insert({ database_id, name, is_default: true })
  }
  const views = await client.from('gridmere_views').select('name, is_default').order('name')
  expect(views.data).toEqual([
    { name: 'A', is_default: false },
    { name: 'B', is_default: true },
  ])
  // Only the tab's row is deleted here; the table behind it must go too.
  await client.from('sheet_databases').delete().eq('id', id)
  const { data } = await client.from('databases').select('id').eq('id', database_id)
  expect(data).toEqual([])
})

it('makes a workbook in one step, and none without any tab', async () => {
  const { client } = people.people.owner
  const tab = (name: string, place: unknown = 0) => {
    const id = crypto.randomUUID()
    const rows = [{ columns: [id], rows: [[crypto.randomUUID(), place, 'first']] }]
    return { name, properties: [{ id, name: 'Name' }], rows, views: [] }
  }
  const make = (p_name: string, p_tabs: object[]) =>
    client.rpc('add_sheet', { p_workspace_id: people.workspaceId, p_name, p_tabs } as never)
  // The place 'NaN' makes the second tab fail. The others keep their places, so position 1 stays
  // empty.
  const made = await make('Three', [tab('One'), tab('Two', 'NaN'), tab('Three')])
  expect(made.data).toMatchObject({ failed: { Two: expect.stringMatching(/real_position/) } })
  const { id } = made.data as unknown as { id: string }
  const tabs = await client
    .from('sheet_databases')
    .select('tab_name, position')
    .eq('sheet_id', id)
    .order('position')
  expect(tabs.data).toEqual([
    { tab_name: 'One', position: 0 },
    { tab_name: 'Three', position: 2 },
  ])
  // When the only tab fails, the whole call fails and no sheet of that name is left.
  expect((await make('Lost', [tab('One', 'NaN')])).error).not.toBeNull()
  expect((await client.from('sheets').select('id').eq('name', 'Lost')).data).toEqual([])
})

it('keeps the meaning of formulas when rows, columns and names change', () => {
  const formula = (text: string) =>
    [{ id: 'f', type: 'formula', options: { formula: text } }] as unknown as PropertyRecord[]
  // Gives the rewritten formula, or undefined when the changes leave it as it was.
  const after = (text: string, ...changes: Parameters<typeof rewrittenFormulas>[1]) =>
    rewrittenFormulas(formula(text), changes).f?.options?.formula
  // Indexes count from 0, so the new row comes before row 3, inside the range: its start stays and
  // its end moves from 4 to 5. Below, column B has index 1 and becomes A.
  expect(after('SUM(B2:B4)', { of: 'rows', kind: 'insert', index: 2 })).toBe('SUM(B2:B5)')
  expect(after('B3 * 2', { of: 'columns', kind: 'move', from: 1, to: 0 })).toBe('A3 * 2')
  expect(after('{Price} * 2', { kind: 'rename', from: 'Price', to: 'Cost' })).toBe('{Cost} * 2')
  expect(after('{Price} * 2', { of: 'rows', kind: 'insert', index: 0 })).toBeUndefined()
})

it('reads of a saved view what can be read', () => {
  const filter = { id: '1', propertyId: 'p', operator: 'is', value: 1 }
  const stored = {
    filters: [null, filter, {}],
    sort: 'up',
    viewType: 5,
    gallery: { size: 'large' },
  }
  // Unusable entries are dropped one by one from the filters, while an unusable sort or view type
  // is left out whole. Filters that are no list become an empty one.
  expect(readViewConfig(stored)).toEqual({ filters: [filter], gallery: { size: 'large' } })
  expect(readViewConfig({ filters: 5 })).toEqual({ filters: [] })
})

it('keeps what two people change on one dashboard at once', async () => {
  const { owner, viewer } = people.people
  const widget = (id: string, text: string) => ({ id, type: 'text', config: { text } })
  const layout = { widgets: [widget('a', 'one'), widget('b', 'two'), widget('c', 'three')] }
  const row = { sheet_id: sheetId, name: 'Board', layout }
  const made = await owner.client.from('gridmere_dashboards').insert(row).select('id').single()
  // Sends what differs between the two lists, not the whole new list, so that the database can
  // apply it to what is stored by then.
  const change = ({ client }: typeof owner, before: unknown[], after: unknown[]) =>
    client.rpc('change_dashboard_widgets', {
      p_dashboard_id: made.data!.id,
      p_widgets: changedWidgets(before, after) as never,
    })
  const [a, b, c] = layout.widgets
  // Both began with the same three widgets.
  await change(owner, layout.widgets, [widget('a', 'changed'), b!, c!])
  // This change starts from the old three widgets, takes out b and adds d. It still holds the old
  // a, but as it did not alter that one, the text "changed" from before must survive.
  const second = await change(owner, layout.widgets, [a!, c!, widget('d', 'new')])
  expect(second.data).toEqual({
    widgets: [widget('a', 'changed'), c, widget('d', 'new')],
  })
  expect((await change(viewer, [a!], [])).error).not.toBeNull()
})
