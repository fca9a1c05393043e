// @vitest-environment jsdom
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import type { TableName } from '#core/data/client.ts'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'
import type { ChangeOptions } from './keptList.ts'

/** A table that joined as any app's would: one line in SQL, one description here. */
interface Task {
  id: string
  title: string
  note: string | null
  tags: string[] | null
  position: number
  body: string
  is_approved: boolean | null
  settings: Record<string, unknown>
  /**
   * A path names an item by its `id` and not by its place, so `elements.a.words` means the same
   * words wherever the item stands. `options` and `keys` belong together place by place: the
   * second option goes with the second key.
   */
  elements: { id: string; x?: number; words?: string; options?: string[]; keys?: string[] }[]
}
/**
 * The same values as the column defaults of the table below, so that a row added in a window looks
 * as it will when it is read back. `title` and `position` are left out, since `add` asks for them.
 */
const emptyTask = {
  ...{ note: null, tags: null, body: '', is_approved: null },
  ...{ settings: {}, elements: [] },
}
/**
 * The fields differ on purpose in what happens when two people meet: `position` goes to the later
 * one, an item's `x` to the colleague, and `body` stands or falls with `is_approved`. The numbers
 * in `parts` say how deep a column is split: 1 gives names such as `settings.size`, 2 gives
 * `elements.a.words`. A test that needs another rule needs a field of its own here, since the
 * others rely on these.
 */
const description = {
  table: 'test_tasks' as TableName,
  scope: 'workspace_id',
  fields: ['title', 'note', 'tags', 'position', 'body', 'is_approved', 'settings', 'elements'],
  latestWins: ['position'],
  givesWay: ['elements.*.x'],
  together: [
    ['body', 'is_approved'],
    ['elements.*.options', 'elements.*.keys'],
  ],
  ordered: ['elements.*.options', 'elements.*.keys'],
  parts: { settings: 1, elements: 2 },
  texts: ['elements.*.words'],
  order: (a: { position: number }, b: { position: number }) => a.position - b.position,
} as const

let backend: TestBackend
let ann: TestUser
let ben: TestUser
let scope: string
/**
 * Holds people, not windows: whoever is in it is cut off in each window with that person's token.
 * Nothing else tells a window of it, so it learns that it is offline from a request that fails.
 */
const offline = new Set<TestUser>()
/** Answers that get lost on their way, though the request arrived. */
let lost = 0
/** So many rows at once are not too many for the server. */
let most = Number.POSITIVE_INFINITY
/** Holds back the rows that somebody reads, once the server has read them. */
let hold: (() => Promise<void>) | undefined
/** Until then nobody hears that what they wrote is stored. */
let told: Promise<void> | undefined

// One backend, one table and the same two people serve the whole file. What keeps the tests apart
// is the workspace that `beforeEach` makes for each of them.
beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  // The `id` has no default, since rows get theirs in the window, before the server knows of them.
  // `position` has to stay a number that can't be null: a test below sends the word "late" to have
  // it refused.
  await backend.context.engine.asOwner((db) =>
    db.exec(`
      create table public.test_tasks (
        id uuid primary key, workspace_id uuid not null references public.workspaces (id) on delete cascade,
        title text not null default '', note text, tags jsonb, body text not null default '', is_approved boolean,
        settings jsonb not null default '{}', elements jsonb not null default '[]', position double precision not null default 0,
        updated_at timestamptz not null default now()
      );
      select app.protect_workspace('public.test_tasks');
      select app.keep_list('public.test_tasks', 'workspace_id');
    `),
  )
  // Requests are told apart by these tokens alone. They are read once, so the sessions have to
  // last for the whole run: with a renewed token a person would no longer be found here, and
  // `offline` would have no effect.
  const tokens = new Map<string, TestUser>()
  for (const user of [ann, ben]) {
    const { data } = await user.client.auth.getSession()
    tokens.set(`Bearer ${data.session!.access_token}`, user)
  }
  // Taken before the spy replaces it. The mock still has to reach the real backend, and would call
  // itself if it went through `backend.app.fetch`.
  const reach = backend.app.fetch.bind(backend.app)
  // The order of these steps decides what the server knows. Someone offline and a change with too
  // many rows are turned away before `reach`, so nothing is stored. An answer is held back or lost
  // after it, so the change is stored while its sender doesn't know yet.
  vi.spyOn(backend.app, 'fetch').mockImplementation(async (request, ...rest) => {
    const user = tokens.get(request.headers.get('authorization') ?? '')
    // `fetch` itself throws a `TypeError` where there is no connection, so the window can't tell
    // this from a real loss. An answer with an error status would be something else: then the
    // server was reached.
    if (user && offline.has(user)) throw new TypeError('Failed to fetch')
    if (/change_kept_rows/.test(request.url)) {
      // A body can be read only once. The clone is read here, so that `reach` still gets the
      // request whole.
      const { p_change } = await request.clone().json()
      const { added = [], removed = [] } = p_change
      // Only whole rows count towards the limit, not changed fields. The code 57014 is one of
      // those for which `isTooMuch` holds, so the sender is expected to come back with less at
      // once.
      if (added.length + removed.length > most) {
        const message = 'canceling statement due to statement timeout'
        return Response.json({ code: '57014', message }, { status: 500 })
      }
    }
    const answer = await reach(request, ...rest)
    // Asked after `reach`, so the rows in this answer are already fixed: whatever is written while
    // it is held isn't among them. It works for Ben alone, which is why the tests that use it open
    // his window.
    if (hold && user === ben && /read_kept_rows|\/test_tasks\?/.test(request.url)) await hold()
    // Waiting for `undefined` lets the answer through, as does a promise that is settled. So the
    // test that sets `told` may leave it behind once it has resolved it.
    if (/change_kept_rows/.test(request.url)) await told
    // Counts down, so with 1 only the next answer is lost and the attempt after it gets through.
    // That one carries the same change again, which by then is stored.
    if (lost > 0 && /change_kept_rows|change_table/.test(request.url)) {
      lost -= 1
      throw new TypeError('Failed to fetch')
    }
    return answer
  })
})
afterAll(() => backend.close())
// The new workspace already gives each test lists of its own, as the scope is part of a list's
// name. The storage is emptied as well, since `waitingLists` finds everything kept under a
// person's id, whatever the list. `lost`, `most` and `hold` are not reset here: a test that sets
// them has to put them back.
beforeEach(async () => {
  localStorage.clear()
  offline.clear()
  scope = await backend.workspace(ann, [[ben, 'editor']])
})

/** A window of its own: all modules are loaded anew. */
async function openWindow({ id, client }: TestUser) {
  // Windows differ by what their modules hold, such as `windowId` and the queue's `places`, while
  // `localStorage` stays common to all, as on one device. The reset has to come before the
  // imports. It also means that an import in a test gets the modules of the window opened last,
  // connected as that window's user.
  vi.resetModules()
  const { connect } = await import('#core/data/client.ts')
  connect(client)
  const { keptTable } = await import('./keptTable.ts')
  const { followKeptList, keptListOf } = await import('./openLists.ts')
  const kind = keptTable(description as never)
  const list = keptListOf(kind, id, scope)
  const rows = () => list.rows() as unknown as Task[]
  const counts = new Set<number>()
  // Subscribed before `load`, so that the first rows shown are counted too. What is there before
  // the list counts as read is left out, or an empty start would add a 0.
  list.subscribe(() => list.isRead() && counts.add(rows().length))
  // Read first, followed afterwards. Between the two somebody may write something that is neither
  // in the rows nor in the news; a test below stretches that gap.
  await list.load()
  const stop = followKeptList(kind, id, scope)
  return {
    /** How many rows it has shown at any time. */
    counts,
    list,
    stop,
    rows,
    titles: () => rows().map(({ title }) => title),
    write: (row: string, fields: Partial<Task>, options?: ChangeOptions) =>
      list.change({ changed: new Map([[row, fields]]) }, options),
    add: (title: string, position = 0, more: Partial<Task> = {}) => {
      // `more` comes last, so it can replace the title or the position too, as the test with a
      // refused position does.
      const row = { ...emptyTask, id: crypto.randomUUID(), title, position, ...more }
      // The `id` handed back is the row's, for later writes to it. It stands behind the spread so
      // that nothing in the change's own result can take its place.
      return { ...list.change({ added: [row as never] }), id: row.id }
    },
    close: () => {
      stop()
      list.end()
    },
  }
}
/**
 * Asks with the service's client and not as Ann or Ben, so a test can see what the server holds
 * while one of them is offline. The casts borrow the types of a known table, as this one exists
 * only in the tests.
 */
const stored = async () => {
  const found = await backend.service
    .from('test_tasks' as 'sheets')
    .select()
    .eq('workspace_id', scope)
    .order('position' as 'name')
  return found.data as unknown as Task[]
}

it('keeps what two people write without a connection, and asks only about the same field', async () => {
  const [here, there] = [await openWindow(ann), await openWindow(ben)]
  const roof = here.add('Roof', 1)
  const door = here.add('Door', 2, { tags: ['a'] })
  await Promise.all([roof.stored, door.stored])
  await expect.poll(there.titles).toEqual(['Roof', 'Door'])

  offline.add(ann)
  here.write(roof.id, { title: 'New roof' })
  here.write(door.id, { title: 'Red door', tags: ['a', 'mine'] })
  here.write(roof.id, { position: 3 })
  await there.write(roof.id, { note: 'Slate' }).stored
  await there.write(door.id, { title: 'Blue door', tags: ['a', 'theirs'], position: 9 }).stored
  // Ann sees her own changes before any of them is sent: Roof went from 1 to 3 and now comes after
  // Door, which is still at 2.
  expect(here.titles()).toEqual(['Red door', 'New roof'])
  await expect.poll(() => here.list.state().failure).toBeTruthy()

  offline.clear()
  void here.list.retry()
  await expect
    .poll(() => here.list.state())
    .toMatchObject({
      waitingCount: 0,
      questions: [
        {
          name: 'Red door',
          fields: [{ field: 'title', own: 'Red door', theirs: 'Blue door' }],
        },
      ],
    })
  // Of Ann's change to Door, the tags are stored although its title isn't. From `['a']` she came
  // to `['a', 'mine']` and Ben to `['a', 'theirs']`, so both words are added. The position 9 is
  // Ben's, as she never moved that row.
  expect(await stored()).toMatchObject([
    { title: 'New roof', note: 'Slate', position: 3 },
    { title: 'Blue door', tags: ['a', 'theirs', 'mine'], position: 9 },
  ])
  // While the question is open Ann goes on seeing her own title, though the server has "Blue
  // door". Ben's position has reached her: with 9 the row now stands behind Roof at 3.
  await expect.poll(here.titles).toEqual(['New roof', 'Red door'])
  // `true` lets the author's own words stand and sends them as a new change; `false` would leave
  // the colleague's.
  here.list.answer(here.list.state().questions, true)
  await expect.poll(there.titles).toEqual(['New roof', 'Red door'])
  here.close()
  there.close()
})

it('asks where a colleague wrote while somebody was still typing', async () => {
  const [here, there] = [await openWindow(ann), await openWindow(ben)]
  const roof = here.add('Roof')
  await roof.stored
  await expect.poll(there.titles).toEqual(['Roof'])
  await there.write(roof.id, { title: 'Ben’s roof' }).stored
  await expect.poll(here.titles).toEqual(['Ben’s roof'])
  const typed = new Map([[roof.id, { title: 'Ann’s roof' }]])
  // By now her window shows Ben's title. Without `seen` that would count as what she started from,
  // and her words would replace his without a question. With it, "Roof" is compared with "Ben’s
  // roof", and the difference shows.
  const seen = new Map([[roof.id, { title: 'Roof' }]])
  await here.list.change({ changed: typed }, { seen }).stored
  expect(here.list.state().questions).toMatchObject([{ fields: [{ theirs: 'Ben’s roof' }] }])
  expect(await stored()).toMatchObject([{ title: 'Ben’s roof' }])
  here.close()
  there.close()
})

it('misses nothing that is written between its first rows and the first news', async () => {
  vi.resetModules()
  const { connect } = await import('#core/data/client.ts')
  connect(ben.client)
  const { keptTable } = await import('./keptTable.ts')
  const { followKeptList, keptListOf } = await import('./openLists.ts')
  const kind = keptTable(description as never)
  const list = keptListOf(kind, ben.id, scope)
  // `read` settles when the server has answered, and `shown` lets that answer through. The list is
  // opened by hand here, since `openWindow` waits for `load` and would never come back while the
  // rows are held.
  const [read, shown] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()]
  hold = () => {
    read.resolve()
    return shown.promise
  }
  const loading = list.load()
  // Only after this is the row certain to be missing from the first rows. Inserted earlier, it
  // might be read along with them, and the test would pass without proving anything.
  await read.promise
  const row = { id: crypto.randomUUID(), workspace_id: scope, title: 'Roof' }
  await backend.service.from('test_tasks' as 'sheets').insert(row as never)
  const stop = followKeptList(kind, ben.id, scope)
  await expect.poll(() => ben.client.getChannels().at(-1)?.state).toBe('joined')
  // The channel says that it is open once the server has confirmed what it listens to.
  await new Promise((resolve) => setTimeout(resolve, 200))
  hold = undefined
  shown.resolve()
  await loading
  // The row was inserted after the first read and before anybody listened, so neither brings it.
  // It can only appear if the list looks again once its channel is open.
  await expect.poll(() => list.rows()).toMatchObject([{ title: 'Roof' }])
  stop()
  list.end()
})

it('counts a change once, and sends what a closed window left, for its author alone', async () => {
  const first = await openWindow(ann)
  // The row is stored, but Ann's window hears of a failure and sends it again. Ben's list below
  // has "Once" a single time, so the second attempt added nothing.
  lost = 1
  const added = first.add('Once')
  await added.stored
  offline.add(ann)
  first.write(added.id, { title: 'Twice' })
  await expect.poll(() => first.list.state().failure).toBeTruthy()
  first.close()
  offline.clear()

  // Ben opens his window on the same device, where Ann's "Twice" still waits. He sees "Once", as
  // his window doesn't send what is hers; it goes out when she opens one herself.
  const theirs = await openWindow(ben)
  expect(theirs.titles()).toEqual(['Once'])
  const next = await openWindow(ann)
  await expect.poll(async () => (await stored()).map(({ title }) => title)).toEqual(['Twice'])
  await expect.poll(theirs.titles).toEqual(['Twice'])
  theirs.close()
  next.close()
})

it('shows a row whose words are stored while the list is being read', async () => {
  const first = await openWindow(ben)
  const roof = first.add('Roof')
  await roof.stored
  offline.add(ben)
  first.write(roof.id, { title: 'New roof' })
  await expect.poll(() => first.list.state().failure).toBeTruthy()
  first.close()
  offline.clear()

  const reading = Promise.withResolvers<void>()
  // The steps are forced into one order: the new window sends "New roof" and reads its list, the
  // word that it is stored is held until the server has read the rows, and the rows come 100 ms
  // after that. So the change has stopped waiting before the rows that should contain it are
  // there.
  told = reading.promise
  hold = async () => {
    reading.resolve()
    await new Promise((resolve) => setTimeout(resolve, 100))
  }
  const next = await openWindow(ben)
  hold = undefined
  expect(next.titles()).toEqual(['New roof'])
  // Once the list counted as read it showed one row each time: never none while the change passed
  // from waiting to stored, and never two.
  expect([...next.counts]).toEqual([1])
  next.close()
})

it('takes back nothing that a colleague wrote, and loses no row in which somebody writes', async () => {
  const [here, there] = [await openWindow(ann), await openWindow(ben)]
  const one = here.add('Draft', 1, { note: 'Old' })
  await one.stored
  const edit = here.write(one.id, { title: 'Ann’s', note: 'New' })
  await edit.stored
  await expect.poll(there.titles).toEqual(['Ann’s'])
  await there.write(one.id, { title: 'Ben’s' }).stored
  // Even before this window has heard of it.
  await edit.undo()
  // The undo is made field by field. The note still said "New", as the edit had left it, and goes
  // back to "Old"; the title no longer said "Ann’s" and stays Ben's.
  await expect.poll(here.rows).toMatchObject([{ title: 'Ben’s', note: 'Old' }])
  // Taking back the adding would delete the row. It is spared, since its title is no longer the
  // "Draft" with which it was added.
  await one.undo()
  await expect.poll(here.titles).toEqual(['Ben’s'])

  // Deleted while somebody writes in it: the author says whether it comes back.
  offline.add(ben)
  there.write(one.id, { note: 'Important' })
  there.write(one.id, { tags: ['later'] })
  // The server knows nothing yet of what Ben wrote offline, so the row goes. Had his words been
  // stored first and unseen by Ann, it would have been hers to learn of them.
  await here.list.change({ removed: [one.id] }).stored
  expect(await stored()).toEqual([])
  offline.clear()
  void there.list.retry()
  // It is asked about once, however often it was written in, and takes along what comes later.
  const isAsked = { waitingCount: 0, questions: [{ name: 'Ben’s', rowId: one.id }] }
  await expect.poll(() => there.list.state()).toMatchObject(isAsked)
  there.write(one.id, { title: 'Back' })
  expect(there.list.state()).toMatchObject({ waitingCount: 0, questions: [{ name: 'Back' }] })
  there.list.answer(there.list.state().questions, true)
  const back = { title: 'Back', note: 'Important', tags: ['later'] }
  await expect.poll(here.rows).toMatchObject([back])
  here.close()
  there.close()
})

it.each(['a plain table', 'the items of a JSON list', 'a table of cells'])(
  'has every word of two people once in %s, whatever becomes of the connections',
  async (what) => {
    const column = crypto.randomUUID()
    let databaseId = ''
    if (what === 'a table of cells') {
      const page = await ann.client.from('pages').insert({ workspace_id: scope }).select().single()
      const table = { page_id: page.data!.id, name: 'Words' }
      databaseId = (await ann.client.from('databases').insert(table).select().single()).data!.id
      const named = { id: column, database_id: databaseId, name: 'Words', type: 'tags' }
      expect((await ann.client.from('database_properties').insert(named)).error).toBeNull()
    }
    const open = async (user: TestUser) => {
      const window = await openWindow(user)
      if (what === 'the items of a JSON list') {
        const itemsOf = (words: string[]) => words.map((id) => ({ id }))
        return {
          ...window,
          all: () =>
            window.rows().map(({ id, position, elements }) => ({
              id,
              position,
              tags: elements.map((item) => item.id).sort(),
            })),
          // Each word becomes the `id` of an item, so that a word lost or doubled in the merge of
          // the items shows as an item lost or doubled.
          add: (words: string[]) => window.add('', Math.random(), { elements: itemsOf(words) }),
          write: (id: string, words: string[]) =>
            window.write(id, { elements: itemsOf(words), position: Math.random() }),
        }
      }
      if (!databaseId) {
        return {
          ...window,
          all: () => window.rows().map(({ id, position, tags }) => ({ id, position, tags })),
          add: (tags: string[]) => window.add('', Math.random(), { tags }),
          write: (id: string, tags: string[]) =>
            window.write(id, { tags, position: Math.random() }),
        }
      }
      // This window was opened only for its freshly loaded and connected modules. The imports that
      // follow get the same ones, as nothing has reset them since, and open the list of cells in
      // place of the tasks.
      window.close()
      const { cellRows, newRow } = await import('./cellRows.ts')
      const { followKeptList, keptListOf } = await import('./openLists.ts')
      const list = keptListOf(cellRows, user.id, databaseId)
      await list.load()
      const stop = followKeptList(cellRows, user.id, databaseId)
      return {
        list,
        all: () =>
          list.rows().map(({ id, position, data }) => ({
            id,
            position,
            tags: (data as Record<string, string[]>)[column]!,
          })),
        add: (tags: string[]) =>
          list.change({
            added: [newRow(databaseId, crypto.randomUUID(), { [column]: tags }, Math.random())],
          }),
        write: (id: string, tags: string[]) =>
          list.change({ changed: new Map([[id, { [column]: tags, position: Math.random() }]]) }),
        close() {
          stop()
          void list.end()
        },
      }
    }
    // One after the other, and not with `Promise.all`: each opening resets the modules, and a
    // reset between the other's imports would mix the two windows.
    const windows = [await open(ann), await open(ben)] as const
    const words: string[] = []
    const type = async (window: (typeof windows)[0], who: TestUser) => {
      for (let n = 0; n < 150; n += 1) {
        const word = `${who.email}-${n}`
        words.push(word)
        const all = window.all()
        const row = all[Math.floor(Math.random() * all.length)]
        if (!row || Math.random() < 0.2) window.add([word])
        else window.write(row.id, [...(row.tags ?? []), word])
        // At each step 5 in 100 go offline, and of the other 95 a fifth comes back, which is 19 in
        // 100. So somebody stays away for about five steps, long enough for several changes to
        // queue up.
        if (Math.random() < 0.05) offline.add(who)
        else if (Math.random() < 0.2) offline.delete(who)
        if (Math.random() < 0.05) lost = 1
        await new Promise((done) => setTimeout(done, Math.random() * 20))
      }
    }
    await Promise.all([type(windows[0], ann), type(windows[1], ben)])
    offline.clear()
    lost = 0
    const waiting = () => {
      // Each look also asks both windows to send, so the test doesn't depend on when they would
      // try again by themselves.
      for (const { list } of windows) void list.retry()
      return windows.reduce((sum, { list }) => sum + list.state().waitingCount, 0)
    }
    await expect.poll(waiting, { timeout: 20_000 }).toBe(0)
    // A third one, who reads it all anew, sees what the two see.
    const { all, close } = await open(ann)
    expect(
      all()
        .flatMap(({ tags }) => tags ?? [])
        .sort(),
    ).toEqual(words.sort())
    for (const window of windows) {
      expect(window.list.state().questions).toEqual([])
      // One that asked just before the connection came back asks again after some seconds.
      await expect.poll(window.all).toEqual(all())
      window.close()
    }
    close()
  },
)

it('puts what somebody wrote into a deleted row once a colleague brings it back', async () => {
  const [here, there] = [await openWindow(ann), await openWindow(ben)]
  const roof = here.add('Roof', 1, { note: 'Old' })
  await roof.stored
  await expect.poll(there.titles).toEqual(['Roof'])
  offline.add(ben)
  there.write(roof.id, { note: 'Slate' })
  const deletion = here.list.change({ removed: [roof.id] })
  await deletion.stored
  offline.clear()
  void there.list.retry()
  await expect.poll(() => there.list.state().questions.length).toBe(1)
  // Written while the question is open, so it joins what waits there and isn't sent by itself.
  there.write(roof.id, { tags: ['red'] })
  await deletion.undo()
  await expect.poll(here.rows).toMatchObject([{ title: 'Roof', note: 'Slate', tags: ['red'] }])
  // The question was whether the row should come back. Ann's undo has answered it, so Ben's words
  // are stored in the row without his being asked.
  expect(there.list.state()).toMatchObject({ questions: [], waitingCount: 0 })
  here.close()
  there.close()
})

it('answers each question by itself', async () => {
  const [here, there] = [await openWindow(ann), await openWindow(ben)]
  const roof = here.add('Roof', 1, { note: 'Old' })
  await roof.stored
  await expect.poll(there.titles).toEqual(['Roof'])
  offline.add(ann)
  here.write(roof.id, { title: 'Ann’s roof', note: 'Ann’s note' })
  await there.write(roof.id, { title: 'Ben’s roof', note: 'Ben’s note' }).stored
  offline.clear()
  void here.list.retry()
  await expect.poll(() => here.list.state().questions.length).toBe(2)
  // Title and note don't belong together in `together`, so one change to one row leaves two
  // questions, each about a single field.
  const asked = (field: string) =>
    here.list.state().questions.filter(({ fields }) => fields[0]!.field === field)
  here.list.answer(asked('title'), true)
  expect(here.list.state().questions).toMatchObject([
    { fields: [{ field: 'note', theirs: 'Ben’s note' }] },
  ])
  here.list.answer(asked('note'), false)
  await expect.poll(there.rows).toMatchObject([{ title: 'Ann’s roof', note: 'Ben’s note' }])
  await expect.poll(here.rows).toMatchObject([{ title: 'Ann’s roof', note: 'Ben’s note' }])
  here.close()
  there.close()
})

/** A row that both have, and on which both have worked while one of them was away. */
async function meet(row: Partial<Task>, away: Partial<Task>, office: Partial<Task>) {
  const [here, there] = [await openWindow(ann), await openWindow(ben)]
  // Renamed, since `stored` is also the function that reads the table.
  const { id, stored: isStored } = here.add('Slide', 1, row)
  await isStored
  await expect.poll(there.titles).toEqual(['Slide'])
  offline.add(ann)
  here.write(id, away)
  // Ben's fields are stored before Ann is back, so hers are always the ones that have to be merged
  // or asked about. `away` is therefore Ann's part and `office` Ben's.
  await there.write(id, office).stored
  offline.clear()
  void here.list.retry()
  // Nothing waits for its turn any more, but a question may be open: those don't count as waiting.
  // The callers look at them themselves.
  await expect.poll(() => here.list.state().waitingCount).toBe(0)
  const close = () => {
    here.close()
    there.close()
  }
  return { here, there, id, close }
}

it('merges JSON by its keys and by the items of its lists, and texts by their words', async () => {
  const [a, b, c] = [
    { id: 'a', x: 1, words: 'Call Marit about the tiles.' },
    { id: 'b', x: 2 },
    { id: 'c', x: 3 },
  ]
  const { here, there, close } = await meet(
    { settings: { colour: 'red', size: 1 }, elements: [a, b, c] },
    {
      settings: { colour: 'blue', size: 1 },
      elements: [c, { ...a, x: 7, words: 'Call Ola about the tiles.' }, { id: 'mine' }],
    },
    {
      settings: { colour: 'red', size: 2, dark: true },
      elements: [{ ...a, x: 5, words: `${a.words} Paid.` }, b, c, { id: 'theirs' }],
    },
  )
  // Of `settings` each key goes to whoever changed it. Ann took out `b`, which Ben had left as it
  // was, so it goes. Both moved `a` along `x`, to 7 and to 5, and by `givesWay` Ben's 5 stands. In
  // its words her "Ola" and his "Paid." are in different places, so both are kept.
  const met = {
    settings: { colour: 'blue', size: 2, dark: true },
    // Where somebody else put it since, it stays.
    elements: [
      { id: 'c', x: 3 },
      { id: 'theirs' },
      { id: 'a', x: 5, words: 'Call Ola about the tiles. Paid.' },
      { id: 'mine' },
    ],
  }
  await expect.poll(stored).toMatchObject([met])
  await expect.poll(here.rows).toMatchObject([met])
  await expect.poll(there.rows).toMatchObject([met])
  expect(here.list.state().questions).toEqual([])
  close()
})

it('asks about words in an item that somebody deleted, and brings it back whole', async () => {
  const item = { id: 'a', x: 1, words: 'Old' }
  const typed = { elements: [{ ...item, words: 'Mine' }] }
  const { here, close } = await meet({ elements: [item] }, typed, { elements: [] })
  expect(await stored()).toMatchObject([{ elements: [] }])
  const { questions } = here.list.state()
  expect(questions).toMatchObject([{ name: 'Slide', isDeleted: true }])
  here.list.answer(questions, true)
  // Ann changed only the words, yet `x` is back as well: the item is restored as she saw it, with
  // her words in it.
  await expect.poll(stored).toMatchObject([typed])
  close()
})

it('asks about words whose item was gone before they could be stored', async () => {
  const [here, there] = [await openWindow(ann), await openWindow(ben)]
  const item = { id: 'a', x: 1, words: 'Old' }
  const { id, stored: isStored } = here.add('Slide', 1, { elements: [item] })
  await isStored
  await expect.poll(there.rows).toHaveLength(1)
  await there.write(id, { elements: [] }).stored
  await expect.poll(here.rows).toMatchObject([{ elements: [] }])
  // Here the item is missing from Ann's own row too, so it can't be copied from there.
  // `itemsAround` finds nothing under `elements.a` and takes it from `seen`, which is why the
  // whole item is passed and not just its words.
  await here.list.change(
    { changed: new Map([[id, { 'elements.a.words': 'Mine' }]]) },
    { seen: new Map([[id, { 'elements.a': item }]]) },
  ).stored
  here.list.answer(here.list.state().questions, true)
  await expect.poll(stored).toMatchObject([{ elements: [{ ...item, words: 'Mine' }] }])
  here.close()
  there.close()
})

it('stores no approval of words that a colleague has changed', async () => {
  const { here, close } = await meet({ body: 'Hello' }, { is_approved: true }, { body: 'Hullo' })
  expect(await stored()).toMatchObject([{ body: 'Hullo', is_approved: null }])
  const { questions } = here.list.state()
  const about = [
    { field: 'body', theirs: 'Hullo' },
    { field: 'is_approved', own: true },
  ]
  // One question with both fields, because they stand or fall together. Ann approved "Hello"; she
  // is shown "Hullo", and her `true` afterwards is for those words.
  expect(questions).toMatchObject([{ fields: about }])
  here.list.answer(questions, true)
  await expect.poll(stored).toMatchObject([{ body: 'Hullo', is_approved: true }])
  close()
})

it('never puts the options of one beside the keys of another', async () => {
  const of = (options: string[], keys: string[]) => ({ elements: [{ id: 'a', options, keys }] })
  const before = of(['Red', 'Blue'], ['r', 'b'])
  const renamed = of(['Red', 'Navy'], ['r', 'b'])

  const both = await meet(before, of(['Crimson', 'Blue'], ['r', 'b']), renamed)
  // Each list kept its length and each side renamed another place, so they merge place by place:
  // "Crimson" from Ann, "Navy" from Ben, above the same two keys.
  await expect.poll(stored).toMatchObject([of(['Crimson', 'Navy'], ['r', 'b'])])
  expect(both.here.list.state().questions).toEqual([])
  // All rounds share one workspace, and `meet` waits until "Slide" is the only title. A row left
  // from the round before would keep it waiting and add a second row to `stored`.
  await both.here.list.change({ removed: [both.id] }).stored
  both.close()

  // One renames while the other takes out, either way round.
  for (const [away, office] of [
    [of(['Blue'], ['b']), renamed],
    [renamed, of(['Blue'], ['b'])],
  ] as const) {
    const { here, id, close } = await meet(before, away, office)
    // With one option gone, places no longer match: "Navy" could end up beside the wrong key. So
    // nothing of Ann's is stored, neither options nor keys, until she answers, and then both are
    // hers.
    expect(await stored()).toMatchObject([office])
    const { questions } = here.list.state()
    expect(questions).toHaveLength(1)
    here.list.answer(questions, true)
    await expect.poll(stored).toMatchObject([away])
    await here.list.change({ removed: [id] }).stored
    close()
  }
})

it('takes back no option that a colleague has renamed since', async () => {
  const [here, there] = [await openWindow(ann), await openWindow(ben)]
  const of = (options: string[], keys: string[]) => ({ elements: [{ id: 'a', options, keys }] })
  const { id, stored: isStored } = here.add('Slide', 1, of(['Red', 'Blue'], ['r', 'b']))
  await isStored
  const edit = here.write(id, of(['Blue'], ['b']))
  await edit.stored
  const renamed = of(['Navy'], ['b'])
  await expect.poll(there.rows).toMatchObject([of(['Blue'], ['b'])])
  await there.write(id, renamed).stored
  await expect.poll(here.rows).toMatchObject([renamed])
  // The keys still say `['b']`, just as the edit left them, and could go back by themselves. But
  // the options now say "Navy" and not "Blue", and `groupOf` ties the two, so neither goes back.
  // Otherwise two keys would stand beside one option.
  await edit.undo()
  expect(await stored()).toMatchObject([renamed])
  here.close()
  there.close()
})

it('takes back a part alone, and an item to its place', async () => {
  const window = await openWindow(ann)
  const elements = [{ id: 'a' }, { id: 'b' }, { id: 'c' }]
  const { id } = window.add('Slide', 0, { elements, settings: { size: 1 } })
  const edit = window.write(id, { elements: [{ id: 'a' }, { id: 'c' }], settings: { size: 2 } })
  // The column is written whole, but only `dark` is new in it. So `size` still counts as what the
  // first edit wrote, and the undo may set it back to 1 without touching `dark`.
  await window.write(id, { settings: { size: 2, dark: true } }).stored
  await edit.undo()
  expect(await stored()).toMatchObject([{ elements, settings: { size: 1, dark: true } }])
  window.close()
})

it('sends what an earlier version kept as a whole column', async () => {
  const first = await openWindow(ann)
  const { id, stored: isStored } = first.add('Slide', 0, { settings: { size: 1, colour: 'red' } })
  await isStored
  first.close()
  const { keepOnDevice } = await import('./deviceQueue.ts')
  // Put into the storage directly, with `settings` as one value where a window would keep
  // `settings.size`. The name has to be the one under which Ann's next window looks for this list.
  // `before` shows that only the size was changed, so Ben's "blue" survives.
  keepOnDevice(`${ann.id}/test_tasks/${scope}`, {
    id: crypto.randomUUID(),
    change: { changed: new Map([[id, { settings: { size: 2, colour: 'red' } }]]) },
    before: new Map([[id, { settings: { size: 1, colour: 'red' } }]]),
  })
  const office = await openWindow(ben)
  await office.write(id, { settings: { size: 1, colour: 'blue' } }).stored
  const next = await openWindow(ann)
  await expect.poll(stored).toMatchObject([{ settings: { size: 2, colour: 'blue' } }])
  office.close()
  next.close()
})

it('keeps what the backend refuses until its author mends it, also in the next window', async () => {
  const first = await openWindow(ann)
  offline.add(ann)
  // The note is written while the row itself still waits, as Ann is offline. Both therefore have
  // to be kept when the row is refused, or the note would be left without a row.
  const typed = first.add('Call the roofer', 0, { position: 'late' as never })
  first.write(typed.id, { note: 'He is back on Monday' })
  offline.clear()
  void first.list.retry()
  await expect(typed.stored).rejects.toThrow(/values can't be stored/)
  // A refusal is no lost connection: the list reports no failure and has nothing waiting, so later
  // changes aren't held up by it.
  expect(first.list.state().failure).toBeUndefined()
  const isKept = {
    waitingCount: 0,
    refusals: [{ name: 'Call the roofer', reason: "One of these values can't be stored." }],
  }
  expect(first.list.state()).toMatchObject(isKept)
  first.close()

  const next = await openWindow(ann)
  expect(next.list.state()).toMatchObject(isKept)
  expect(next.rows()).toMatchObject([{ note: 'He is back on Monday' }])
  next.list.tryAgain(next.list.state().refusals)
  await expect.poll(() => next.list.state().refusals.length).toBe(1)
  // What was wrong is written anew, and all of it is stored.
  next.write(typed.id, { position: 4 })
  await expect.poll(stored).toMatchObject([{ note: 'He is back on Monday', position: 4 }])
  expect(next.list.state()).toMatchObject({ refusals: [], waitingCount: 0 })
  next.close()
})

it('shows the words that a colleague left without a column, and then without a table', async () => {
  const { data: page } = await ann.client
    .from('pages')
    .insert({ workspace_id: scope })
    .select()
    .single()
  const { data: table } = await ann.client
    .from('databases')
    .insert({ page_id: page!.id, name: 'Trip' })
    .select()
    .single()
  const [place, note, row] = [1, 2, 3].map(() => crypto.randomUUID()) as [string, string, string]
  const columns = [place, note].map((id, position) => ({
    id,
    name: `Column ${position}`,
    position,
  }))
  const p_database_id = table!.id
  const store = async (p_change: object) => {
    const change = { p_database_id, p_change: p_change as never }
    expect((await ben.client.rpc('change_table', change)).error).toBeNull()
  }
  await store({ columns, added: [{ columns: [place], rows: [[row, 0, 'Graz']] }] })

  const window = await openWindow(ann)
  const { cellRows } = await import('./cellRows.ts')
  const { followKeptList, keptListOf, leftBehind } = await import('./openLists.ts')
  const list = keptListOf(cellRows, ann.id, p_database_id)
  await list.load()
  const leave = followKeptList(cellRows, ann.id, p_database_id)
  const write = (fields: object) =>
    list.change({ changed: new Map([[row, fields as never]]) }).stored
  // Ben drops the column behind Ann's back. Her write to it is refused, but "Hotel" stays among
  // the refusals, where she can still read and copy it.
  await store({ dropped: [note] })
  await expect(write({ [note]: 'Hotel' })).rejects.toThrow('Somebody deleted this column.')
  expect(list.state().refusals).toMatchObject([{ words: 'Hotel' }])
  expect(leftBehind()).toEqual([])

  await ben.client.from('databases').delete().eq('id', p_database_id)
  await expect(write({ [place]: 'Linz' })).rejects.toThrow(/no longer exists/)
  leave()
  const words = () => leftBehind().flatMap(({ refusals }) => refusals.map((one) => one.words))
  // With the table deleted and its list no longer followed, no page is left to show these words.
  // `leftBehind` still has both, until `giveUp` lets go of them.
  expect(words()).toEqual(['Hotel', 'Linz'])
  list.giveUp(list.state().refusals)
  expect(leftBehind()).toEqual([])
  void list.end()
  window.close()
})

it('sends in smaller parts what takes the server too long', async () => {
  const window = await openWindow(ann)
  const rows = Array.from({ length: 5 }, (_, position) => ({
    ...{ ...emptyTask, id: crypto.randomUUID(), title: `${position}`, position },
  }))
  // With room for 2, both the five added rows and the four removed ones are too many for one
  // request. `stored` must still settle for each change as a whole, and the row "0" is the only
  // one that wasn't removed.
  most = 2
  await window.list.change({ added: rows as never }).stored
  await window.list.change({ removed: rows.slice(1).map(({ id }) => id) }).stored
  most = Number.POSITIVE_INFINITY
  expect((await stored()).map(({ title }) => title)).toEqual(['0'])
  expect(window.list.state()).toMatchObject({ refusals: [], waitingCount: 0 })
  window.close()
})

it('holds on to refused words, and shuts out whoever lost the right', async () => {
  const [eve, gus] = [await backend.user('eve'), await backend.user('gus')]
  const guest = { workspace_id: scope, user_id: gus.id, role: 'guest' } as const
  await backend.service.from('workspace_members').insert(guest)
  for (const who of [eve, gus]) {
    await expect(openWindow(who)).rejects.toThrow(/shared with you/)
  }

  // Nor may a device go on showing what it holds: to a guest the workspace is neither open nor closed.
  const isOpenTo = async ({ client }: TestUser) =>
    (await client.rpc('open_records', { p_ids: [scope, crypto.randomUUID()] })).data
  const about = (is_open: boolean | null) => [{ id: scope, is_open }]
  // A member gets `true`, a guest `null` and a stranger `false`. The random id names nothing, and
  // no answer mentions it.
  expect(await Promise.all([ann, gus, eve].map(isOpenTo))).toEqual([true, null, false].map(about))

  // A viewer sees the list, and changes nothing in it; neither a stranger nor a guest is even told that something changed.
  const vera = await backend.user('vera')
  const viewer = { workspace_id: scope, user_id: vera.id, role: 'viewer' } as const
  await backend.service.from('workspace_members').insert(viewer)
  const other = await openWindow(ann)
  const { id, stored: isStored } = other.add('Ours')
  await isStored
  const theirs = await openWindow(vera)
  await expect(theirs.write(id, { title: 'Hers' }).stored).rejects.toThrow(/may not change/)
  await expect(theirs.list.change({ removed: [id] }).stored).rejects.toThrow(/may not change/)
  await expect(theirs.add('Hers').stored).rejects.toThrow()
  // Words stay until she gives them up; what is only deleted is there again.
  expect(theirs.titles()).toEqual(['Hers', 'Hers'])
  theirs.list.giveUp(theirs.list.state().refusals)
  await expect.poll(theirs.titles).toEqual(['Ours'])
  for (const { client } of [eve, gus]) {
    expect((await client.from('kept_changes').select()).data).toEqual([])
  }

  // Nor may the screen of somebody who was removed look like a list in which nothing stands yet.
  const { queryClient } = await import('#core/data/queries.ts')
  // Puts rows into the cache by hand, so that there is something to lose. The client is that of
  // Vera's window, the last one opened, and must no longer have them once she is refused.
  queryClient.setQueryData(theirs.list.queryKey, theirs.rows())
  await backend.service.from('workspace_members').delete().eq('user_id', vera.id)
  await expect(theirs.write(id, { title: 'Hers' }).stored).rejects.toThrow(/shared with you/)
  await expect(theirs.list.load()).rejects.toThrow(/shared with you/)
  expect(queryClient.getQueryData(theirs.list.queryKey)).toBeUndefined()
  theirs.close()
  other.close()
})

it('soon tries again where a connection was said to be back too early', async () => {
  const here = await openWindow(ann)
  offline.add(ann)
  const { stored: isStored } = here.add('Roof')
  // Each try fails, since Ann is still offline. The row then has to go out within 15 seconds with
  // no further call to `retry`, so failed tries mustn't push the next one too far away.
  for (let tries = 0; tries < 5; tries++) await here.list.retry()
  offline.clear()
  const late = new Promise((done) => setTimeout(done, 15_000, 'late'))
  expect(await Promise.race([isStored, late])).not.toBe('late')
  here.close()
})

it('reads every row of a long list, and of one whose rows are long', async () => {
  const fill = (count: number, length: number) =>
    backend.context.engine.asOwner((db) =>
      db.query(
        `insert into test_tasks (id, workspace_id, title, body)
         select gen_random_uuid(), $1, n, repeat('x', $2) from generate_series(1, $3::int) n`,
        [scope, length, count],
      ),
    )
  await fill(10_001, 1)
  await fill(20, 1_000_000)
  const here = await openWindow(ann)
  // The second fill numbers its 20 rows from 1 again, so its titles repeat those of the first:
  // 10,001 different titles in 10,021 rows. Those 20 hold a million characters each, about 20
  // million together, which tests length apart from number.
  expect(new Set(here.titles()).size).toBe(10_001)
  expect(here.rows()).toHaveLength(10_021)
  expect(here.rows()[0]).toMatchObject({ workspace_id: scope, settings: {}, elements: [] })
  here.close()
})
