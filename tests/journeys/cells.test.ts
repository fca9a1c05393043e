import { expect, it } from 'vitest'
import { clientOf, openBrowser } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

it('fills a cell of every type, finds them all again, and reads a link from its other side', async () => {
  const ann = await signUp('Ann Lister')
  const { page } = ann
  const db = await clientOf(ann)
  const workspaces = async () => (await db.from('workspaces').select('id')).data?.[0]?.id
  await expect.poll(workspaces).toBeTruthy()
  const own = await db
    .from('pages')
    .insert({ workspace_id: (await workspaces())!, title: 'Suppliers' })
    .select('id')
    .single()
  const page_id = own.data!.id
  const tables = await db
    .from('databases')
    .insert([
      { page_id, name: 'Suppliers' },
      { page_id, name: 'People' },
    ])
    .select('id')
  const [suppliers, people] = tables.data!.map(({ id }) => id) as [string, string]

  const option = { id: crypto.randomUUID(), name: 'Paper', color: 'green' }
  const columns: [name: string, type: string, options?: object][] = [
    ['Name', 'title'],
    ['Kind', 'select', { options: [option] }],
    ['Labels', 'multiselect'],
    ['Price', 'number', { format: 'currency' }],
    ['Due', 'date'],
    ['Meeting', 'date', { includeTime: true }],
    ['Paid', 'checkbox'],
    ['Contact', 'relation', { relatedDatabaseId: people, isBidirectional: true }],
    ['Site', 'url'],
    ['Mail', 'email'],
    ['Phone', 'phone'],
    ['Rating', 'rating', { maxRating: 5 }],
    ['Progress', 'progress'],
    ['Papers', 'attachment'],
    ['Note', 'text'],
    ['Twice', 'formula', { formula: '{Price} * 2' }],
  ]
  const property = (
    database_id: string,
    position: number,
    [name, type, options = {}]: (typeof columns)[0],
  ) => ({
    id: crypto.randomUUID(),
    database_id,
    name,
    type,
    position,
    options: options as never,
    is_title: type === 'title',
  })
  const made = columns.map((column, index) => property(suppliers, index, column))
  const [name, age] = [
    property(people, 0, ['Name', 'title']),
    property(people, 1, ['Age', 'number']),
  ]
  const relationPropertyId = made.find(({ type }) => type === 'relation')!.id
  const rollup = { relationPropertyId, rollupPropertyId: age.id, aggregation: 'sum' }
  made.push(property(suppliers, made.length, ['Ages', 'rollup', rollup]))
  await db.from('database_properties').insert([...made, name, age])
  await db.rpc('add_back_relation', { p_property_id: relationPropertyId })
  await db.from('database_rows').insert([
    { database_id: suppliers, data: {} },
    { database_id: people, data: { [name.id]: 'Ben Okoro', [age.id]: 41 } },
  ])
  const nodes = [suppliers, people].map((databaseId) => ({
    type: 'inlineDatabase',
    attrs: { databaseId },
  }))
  const document = { type: 'doc', content: nodes }
  await db.rpc('save_page_document', { p_page_id: page_id, p_revision: 0, p_document: document })

  await page.addInitScript(() => {
    let settings = {}
    Object.defineProperty(window, '__SHAREWICK__', {
      get: () => settings,
      set: (served) => {
        settings = { ...served, target: 'orvane' }
      },
    })
  })
  await page.goto(`${url}/jotwell/${page_id}`)
  const grid = page.getByRole('grid', { name: 'Suppliers' })
  const field = grid.getByRole('textbox')
  const type = async (text: string) => {
    await page.keyboard.type(text)
    await page.keyboard.press('Tab')
  }
  const choose = async (text: string, offered: string) => {
    await page.keyboard.type(text)
    await page.getByRole('option', { name: offered }).waitFor()
    await page.keyboard.press('Enter')
  }
  await grid.locator('[data-cell-shell="0-0"]').click()
  await type('Harbour Paper')
  await choose('Pa', 'Paper')
  await page.keyboard.press('Tab')
  await choose('Urgent', 'Create “Urgent”')
  await page.keyboard.press('Escape')
  await page.keyboard.press('Tab')
  await type('12.5')
  await type('2027-03-04')
  await type('2027-03-04 14:30')
  await page.keyboard.press('Space')
  await page.keyboard.press('Tab')
  await choose('ben', 'Ben Okoro')
  await page.keyboard.press('Escape')
  await page.keyboard.press('Tab')
  await type('example.com/paper')
  await type('office@example.com')
  await type('+49 30 1234')
  await page.keyboard.press('3')
  // Along the row, not along the stars.
  await page.keyboard.press('ArrowRight')
  await type('150')
  await page.keyboard.press('Enter')
  await page
    .getByRole('textbox', { name: 'File URL' })
    .fill('https://example.com/files/offer%20one.pdf')
  await page.keyboard.press('Enter')
  await page.getByLabel('Files', { exact: true }).setInputFiles({
    name: 'order.txt',
    mimeType: 'text/plain',
    buffer: Buffer.from('Twenty boxes'),
  })
  await page.getByTitle('order.txt').waitFor()
  await page.keyboard.press('Escape')
  await field.focus()
  await page.keyboard.press('Tab')
  // Left in the middle of a word: the window closes, and the word is there again.
  await page.keyboard.type('Ask for samples')
  await page.reload()

  const wanted = [
    'Name Harbour Paper',
    'Kind Paper',
    'Labels Urgent',
    'Price $12.50',
    'Due 2027-03-04',
    'Meeting 2027-03-04 2:30 PM',
    'Paid Yes',
    'Contact Ben Okoro',
    'Site example.com/paper',
    'Mail office@example.com',
    'Phone +49 30 1234',
    'Rating 3',
    'Progress 100%',
    'Papers offer one.pdf, order.txt',
    'Note Ask for samples',
    'Twice 25',
    'Ages 41',
  ]
  await grid.locator('[data-cell-shell="0-0"]').click()
  const read: string[] = []
  for (const column of wanted.keys()) {
    const label = (await field.getAttribute('aria-label')) ?? ''
    read.push(label.replace(', row 1: ', ' '))
    if (column < wanted.length - 1) await page.keyboard.press('Tab')
  }
  expect(read).toEqual(wanted)

  // From the other side: taken out there, the link is gone here as well, and so is what it summed.
  const others = page.getByRole('grid', { name: 'People' })
  const back = others.locator('[data-cell-shell="0-2"]')
  await expect.poll(() => back.textContent()).toBe('Harbour Paper')
  await back.click()
  await page.keyboard.press('Delete')
  await page.keyboard.press('Escape')
  const contact = async () => {
    const { data } = await db
      .from('database_rows')
      .select('data')
      .eq('database_id', suppliers)
      .single()
    return (data!.data as Record<string, unknown>)[relationPropertyId]
  }
  await expect.poll(contact).toBeNull()
  await expect.poll(() => grid.locator('[data-cell-shell="0-16"]').textContent()).toBe('')

  // The row's page has its name, and says the same of it.
  await grid.locator('[data-cell-shell="0-16"]').click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Open as page' }).click()
  const properties = page.getByRole('region', { name: 'Properties' })
  await properties.waitFor()
  await page.getByRole('textbox', { name: 'Page title' }).fill('Harbour Print')
  await properties.getByRole('button', { name: /^Price/ }).click()
  await page.keyboard.type('20')
  await page.keyboard.press('Enter')
  await expect.poll(() => properties.textContent()).toContain('40')
  await page.getByRole('link', { name: 'Suppliers' }).first().click()
  const first = grid.locator('[data-cell-shell="0-0"]')
  await expect.poll(() => first.textContent()).toBe('Harbour Print')
})
