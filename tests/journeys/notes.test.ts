/*
 * Drives the page editor in a browser and checks it against rows read straight from the database.
 * Each test signs up its own people, takes a database client and a workspace id from workspaceOf,
 * and lets openNotes load the editor for that workspace. Many expectations are polled, since
 * saving and syncing go on after the last key is pressed. A lost connection is played by aborting
 * requests on a route, which holds through reloads until it is lifted.
 */
import { expect, it } from 'vitest'
import { clientOf, openBrowser, type Traveller } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

/** The suite's page, not the equity product's. */
async function openNotes({ page }: Pick<Traveller, 'page'>, workspaceId: string, path = '') {
  // Init scripts run before the page's own, so the accessor is in place when the served settings
  // are assigned; the setter keeps them all but target. The property can't be defined twice on one
  // window, so call openNotes once per page.
  await page.addInitScript((id) => {
    let settings = {}
    Object.defineProperty(window, '__SHAREWICK__', {
      get: () => settings,
      set: (served) => {
        settings = { ...served, target: 'orvane' }
      },
    })
    localStorage.setItem('orvane-current-workspace-id', id)
  }, workspaceId)
  await page.goto(`${url}/jotwell${path}`)
}

/**
 * Polls until a workspace row can be read, then reads the id once more, because the poll hands
 * back no value.
 */
async function workspaceOf(traveller: Traveller) {
  const db = await clientOf(traveller)
  const first = async () => (await db.from('workspaces').select('id').limit(1)).data?.[0]?.id ?? ''
  await expect.poll(first).not.toBe('')
  return { db, workspaceId: await first() }
}

const text = ({ page }: Pick<Traveller, 'page'>) => page.getByRole('textbox', { name: 'Page text' })

it('keeps a page as it was written, through leaving, a lost connection and another window', async () => {
  const ann = await signUp('Ann Writer')
  const { db, workspaceId } = await workspaceOf(ann)
  const { page } = ann
  // As in a house's own network, where pages come without encryption.
  await page.addInitScript(() => Reflect.deleteProperty(Crypto.prototype, 'randomUUID'))
  await openNotes(ann, workspaceId)
  await page.getByRole('button', { name: 'New Page', exact: true }).click()
  await page.getByRole('textbox', { name: 'Page title' }).pressSequentially('Launch plan')
  await page.keyboard.press('Enter')
  // Typed as one would by hand: Enter inside the list starts the next item, so Sell needs no dash,
  // and the empty line ends the list. The slash command opens a menu, from which the callout is
  // then picked.
  await page.keyboard.type('# Goals\n- Ship\nSell\n\nWe **really** begin in May.\n/callout')
  await page.getByRole('option', { name: 'Callout' }).click()
  await page.keyboard.type('Ask Ben')
  // Left at once: nothing waits for a pause in typing.
  await page.getByRole('link', { name: 'Home' }).click()
  await page.getByRole('heading', { name: 'Welcome back' }).waitFor()
  const stored = async () =>
    (await db.from('pages').select('id, title, content_tiptap').eq('title', 'Launch plan'))
      .data?.[0]
  await expect
    .poll(async () => JSON.stringify((await stored())?.content_tiptap))
    .toContain('Ask Ben')
  // The whole row is kept, to show further down that merely opening the page again changes nothing
  // in it.
  const before = (await stored())!
  await page.getByRole('link', { name: 'Launch plan' }).click()
  await expect.poll(() => text(ann).locator('h1').textContent()).toBe('Goals')
  expect(await text(ann).locator('li').allTextContents()).toEqual(['Ship', 'Sell'])
  expect(await text(ann).locator('strong').textContent()).toBe('really')
  expect(await stored()).toEqual(before)

  // A second window of the same person writes in the same paragraph.
  const other = { page: await page.context().newPage() }
  await openNotes(other, workspaceId, `/${before.id}`)
  // Found by the word "begin", which stays in the paragraph through all the edits below.
  const line = (window: Pick<Traveller, 'page'>) => text(window).locator('p', { hasText: 'begin' })
  await line(other).click()
  await other.page.keyboard.press('End')
  await line(ann).click()
  await page.keyboard.press('Home')
  // One caret stands at the end and the other at the start, and both type at once. If either
  // window saved its own version over the other's, one of the two additions would be missing from
  // the merged line.
  await Promise.all([other.page.keyboard.type(' Or June.'), page.keyboard.type('Listen: ')])
  const merged = 'Listen: We really begin in May. Or June.'
  await expect.poll(() => line(ann).textContent()).toBe(merged)
  await expect.poll(() => line(other).textContent()).toBe(merged)
  await other.page.close()

  // Without a connection the text stays, and goes out when there is one again.
  await page.route('**/rpc/save_page_document', (route) => route.abort())
  await page.keyboard.type('dear all, ')
  await page.getByRole('button', { name: 'Not saved. Try again' }).waitFor()
  // The route still aborts saves, so the words can't have come back from the server through that
  // call; the browser must have kept them.
  await page.reload()
  await expect.poll(() => line(ann).textContent()).toContain('dear all, ')
  // Nobody presses the button: once the route is lifted, the kept words have to reach the row by
  // themselves.
  await page.unroute('**/rpc/save_page_document')
  await expect
    .poll(async () => JSON.stringify((await stored())?.content_tiptap))
    .toContain('dear all, ')

  // Its page is deleted for good meanwhile: the words can go on elsewhere.
  await page.route('**/rpc/save_page_document', (route) => route.abort())
  await line(ann).click()
  await page.keyboard.press('Home')
  await page.keyboard.type('and the tiles ')
  await page.getByRole('button', { name: 'Not saved. Try again' }).waitFor()
  // Selecting the deleted rows tells a real deletion from one that matched nothing, which would
  // give an empty list without an error.
  expect((await db.from('pages').delete().eq('id', before.id).select('id')).data).toHaveLength(1)
  // Lifted only after the deletion, so that the words are still unsaved when their page is gone.
  await page.unroute('**/rpc/save_page_document')
  await page.reload()
  await page.getByRole('button', { name: '1 unsaved text' }).click()
  await page.getByRole('button', { name: 'Save as a new page' }).click()
  await expect.poll(() => line(ann).textContent()).toContain('and the tiles ')
  await page.getByRole('button', { name: '1 unsaved text' }).waitFor({ state: 'detached' })
})

it('hides a private page and what lies below it from a colleague', async () => {
  const [ann, ben] = [await signUp('Ann Private'), await signUp('Ben Curious')]
  const { db, workspaceId } = await workspaceOf(ann)
  // Ben becomes an editor of the same workspace, so what he is refused below is due to the page
  // being private and not to his being a stranger.
  const { data: token } = await db
    .from('workspace_invitations')
    .insert({ workspace_id: workspaceId, email: ben.email, role: 'editor' })
    .select('token')
    .single()
  const theirs = await clientOf(ben)
  await theirs.rpc('accept_workspace_invitation', { p_token: token!.token })

  await openNotes(ann, workspaceId)
  const { page } = ann
  const tree = page.getByRole('navigation', { name: 'Sections' })
  const title = page.getByRole('textbox', { name: 'Page title' })
  await tree.getByText('Private', { exact: true }).hover()
  await page.getByRole('button', { name: 'New private page' }).click()
  await title.fill('Salary talk')
  await tree.getByRole('link', { name: 'Salary talk' }).hover()
  await tree.getByRole('button', { name: 'New page below Salary talk' }).click()
  // The new page has to be open before its title is filled; any sooner, the text would land in the
  // title of Salary talk.
  await expect.poll(() => title.inputValue()).toBe('Untitled')
  await title.fill('My number')
  await page.getByText('Saved', { exact: true }).waitFor()
  // The last part of the path is the id of the lower page, which Ben then tries by its address.
  const secret = new URL(page.url()).pathname.split('/').at(-1)!

  await openNotes(ben, workspaceId, `/${secret}`)
  await ben.page.getByText('This page isn’t here').waitFor()
  expect(await ben.page.getByText(/Salary talk|My number/).count()).toBe(0)
  // No filter is set, so the empty list shows that the database withholds both rows, whatever the
  // interface does.
  expect((await theirs.from('pages').select('id')).data).toEqual([])

  // Moved to the workspace, both can be found.
  await tree.getByRole('link', { name: 'Salary talk' }).hover()
  // Just the upper page is moved. Ben's window still stands at the address of the lower one and
  // isn't reloaded, yet has to show it.
  await tree.getByRole('button', { name: 'Actions for Salary talk' }).click()
  await page.getByRole('menuitem', { name: 'Move to workspace' }).click()
  await ben.page.getByRole('link', { name: 'Salary talk' }).first().waitFor()
  await expect
    .poll(() => ben.page.getByRole('textbox', { name: 'Page title' }).inputValue())
    .toBe('My number')
})

it('keeps a title that was typed right before the window went away', async () => {
  const ann = await signUp('Ann Hasty')
  const { db, workspaceId } = await workspaceOf(ann)
  const { page } = ann
  await openNotes(ann, workspaceId)
  await page.getByRole('button', { name: 'New Page', exact: true }).click()
  const title = page.getByRole('textbox', { name: 'Page title' })
  await title.fill('Offer')
  await page.getByText('Saved', { exact: true }).waitFor()
  const address = page.url()
  // The request itself is lost with the window.
  await page.route('**/rest/v1/pages*', (route) =>
    route.request().method() === 'PATCH' ? route.abort() : route.continue(),
  )
  // No wait follows: the window leaves while the change is at most on its way, and a PATCH that
  // does go out is aborted.
  await title.pressSequentially(' to Halden')
  await page.goto(`${url}/rest/v1/`)
  await page.unroute('**/rest/v1/pages*')
  // The row still says Offer at this point, so the longer title has to come from what the browser
  // kept, and then reach the database too.
  await page.goto(address)
  const stored = async () =>
    (await db.from('pages').select('title')).data?.map((each) => each.title)
  await expect.poll(stored).toContain('Offer to Halden')
  await expect.poll(() => title.inputValue()).toBe('Offer to Halden')
})

it('reaches the last of thousands of pages, and keeps the row that somebody works with', async () => {
  const ann = await signUp('Ann Plenty')
  const { db, workspaceId } = await workspaceOf(ann)
  const rows = Array.from({ length: 2000 }, (_, position) => ({
    workspace_id: workspaceId,
    title: `Minutes ${position + 1}`,
    position,
  }))
  expect((await db.from('pages').insert(rows)).error).toBe(null)
  await openNotes(ann, workspaceId)
  const { page } = ann
  const tree = page.getByRole('navigation', { name: 'Sections' })
  // Without an exact match, Minutes 1 would also find Minutes 10, Minutes 100 and so on.
  const link = (number: number) =>
    tree.getByRole('link', { name: `Minutes ${number}`, exact: true })
  // The focus is what must outlast the scrolling; the hover puts the mouse over the tree, so that
  // the wheel scrolls it.
  await link(1).focus()
  await link(1).hover()
  const last = link(2000)
  // Scrolls again at each try, since one turn of the wheel may not reach the end.
  await expect
    .poll(async () => {
      await page.mouse.wheel(0, 100_000)
      return last.count()
    })
    .toBe(1)
  // Of 2,000 rows fewer than 200 are in the document, so the tree draws just a part of them.
  expect(await tree.getByRole('link').count()).toBeLessThan(200)
  // Scrolled away, it still has the focus.
  await page.keyboard.press('Enter')
  const title = page.getByRole('textbox', { name: 'Page title' })
  await expect.poll(() => title.inputValue()).toBe('Minutes 1')
  await last.click()
  await expect.poll(() => title.inputValue()).toBe('Minutes 2000')
})
