import { expect, it } from 'vitest'
import { clientOf, openBrowser } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

it('keeps a table on a page: typed, pasted, changed by a colleague, and kept through a lost connection', async () => {
  const ann = await signUp('Ann Lister')
  const { page } = ann
  const db = await clientOf(ann)
  const workspaces = async () => (await db.from('workspaces').select('id')).data?.length
  await expect.poll(workspaces).toBe(1)
  await page.addInitScript(() => {
    let settings = {}
    Object.defineProperty(window, '__SHAREWICK__', {
      get: () => settings,
      set: (served) => {
        settings = { ...served, target: 'orvane' }
      },
    })
  })
  await page.goto(`${url}/jotwell`)
  await page.getByRole('button', { name: 'New Page', exact: true }).click()
  await page.getByRole('textbox', { name: 'Page title' }).pressSequentially('Suppliers')
  await page.keyboard.press('Enter')
  await page.keyboard.type('/database')
  await page.getByRole('option', { name: 'Database' }).click()

  const cell = (row: number, column: number) => page.locator(`[data-cell-shell="${row}-${column}"]`)
  const column = (index: number) =>
    page.locator(`[role=gridcell][data-cell-shell$="-${index}"]`).allTextContents()
  // Typed over: Tab goes right, Enter down, and a name that no option has yet becomes one.
  await cell(0, 1).click()
  await page.keyboard.press('ArrowLeft')
  await page.keyboard.type('Harbour Paper')
  await page.keyboard.press('Tab')
  await page.keyboard.type('Urgent')
  await page.getByRole('option', { name: 'Create “Urgent”' }).waitFor()
  await page.keyboard.press('Enter')
  await expect.poll(() => cell(0, 1).textContent()).toBe('Urgent')

  await page.getByRole('button', { name: 'Add column' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('textbox', { name: 'Name' }).fill('Price')
  await dialog.getByRole('combobox', { name: 'Type' }).click()
  await page.getByRole('option', { name: 'Number' }).click()
  await dialog.getByRole('button', { name: 'Add column' }).click()
  await page.getByRole('columnheader', { name: 'Price' }).waitFor()

  // Pasted beyond the last row; a text among the prices stays out.
  await cell(1, 0).click()
  const pasted = 'Ink\tDone\t2027-03-04\t12.5\nGlue\tUrgent\t\tmany\nMill\t\t\t30'
  await page.evaluate((text) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', text)
    const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
    document.activeElement?.dispatchEvent(event)
  }, pasted)
  await page.getByText('1 cell could not be read').waitFor()
  expect(await column(0)).toEqual(['Harbour Paper', 'Ink', 'Glue', 'Mill'])
  expect(await column(3)).toEqual(['', '12.5', '', '30'])
  await page.getByRole('button', { name: 'Calculation for Price' }).click()
  await page.getByRole('menuitemradio', { name: 'Sum' }).click()
  const total = page.getByRole('button', { name: 'Calculation for Price' })
  await expect.poll(() => total.textContent()).toContain('42.5')

  // Somebody else changes one cell of a row while its neighbour is typed here.
  const stored = async () =>
    (await db.from('database_rows').select('id, data').order('position')).data!
  const { data: properties } = await db.from('database_properties').select('id, name')
  const idOf = (name: string) => properties!.find((each) => each.name === name)!.id
  await expect.poll(async () => (await stored()).length).toBe(4)
  const first = (await stored())[0]!.id
  await db.rpc('write_cells', { p_cells: { [first]: { [idOf('Price')]: 7.5 } } })
  await expect.poll(() => total.textContent()).toContain('50')

  await page.route('**/rpc/change_table', (route) => route.abort())
  await cell(0, 0).click()
  await page.keyboard.type('Harbour Print')
  await page.keyboard.press('Enter')
  await page.getByText('Some cells aren’t saved').waitFor()
  expect(await cell(0, 0).textContent()).toBe('Harbour Print')
  await page.unroute('**/rpc/change_table')
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect
    .poll(async () => (await stored())[0]!.data)
    .toMatchObject({ [idOf('Name')]: 'Harbour Print', [idOf('Price')]: 7.5 })

  await page.getByRole('button', { name: 'Price', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Sort descending' }).click()
  const sorted = ['Mill', 'Ink', 'Harbour Print', 'Glue']
  await expect.poll(() => column(0)).toEqual(sorted)

  // A row goes on on a page of its own, and the table is there again after it.
  await cell(2, 0).hover()
  await page.getByRole('button', { name: 'Open row 3' }).click()
  await page.getByRole('button', { name: 'Open as page' }).click()
  const title = page.getByRole('textbox', { name: 'Page title' })
  await expect.poll(() => title.inputValue()).toBe('Harbour Print')
  await page.getByRole('link', { name: 'Suppliers' }).first().click()
  await expect.poll(() => column(0)).toEqual(sorted)

  // The page begins with the table, and what is typed after the title goes above it.
  await expect.poll(() => title.inputValue()).toBe('Suppliers')
  await title.press('End')
  await title.press('Enter')
  await page.keyboard.type('Whom we buy from')
  const above = page.getByRole('textbox', { name: 'Page text' }).locator(':scope > p').first()
  await expect.poll(() => above.textContent()).toBe('Whom we buy from')
})

it('gives a duplicated table rows of its own, and brings a deleted one back', async () => {
  const ann = await signUp('Ann Sprinter')
  const { page } = ann
  const db = await clientOf(ann)
  const workspaces = async () => (await db.from('workspaces').select('id')).data?.length
  await expect.poll(workspaces).toBe(1)
  await page.addInitScript(() => {
    let settings = {}
    Object.defineProperty(window, '__SHAREWICK__', {
      get: () => settings,
      set: (served) => {
        settings = { ...served, target: 'orvane' }
      },
    })
  })
  await page.goto(`${url}/jotwell`)
  await page.getByRole('button', { name: 'New Page', exact: true }).click()
  await page.getByRole('textbox', { name: 'Page title' }).pressSequentially('Sprints')
  await page.keyboard.press('Enter')
  await page.keyboard.type('/database')
  await page.getByRole('option', { name: 'Database' }).click()
  const cells = page.locator('[data-cell-shell="0-0"]')
  await cells.click()
  await page.keyboard.type('Sprint 1')
  await page.keyboard.press('Enter')
  await expect.poll(() => cells.allTextContents()).toEqual(['Sprint 1'])

  const menu = async (name: string) => {
    await page.getByRole('textbox', { name: 'Table name' }).first().hover()
    await page.locator('[data-drag-handle]').click()
    await page.getByRole('menuitem', { name }).click()
  }
  await menu('Duplicate')
  await expect.poll(async () => (await cells.allTextContents()).join()).toBe('Sprint 1,Sprint 1')
  await expect.poll(() => page.getByRole('textbox', { name: 'Table name' }).count()).toBe(2)
  await page.waitForTimeout(1500)
  await cells.last().click()
  await page.keyboard.type('Sprint 2')
  await page.keyboard.press('Enter')
  await expect.poll(() => cells.allTextContents()).toEqual(['Sprint 1', 'Sprint 2'])

  await menu('Delete')
  const note = page.getByRole('list', { name: 'Tables taken out of the text' })
  await note.getByText('with 1 row').waitFor()
  await expect.poll(() => cells.allTextContents()).toEqual(['Sprint 2'])
  await note.getByRole('button', { name: 'Put back' }).click()
  await expect.poll(() => cells.allTextContents()).toEqual(['Sprint 2', 'Sprint 1'])
  await note.waitFor({ state: 'detached' })
})
