/*
 * Plays one long session on a shared board: two browsers write, resize, group and undo, one of
 * them loses its connection for a while, and the result is exported, joined by an arrow and opened
 * through a public link. The helpers find elements by their text and act through mouse and
 * keyboard, while the database client adds notes in bulk and checks what was stored. The stages
 * build on each other: positions, counts and the undo history come from the steps before, so a
 * step added or removed changes the numbers expected further down.
 */
import { randomUUID } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import type { Page } from 'playwright'
import { expect, it } from 'vitest'
import { bringTogether, openAs, openBrowser, type Traveller } from '../ground/journey.ts'

const { url, arrive, signUp } = openBrowser()

/**
 * A string matches any part of the text, so "Ideas" still finds the note when it reads "Our Ideas
 * for the fair in May". Measuring and clicking need exactly one match, or Playwright throws; a
 * second note with the same words would break them.
 */
const noteOn = (page: Page, text: string | RegExp) =>
  page.locator('[data-stage-element]').filter({ hasText: text })
const placeOf = async (page: Page, text: string) => {
  const { x, y, width, height } = (await noteOn(page, text).boundingBox())!
  return { x: Math.round(x + width / 2), y: Math.round(y + height / 2) }
}

async function writeNote(page: Page, text: string, at: { x: number; y: number }) {
  await page.keyboard.press('n')
  await page.mouse.click(at.x, at.y)
  // Letters typed before the text box is there would go to the board, which takes single keys such
  // as n as commands.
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
  // Control is let go after the mouse button, so that the drop lands on the exact pixel too. The
  // distances checked later count on that.
  await page.keyboard.up('Control')
  await page.keyboard.press('Escape')
}

/**
 * A picture in a data address needs no request and leaves the canvas readable, so compare may call
 * getImageData on it.
 */
const pngOf = (file: Buffer) => `data:image/png;base64,${file.toString('base64')}`

/** The share of pixels that differ between two pictures of one size, and how much of each is dark. */
const compare = (page: Page, pictures: string[]) =>
  page.evaluate(async (addresses) => {
    const read = async (address: string) => {
      const image = new Image()
      image.src = address
      // Drawing an image that is not decoded yet would leave the canvas empty.
      await image.decode()
      const canvas = document.createElement('canvas')
      canvas.width = image.naturalWidth
      canvas.height = image.naturalHeight
      const pen = canvas.getContext('2d')!
      pen.drawImage(image, 0, 0)
      return pen.getImageData(0, 0, canvas.width, canvas.height).data
    }
    const [one, other] = await Promise.all([read(addresses[0]!), read(addresses[1]!)])
    // The data holds four bytes for each pixel, so the loop steps by four and the count is
    // multiplied by four. With 100 pixels there are 400 bytes, and 25 hits give 4 * 25 / 400 =
    // 0.25.
    const share = (data: typeof one, isMeant: (at: number) => boolean) => {
      let count = 0
      for (let i = 0; i < data.length; i += 4) if (isMeant(i)) count++
      return (4 * count) / data.length
    }
    // One colour channel that is off by more than 60 of 255 is enough; smaller shifts, as at the
    // smoothed edges of letters, do not count. Pictures with unequal amounts of data cannot be
    // paired pixel by pixel and count as wholly different.
    const isOther = (i: number) => [0, 1, 2].some((k) => Math.abs(one[i + k]! - other[i + k]!) > 60)
    return {
      different: one.length === other.length ? share(one, isOther) : 1,
      dark: [one, other].map((data) =>
        share(data, (i) => data[i]! + data[i + 1]! + data[i + 2]! < 200),
      ),
    }
  }, pictures)

it('lets twenty people think on one board, one of them without a connection, and takes it elsewhere as it is', async () => {
  const [ann, ben] = [await signUp('Ann Board'), await signUp('Ben Board')]
  const { workspace_id, theirs } = await bringTogether(ann, ben)
  for (const traveller of [ann, ben]) {
    await openAs(traveller, 'orvane')
    // Points both browsers at the workspace they share before the board is made and opened.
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

  // Whoever pulls a corner moves that corner alone, and gets the size back as it was.
  const boxOf = async () => (await noteOn(ann.page, 'Ideas for the fair').boundingBox())!
  const before = await boxOf()
  const corner = { x: before.x + before.width, y: before.y + before.height }
  await ann.page.mouse.click(before.x + 20, before.y + 20)
  await ann.page.mouse.move(corner.x, corner.y)
  await ann.page.mouse.down()
  await ann.page.keyboard.down('Control')
  await ann.page.mouse.move(corner.x + 30, corner.y + 20, { steps: 4 })
  // The position is kept from before: growing by 30 and 20 must leave the upper left corner where
  // it was.
  const pulled = { ...before, width: before.width + 30, height: before.height + 20 }
  await expect.poll(boxOf).toEqual(pulled)
  await ann.page.mouse.up()
  await ann.page.keyboard.up('Control')
  await ann.page.keyboard.press('Control+z')
  await expect.poll(boxOf).toEqual(before)
  // The keys know what is selected at this moment.
  await ann.page.keyboard.press('Control+a')
  await ann.page.keyboard.press('Control+g')
  // Asks the database instead of the screen. A failed query has null as its data, which equals
  // neither the three grouped notes nor the empty list expected after the undo.
  const grouped = async () =>
    (await theirs.from('slatewell_elements').select('group_id').not('group_id', 'is', null)).data
  await expect.poll(async () => (await grouped())?.length).toBe(3)
  await ann.page.keyboard.press('Control+z')
  await expect.poll(grouped).toEqual([])
  await ann.page.keyboard.press('Escape')

  // Two write in one text, which one of them has moved, while eighteen others put up notes.
  const context = ann.page.context()
  // Only Ann's browser goes offline. Her move and her words wait there while Ben and the eighteen
  // notes reach the server.
  await context.setOffline(true)
  await drag(ann.page, 'Ideas for the fair', -40, 60)
  const writeIn = async ({ page }: Traveller, key: string, text: string) => {
    await noteOn(page, 'Ideas for the fair').dblclick()
    await page.keyboard.press(key)
    await page.keyboard.type(text)
    await page.keyboard.press('Escape')
  }
  // One writes at the start and the other at the end, so the merged text shows at once whether
  // either of them was lost.
  await writeIn(ann, 'Home', 'Our ')
  await writeIn(ben, 'End', ' in May')
  const board_id = new URL(ann.page.url()).pathname.split('/').at(-1)!
  const written = await Promise.all(
    Array.from({ length: 18 }, (_, i) => {
      // Two rows of nine, 50 apart and 45 wide, so no note covers another: number 10 stands at x =
      // 140 + 50 * 1 = 190 and y = 590.
      const box = { x: 140 + 50 * (i % 9), y: i < 9 ? 545 : 590, width: 45, height: 35 }
      const style = { fill: '#dbeafe', fontSize: 11 }
      const note = { id: randomUUID(), board_id, type: 'rectangle', ...box, style, z_index: i }
      return theirs.from('slatewell_elements').insert({ ...note, content: { text: `n${i}` } })
    }),
  )
  // The client returns errors instead of throwing them, so they are gathered here; an insert that
  // went well adds nothing to the list.
  expect(written.flatMap(({ error }) => error ?? [])).toEqual([])
  await context.setOffline(false)
  const between = async (page: Page) => {
    const [from, to] = [await placeOf(page, 'Ideas'), await placeOf(page, '日本語')]
    return { x: to.x - from.x, y: to.y - from.y }
  }
  for (const { page } of [ann, ben]) {
    await noteOn(page, 'Our Ideas for the fair in May').waitFor()
    // The middles were 260 and 0 apart. Ann's drag by -40 and 60 makes that 260 + 40 = 300 and 0 -
    // 60 = -60, and Ben must see it too.
    await expect.poll(() => between(page)).toEqual({ x: 300, y: -60 })
    // Three notes written by hand and eighteen inserted.
    await expect.poll(() => page.locator('[data-stage-element]').count()).toBe(21)
  }

  // Everybody takes back what they did themselves, and nothing that somebody else wrote in since.
  await ann.page.keyboard.press('Control+z')
  await ann.page.getByText('Somebody changed this since').waitFor()
  // The first press met the text, which Ben had changed since, and was turned down. This one
  // reaches the move before it: the notes are 260 and 0 apart again, and the words of both stay.
  await ann.page.keyboard.press('Control+z')
  await expect.poll(() => between(ben.page)).toEqual({ x: 260, y: 0 })
  await noteOn(ben.page, 'Our Ideas for the fair in May').waitFor()

  // The picture is what stands on the screen, but for the pointers of others.
  const { page } = ann
  const buffer = await page.screenshot({ clip: { x: 8, y: 8, width: 90, height: 60 } })
  const picture = { name: 'logo.png', mimeType: 'image/png', buffer }
  await page.locator('input[type=file][accept="image/*"]').setInputFiles(picture)
  await page.locator('[data-stage-element] img').waitFor()
  await page.keyboard.press('Escape')
  await ben.page.mouse.move(1250, 600)
  await page.getByRole('button', { name: 'Board Settings' }).click()
  await page.getByRole('switch', { name: 'Grid' }).click()
  await page.keyboard.press('Escape')
  const exported = async (name: string) => {
    await page.getByRole('button', { name: 'More', exact: true }).click()
    // The wait begins before the click and is awaited after it, or a quick download would go by
    // unseen.
    const download = page.waitForEvent('download')
    await page.getByRole('menuitem', { name }).click()
    return readFile(await (await download).path())
  }
  const png = await exported('Export as PNG')
  const svg = (await exported('Export as SVG')).toString()
  // The blank before each name keeps stroke-width from matching, and exec takes the first hit in
  // the file. Whole numbers are needed for cutting the same area from both screenshots.
  const [width, height] = [/ width="([\d.]+)/, / height="([\d.]+)/].map((size) =>
    Math.round(Number(size.exec(svg)![1])),
  ) as [number, number]
  const first = await placeOf(page, 'in May')
  // The cut has to start where the exported picture starts, which is tied to the middle of the
  // first note: with that at 500, 300 it would begin at 370, 190. Moving the note within the
  // export breaks the comparison.
  const onScreen = await page.screenshot({
    clip: { x: first.x - 130, y: first.y - 110, width, height },
  })
  // The stage's own colour is laid behind the SVG, so that what the export leaves transparent does
  // not count as a difference.
  const ground = await page
    .locator('[data-stage]')
    .evaluate((stage) => getComputedStyle(stage).backgroundColor)
  // An SVG shown as an image on a bare page cannot load anything from outside, so fonts and
  // pictures must be inside the file to appear.
  const elsewhere = await ben.page.context().newPage()
  const source = `data:image/svg+xml;base64,${Buffer.from(svg).toString('base64')}`
  await elsewhere.setContent(
    `<body style="margin: 0; background: ${ground}"><img src="${source}"></body>`,
  )
  const shown = await elsewhere.screenshot({ clip: { x: 0, y: 0, width, height } })
  expect((await compare(page, [onScreen, shown].map(pngOf))).different).toBeLessThan(0.002)
  // Twice as sharp, letters are darker; without them most of what is dark would be missing.
  const { dark } = await compare(page, [onScreen, png].map(pngOf))
  expect(dark[1]! / dark[0]!).toBeGreaterThan(1)

  // An arrow is drawn from the side of a note to which the pointer went.
  const [from, to] = [await placeOf(page, 'in May'), await placeOf(page, '日本語')]
  await page.mouse.move(from.x, from.y)
  await page.mouse.move(from.x + 108, from.y, { steps: 12 })
  await page.mouse.down()
  await page.mouse.move(to.x, to.y, { steps: 8 })
  await page.mouse.up()
  const arrow = '[data-stage] path[marker-end]'
  // The two notes stand level, so the arrow's box may have no height, and Playwright would not
  // call it visible. Attached only asks that it is in Ben's page.
  await ben.page.locator(arrow).waitFor({ state: 'attached' })

  await page.getByRole('button', { name: 'Share' }).click()
  await page.getByRole('switch', { name: 'Public access' }).click()
  const link = page.getByRole('textbox', { name: 'Public link' })
  await expect.poll(() => link.inputValue()).toContain('/board/')
  const path = new URL(await link.inputValue()).pathname
  const guest = await arrive('Guest', path, { width: 390, height: 780 })
  for (const text of ['Ideas for the fair in May', '日本語のメモ', 'فكرة جديدة']) {
    await noteOn(guest.page, text).waitFor()
  }
  await guest.page.locator(arrow).waitFor({ state: 'attached' })
})
