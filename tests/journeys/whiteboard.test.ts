import { readFile } from 'node:fs/promises'
import type { Page } from 'playwright'
import { expect, it } from 'vitest'
import { bringTogether, openAs, openBrowser } from '../ground/journey.ts'

const { url, arrive, signUp } = openBrowser()

const noteOn = (page: Page, text: string) =>
  page.locator('[data-stage-element]').filter({ hasText: text })
const placeOf = async (page: Page, text: string) => {
  const { x, y, width, height } = (await noteOn(page, text).boundingBox())!
  return { x: Math.round(x + width / 2), y: Math.round(y + height / 2) }
}

async function writeNote(page: Page, text: string, at: { x: number; y: number }) {
  await page.keyboard.press('n')
  await page.mouse.click(at.x, at.y)
  await page.locator('[data-stage-element]').getByRole('textbox').waitFor()
  await page.keyboard.type(text)
  await page.keyboard.press('Escape')
  await page.keyboard.press('Escape')
  await noteOn(page, text).waitFor()
}

async function drag(page: Page, text: string, dx: number, dy: number) {
  const { x, y } = await placeOf(page, text)
  await page.mouse.move(x, y)
  await page.mouse.down()
  await page.mouse.move(x + dx / 2, y + dy / 2)
  // Held, the element goes where the pointer goes, not where others stand.
  await page.keyboard.down('Control')
  await page.mouse.move(x + dx, y + dy)
  await page.mouse.up()
  await page.keyboard.up('Control')
  await page.keyboard.press('Escape')
}

/** How much of two pictures of one size differs, from 0 to 1. */
const difference = (page: Page, pictures: string[]) =>
  page.evaluate(async (addresses) => {
    const [one, other] = await Promise.all(
      addresses.map(async (address) => {
        const image = new Image()
        image.src = address
        await image.decode()
        const canvas = document.createElement('canvas')
        canvas.width = image.naturalWidth
        canvas.height = image.naturalHeight
        const pen = canvas.getContext('2d')!
        pen.drawImage(image, 0, 0)
        return pen.getImageData(0, 0, canvas.width, canvas.height)
      }),
    )
    if (one!.width !== other!.width || one!.height !== other!.height) return 1
    let count = 0
    for (let i = 0; i < one!.data.length; i += 4) {
      const isOther = [0, 1, 2].some((k) => Math.abs(one!.data[i + k]! - other!.data[i + k]!) > 60)
      if (isOther) count++
    }
    return (4 * count) / one!.data.length
  }, pictures)

it('lets two people think on one board, one of them without a connection, and takes it elsewhere as it is', async () => {
  const [ann, ben] = [await signUp('Ann Board'), await signUp('Ben Board')]
  const { workspace_id } = await bringTogether(ann, ben)
  for (const traveller of [ann, ben]) {
    await openAs(traveller, 'orvane')
    await traveller.page.evaluate(
      (id) => localStorage.setItem('orvane-current-workspace-id', id),
      workspace_id,
    )
  }
  await ann.page.goto(`${url}/slatewell`)
  await ann.page.getByRole('button', { name: 'New board' }).first().click()
  await ann.page.getByRole('button', { name: /Blank board/ }).click()
  await ann.page.locator('[data-stage]').waitFor()
  await writeNote(ann.page, 'Ideas for the fair', { x: 500, y: 300 })
  await writeNote(ann.page, '日本語のメモ', { x: 760, y: 300 })
  await ben.page.goto(ann.page.url())
  await noteOn(ben.page, '日本語のメモ').waitFor()
  await writeNote(ben.page, 'فكرة جديدة', { x: 820, y: 740 })
  await noteOn(ann.page, 'فكرة جديدة').waitFor()

  // One moves what the other one writes in.
  const context = ann.page.context()
  await context.setOffline(true)
  await drag(ann.page, 'Ideas for the fair', -40, 60)
  await noteOn(ben.page, 'Ideas for the fair').dblclick()
  await ben.page.keyboard.press('End')
  await ben.page.keyboard.type(' in May')
  await ben.page.keyboard.press('Escape')
  await context.setOffline(false)
  const between = async (page: Page) => {
    const [from, to] = [await placeOf(page, 'in May'), await placeOf(page, '日本語')]
    return { x: to.x - from.x, y: to.y - from.y }
  }
  await noteOn(ann.page, 'Ideas for the fair in May').waitFor()
  await expect.poll(() => between(ann.page)).toEqual({ x: 300, y: -60 })
  await expect.poll(() => between(ben.page)).toEqual({ x: 300, y: -60 })

  // Everybody takes back what they did themselves.
  await ann.page.keyboard.press('Control+z')
  await expect.poll(() => between(ben.page)).toEqual({ x: 260, y: 0 })
  await noteOn(ben.page, 'Ideas for the fair in May').waitFor()

  // The picture is what stands on the screen, but for the pointers of others.
  const { page } = ann
  await ben.page.mouse.move(1250, 600)
  await page.getByRole('button', { name: 'Board Settings' }).click()
  await page.getByRole('switch', { name: 'Grid' }).click()
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'More', exact: true }).click()
  const download = page.waitForEvent('download')
  await page.getByRole('menuitem', { name: 'Export as SVG' }).click()
  const svg = await readFile(await (await download).path(), 'utf8')
  const [width, height] = [/ width="([\d.]+)/, / height="([\d.]+)/].map((size) =>
    Math.round(Number(size.exec(svg)![1])),
  ) as [number, number]
  const first = await placeOf(page, 'in May')
  const shot = await page.screenshot({
    clip: { x: first.x - 130, y: first.y - 110, width, height },
  })
  const ground = await page
    .locator('[data-stage]')
    .evaluate((stage) => getComputedStyle(stage).backgroundColor)
  const filled = svg.replace(/<svg /, `<svg style="background:${ground}" `)
  const pictures = [
    `data:image/png;base64,${shot.toString('base64')}`,
    `data:image/svg+xml;base64,${Buffer.from(filled).toString('base64')}`,
  ]
  expect(await difference(page, pictures)).toBeLessThan(0.002)

  await page.getByRole('button', { name: 'Share' }).click()
  await page.getByRole('switch', { name: 'Public access' }).click()
  const link = page.getByRole('textbox', { name: 'Public link' })
  await expect.poll(() => link.inputValue()).toContain('/board/')
  const path = new URL(await link.inputValue()).pathname
  const guest = await arrive('Guest', path, { width: 390, height: 780 })
  for (const text of ['Ideas for the fair in May', '日本語のメモ', 'فكرة جديدة']) {
    await noteOn(guest.page, text).waitFor()
  }
})
