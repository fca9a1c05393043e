import { readFile } from 'node:fs/promises'
import { strFromU8, unzipSync } from 'fflate'
import type { Page } from 'playwright'
import { afterAll, expect, it } from 'vitest'
import { startBackend } from '../../backend/startBackend.ts'
import { openBrowser } from '../ground/journey.ts'
import { openModelServer } from '../ground/modelServer.ts'

const drawing =
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64"><path d="M8 52 28 10l10 22z" fill="#2f55b7"/></svg>'
const model = await openModelServer({ mountain: { text: JSON.stringify({ svg: drawing }) } })
const backend = await startBackend({
  data: 'memory',
  port: 0,
  page: 'dist',
  target: 'orvane',
  env: { AI_BASE_URL: model.url, AI_API_KEY: 'key', AI_MODEL: 'model' },
  log: () => {},
})
afterAll(async () => {
  await backend.close()
  model.close()
})
const { signUp, arrive } = openBrowser(backend)

/** Nothing is reached but this machine. */
const cutNetwork = (page: Page) =>
  page.route(
    ({ hostname }) => hostname !== '127.0.0.1',
    (route) => route.abort(),
  )

it('gives a page an icon of one’s own, which those with its link see, too', async () => {
  const { page } = await signUp('Ida Berg', '/jotwell')
  await cutNetwork(page)
  await page.getByRole('button', { name: 'New page' }).first().click()
  const title = page.getByRole('textbox', { name: 'Page title' })
  await title.fill('Rockets')
  await page.getByRole('button', { name: 'Add icon' }).click()
  await page.getByRole('radio', { name: 'Icons' }).click()
  await page.getByLabel('Search icons').fill('rocket')
  await page.getByRole('button', { name: 'lucide:rocket', exact: true }).click()
  const icon = page.getByRole('button', { name: 'Change icon' })
  await expect.poll(() => icon.locator('svg path').count()).toBeGreaterThan(0)

  await icon.click()
  await page.getByRole('radio', { name: 'Upload' }).click()
  const picture = { name: 'own.svg', mimeType: 'image/svg+xml', buffer: Buffer.from(drawing) }
  await page.getByRole('dialog').locator('input[type=file]').setInputFiles(picture)
  const isShown = (on: Page) =>
    on
      .getByAltText('Icon')
      .first()
      .evaluate((image: HTMLImageElement) => image.naturalWidth > 0)
  await expect.poll(() => isShown(page)).toBe(true)

  await page.getByRole('button', { name: 'Share' }).click()
  await page.getByRole('button', { name: /link/i }).first().click()
  const link = page.getByRole('textbox', { name: /link/i })
  await link.waitFor()
  const path = new URL(await link.inputValue()).pathname
  const reader = await arrive('Reader', path)
  await reader.page.getByRole('heading', { name: 'Rockets' }).waitFor()
  await expect.poll(() => isShown(reader.page)).toBe(true)
})

it('has a logo drawn, and takes along what a website needs', async () => {
  const { page } = await signUp('Noor Haddad', '/emblaro/logos')
  await cutNetwork(page)
  await page.getByRole('button', { name: 'New logo' }).first().click()
  await page.getByLabel('Name').fill('Northwind')
  await page.getByLabel('What should it show?').fill('A mountain')
  await page.getByRole('button', { name: 'Draw it' }).click()
  await page.getByRole('button', { name: 'Take Northwind along, or change it' }).click()
  await page.getByRole('menuitem', { name: 'Make it the brand logo' }).click()
  await page.getByText('Brand logo set!').waitFor()

  await page.goto(`${backend.url}/emblaro/favicon`)
  await page.getByRole('switch', { name: 'The brand logo' }).waitFor()
  const download = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Download the bundle' }).click()
  const files = unzipSync(new Uint8Array(await readFile(await (await download).path())))
  expect(Object.keys(files)).toContain('og-image-1200x630.png')

  // A website that has nothing but the bundle.
  const site = await page.context().newPage()
  await site.route('http://website.test/**', (route) => {
    const name = new URL(route.request().url()).pathname.slice(1)
    const body = `<!doctype html><head>${strFromU8(files['head-tags.html']!)}</head>`
    if (!name) return route.fulfill({ contentType: 'text/html', body })
    const file = files[name]
    return file
      ? route.fulfill({ contentType: 'image/png', body: Buffer.from(file) })
      : route.fulfill({ status: 404 })
  })
  await site.goto('http://website.test/')
  const sizes = await site.evaluate(() =>
    Promise.all(
      [...document.querySelectorAll('link')].map(async ({ href, sizes }) => {
        const image = new Image()
        image.src = href
        await image.decode()
        return `${image.naturalWidth}x${image.naturalHeight}` === sizes.value
      }),
    ),
  )
  expect(sizes).toEqual(Array(6).fill(true))

  // Other apps propose it where they have none.
  await page.goto(`${backend.url}/inkseal/branding`)
  await page.getByRole('button', { name: 'I’ll explore' }).click()
  await page.getByRole('button', { name: 'Use the logo from your other apps' }).click()
  await page.getByText('Logo uploaded').waitFor()

  // A chooser that can't be fetched takes nothing of the form along.
  await page.getByLabel('Company Name').fill('Northwind')
  await page.context().setOffline(true)
  await page.getByRole('button', { name: /^Background Color/ }).click()
  await page.getByRole('button', { name: 'Try Again' }).waitFor()
  expect(await page.getByLabel('Company Name').inputValue()).toBe('Northwind')
})

it('changes how the suite looks, and returns with one press', async () => {
  const { page } = await signUp('Tom Reyes', '/huewell/look')
  await cutNetwork(page)
  const accent = () =>
    page.evaluate(() => getComputedStyle(document.documentElement).getPropertyValue('--primary'))
  await page.getByRole('button', { name: '#15803d' }).waitFor()
  const before = await accent()
  await page.getByRole('button', { name: '#15803d' }).click()
  await expect.poll(accent).toContain('#15803d')
  // Kept, also for the first paint of the next start.
  await expect
    .poll(async () => {
      await page.reload()
      await page.getByRole('button', { name: 'Usual look' }).waitFor()
      return accent()
    })
    .toContain('#15803d')

  // What a second window changes comes on top.
  const second = await page.context().newPage()
  await second.goto(`${backend.url}/huewell/look`)
  const rose = second.getByRole('radio', { name: 'Rose' })
  await rose.waitFor()
  await page.getByRole('button', { name: '#ea580c' }).click()
  const stored = () => page.evaluate(() => localStorage.getItem('orvane-unsaved-look'))
  await expect.poll(accent).toContain('#ea580c')
  await expect.poll(stored).toBe('null')
  await rose.click()
  await expect.poll(() => page.getByRole('radio', { name: 'Rose' }).isChecked()).toBe(true)
  expect(await accent()).toContain('#ea580c')

  // Its names are typed like any text, spaces included.
  await page.getByRole('button', { name: /^Branding/ }).click()
  const name = page.getByLabel('App name')
  await name.fill('')
  await name.pressSequentially('Acme Works')
  await name.blur()
  await expect.poll(() => name.inputValue()).toBe('Acme Works')

  await page.getByRole('button', { name: 'Usual look' }).click()
  await expect.poll(accent).toBe(before)
})
