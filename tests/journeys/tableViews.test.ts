/*
 * Seeds a small table through the database client, then changes it by mouse and keyboard in one
 * view after another and checks each change, in the stored rows or on the screen. All views share
 * the same three rows, so a date moved in the timeline is where the calendar begins. The order of
 * the steps therefore matters, and the expected dates build on each other. At the end a reload
 * shows that views, order and dates were kept and not merely drawn.
 */
import type { Locator, Page } from 'playwright'
import { expect, it } from 'vitest'
import { clientOf, openBrowser } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

/** Presses at a place of one element and lets go over another, or some pixels away. */
async function drag(page: Page, from: Locator, at: number, to: Locator | number) {
  const box = (await from.boundingBox())!
  // A negative place counts from the right edge: -3 on an element 90 wide presses 87 pixels in.
  // The press lands 12 pixels below the top, not in the middle.
  const start = { x: box.x + (at < 0 ? box.width + at : at), y: box.y + 12 }
  // The goal is measured before the button goes down, so a target that shifts during the drag is
  // not followed.
  const goal = typeof to === 'number' ? undefined : (await to.boundingBox())!
  await page.mouse.move(start.x, start.y)
  await page.mouse.down()
  const end = goal
    ? { x: goal.x + goal.width / 2, y: goal.y + goal.height / 2 }
    : { x: start.x + Number(to), y: start.y }
  // Moves in eight steps instead of one jump, so the page gets a run of mouse moves between press
  // and release.
  await page.mouse.move(end.x, end.y, { steps: 8 })
  await page.mouse.up()
}

it('shows one table in six ways, and keeps what is moved in each', async () => {
  const ann = await signUp('Ann Planner')
  const { page } = ann
  const db = await clientOf(ann)
  const workspaces = async () => (await db.from('workspaces').select('id')).data ?? []
  // The workspace may appear a little after signing up, so this waits for it before anything is
  // inserted into it.
  await expect.poll(async () => (await workspaces()).length).toBe(1)
  const [{ id: workspace_id }] = (await workspaces()) as [{ id: string }]
  const note = await db.from('pages').insert({ workspace_id, title: 'Move' }).select('id').single()
  const page_id = note.data!.id
  const table = await db.from('databases').insert({ page_id, name: 'Steps' }).select('id').single()
  const database_id = table.data!.id
  // The id of an option equals its name, which lets the rows below simply store 'Open'.
  const options = ['Open', 'Done'].map((name) => ({ id: name, name, color: 'blue' }))
  const property = { database_id, is_title: false, options: {} }
  const added = await db
    .from('database_properties')
    .insert([
      { ...property, name: 'Name', type: 'title', is_title: true, position: 0 },
      { ...property, name: 'Status', type: 'select', position: 1, options: { options } },
      { ...property, name: 'From', type: 'date', position: 2 },
      { ...property, name: 'To', type: 'date', position: 3 },
    ])
    .select('id')
    .order('position')
  // The four names fit only because the rows come back ordered by position, the same order in
  // which they were inserted.
  const [name, status, from, to] = added.data!.map(({ id }) => id) as [
    string,
    string,
    string,
    string,
  ]
  const today = new Date()
  // getMonth counts from 0, so March gives 2 + 1, padded to 03. The dates used run from the 10th
  // to the 22nd, days that each month has, so no drag leaves the month on screen.
  const month = `${today.getFullYear()}-${String(today.getMonth() + 1).padStart(2, '0')}`
  const titles = ['Pack', 'Rent a van', 'Clean']
  await db.from('database_rows').insert(
    titles.map((title, position) => ({
      database_id,
      position,
      data: { [name]: title, [status]: 'Open', [from]: `${month}-10`, [to]: `${month}-12` },
    })),
  )
  const content = [{ type: 'inlineDatabase', attrs: { databaseId: database_id } }]
  await db
    .from('pages')
    .update({ content_tiptap: { type: 'doc', content } })
    .eq('id', page_id)
  // Reads the rows by position, so the last entry here is the last line of the list once a move is
  // stored.
  const stored = async () => {
    const { data } = await db.from('database_rows').select('data').order('position')
    return data!.map((row) => row.data as Record<string, string>)
  }

  // Runs before the page's own scripts on each load, the later reload included. Whatever settings
  // the page assigns are kept, with only the target replaced.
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
  await page.getByRole('gridcell', { name: 'Pack' }).waitFor()
  const addView = async (type: string) => {
    await page.getByRole('button', { name: 'Add view' }).click()
    await page.getByRole('menuitem', { name: type }).click()
    await page.getByRole('tab', { name: type, selected: true }).waitFor()
  }

  await addView('Board')
  const column = (label: string) => page.getByRole('region', { name: label, exact: true })
  const cards = (label: string) =>
    column(label)
      .locator('[data-card-title]')
      .evaluateAll((all) => all.map((card) => card.textContent))
  const card = (title: string) => page.getByRole('button', { name: title, exact: true })
  await drag(page, card('Rent a van'), 40, column('Done'))
  await expect.poll(() => cards('Done')).toEqual(['Rent a van'])
  // The keyboard takes one there as well, and then above the other.
  await card('Clean').focus()
  await page.keyboard.press('Control+ArrowRight')
  await expect.poll(() => cards('Done')).toHaveLength(2)
  const before = await cards('Done')
  // Which of the two cards lies on top is not fixed, so the key depends on what is there: with
  // 'Rent a van' above 'Clean', Clean goes up, otherwise down. Either way the result is the
  // reverse of before.
  await page.keyboard.press(before[0] === 'Clean' ? 'Control+ArrowDown' : 'Control+ArrowUp')
  const order = before.toReversed()
  await expect.poll(() => cards('Done')).toEqual(order)

  await addView('Timeline')
  const bar = page.locator('[data-bar]').filter({ hasText: 'Pack' })
  // Pressing 3 pixels inside the right edge takes hold of the end alone. Fifty pixels carry it
  // from the 12th to the 14th, while the start stays on the 10th.
  await drag(page, bar, -3, 50)
  await expect
    .poll(async () => (await stored()).find((row) => row[name] === 'Pack'))
    .toMatchObject({
      [from]: `${month}-10`,
      [to]: `${month}-14`,
    })

  await addView('Calendar')
  await page.getByRole('button', { name: 'View settings' }).click()
  // The calendar is told which field ends an event, and the drag below then has to move both
  // dates.
  await page.getByRole('combobox', { name: 'End date' }).click()
  await page.getByRole('option', { name: 'To' }).click()
  await page.keyboard.press('Escape')
  const event = page.locator('[data-event]').filter({ hasText: 'Pack' })
  // Dropping the event on the 18th moves the start by 8 days, and the end goes along from the 14th
  // to the 22nd, so the length is kept.
  await drag(page, event, 20, page.locator(`[data-day="${month}-18"]`))
  await expect
    .poll(async () => (await stored()).find((row) => row[name] === 'Pack'))
    .toMatchObject({
      [from]: `${month}-18`,
      [to]: `${month}-22`,
    })

  await addView('Gallery')
  await card('Pack').waitFor()
  await addView('List')
  const lines = () =>
    page.locator('[data-card-title]').evaluateAll((all) => all.map((line) => line.textContent))
  await expect.poll(lines).toHaveLength(3)
  await drag(page, card('Pack'), 40, page.locator('[data-nav-index="2"]'))
  await expect.poll(async () => (await lines()).at(-1)).toBe('Pack')
  // The screen may change before the database does, so the stored order is awaited too. Reloading
  // earlier could bring back the old one.
  await expect.poll(async () => (await stored()).at(-1)?.[name]).toBe('Pack')

  await page.reload()
  await expect.poll(async () => (await lines()).at(-1)).toBe('Pack')
  expect(await page.getByRole('tab').allTextContents()).toEqual([
    'Table',
    'Board',
    'Timeline',
    'Calendar',
    'Gallery',
    'List',
  ])
  await page.getByRole('tab', { name: 'Board' }).click()
  await expect.poll(() => cards('Done')).toEqual(order)
  await page.getByRole('tab', { name: 'Timeline' }).click()
  // From the 18th to the 22nd is 5 days with both ends counted. The calendar's move thus shows in
  // the timeline.
  await expect.poll(() => bar.getAttribute('aria-label')).toContain('5 days')
})
