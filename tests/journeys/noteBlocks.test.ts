import { expect, it } from 'vitest'
import type { RichDocument } from '../../src/lib/richText/document.ts'
import { clientOf, openBrowser } from '../ground/journey.ts'

const { url, arrive, signUp } = openBrowser()

const picture = {
  name: 'cabin.png',
  mimeType: 'image/png',
  buffer: Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAUAAAACgAQAAAABV2IgxAAAAHUlEQVR42u3BMQEAAADCoPVPbQsvoAAAAAAAAHgaGaAAAa/ZI+0AAAAASUVORK5CYII=',
    'base64',
  ),
}
const file = (name: string, mimeType: string, text: string) => ({
  name,
  mimeType,
  buffer: Buffer.from(text),
})

it('keeps a page with every kind of block, and shows it to people outside until it is revoked', async () => {
  const ann = await signUp('Ann Blocks')
  const { page } = ann
  const db = await clientOf(ann)
  await expect.poll(async () => (await db.from('workspaces').select('id')).data?.length).toBe(1)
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
  await page.getByRole('textbox', { name: 'Page title' }).pressSequentially('Offsite')
  await page.keyboard.press('Enter')

  const text = page.getByRole('textbox', { name: 'Page text' })
  const add = async (name: string) => {
    await page.keyboard.type(`/${name}`)
    await page.getByRole('option', { name, exact: true }).click()
  }
  /** On to the empty line below the block that was just filled. */
  const goOn = async () => {
    // A film or drawing above that is still loading can push the line away from under the pointer.
    const isThere = async () => {
      await text.locator(':scope > p').last().click()
      return page.evaluate(() => getSelection()?.anchorNode?.nodeName)
    }
    await expect.poll(isThere).toBe('P')
  }
  const choose = async (name: string, chosen: ReturnType<typeof file>) => {
    await add(name)
    const chooser = page.waitForEvent('filechooser')
    await page.getByRole('button', { name: 'Choose a file' }).click()
    await (await chooser).setFiles(chosen)
    await page.getByRole('button', { name: 'Choose a file' }).waitFor({ state: 'detached' })
    await goOn()
  }
  await add('Callout')
  await page.keyboard.type('Bring your passport\n')
  await add('Toggle')
  await page.keyboard.type('Packing list\nSocks\n\n')
  await add('Columns')
  await page.getByLabel('Column 1').fill('Arrive')
  await page.getByLabel('Column 2').fill('Hike')
  await goOn()
  await add('Equation')
  await page.getByLabel('LaTeX Equation').fill('E = mc^2')
  await page.keyboard.press('Enter')
  await goOn()
  await add('Diagram')
  await page.getByLabel('Diagram source').fill('flowchart LR\n  Plan --> Launch')
  await page.getByRole('button', { name: 'Done' }).click()
  await goOn()
  await choose('Video', file('tour.webm', 'video/webm', 'no real film'))
  await choose('Audio', file('call.wav', 'audio/wav', 'no real sound'))
  await choose('File', file('holders.csv', 'text/csv', 'Name,Shares\nFreya,1200\n'))
  await add('Bookmark')
  await page.getByLabel('Address').fill('example.com/map')
  await page.keyboard.press('Enter')
  await goOn()
  const chooser = page.waitForEvent('filechooser')
  await add('Picture')
  await (await chooser).setFiles(picture)
  const shown = text.getByRole('img', { name: 'cabin.png' })
  const isLoaded = () => shown.evaluate((image: HTMLImageElement) => image.naturalWidth > 0)
  await expect.poll(isLoaded).toBe(true)
  await shown.hover()
  await page
    .getByRole('toolbar', { name: 'Picture' })
    .getByRole('button', { name: 'Caption' })
    .click()
  await page.keyboard.type('By the lake')

  await page.getByRole('link', { name: 'Home' }).click()
  await page.getByRole('heading', { name: 'Welcome back' }).waitFor()
  const stored = async () =>
    (await db.from('pages').select('content_tiptap').eq('title', 'Offsite')).data?.[0]
      ?.content_tiptap as unknown as RichDocument
  await expect.poll(async () => JSON.stringify(await stored())).toContain('By the lake')
  const before = await stored()
  expect(before.content?.map(({ type }) => type).filter((type) => type !== 'paragraph')).toEqual([
    'callout',
    'toggle',
    'columns',
    'equation',
    'diagram',
    'video',
    'audio',
    'file',
    'bookmark',
    'image',
  ])

  const read = async (reader: typeof page) => {
    await reader.getByText('Bring your passport').waitFor()
    await reader.locator('.katex-display').waitFor()
    await reader.getByRole('img', { name: 'Diagram' }).getByText('Launch').waitFor()
    await reader.getByText('By the lake').waitFor()
    await reader.getByRole('button', { name: /^holders\.csv/ }).click()
    await reader.getByRole('cell', { name: 'Freya' }).waitFor()
  }
  await page.getByRole('link', { name: 'Offsite' }).click()
  await expect.poll(isLoaded).toBe(true)
  expect(await stored()).toEqual(before)
  await read(page)

  await page.getByRole('button', { name: 'Share with people outside' }).click()
  await page.getByRole('button', { name: 'Create link' }).click()
  const link = new URL(await page.getByLabel('Link', { exact: true }).inputValue())
  const phone = { width: 390, height: 844 }
  const guest = await arrive('Gus Guest', link.pathname, phone)
  await guest.page.getByRole('heading', { name: 'Offsite' }).waitFor()
  // Its preview was left open by the writer.
  await guest.page.getByRole('cell', { name: 'Freya' }).waitFor()
  await guest.page.getByRole('button', { name: /^holders\.csv/ }).click()
  await read(guest.page)
  const photo = guest.page.getByRole('img', { name: 'cabin.png' })
  await expect
    .poll(() => photo.evaluate((image: HTMLImageElement) => image.naturalWidth > 0))
    .toBe(true)
  expect(await guest.page.evaluate(() => document.body.scrollWidth)).toBe(phone.width)

  await page.getByRole('button', { name: 'Revoke' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Revoke' }).click()
  await page.getByText('Link revoked').waitFor()
  await guest.page.reload()
  await guest.page.getByText('This link doesn’t work').waitFor()
})
