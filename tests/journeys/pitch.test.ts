import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { expect, it } from 'vitest'
import { openBrowser } from '../ground/journey.ts'

const { arrive } = openBrowser()
const deck = pathToFileURL(join(import.meta.dirname, '../../pitch/index.html')).href

it('presents itself from a local file, without a network, by keyboard', async () => {
  const { page } = await arrive('Investor', '/auth', { width: 1100, height: 700 })
  await page.route(/^https?:/, (route) => route.abort())
  await page.goto(deck)
  const chapters = page.getByRole('navigation', { name: 'Deck navigation' }).getByRole('button')
  expect(await chapters.count()).toBe(17)
  const current = () => page.locator('.chapter-list [aria-current=true]').innerText()
  await expect.poll(current).toContain('Intro')

  /** Whether the slide's panel lies whole between the top bar and the window's edge. */
  const fits = (id: string) =>
    page.locator(`#${id} .slide-shell`).evaluate((shell) => {
      const { top, bottom, right } = shell.getBoundingClientRect()
      return top >= 80 && bottom <= innerHeight && right <= innerWidth
    })
  await expect.poll(() => fits('hero')).toBe(true)
  await page.keyboard.press('ArrowDown')
  await expect.poll(current).toContain('Problem')
  await expect.poll(() => fits('problem')).toBe(true)
  await page.keyboard.press('End')
  await expect.poll(current).toContain('Close')

  const appendix = page.getByRole('button', { name: 'Open appendix' })
  await appendix.click()
  await page.getByRole('heading', { name: 'Diligence readiness' }).waitFor()
  await page.keyboard.press('Home')
  await page.keyboard.press('Escape')
  await page.getByRole('heading', { name: 'Diligence readiness' }).waitFor({ state: 'hidden' })
  await expect.poll(current).toContain('Close')

  await page.getByRole('button', { name: 'Download deck' }).click()
  const paper = page.getByRole('link', { name: /High-definition PDF/ })
  const address = await paper.evaluate((link: HTMLAnchorElement) => link.href)
  const file = await readFile(new URL(address))
  expect(file.subarray(0, 5).toString()).toBe('%PDF-')
})

it('opens a video where it can, and gives the focus back', async () => {
  const { page } = await arrive('Investor')
  await page.route(/^https?:/, (route) => route.abort())
  // A video's button comes with its video: this one stands for them.
  const folder = await mkdtemp(join(tmpdir(), 'deck-'))
  const copy = join(folder, 'index.html')
  const button = '<button data-youtube-id="a/b" data-video-title="Sharewick — Intro">Intro</button>'
  const written = await readFile(new URL(deck), 'utf8')
  await writeFile(
    copy,
    written
      .replace('<head>', `<head><base href="${deck}">`)
      .replace('<p class="trust">', `$&${button}`),
  )
  await page.goto(pathToFileURL(copy).href)
  const intro = page.getByRole('button', { name: 'Intro', exact: true })
  await intro.click()
  const link = page.getByRole('link', { name: 'Watch Sharewick — Intro on YouTube' })
  expect(await link.getAttribute('href')).toMatch(/\/watch\?v=a%2Fb$/)
  await page.keyboard.press('Escape')
  await expect.poll(() => intro.evaluate((button) => button === document.activeElement)).toBe(true)
  await expect.poll(() => link.count()).toBe(0)
  await rm(folder, { recursive: true })
})
