import { expect, it } from 'vitest'
import { clientOf, openAs, openBrowser } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

it('adds a deal, looks at it and moves it on by keyboard alone', async () => {
  const ann = await signUp('Ann Typist')
  const { page } = ann
  const { keyboard } = page
  await openAs(ann, 'orvane')
  await page.goto(`${url}/dealwright/pipeline`)
  await page.getByText('No deals yet').waitFor()

  await keyboard.press('n')
  await expect.poll(() => page.getByLabel('Title').evaluate(isFocused)).toBe(true)
  await keyboard.type('Roof')
  await keyboard.press('Tab')
  await keyboard.type('12,5')
  await keyboard.press('Enter')
  const pane = page.getByRole('complementary', { name: 'Roof' })
  await expect.poll(() => pane.evaluate(isFocused)).toBe(true)
  await keyboard.press('Escape')
  await pane.waitFor({ state: 'detached' })

  const card = page.getByRole('region', { name: 'Pipeline' }).getByRole('button', { name: /^Roof/ })
  for (let stop = 0; stop < 60 && !(await card.evaluate(isFocused)); stop += 1) {
    await keyboard.press('Tab')
  }
  await keyboard.press('Enter')
  await expect.poll(() => pane.evaluate(isFocused)).toBe(true)
  await keyboard.press('Escape')
  await expect.poll(() => card.evaluate(isFocused)).toBe(true)
  await keyboard.press('Control+ArrowRight')

  const db = await clientOf(ann)
  const stored = async () =>
    (await db.from('dealwright_deals').select('title, value, dealwright_stages (name)')).data
  await expect
    .poll(stored)
    .toEqual([{ title: 'Roof', value: 12.5, dealwright_stages: { name: 'Qualified' } }])
  // It keeps the focus, for whoever moves it on.
  await expect.poll(() => card.evaluate(isFocused)).toBe(true)
})

const isFocused = (element: Element) => element === document.activeElement
