/*
 * Plays through shared and single-user work on a task list in real browser pages. The first test
 * lets two members of one workspace change the same project, one of them offline for a while, and
 * checks that both end up with the same order. The second opens a task that lies in another
 * workspace than the current one, and the third deletes a selection narrowed by a search. Pages
 * are driven by role and name, while the database client prepares data or checks what was stored.
 */
import { expect, it } from 'vitest'
import { bringTogether, clientOf, openAs, openBrowser, type Traveller } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

type Window = Pick<Traveller, 'page'>

/** The titles of a section in the list, from top to bottom. */
const titlesIn = async ({ page }: Window, first: string, last: string) => {
  // Sorts by the position on the screen, since the order of elements in the document need not be
  // the order a reader sees.
  const all = await page.locator('[data-card-title], [data-line] h3').evaluateAll((found) =>
    found
      .map((element) => ({
        text: element.textContent ?? '',
        top: element.getBoundingClientRect().top,
      }))
      .sort((a, b) => a.top - b.top)
      .map(({ text }) => text),
  )
  // Cuts out what stands between two headings, neither included. Both have to be on the page:
  // indexOf gives -1 for an absent one, and the slice would then begin or end in the wrong place.
  return all.slice(all.indexOf(first) + 1, all.indexOf(last))
}

async function addTasks({ page }: Window, titles: string[]) {
  await page.getByRole('button', { name: 'Add task', exact: true }).first().click()
  const field = page.getByRole('textbox', { name: 'Add task' })
  for (const title of titles) {
    await field.fill(title)
    await field.press('Enter')
    // Waits for each title before typing the next, so the tasks are created in the given order and
    // the field is not refilled too early.
    await page.getByRole('button', { name: title, exact: true }).waitFor()
  }
  await field.press('Escape')
}

it('plans a project from a template together, one of the two on the train', async () => {
  const [ann, ben] = [await signUp('Ann Planner'), await signUp('Ben Planner')]
  const { workspace_id, theirs } = await bringTogether(ann, ben)
  for (const traveller of [ann, ben]) {
    // The choice of workspace is stored before the page is opened, so that both travellers start
    // in the shared one and not in their own.
    await traveller.page.evaluate(
      (id) => localStorage.setItem('orvane-current-workspace-id', id),
      workspace_id,
    )
    await openAs(traveller, 'orvane')
    await traveller.page.goto(`${url}/workstep`)
  }

  await ann.page.getByText('Nothing to do').waitFor()
  await ann.page.getByRole('button', { name: 'New project' }).first().click()
  const dialog = ann.page.getByRole('dialog')
  await dialog.getByLabel('Project name').fill('Roof')
  await dialog.getByRole('combobox', { name: 'Begin with' }).click()
  await ann.page.getByRole('option', { name: 'Sprint Planning' }).click()
  await dialog.getByRole('button', { name: 'Create Project' }).click()
  await dialog.waitFor({ state: 'detached' })
  const backlog = ['Review previous sprint outcomes', 'Sprint retrospective']
  // Returns a function, not the titles, because expect.poll has to read the page anew at each try.
  const seenBy = (traveller: Window) => () => titlesIn(traveller, 'Backlog', 'Sprint')
  await expect.poll(seenBy(ann)).toEqual(backlog)
  await addTasks(ann, ['Order tiles', 'Rent a crane'])

  await ben.page.getByRole('button', { name: 'Roof', exact: true }).click()
  const all = [...backlog, 'Order tiles', 'Rent a crane']
  await expect.poll(seenBy(ben)).toEqual(all)

  // Both move a task to the top, one of them without a connection.
  const context = ann.page.context()
  // Cuts off the whole browser context of Ann. Ben's page stays connected, so from here on the two
  // lists drift apart.
  await context.setOffline(true)
  const moveUp = async ({ page }: Window, title: string, steps: number) => {
    const line = page.getByRole('button', { name: title, exact: true })
    await line.focus()
    // Counts down the places the task should reach: with 3 steps it is expected at 2, then 1, then
    // 0. Waiting after each key keeps a press from being lost while the list is still redrawing.
    for (let at = steps - 1; at >= 0; at--) {
      await line.press('Control+ArrowUp')
      await expect.poll(async () => (await seenBy({ page })()).indexOf(title)).toBe(at)
    }
  }
  // It stands at index 3 of the four tasks, so three steps take it to the top. For Ben 'Order
  // tiles' is still at index 2 and needs two.
  await moveUp(ann, 'Rent a crane', 3)
  await addTasks(ann, ['Written on the train'])
  await moveUp(ben, 'Order tiles', 2)
  await context.setOffline(false)
  // Two tasks of the template, two added before and one written offline make five. Reaching that
  // count shows that Ann's offline work has arrived.
  await expect.poll(seenBy(ben)).toHaveLength(5)
  const order = await seenBy(ben)()
  // Both were moved to the top, so either may come first and the pair is sorted before comparing.
  // What counts is the next line: Ann has to see the very order that Ben sees.
  expect(order.slice(0, 2).sort()).toEqual(['Order tiles', 'Rent a crane'])
  await expect.poll(seenBy(ann)).toEqual(order)

  // Done is done in every view.
  await ben.page.getByRole('button', { name: 'Complete Order tiles' }).click()
  await ann.page.getByRole('button', { name: 'Board', exact: true }).click()
  const board = ann.page.getByRole('region', { name: 'Tasks', exact: true })
  const card = board.locator('[data-card]', { hasText: 'Order tiles' })
  // Ben completed the task in the list. On Ann's board the button now offers to reopen it, which
  // shows that the change reached her without a reload.
  await card.getByRole('button', { name: 'Reopen Order tiles' }).waitFor()
  await card.click()
  const pane = ann.page.getByRole('complementary', { name: 'Order tiles' })
  await pane.getByRole('combobox', { name: 'Status' }).getByText('Done').waitFor()
  await pane.getByRole('textbox', { name: /^Add a comment/ }).fill('They come on Monday')
  await pane.getByRole('button', { name: 'Send' }).click()
  await pane.getByText('They come on Monday').waitFor()

  // Deleted under her hands, it keeps what she is writing.
  const comment = pane.getByRole('textbox', { name: /^Add a comment/ })
  await comment.fill('And the crane')
  const deleted_at = new Date().toISOString()
  // Marks the task as deleted straight in the database, while Ann has its pane open and a comment
  // half written. The row itself stays, which is why it can be put back.
  await theirs.from('workstep_tasks').update({ deleted_at }).eq('title', 'Order tiles')
  await pane.getByText('This task was deleted').waitFor()
  expect(await comment.inputValue()).toBe('And the crane')
  await pane.getByRole('button', { name: 'Put it back' }).click()
  await pane.getByText('This task was deleted').waitFor({ state: 'detached' })
  await ann.page.getByRole('link', { name: 'My tasks' }).click()
  await ann.page.getByRole('button', { name: 'Complete Rent a crane' }).waitFor()
})

it('opens a task in its own workspace, from a link and from one’s own list', async () => {
  const ann = await signUp('Ann Traveller')
  const { page } = ann
  const db = await clientOf(ann)
  const workspaces = async () => (await db.from('workspaces').select('id, created_by')).data?.[0]
  await expect.poll(workspaces).toBeTruthy()
  const { id: home, created_by } = (await workspaces())!
  // Created under the same account, so Ann has two workspaces, and the project and its task are
  // put in the one that is not current.
  const { data: away } = await db
    .from('workspaces')
    .insert({ name: 'Away', created_by })
    .select()
    .single()
  const { data: project } = await db.rpc('workstep_begin_project', {
    p_workspace_id: away!.id,
    p_project: { name: 'Far roof' },
  })
  const row = { project_id: (project as unknown as { id: string }).id, title: 'Look here' }
  const { data: task } = await db
    .from('workstep_tasks')
    .insert(row as never)
    .select()
    .single()
  await openAs(ann, 'orvane')
  const openFromHome = async (path: string) => {
    // Set before each visit, whatever the previous one left stored. Otherwise the second opening
    // might already start in Away and prove nothing.
    await page.evaluate((id) => localStorage.setItem('orvane-current-workspace-id', id), home)
    await page.goto(url + path)
  }
  // The pane alone would not do: the project button shows that the page has changed to the task's
  // workspace as well.
  const isThere = async () => {
    await page.getByRole('complementary', { name: 'Look here' }).waitFor()
    await page.getByRole('button', { name: 'Far roof', exact: true }).waitFor()
  }
  await openFromHome(`/workstep?task=${task!.id}`)
  await isThere()
  await openFromHome('/workstep')
  await page.getByText('Look here').click()
  await isThere()
})

it('deletes of the selected tasks only those that a search shows', async () => {
  const ann = await signUp('Ann Finder')
  const { page } = ann
  const db = await clientOf(ann)
  const workspaces = async () => (await db.from('workspaces').select('id')).data?.[0]?.id
  await expect.poll(workspaces).toBeTruthy()
  const titles = ['Paint the door', 'Order tiles', 'Paint the wall']
  const { data: project } = await db.rpc('workstep_begin_project', {
    p_workspace_id: (await workspaces())!,
    p_project: { name: 'Roof' },
    p_tasks: titles.map((title) => ({ title, section: 'To Do' })),
  })
  await openAs(ann, 'orvane')
  await page.goto(`${url}/workstep/project/${(project as unknown as { id: string }).id}`)
  const task = (title: string) => page.getByRole('button', { name: title, exact: true })
  await task(titles[0]!).click({ modifiers: ['Control'] })
  // Shift extends the selection from the first title to the third, so 'Order tiles' between them
  // is selected too, which makes 3.
  await task(titles[2]!).click({ modifiers: ['Shift'] })
  await page.getByText('3 selected').waitFor()
  await page.getByPlaceholder('Search tasks').fill('Paint')
  // The search hides 'Order tiles', and the count falls to 2. Waiting for this keeps the deletion
  // from running on the old selection.
  await page.getByText('2 selected').waitFor()
  await page.getByRole('toolbar').getByRole('button', { name: 'Delete' }).click()
  const left = async () =>
    (await db.from('workstep_tasks').select('title').is('deleted_at', null)).data
  // Deleted tasks carry a deleted_at and are left out by the query. The one hidden by the search
  // must still be there.
  await expect.poll(left).toEqual([{ title: 'Order tiles' }])
})
