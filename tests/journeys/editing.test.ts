import { expect, it } from 'vitest'
import { clientOf, openBrowser, type Traveller } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

const line = (text: string) => ({
  type: 'paragraph',
  ...(text && { content: [{ type: 'text', text }] }),
})

/** Opens a page of the notes app that holds these blocks. */
async function openPage(traveller: Traveller, content: object[]) {
  const { page } = traveller
  const db = await clientOf(traveller)
  const first = async () => (await db.from('workspaces').select('id').limit(1)).data?.[0]?.id ?? ''
  await expect.poll(first).not.toBe('')
  const workspace_id = await first()
  await page.addInitScript((id) => {
    let settings = {}
    Object.defineProperty(window, '__SHAREWICK__', {
      get: () => settings,
      set: (served) => {
        settings = { ...served, target: 'orvane' }
      },
    })
    localStorage.setItem('orvane-current-workspace-id', id)
  }, workspace_id)
  const { data } = await db
    .from('pages')
    .insert({ workspace_id, title: 'Plan', content_tiptap: { type: 'doc', content } as never })
    .select('id')
    .single()
  const open = () => page.goto(`${url}/jotwell/${data!.id}`)
  await open()
  const text = page.getByRole('textbox', { name: 'Page text' })
  await text.waitFor()
  return { page, text, open, lines: () => text.locator(':scope > *').allTextContents() }
}

it('moves a block by its handle, and changes it by the menu', async () => {
  const { page, text, lines } = await openPage(await signUp('Ann Mover'), [
    line('One'),
    { type: 'bulletList', content: [{ type: 'listItem', content: [line('Two'), line('more')] }] },
    line('Three'),
  ])
  await text.getByText('Two').hover()
  const handle = page.locator('[data-drag-handle]')
  await handle.hover()
  await page.mouse.down()
  const end = (await text.getByText('Three').boundingBox())!
  await page.mouse.move(end.x + 20, end.y + end.height - 3, { steps: 8 })
  await page.mouse.up()
  await expect.poll(lines).toEqual(['One', 'Three', 'Twomore'])
  // Straight up, beside the text: above the line from its upper half on.
  await text.getByText('Two').hover()
  await handle.hover()
  await page.mouse.down()
  const beside = (await handle.boundingBox())!
  const first = (await text.getByText('One').boundingBox())!
  await page.mouse.move(beside.x + 8, first.y + first.height + 2, { steps: 4 })
  await page.mouse.move(beside.x + 8, first.y + 3, { steps: 4 })
  await page.mouse.up()
  await expect.poll(lines).toEqual(['Twomore', 'One', 'Three'])
  await page.keyboard.press('Control+z')
  await expect.poll(lines).toEqual(['One', 'Three', 'Twomore'])

  await text.getByText('One').hover()
  await handle.click()
  await page.getByRole('menuitem', { name: 'Turn into' }).click()
  await page.getByRole('menuitem', { name: 'Heading 2' }).click()
  await expect.poll(() => text.locator('h2').allTextContents()).toEqual(['One'])
  await page.keyboard.press('Alt+Shift+ArrowDown')
  await expect.poll(lines).toEqual(['Three', 'One', 'Twomore'])
  await page.keyboard.press('Control+/')
  await page.getByRole('menuitem', { name: 'Duplicate' }).waitFor()
  await page.keyboard.press('Escape')
  await page.keyboard.type('!')
  await expect.poll(lines).toEqual(['Three', 'One!', 'Twomore'])
})

it('follows the keys that a person chose, also after a reload', async () => {
  const { page, text, open } = await openPage(await signUp('Ann Keys'), [line('Word')])
  await page.getByRole('link', { name: 'Settings' }).click()
  await page.getByRole('button', { name: 'Keyboard shortcuts' }).click()
  const change = page.getByRole('button', { name: 'Change the keys of Bold' })
  await change.click()
  await page.keyboard.press('Control+i')
  await page.getByText('“Italic” has these keys.').waitFor()
  await page.keyboard.press('Control+j')
  await page.getByText('Shortcut updated').waitFor()
  await open()
  await text.getByText('Word').dblclick()
  await page.keyboard.press('Control+b')
  await page.keyboard.press('Control+i')
  expect(await text.locator('strong').count()).toBe(0)
  await page.keyboard.press('Control+j')
  await expect.poll(() => text.locator('strong em, em strong').textContent()).toBe('Word')
})

it('offers to finish a sentence until it is refused or switched off', async () => {
  const traveller = await signUp('Ann Ghost')
  const asked: unknown[] = []
  let isRefused = false
  await traveller.page.route('**/functions/v1/jotwell-ai-action', async (route) => {
    asked.push(route.request().postDataJSON().text)
    await route.fulfill(
      isRefused
        ? { status: 402, json: { error: 'spend_cap_exceeded', cap: 20 } }
        : { json: { text: ' before the end of May. ' } },
    )
  })
  const { page, text, open } = await openPage(traveller, [line('')])
  const write = async (words: string) => {
    await text.locator('p').last().click()
    await page.keyboard.press('End')
    await page.keyboard.type(words)
  }
  await write('The new plan has to be ready')
  const ghost = text.locator('[data-ai-ghost]')
  await expect.poll(() => ghost.textContent()).toBe(' before the end of May.')
  await page.keyboard.press('Tab')
  await expect.poll(() => ghost.count()).toBe(0)
  expect(await text.textContent()).toBe('The new plan has to be ready before the end of May.')

  isRefused = true
  await write(' Then')
  await expect.poll(() => asked.length).toBe(2)
  await write(' we rest')
  await page.waitForTimeout(1800)
  expect(asked).toHaveLength(2)

  await page.getByRole('link', { name: 'Settings' }).click()
  const wanted = page.getByRole('switch', { name: 'Finish my sentences' })
  await wanted.click()
  await expect.poll(() => wanted.getAttribute('aria-checked')).toBe('false')
  await open()
  await write(' and celebrate')
  await page.waitForTimeout(1800)
  expect(asked).toHaveLength(2)
})
