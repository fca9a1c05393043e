import { execFile } from 'node:child_process'
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import type { Download, Page } from 'playwright'
import { expect, it } from 'vitest'
import { installPackage } from '../ground/debianPackage.ts'
import { bringTogether, openAs, openBrowser } from '../ground/journey.ts'

const { url, arrive, signUp } = openBrowser()
const office = '/usr/bin/soffice'

const on = (page: Page, text: string | RegExp) =>
  page.locator('[data-stage-element]').filter({ hasText: text })

async function drag(page: Page, text: string, dx: number, dy: number) {
  const { x, y, width, height } = (await on(page, text).boundingBox())!
  const [fromX, fromY] = [x + width / 2, y + height / 2]
  await page.mouse.move(fromX, fromY)
  await page.mouse.down()
  await page.keyboard.down('Control')
  await page.mouse.move(fromX + dx, fromY + dy, { steps: 4 })
  await page.mouse.up()
  await page.keyboard.up('Control')
  await page.keyboard.press('Escape')
}

async function rewrite(page: Page, text: string, next: string) {
  await on(page, text).dblclick()
  await on(page, text).getByRole('textbox').waitFor()
  await page.keyboard.press('Control+a')
  await page.keyboard.type(next)
  await page.keyboard.press('Escape')
  await page.keyboard.press('Escape')
  await on(page, next).waitFor()
}

/** A presentation as another program opens it. */
async function openedElsewhere(file: Download): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'slides-'))
  try {
    const path = join(folder, 'deck.pptx')
    await file.saveAs(path)
    const profile = `-env:UserInstallation=file://${folder}/profile`
    const wanted = ['--headless', '--convert-to', 'fodp', '--outdir', folder, path]
    await promisify(execFile)(office, [profile, ...wanted])
    return await readFile(join(folder, 'deck.fodp'), 'utf8')
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}

it('lets two people make slides, one of them without a connection, and shows them to others', async () => {
  installPackage('libreoffice-impress', office)
  const [ann, ben] = [await signUp('Ann Slides'), await signUp('Ben Slides')]
  const { workspace_id } = await bringTogether(ann, ben)
  for (const traveller of [ann, ben]) {
    await openAs(traveller, 'orvane')
    await traveller.page.evaluate(
      (id) => localStorage.setItem('orvane-current-workspace-id', id),
      workspace_id,
    )
  }
  const { page } = ann
  await page.goto(`${url}/deckora`)
  await page.getByRole('button', { name: 'New presentation' }).first().click()
  await page.getByRole('button', { name: /^Quarterly Report/ }).click()
  await on(page, 'Quarterly report').waitFor()
  await ben.page.goto(page.url())
  await on(ben.page, 'Quarterly report').waitFor()

  // They see where the other points, and go along to other slides.
  const follow = page.getByTitle('Follow Ben Slides')
  await expect
    .poll(async () => {
      await ben.page.mouse.move(600 + 100 * Math.random(), 400)
      return follow.count()
    })
    .toBe(1)
  await follow.click()
  // What is being written as the slide changes stays on its own.
  await on(page, 'Quarterly report').dblclick()
  await on(page, 'Quarterly report').getByRole('textbox').waitFor()
  await page.keyboard.press('End')
  await page.keyboard.type(' 2027')
  await ben.page.keyboard.press('PageDown')
  await on(page, 'The quarter at a glance').waitFor()
  await ben.page.keyboard.press('PageUp')
  for (const one of [page, ben.page]) await on(one, 'Quarterly report 2027').waitFor()
  await page.getByRole('button', { name: 'Stop following' }).click()

  // One moves the text that the other writes.
  const placeOf = async (where: Page, text: string) => {
    const { x, y } = (await on(where, text).boundingBox())!
    return [Math.round(x), Math.round(y)]
  }
  const before = await placeOf(ben.page, 'Quarterly report')
  await page.context().setOffline(true)
  await drag(page, 'Quarterly report', 60, -40)
  await rewrite(page, 'Quarter, year and team', 'Spring, by Ann')
  await rewrite(ben.page, 'Quarterly report', 'We grew')
  await page.context().setOffline(false)
  const after = [before[0]! + 60, before[1]! - 40]
  const isNear = async (where: Page, [x, y]: number[]) => {
    const [nowX, nowY] = await placeOf(where, 'We grew')
    return Math.abs(nowX! - x!) < 3 && Math.abs(nowY! - y!) < 3
  }
  for (const one of [page, ben.page]) {
    await on(one, 'We grew').waitFor()
    await on(one, 'Spring, by Ann').waitFor()
    await expect.poll(() => isNear(one, after)).toBe(true)
  }

  // Each takes back what they did themselves.
  await page.keyboard.press('Control+z')
  await on(ben.page, 'Quarter, year and team').waitFor()
  await page.keyboard.press('Control+z')
  await expect.poll(() => isNear(ben.page, before)).toBe(true)
  await on(page, 'We grew').waitFor()

  // Cells are written one after the other.
  await page.getByRole('button', { name: 'Go to slide 5' }).click()
  await page.locator('[data-stage-element] td').filter({ hasText: '21' }).dblclick()
  await page.keyboard.press('Control+a')
  await page.keyboard.type('22 of us')
  await page.keyboard.press('Tab')
  await page.keyboard.press('Control+a')
  await page.keyboard.type('27 of us')
  await page.keyboard.press('Escape')
  await on(page, '22 of us').filter({ hasText: '27 of us' }).waitFor()
  await page.getByRole('button', { name: 'Go to slide 1' }).click()

  // Another program finds texts, cells and the figures of charts, not pictures of them.
  await page.getByRole('button', { name: 'More', exact: true }).click()
  const download = page.waitForEvent('download')
  await page.getByRole('menuitem', { name: 'Download as PowerPoint' }).click()
  const opened = await openedElsewhere(await download)
  for (const text of ['We grew', 'Needs work', 'Next quarter', '27 of us', 'office:value="431"']) {
    expect(opened).toContain(text)
  }

  await page.getByRole('button', { name: 'Share' }).click()
  await page.getByRole('button', { name: 'Create public link' }).click()
  const link = page.getByRole('textbox', { name: /link/i }).first()
  await expect.poll(() => link.inputValue()).toContain('/deck/')
  const path = new URL(await link.inputValue()).pathname
  const guest = await arrive('Guest', path, { width: 390, height: 780 })
  await guest.page.getByText('We grew').first().waitFor()
  await guest.page.keyboard.press('ArrowRight')
  await guest.page.getByText('The quarter at a glance').first().waitFor()

  // And the way back to all others is open.
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'All presentations' }).click()
  await page.getByRole('button', { name: 'More for Quarterly Report' }).waitFor()
})
