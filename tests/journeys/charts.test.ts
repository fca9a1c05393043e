import { expect, it } from 'vitest'
import { clientOf, openAs, openBrowser, type Traveller } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

const regions = ['North', 'South'].map((name, n) => ({ id: `r${n}`, name, color: 'blue' }))
const columns = [
  ['Customer', 'text'],
  ['Region', 'select', { options: regions }],
  ['Amount', 'number'],
  ['Double', 'formula', { formula: '{Amount} * 2' }],
] as const

/** A workbook with one table of sales, and its address. */
async function makeSales(traveller: Traveller, rows: [string, string, number | null][]) {
  const db = await clientOf(traveller)
  const workspaces = async () => (await db.from('workspaces').select('id')).data ?? []
  await expect.poll(async () => (await workspaces()).length).toBe(1)
  const [{ id: workspace_id }] = (await workspaces()) as [{ id: string }]
  await db.rpc('open_sheets', { p_workspace_id: workspace_id })
  const added = await db.from('sheets').insert({ workspace_id, name: 'Sales' }).select().single()
  const ids = columns.map(() => crypto.randomUUID())
  const tab = await db.rpc('add_sheet_tab', {
    p_sheet_id: added.data!.id,
    p_name: 'Deals',
    p_properties: columns.map(([name, type, options = {}], position) => {
      return { id: ids[position]!, name, type, position, is_title: position === 0, options }
    }),
    p_rows: [
      {
        columns: ids.slice(0, 3),
        rows: rows.map((cells, n) => [crypto.randomUUID(), n, ...cells]),
      },
    ],
  })
  expect(tab.error).toBeNull()
  return `${url}/gridmere/${added.data!.id}`
}

it('makes a chart of a table in two presses, and a dashboard whose filter is there again later', async () => {
  const ann = await signUp('Ann Seller')
  const { page } = ann
  const address = await makeSales(ann, [
    ['Moen', 'r0', 100],
    ['Okafor', 'r1', 40],
    ['Haugen', 'r0', null],
    ['Vázquez', 'r0', 60.5],
  ])
  await openAs(ann, 'orvane')
  await page.goto(address)
  await page.getByRole('gridcell').first().waitFor()
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  const choose = async (label: string, option: string) => {
    await page.getByRole('combobox', { name: label, exact: true }).click()
    await page.getByRole('option', { name: option, exact: true }).click()
  }
  /** The figures of a chart, as they are read out. */
  const figures = (place = page.locator('body')) =>
    place
      .locator('tbody tr:has(th)')
      .evaluateAll((lines) =>
        lines.map((line) => [...line.children].map((cell) => cell.textContent).join(' ')),
      )

  await press('Charts')
  await press('Add Amount by Region')
  const chart = page.getByRole('list', { name: 'Charts' }).getByRole('listitem')
  await expect.poll(() => figures(chart)).toEqual(['North 160.5', 'South 40'])
  await page.keyboard.press('Escape')

  await press('Add a tab')
  await page.getByRole('menuitem', { name: 'Dashboard' }).click()
  await page.getByLabel('Dashboard Name').fill('Overview')
  await press('Create Dashboard')
  const add = async (kind: string) => {
    await press('Add Widget')
    await page.getByRole('menuitem', { name: kind }).click()
  }
  await add('Filter Control')
  await press('Add Filter')
  await add('Chart')
  await page.getByLabel('Chart Name').fill('Doubled')
  await page.getByRole('tab', { name: 'Data' }).click()
  await choose('X axis', 'Region')
  await choose('Y axis', 'Double')
  await press('Create Chart')
  const widget = page.getByRole('region', { name: 'Doubled' })
  await expect.poll(() => figures(widget)).toEqual(['North 321', 'South 80'])
  await press('Done Editing')
  await choose('Region', 'South')
  await expect.poll(() => figures(widget)).toEqual(['South 80'])

  await page.reload()
  await page.getByRole('tab', { name: 'Overview' }).click()
  await expect.poll(() => figures(widget)).toEqual(['South 80'])
  await press('Clear Region')
  await expect.poll(() => figures(widget)).toEqual(['North 321', 'South 80'])

  // The same rows as cards: one goes to another column by keyboard, and back in one step.
  await page.getByRole('tab', { name: 'Deals' }).click()
  await press('View as Table')
  await page.getByRole('menuitem', { name: /^Board/ }).click()
  const south = page.getByRole('region', { name: 'South' })
  await page.getByRole('button', { name: 'Moen', exact: true }).focus()
  await page.keyboard.press('Control+ArrowRight')
  await south.getByRole('button', { name: 'Moen', exact: true }).waitFor()
  await page.keyboard.press('Control+z')
  await south.getByRole('button', { name: 'Moen', exact: true }).waitFor({ state: 'detached' })
})
