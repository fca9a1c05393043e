import { expect, it } from 'vitest'
import { bringTogether, clientOf, openAs, openBrowser } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

it('keeps what two people type into one table, in sheets and in notes, one of them without a connection', async () => {
  const [ann, ben] = [await signUp('Ann Train'), await signUp('Ben Office')]
  const { workspace_id, db } = await bringTogether(ann, ben)

  // One table in a workbook, another one on a page.
  await db.rpc('open_sheets', { p_workspace_id: workspace_id })
  const sheet = await db.from('sheets').insert({ workspace_id, name: 'Trip' }).select('id').single()
  const columns = () =>
    ['Place', 'Note'].map((name, position) => ({
      id: crypto.randomUUID(),
      name,
      type: 'text',
      position,
      is_title: position === 0,
      options: {},
    }))
  const rowsOf = (ids: string[]) => [
    {
      columns: ids,
      rows: [
        [crypto.randomUUID(), 0, 'Bern', 'one'],
        [crypto.randomUUID(), 1, 'Graz', 'two'],
      ],
    },
  ]
  const inSheet = columns()
  const tab = await db.rpc('add_sheet_tab', {
    p_sheet_id: sheet.data!.id,
    p_name: 'Stops',
    p_properties: inSheet,
    p_rows: rowsOf(inSheet.map(({ id }) => id)),
  })
  const page = await db.from('pages').insert({ workspace_id, title: 'Trip' }).select('id').single()
  const onPage = await db
    .from('databases')
    .insert({ page_id: page.data!.id, name: 'Stops' })
    .select('id')
    .single()
  const inNotes = columns()
  const filled = await db.rpc('change_table', {
    p_database_id: onPage.data!.id,
    p_change: { columns: inNotes, added: rowsOf(inNotes.map(({ id }) => id)) },
  })
  expect(filled.error).toBeNull()
  const node = { type: 'inlineDatabase', attrs: { databaseId: onPage.data!.id } }
  await db.rpc('save_page_document', {
    p_page_id: page.data!.id,
    p_revision: 0,
    p_document: { type: 'doc', content: [node] },
  })
  const stored = async (database_id: string, ids: { id: string }[]) => {
    const { data } = await db
      .from('database_rows')
      .select('data')
      .eq('database_id', database_id)
      .order('position')
    return data!.map(({ data: cells }) =>
      ids.map(({ id }) => (cells as Record<string, unknown>)[id]),
    )
  }

  for (const traveller of [ann, ben]) {
    await openAs(traveller, 'orvane')
    await traveller.page.evaluate(
      (id) => localStorage.setItem('orvane-current-workspace-id', id),
      workspace_id,
    )
  }
  const offline = (isOffline: boolean) => ann.page.context().setOffline(isOffline)

  // In sheets: each writes into a column of the same row, and both into one cell.
  const address = `${url}/gridmere/${sheet.data!.id}`
  for (const { page } of [ann, ben]) {
    await page.goto(address)
    await page.getByRole('gridcell', { name: 'Bern' }).waitFor()
    await page.locator('textarea.gridmere-field').focus()
  }
  await offline(true)
  await ann.page.keyboard.type('Basel')
  await ann.page.keyboard.press('Enter')
  await ann.page.keyboard.type('Linz')
  await ann.page.keyboard.press('Enter')
  await ben.page.keyboard.press('Tab')
  await ben.page.keyboard.type('hotel')
  await ben.page.keyboard.press('Enter')
  await ben.page.keyboard.press('ArrowLeft')
  await ben.page.keyboard.press('Escape')
  await ben.page.keyboard.type('Wels')
  await ben.page.keyboard.press('Enter')
  await expect
    .poll(() => stored((tab.data as unknown as { database_id: string }).database_id, inSheet))
    .toContainEqual(['Wels', 'two'])
  await offline(false)
  await ann.page.getByText('Somebody else was here, too').waitFor()
  await ann.page.getByRole('button', { name: 'Keep mine' }).click()
  const both = [
    ['Basel', 'hotel'],
    ['Linz', 'two'],
  ]
  const databaseId = (tab.data as unknown as { database_id: string }).database_id
  await expect.poll(() => stored(databaseId, inSheet)).toEqual(both)
  await ben.page.getByRole('gridcell', { name: 'Linz' }).waitFor()

  // Ben's undo takes back his own note, and not what Ann wrote over his place.
  await ben.page.keyboard.press('Control+z')
  await ben.page.keyboard.press('Control+z')
  await expect.poll(() => stored(databaseId, inSheet)).toEqual([['Basel', 'one'], both[1]])

  // In notes, with the window closed before the connection is back.
  for (const { page: window } of [ann, ben]) {
    await window.goto(`${url}/jotwell/${page.data!.id}`)
    await window.locator('[data-cell-shell="1-1"]').waitFor()
  }
  await offline(true)
  await ann.page.locator('[data-cell-shell="0-0"]').click()
  await ann.page.keyboard.type('Basel')
  await ann.page.keyboard.press('Enter')
  await ann.page.getByText('Some cells aren’t saved').waitFor()
  await ben.page.locator('[data-cell-shell="0-1"]').click()
  await ben.page.keyboard.type('hotel')
  await ben.page.keyboard.press('Enter')
  const context = ann.page.context()
  await ann.page.close()
  await offline(false)
  const next = await context.newPage()
  await openAs({ ...ann, page: next }, 'orvane')
  await next.goto(`${url}/jotwell`)
  const met = [
    ['Basel', 'hotel'],
    ['Graz', 'two'],
  ]
  await expect.poll(() => stored(onPage.data!.id, inNotes)).toEqual(met)
  await expect.poll(() => ben.page.locator('[data-cell-shell="0-0"]').textContent()).toBe('Basel')
})

it('loses no value to a stray key, and no row in which somebody types', async () => {
  const ann = await signUp('Ann Careful')
  const db = await clientOf(ann)
  const workspaces = async () => (await db.from('workspaces').select('id')).data?.[0]?.id
  await expect.poll(workspaces).toBeTruthy()
  const workspace_id = (await workspaces())!
  await db.rpc('open_sheets', { p_workspace_id: workspace_id })
  const sheet = await db.from('sheets').insert({ workspace_id, name: 'Jobs' }).select('id').single()
  const options = ['Open', 'Done'].map((name) => ({ id: name, name, color: 'green' }))
  const columns = [
    ['Job', 'text'],
    ['Due', 'date'],
    ['State', 'select', { options }],
  ].map(([name, type, settings = {}], position) => ({
    id: crypto.randomUUID(),
    name,
    type,
    position,
    options: settings,
    is_title: position === 0,
  }))
  const ids = columns.map(({ id }) => id)
  const rows = ['Roof', 'Door'].map((job, n) => [crypto.randomUUID(), n, job, '2027-03-04', 'Done'])
  const tab = await db.rpc('add_sheet_tab', {
    p_sheet_id: sheet.data!.id,
    p_name: 'Jobs',
    p_properties: columns as never,
    p_rows: [{ columns: ids, rows }] as never,
  })
  const { database_id } = tab.data as unknown as { database_id: string }
  const stored = async () => {
    const found = await db
      .from('database_rows')
      .select('data')
      .eq('database_id', database_id)
      .order('position')
    return found.data!.map(({ data }) => ids.map((id) => (data as Record<string, unknown>)[id]))
  }
  const { page } = ann
  await openAs(ann, 'orvane')
  await page.goto(`${url}/gridmere/${sheet.data!.id}`)
  await page.getByRole('gridcell', { name: 'Roof' }).waitFor()
  const field = page.locator('textarea.gridmere-field')
  const active = () => field.getAttribute('aria-label')
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key)
  }
  await field.focus()

  // Twice on a date, and a name that no choice has.
  await press('ArrowRight', 'Enter')
  await page
    .getByRole('button', { name: /4 March 2027|March 4, 2027|Mar/ })
    .first()
    .waitFor()
  await press('Enter')
  await expect.poll(active).toMatch(/^Due, row 2/)
  await press('ArrowRight')
  await page.keyboard.type('Doen')
  await page.getByText('Nothing found').waitFor()
  await press('Enter', 'Escape')
  await press('Enter', 'Enter')
  await expect.poll(stored).toEqual([
    ['Roof', '2027-03-04', 'Done'],
    ['Door', '2027-03-04', 'Done'],
  ])

  // What was done last is a format, and the next undo takes that back.
  const formats = async () => (await db.from('gridmere_formats').select('id')).data!.length
  await page.getByRole('button', { name: 'Conditional formats' }).click()
  await page.getByRole('button', { name: 'Add format' }).click()
  await page.getByRole('menuitem').first().click()
  await expect.poll(formats).toBe(1)
  await press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await field.focus()
  await press('Control+z')
  await expect.poll(formats).toBe(0)

  await press('Control+Home')
  await page.keyboard.type('Roof and gut')
  await db.rpc('change_table', {
    p_database_id: database_id,
    p_change: { removed: [rows[0]![0] as string] },
  })
  // The rest of the word belongs to this cell, too, and not to the one that moved up.
  await page.waitForTimeout(1000)
  await page.keyboard.type('ter')
  await press('Enter')
  await page.getByText('Somebody deleted it while you wrote in it.').waitFor()
  await page.getByRole('button', { name: 'Put it back' }).click()
  await expect.poll(stored).toEqual([
    ['Roof and gutter', '2027-03-04', 'Done'],
    ['Door', '2027-03-04', 'Done'],
  ])
})

it('opens a table and a page without a connection, after the session has run out, and stores both later', async () => {
  const ann = await signUp('Ann Tunnel')
  const db = await clientOf(ann)
  const workspaces = async () => (await db.from('workspaces').select('id')).data?.[0]?.id
  await expect.poll(workspaces).toBeTruthy()
  const workspace_id = (await workspaces())!
  await db.rpc('open_sheets', { p_workspace_id: workspace_id })
  const sheet = await db.from('sheets').insert({ workspace_id, name: 'Ride' }).select('id').single()
  const column = {
    id: crypto.randomUUID(),
    name: 'Stop',
    type: 'text',
    position: 0,
    is_title: true,
  }
  const tab = await db.rpc('add_sheet_tab', {
    p_sheet_id: sheet.data!.id,
    p_name: 'Stops',
    p_properties: [column],
    p_rows: [{ columns: [column.id], rows: [[crypto.randomUUID(), 0, 'Bern']] }],
  })
  const { database_id } = tab.data as unknown as { database_id: string }
  const content = [{ type: 'paragraph', content: [{ type: 'text', text: 'Pack' }] }]
  const note = await db
    .from('pages')
    .insert({ workspace_id, title: 'Plan', content_tiptap: { type: 'doc', content } as never })
    .select('id')
    .single()
  const { page } = ann
  await openAs(ann, 'orvane')
  const notes = `${url}/jotwell/${note.data!.id}`
  const text = page.getByRole('textbox', { name: 'Page text' })
  /** How many copies of a kind this device has. */
  const kept = (kind: string, name = '') =>
    page.evaluate(
      async (wanted) => {
        const request = indexedDB.open('kept-lists')
        await new Promise((done) => {
          request.onsuccess = done
        })
        const keys = request.result.transaction(wanted.kind).objectStore(wanted.kind).getAllKeys()
        await new Promise((done) => {
          keys.onsuccess = done
        })
        request.result.close()
        return keys.result.filter((key) => String(key).includes(wanted.name)).length
      },
      { kind, name },
    )
  await page.goto(notes)
  await text.getByText('Pack').waitFor()
  for (const part of ['"pages"', 'page-text']) {
    await expect.poll(() => kept('answers', part)).toBe(1)
  }
  const address = `${url}/gridmere/${sheet.data!.id}`
  await page.goto(address)
  await page.getByRole('gridcell', { name: 'Bern' }).waitFor()
  await expect.poll(() => kept('lists')).toBe(1)

  // The page itself lies on the machine, as in the desktop app; nothing else is there.
  const context = page.context()
  const backend = /\/(auth|rest|functions|realtime|storage)\/v1\//
  await context.route(backend, (route) => route.abort())
  await page.addInitScript(() => {
    if (sessionStorage.getItem('isBack')) return
    Object.defineProperty(Navigator.prototype, 'onLine', { get: () => false, configurable: true })
    const key = Object.keys(localStorage).find((name) => /^sb-.*-auth-token$/.test(name))
    const session = JSON.parse(localStorage.getItem(key!)!)
    localStorage.setItem(key!, JSON.stringify({ ...session, expires_at: 1 }))
  })
  await page.goto(address)
  await page.getByRole('gridcell', { name: 'Bern' }).waitFor()
  await page.locator('textarea.gridmere-field').focus()
  await page.keyboard.type('Basel')
  await page.keyboard.press('Enter')
  await page.getByRole('gridcell', { name: 'Basel' }).waitFor()
  await page.goto(notes)
  await text.getByText('Pack').click()
  await page.keyboard.press('End')
  await page.keyboard.type(' and go')

  await context.unroute(backend)
  await page.evaluate(() => sessionStorage.setItem('isBack', 'yes'))
  await page.goto(address)
  const stored = async () =>
    (await db.from('database_rows').select('data').eq('database_id', database_id)).data
  await expect.poll(stored).toEqual([{ data: { [column.id]: 'Basel' } }])
  await page.goto(notes)
  const written = async () =>
    JSON.stringify((await db.from('pages').select('content_tiptap').eq('title', 'Plan')).data)
  await expect.poll(written).toContain('Pack and go')
})
