// @vitest-environment jsdom
import { QueryClientProvider } from '@tanstack/react-query'
import { renderHook } from '@testing-library/react'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { connect } from '#core/data/client.ts'
import { queryClient } from '#core/data/queries.ts'
import { sampleScope } from '#core/live/sampleRows.ts'
import { partName } from '#lib/jsonParts.ts'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'
import { keptEntries } from './keptEntries.ts'

let backend: TestBackend
let ann: TestUser
let workspace_id: string
// Vitest lifts these mocks above the imports, so their factories are set up before `ann` has a
// value. That works because `ann.id` is read only when `useAuth` or `userOnDevice` is called,
// which has to be after `beforeAll`.
vi.mock('#core/session/AuthProvider.tsx', () => ({ useAuth: () => ({ user: { id: ann.id } }) }))
vi.mock('#core/session/userOnDevice.ts', () => ({ userOnDevice: () => ({ id: ann.id }) }))

interface Advisor {
  id: string
  name: string
  notes?: string | null
  status?: string
}

beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  connect(ann.client)
  // This makes the table itself, so it has to run before any list opens or `stored` reads.
  await backend.context.engine.asOwner((db) => db.exec(`select app.hold_entries('test_entries')`))
  workspace_id = await backend.workspace(ann)
})
afterAll(() => backend.close())

/**
 * Goes through the service client and not through Ann's lists, so a write here plays the
 * colleague. The cast only satisfies the types; the name sent is still `test_entries`.
 */
const table = () => backend.service.from('test_entries' as 'sheets')
/**
 * Ordered by creation, so that index 0 is the entry that was added first.
 */
const stored = async () =>
  (
    await table()
      .select('kind, data' as 'id')
      .order('created_at')
  ).data as unknown as {
    kind: string
    data: Omit<Advisor, 'id'>
  }[]

const entries = keptEntries('test_entries' as never, {
  texts: ['notes'],
  samples: { advisor: [{ id: '1', name: 'Sample Ada' }] },
})
/**
 * `rows` and `query` are functions because `result.current` changes with each render; a value
 * taken once would go stale while a test polls.
 */
const open = (kind: string, scope = workspace_id) => {
  const records = entries.of<Advisor>(kind)
  const wrapper = ({ children }: { children: React.ReactNode }) => (
    <QueryClientProvider client={queryClient}>{children}</QueryClientProvider>
  )
  const { result, unmount } = renderHook(() => records.useList(scope), { wrapper })
  return { records, rows: () => result.current.rows, unmount, query: () => result.current.query }
}

it('keeps lists of several kinds in one table, merged field by field with a colleague’s', async () => {
  const [advisors, firms] = [open('advisor'), open('law_firm')]
  // An empty array, unlike undefined, says that the list has loaded and really holds nothing.
  await expect.poll(() => advisors.query().data).toEqual([])
  const ada = { name: 'Ada', notes: 'Call in May.' }
  await advisors.records.add({ workspace_id, ...ada } as never)
  await firms.records.add({ workspace_id, name: 'Lind & Co' } as never)
  // Read without polling: a new entry is on screen as soon as `add` is done, with `created_by`
  // taken from the mocked device user.
  expect(firms.rows()).toMatchObject([{ name: 'Lind & Co', created_by: ann.id }])
  await expect.poll(stored).toEqual([
    { kind: 'advisor', data: ada },
    { kind: 'law_firm', data: { name: 'Lind & Co' } },
  ])

  // Somebody else wrote in the same notes, and decided, while a dialog was open here.
  const theirs = { ...ada, notes: 'Call in May. Or June.', status: 'declined' }
  await table()
    .update({ data: theirs } as never)
    .eq('kind' as 'id', 'advisor')
  await expect.poll(advisors.rows).toMatchObject([theirs])
  const { id } = advisors.rows()[0]!
  const typed = { id, name: 'Ada Lind', notes: 'Ring in May.' }
  // `ada` is what the writer saw, the base of a three-way merge. The notes went from "Call in
  // May." to "Ring in May." here and gained " Or June." there, so both edits survive. `status`
  // isn't among the typed fields and stays "declined".
  await advisors.records.merge!(typed as never, ada as never)
  await expect
    .poll(advisors.rows)
    .toMatchObject([{ name: 'Ada Lind', notes: 'Ring in May. Or June.', status: 'declined' }])
  // The second argument expects "asked", but the row already says "declined". The change gives way
  // as a whole, so `decided` isn't stored either.
  await advisors.records.update(
    { id, status: 'accepted', decided: 'today' } as never,
    { status: 'asked' } as never,
  )
  await expect
    .poll(async () => (await stored())[0]!.data)
    .toEqual({
      name: 'Ada Lind',
      notes: 'Ring in May. Or June.',
      status: 'declined',
    })
  await expect.poll(advisors.rows).toMatchObject([{ status: 'declined' }])

  await advisors.records.remove(id)
  // The firm's row is left in the table, which is why the later tests compare with an earlier
  // reading or filter by kind.
  await expect.poll(stored).toHaveLength(1)
  advisors.unmount()
  firms.unmount()
})

it('shows samples that can be changed, and stores none of them', async () => {
  const before = await stored()
  const { records, rows, unmount } = open('advisor', sampleScope)
  expect(rows()).toMatchObject([{ name: 'Sample Ada' }])
  await records.add({ workspace_id: sampleScope, name: 'Bo' } as never)
  // An update names no workspace. `placeOf` looks for the id among the sample rows first, and so
  // keeps this change away from the database.
  await records.update({ id: rows()[0]!.id, name: 'Ada' } as never)
  await expect.poll(rows).toMatchObject([{ name: 'Ada' }, { name: 'Bo' }])
  expect(await stored()).toEqual(before)
  unmount()
})

it('ticks one item of a list without touching what a colleague does to the others', async () => {
  const todo = open('todo')
  const own = async () => (await stored()).filter(({ kind }) => kind === 'todo')
  await expect.poll(() => todo.query().data).toEqual([])
  const items = ['a', 'b'].map((id) => ({ id, done: false }))
  await todo.records.add({ workspace_id, name: 'After the call', items } as never)
  // The entry must have reached the table before the colleague's update, which would otherwise
  // match no row.
  await expect.poll(own).toMatchObject([{ data: { items } }])
  const { id } = todo.rows()[0]!
  const theirs = items.map((item) => ({ ...item, done: item.id === 'b' }))
  await table()
    .update({ data: { name: 'After the call', items: theirs } } as never)
    .eq('kind' as 'id', 'todo')
  // The key names only `done` of item "a". Sending the whole `items` array as this list first had
  // it would set "b" back to false.
  await todo.records.update({ id, [partName('items', 'a', 'done')]: true } as never)
  await expect.poll(own).toMatchObject([
    {
      data: {
        items: [
          { id: 'a', done: true },
          { id: 'b', done: true },
        ],
      },
    },
  ])
})
