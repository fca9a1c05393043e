import { expect, it } from 'vitest'
import { clientOf, openAs, openBrowser } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

it('keeps what two people type into one table, in sheets and in notes, one of them without a connection', async () => {
  const [ann, ben] = [await signUp('Ann Train'), await signUp('Ben Office')]
  const [db, theirs] = [await clientOf(ann), await clientOf(ben)]
  const workspaces = async () => (await db.from('workspaces').select('id')).data?.[0]?.id
  await expect.poll(workspaces).toBeTruthy()
  const workspace_id = (await workspaces())!
  await db.from('workspace_invitations').insert({ workspace_id, email: ben.email, role: 'editor' })
  const { data: invitation } = await db.from('workspace_invitations').select('token').single()
  await theirs.rpc('accept_workspace_invitation', { p_token: invitation!.token })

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
  await ann.page.getByText('Somebody changed the same cell since.').waitFor()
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
