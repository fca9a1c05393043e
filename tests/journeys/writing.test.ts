/*
 * Chooses in one app which blocks the editor offers and which shortcut makes a quote, then writes
 * a page in another app and sees both choices at work. The same page goes through the writing
 * check, where each click on a fix lowers the number of issues until none is left.
 */
import { expect, it } from 'vitest'
import { openBrowser } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

it('mends a page with a click, and offers there the blocks that its writer has chosen', async () => {
  const { page } = await signUp('Ann Lister')
  // Runs before the page's own scripts at each load. A plain value would be overwritten when the
  // page sets its settings, so a setter takes them in and puts its own target on top.
  await page.addInitScript(() => {
    let settings = {}
    Object.defineProperty(window, '__SHAREWICK__', {
      get: () => settings,
      set: (served) => {
        settings = { ...served, target: 'orvane' }
      },
    })
  })
  await page.goto(`${url}/cubera`)
  await page.getByRole('switch', { name: 'Offer Heading 2' }).click()
  await page.getByRole('button', { name: 'Settings of Quote' }).click()
  await page.getByRole('button', { name: 'Click to set a shortcut' }).click()
  await page.keyboard.press('Control+Shift+KeyG')
  await page.getByRole('button', { name: 'Remove shortcut' }).waitFor()

  await page.goto(`${url}/jotwell`)
  await page.getByRole('button', { name: 'New Page', exact: true }).click()
  await page.getByRole('textbox', { name: 'Page title' }).pressSequentially('Minutes')
  await page.keyboard.press('Enter')
  await page.keyboard.type('/heading')
  const offered = page.getByRole('option')
  await expect.poll(() => offered.count()).toBe(2)
  expect((await offered.allTextContents()).join()).not.toContain('Heading 2')
  // One Backspace for each of the eight characters typed, so that the sentence starts in an empty
  // paragraph.
  for (const _ of '/heading') await page.keyboard.press('Backspace')

  const text = page.getByRole('textbox', { name: 'Page text' })
  await page.keyboard.type('We recieve alot of mail. Priya Raman reads all of it.')
  await page.keyboard.press('Control+Shift+KeyG')
  await text.locator('blockquote').waitFor()

  await page.getByRole('button', { name: 'Check writing' }).click()
  const panel = page.getByRole('complementary', { name: 'Writing check' })
  // The words and rules of English load with the first check.
  await panel.getByText('2 issues').waitFor({ timeout: 60_000 })
  // Exactly these two words may be marked; the person's name must not be taken for a mistake.
  expect(await text.locator('.proselo-issue').allTextContents()).toEqual(['recieve', 'alot'])
  await panel.getByRole('button', { name: 'Fix “recieve”' }).click()
  await panel.getByText('1 issue', { exact: true }).waitFor()
  await panel.getByRole('button', { name: 'Fix “alot”' }).click()
  await panel.getByText('Nothing to mend').waitFor()
  await expect
    .poll(() => text.innerText())
    .toContain('We receive a lot of mail. Priya Raman reads all of it.')
})
