import type { Page } from 'playwright'
import { expect, it } from 'vitest'
import {
  bringTogether,
  clientOf,
  openBrowser,
  password,
  type Traveller,
} from '../ground/journey.ts'

const { url, signUp } = openBrowser()

/** The suite instead of the equity product. */
const asSuite = (page: Page) =>
  page.addInitScript(() => {
    let settings = {}
    Object.defineProperty(window, '__SHAREWICK__', {
      get: () => settings,
      set: (served) => {
        settings = { ...served, target: 'orvane' }
      },
    })
  })

const columns = [
  ['Item', 'text'],
  ['Price', 'number'],
  ['Total', 'formula'],
] as const

/** A workbook with one table of a few rows, and the window that shows it. */
async function openTable(traveller: Traveller, rows: [item: string, price: number][]) {
  const db = await clientOf(traveller)
  const workspaces = async () => (await db.from('workspaces').select('id')).data ?? []
  await expect.poll(async () => (await workspaces()).length).toBe(1)
  const [{ id: workspace_id }] = (await workspaces()) as [{ id: string }]
  await db.rpc('open_sheets', { p_workspace_id: workspace_id })
  const added = await db.from('sheets').insert({ workspace_id, name: 'Shop' }).select('id').single()
  const ids = columns.map(() => crypto.randomUUID())
  const tab = await db.rpc('add_sheet_tab', {
    p_sheet_id: added.data!.id,
    p_name: 'Stock',
    p_properties: columns.map(([name, type], position) => ({
      id: ids[position]!,
      name,
      type,
      position,
      is_title: position === 0,
      options: type === 'formula' ? { formula: '{Price} * 2' } : {},
    })),
    p_rows: [
      {
        columns: ids.slice(0, 2),
        rows: rows.map((cells, n) => [crypto.randomUUID(), n, ...cells]),
      },
    ],
  })
  expect(tab.error).toBeNull()
  const { database_id } = tab.data as unknown as { database_id: string }
  const stored = async () => {
    const { data } = await db
      .from('database_rows')
      .select('data')
      .eq('database_id', database_id)
      .order('position')
      .order('id')
      .limit(1000)
    return data!.map(({ data: cells }) =>
      ids.slice(0, 2).map((id) => (cells as Record<string, unknown>)[id] ?? null),
    )
  }
  return {
    db,
    workspace_id,
    database_id,
    ids,
    address: `${url}/gridmere/${added.data!.id}`,
    stored,
  }
}

async function show({ page }: Traveller, address: string) {
  await asSuite(page)
  await page.goto(address)
  await page.getByRole('gridcell').first().waitFor()
  const field = page.locator('textarea.gridmere-field')
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key)
  }
  /** What the active cell says of itself to a screen reader. */
  const active = () => field.getAttribute('aria-label')
  return { page, field, press, active, type: (text: string) => page.keyboard.type(text) }
}

const paste = (page: Page, text: string) =>
  page.evaluate((pasted) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', pasted)
    const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
    document.activeElement?.dispatchEvent(event)
  }, text)

it('does a day of work in a table by keyboard alone', async () => {
  const ann = await signUp('Ann Counter')
  const table = await openTable(ann, [
    ['Ink', 4],
    ['Glue', 6],
    ['Tape', 0],
    ['Card', 0],
  ])
  const { page, field, press, active, type } = await show(ann, table.address)
  await field.focus()
  await expect.poll(active).toBe('Item, row 1: Ink')

  // Typed over, in place, and beyond the last row; results follow.
  await type('Blue ink')
  await press('Tab')
  await type('5')
  await press('Enter')
  // Back below the cell in which the row was begun.
  await expect.poll(active).toBe('Item, row 2: Glue')
  await press('ArrowRight')
  await page.getByRole('gridcell', { name: '10', exact: true }).waitFor()
  await press('Escape', 'F2')
  await type('7')
  await press('Escape')
  await expect.poll(active).toBe('Price, row 2: 6')

  // A range, filled on from its first cells, then taken back in one step.
  await press('ArrowUp', 'Shift+ArrowDown', 'Shift+ArrowDown', 'Shift+ArrowDown', 'Control+d')
  await expect.poll(table.stored).toEqual([
    ['Blue ink', 5],
    ['Glue', 5],
    ['Tape', 5],
    ['Card', 5],
  ])
  await press('Control+z')
  await expect.poll(async () => (await table.stored())[3]).toEqual(['Card', 0])

  // Copied with its exact values, pasted below the last row.
  await press('Control+Home', 'Shift+ArrowRight', 'Shift+ArrowDown', 'Control+c')
  await press('Control+Home', 'Control+ArrowDown', 'ArrowDown', 'Control+v')
  await expect
    .poll(async () => (await table.stored()).slice(4))
    .toEqual([
      ['Blue ink', 5],
      ['Glue', 6],
    ])

  // Rows come where they are asked for, and go.
  await press('Control+Home', 'Control+Alt+=')
  await type('First')
  await press('Enter')
  await expect.poll(async () => (await table.stored())[0]).toEqual(['First', null])
  await press('ArrowUp', 'Control+Alt+-')
  await expect.poll(async () => (await table.stored()).length).toBe(6)

  await press('Control+h')
  await page.getByRole('textbox', { name: 'Find', exact: true }).fill('blue ink')
  await page.getByText('1 of 2').waitFor()
  await page.getByRole('textbox', { name: 'Replace with' }).fill('Red ink')
  await page.getByRole('button', { name: 'Replace all' }).press('Enter')
  await page.getByText('Replaced in 2 cells').waitFor()
  await expect
    .poll(async () => (await table.stored()).filter(([item]) => item === 'Red ink').length)
    .toBe(2)
})

it('arranges the columns and leaves the table by keyboard alone', async () => {
  const ann = await signUp('Ann Arranger')
  const table = await openTable(ann, [['Ink', 4]])
  const { page, field, press, active } = await show(ann, table.address)
  await page.getByRole('grid', { name: 'Stock' }).waitFor()
  const header = (name: string) => page.locator('.ag-header-cell').filter({ hasText: name })
  const order = async () => {
    const places = await Promise.all(
      ['Item', 'Price', 'Total'].map(async (name) => [(await header(name).boundingBox())!.x, name]),
    )
    return places.sort(([a], [b]) => Number(a) - Number(b)).map(([, name]) => name)
  }
  const width = async (name: string) => Math.round((await header(name).boundingBox())!.width)

  await field.focus()
  await press('ArrowRight', 'Alt+ArrowLeft')
  await expect.poll(order).toEqual(['Price', 'Item', 'Total'])
  // The keys go along with their column, which has nowhere to go at the edge.
  await press('Alt+ArrowLeft')
  await expect.poll(active).toBe('Price, row 1: 4')
  await press('Alt+Shift+ArrowDown')
  await page.getByRole('menuitem', { name: 'Move and resize' }).press('ArrowRight')
  await page.getByRole('menuitem', { name: 'Move right' }).press('Enter')
  await expect.poll(order).toEqual(['Item', 'Price', 'Total'])

  const before = await width('Price')
  await press('Alt+Shift+ArrowRight', 'Alt+Shift+ArrowRight', 'Alt+Shift+ArrowLeft')
  await expect.poll(() => width('Price')).toBe(before + 20)
  const stored = async () => {
    const { data } = await table.db.from('database_properties').select('name, position, options')
    return data!.find(({ name }) => name === 'Price')
  }
  await expect.poll(stored).toMatchObject({ position: 1, options: { width: before + 20 } })

  await press('F6')
  await expect
    .poll(() =>
      page.getByRole('button', { name: 'Summary' }).evaluate((it) => it.matches(':focus')),
    )
    .toBe(true)
  await press('Shift+Tab', 'Shift+F6')
  await expect.poll(() => field.evaluate((it) => it.matches(':focus'))).toBe(false)
})

it('types a small budget by keyboard alone', async () => {
  const ann = await signUp('Ann Planner')
  const table = await openTable(ann, [['Desks', 120]])
  const { page, field, press, active, type } = await show(ann, table.address)
  await field.focus()
  await expect.poll(active).toBe('Item, row 1: Desks')

  // Numbers take no letters, and a second decimal point goes nowhere.
  await press('ArrowDown')
  await type('Lamps')
  await press('Tab')
  await type('3x5.5.')
  await press('Enter')
  await expect.poll(table.stored).toEqual([
    ['Desks', 120],
    ['Lamps', 35.5],
  ])

  // A formula has no place among values, and leaves none of its figures there.
  await press('ArrowUp', 'ArrowRight')
  await type('=B1*2')
  await press('Enter', 'Escape')
  await expect.poll(active).toBe('Price, row 2: 35.5')

  // The price becomes money in its column's settings.
  await press('Alt+Shift+ArrowDown')
  await page.getByRole('menuitem', { name: 'Edit column' }).press('Enter')
  await page.getByRole('textbox', { name: 'Name' }).waitFor()
  await press('Tab', 'Tab', 'Enter')
  await page.getByRole('option', { name: 'Currency' }).press('Enter')
  await page.getByRole('button', { name: 'Save' }).press('Enter')
  await page.getByRole('gridcell', { name: '$35.50' }).waitFor()

  // A new column for the share, begun like any formula: cells are named by the arrows.
  await press('Control+Home', 'End', 'Alt+Shift+ArrowDown')
  await page.getByRole('menuitem', { name: 'Insert column right' }).press('Enter')
  await expect.poll(active).toBe('Column 4, row 1: empty')
  await type('=')
  const editor = page.getByRole('combobox', { name: 'Formula of Column 4' })
  await press('ArrowLeft')
  await type('/su')
  await press('Enter')
  await type('C:C)*')
  await press('Enter')
  await page.getByText('The formula ends too early').waitFor()
  await type('311')
  await press('Enter')
  await page.getByRole('gridcell', { name: '240', exact: true }).nth(1).waitFor()

  // What the formula reads gets another name and goes on being read; a circle is named.
  await press('ArrowLeft', 'Alt+Shift+ArrowDown')
  await page.getByRole('menuitem', { name: 'Rename column' }).press('Enter')
  await page.getByRole('textbox', { name: 'Column name' }).fill('Sum')
  await press('Enter')
  await expect.poll(active).toMatch(/^Sum, row 2/)
  await press('F2')
  await page.getByRole('combobox', { name: 'Formula of Sum' }).fill('{Column 4}')
  await press('Enter')
  await page.getByText('Circular reference: Sum → Column 4 → Sum').waitFor()
  await press('Escape', 'ArrowRight', 'F2')
  await expect.poll(() => editor.inputValue()).toBe('{Sum}/SUM(C:C)*311')
})

it('writes into the row that was just begun, from the bar above and where a filter would hide it', async () => {
  const ann = await signUp('Ann Adder')
  const table = await openTable(ann, [
    ['Ink', 4],
    ['Glue', 600],
  ])
  const { page, field, press, active, type } = await show(ann, table.address)
  await field.focus()
  await expect.poll(active).toBe('Item, row 1: Ink')
  await press('ArrowDown', 'Control+Alt+=')
  await expect.poll(active).toBe('Item, row 2: empty')
  await page.getByRole('textbox', { name: 'Formula bar' }).fill('Card')
  await press('Enter')
  const begun = [
    ['Ink', 4],
    ['Card', null],
    ['Glue', 600],
  ]
  await expect.poll(table.stored).toEqual(begun)

  await page.getByRole('button', { name: 'Filter', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Item' }).click()
  await page.getByRole('textbox', { name: 'Value for Item' }).fill('Glue')
  await page.getByText('1 row of 3').waitFor()
  await field.focus()
  // The cell in which she stood is out of sight.
  await expect.poll(active).toBe('Item, row 4: new row')
  await press('Control+Home', 'Control+Alt+=')
  await expect.poll(active).toBe('Item, row 3: empty')
  await type('Tape')
  await press('Tab')
  await type('7')
  await press('Enter', 'ArrowDown', 'ArrowDown')
  await type('Pins')
  await press('Tab')
  await type('8')
  await press('Enter')
  await expect
    .poll(table.stored)
    .toEqual([...begun.slice(0, 2), ['Tape', 7], ['Glue', 600], ['Pins', 8]])
  await page.getByRole('textbox', { name: 'Value for Item' }).fill('Glu')
  await page.getByText('1 row of 5').waitFor()
})

it('lights up and marks cells by rules that everyone sees', async () => {
  const ann = await signUp('Ann Keeper')
  const table = await openTable(ann, [
    ['Ink', 4],
    ['Glue', 600],
    ['Ink', 5],
  ])
  const rules = { rules: [{ id: 'u', type: 'unique', enabled: true }], strict: true }
  const [item, price] = table.ids
  const change = { properties: { [item!]: { options: { validation: rules } } } }
  await table.db.rpc('change_table', { p_database_id: table.database_id, p_change: change })
  const { page, field, press, type } = await show(ann, table.address)
  await page.getByText('2 errors').waitFor()
  await field.focus()
  await press('ArrowDown')
  await type('Ink')
  await press('Enter')
  await page.getByText('Item, row 2: Value must be unique').waitFor()

  // A rule from another window colours the cells here.
  const config = { condition: 'greaterThan', value1: 100, backgroundColor: '0 70% 90%' }
  const row = { database_id: table.database_id, property_id: price!, type: 'highlight', config }
  const ids = [0, 1, 2].map(() => crypto.randomUUID())
  const added = await table.db
    .from('gridmere_formats')
    .insert(ids.map((id, priority) => ({ ...row, id, priority })))
  expect(added.error).toBeNull()
  const background = () =>
    page
      .getByRole('gridcell', { name: '600', exact: true })
      .evaluate((cell) => getComputedStyle(cell).backgroundColor)
  await expect.poll(background).toBe('rgb(247, 212, 212)')

  const p_database_id = table.database_id
  await table.db.rpc('order_sheet_formats', { p_database_id, p_ids: [ids[2]!, ids[0]!, ids[1]!] })
  await table.db.rpc('delete_sheet_formats', { p_database_id, p_ids: [ids[0]!] })
  const left = await table.db.from('gridmere_formats').select('id, priority').order('priority')
  expect(left.data).toEqual([
    { id: ids[2], priority: 0 },
    { id: ids[1], priority: 1 },
  ])

  // A figure in a filter is read as in a cell.
  await page.getByRole('button', { name: 'Filter', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Price' }).click()
  await page.getByRole('combobox').filter({ hasText: 'Equals' }).click()
  await page.getByRole('option', { name: 'Greater than' }).click()
  await page.getByRole('textbox', { name: 'Value for Price' }).fill('4,5')
  await page.getByText('2 rows of 3').waitFor()
})

it('shows two people the same cells, and stores a large paste whole or not at all', async () => {
  const [ann, ben] = [await signUp('Ann Owner'), await signUp('Ben Helper')]
  const table = await openTable(ann, [
    ['Ink', 4],
    ['Glue', 6],
  ])
  await bringTogether(ann, ben)
  await ben.page.evaluate(
    (id) => localStorage.setItem('orvane-current-workspace-id', id),
    table.workspace_id,
  )
  const here = await show(ann, table.address)
  const there = await show(ben, table.address)
  await here.page.getByRole('img', { name: 'Ben Helper' }).waitFor()

  // Each sees at once what the other types, and keeps what they typed themselves.
  await here.field.focus()
  await there.field.focus()
  await here.type('Ann’s ink')
  await here.press('Enter')
  await there.press('ArrowRight', 'ArrowDown')
  await there.type('66')
  await there.press('Enter')
  await there.page.getByRole('gridcell', { name: 'Ann’s ink' }).waitFor()
  await here.page.getByRole('gridcell', { name: '66', exact: true }).waitFor()

  // 5,000 cells in one go: one message tells the other window.
  const lines = Array.from({ length: 2500 }, (_, n) => `Item ${n}\t${n}`).join('\n')
  await here.press('Control+Home')
  await paste(here.page, lines)
  await here.page.getByText('2,500 rows').waitFor()
  await there.page.getByText('2,500 rows').waitFor()
  const count = async () =>
    (
      await table.db
        .from('database_rows')
        .select('id', { count: 'exact', head: true })
        .eq('database_id', table.database_id)
    ).count
  expect(await count()).toBe(2500)
  await here.press('Control+z')
  await expect.poll(count).toBe(2)
  expect(await table.stored()).toEqual([
    ['Ann’s ink', 4],
    ['Glue', 66],
  ])

  // A row that is gone by the time of the paste: nothing of it is stored.
  const { data: rows } = await table.db
    .from('database_rows')
    .select('id')
    .eq('database_id', table.database_id)
    .order('position')
  const [item] = table.ids
  const change = {
    changed: [
      {
        columns: [item!],
        rows: [
          [rows![0]!.id, null, 'Half'],
          [crypto.randomUUID(), null, 'Lost'],
        ],
      },
    ],
  }
  const refused = await table.db.rpc('change_table', {
    p_database_id: table.database_id,
    p_change: change,
  })
  expect(refused.error?.message).toMatch(/nothing was changed/)
  expect((await table.stored())[0]).toEqual(['Ann’s ink', 4])
})

it('keeps what was typed without a connection until it is stored, also when the window closes', async () => {
  const ann = await signUp('Ann Traveller')
  const table = await openTable(ann, [
    ['Ink', 4],
    ['Glue', 6],
  ])
  const { page, field, press, type } = await show(ann, table.address)
  await page.route('**/rpc/change_table', (route) => route.fulfill({ status: 503, json: {} }))
  await field.focus()
  await type('Later')
  await press('Enter')
  await type('Mine')
  await press('Enter')
  await page.getByText('Not saved yet, trying again').waitFor()
  expect(await table.stored()).toEqual([
    ['Ink', 4],
    ['Glue', 6],
  ])

  page.on('dialog', (dialog) => dialog.accept())
  await page.goto(`${url}/choosel`)
  const { data } = await table.db
    .from('database_rows')
    .select('id')
    .eq('database_id', table.database_id)
    .order('position')
  // A colleague was faster with the second one, and theirs stays.
  const theirs = [[data![1]!.id, null, 'Theirs']]
  await table.db.rpc('change_table', {
    p_database_id: table.database_id,
    p_change: { changed: [{ columns: [table.ids[0]!], rows: theirs }] },
  })
  await page.unroute('**/rpc/change_table')
  await page.goto(table.address)
  await page.getByText('Somebody else was here, too').waitFor()
  await expect.poll(table.stored).toEqual([
    ['Later', 4],
    ['Theirs', 6],
  ])
})

it('stores what was on its way at sign-out once its writer is back', async () => {
  const ann = await signUp('Ann Leaver')
  const table = await openTable(ann, [['Ink', 4]])
  const { page, field, press, type } = await show(ann, table.address)
  await page.route('**/rpc/change_table', () => {})
  await field.focus()
  await type('Last word')
  await press('Enter')
  await page.getByRole('button', { name: /^Your account/ }).click()
  await page.getByRole('menuitem', { name: 'Sign out' }).click()
  await page.getByLabel('E-mail').fill(ann.email)
  await page.unroute('**/rpc/change_table')
  await page.getByRole('textbox', { name: 'Password' }).fill(password)
  await page.keyboard.press('Enter')
  await page.getByRole('gridcell', { name: 'Last word' }).waitFor()
  const db = await clientOf(ann)
  const stored = async () =>
    (await db.from('database_rows').select('data').eq('database_id', table.database_id)).data
  const [item, price] = table.ids as [string, string]
  await expect.poll(stored).toEqual([{ data: { [item]: 'Last word', [price]: 4 } }])
})
