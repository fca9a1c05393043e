/*
 * Follows one founder through the payout analysis of a sample company: moving the price, leaving
 * and coming back, reverting, trying other terms and exporting. It is a single chain in which each
 * amount depends on the price and terms set before it. Results are polled, since the page works
 * them out after the input.
 */
import { readFile } from 'node:fs/promises'
import { expect, it } from 'vitest'
import { openBrowser } from '../ground/journey.ts'

const { url, signUp, openSample } = openBrowser()

it('moves the price of a sale, tries other terms, and hands over what it pays', async () => {
  const founder = await signUp('Exit Planner')
  await openSample(founder, 'Series B')
  const { page } = founder
  const openWaterfall = () => page.goto(`${url}/sharewick#view=modeling/waterfall`)
  await openWaterfall()

  // At the middle of the company's range, two classes keep their preference and one converts.
  const classes = page.getByRole('grid', { name: 'Payouts by class' })
  const lineOf = (name: string) => classes.getByRole('row', { name: new RegExp(name) })
  await expect.poll(() => lineOf('Series B').textContent()).toContain('$20,800,000.00')
  await expect.poll(() => lineOf('Seed').textContent()).toContain('Converts')
  const price = page.getByRole('textbox', { name: 'Sale price' })
  // Home takes a slider to its lowest value, and the text box has to follow it to 0.
  await page.getByRole('slider', { name: 'Sale price' }).press('Home')
  await expect.poll(() => price.inputValue()).toBe('0')

  // Left at once, long before the inputs have rested: nothing is lost.
  await price.fill('10000000')
  await page.getByRole('link', { name: 'Cap table' }).click()
  await page.getByRole('heading', { name: 'Cap table' }).waitFor()
  await openWaterfall()
  await expect.poll(() => price.inputValue()).toBe('10,000,000')
  await page.getByRole('tab', { name: 'Changes' }).click()
  await page.getByText('$50,000,000').waitFor()
  await page.getByRole('button', { name: 'Revert to $50,000,000' }).click()
  await expect.poll(() => price.inputValue()).toBe('50,000,000')

  // Double the preference, for this analysis alone.
  await page.getByRole('tab', { name: 'Classes' }).click()
  await lineOf('Series B').click()
  await page.getByRole('textbox', { name: 'Liquidation preference' }).fill('2')
  await page.getByRole('button', { name: 'Try these terms' }).click()
  // Twice the $20,800,000 seen at the start is $41,600,000, and the row has to say "Yours" ahead
  // of it.
  await expect.poll(() => lineOf('Series B').textContent()).toMatch(/Yours.*\$41,600,000.00/)

  await page.getByRole('button', { name: 'Export' }).click()
  // The two waits are set up before the click, so a quick download or a short message is not
  // missed.
  const [file] = await Promise.all([
    page.waitForEvent('download'),
    page.getByText('Exported 6 breakpoints (PDF by shareholder)').waitFor(),
    page.getByRole('menuitem', { name: 'Breakpoints by holder as PDF' }).click(),
  ])
  expect(file.suggestedFilename()).toMatch(/^Northgate_Robotics_Inc_Breakpoints_by-shareholder_/)
  // The name alone would not prove the format; a PDF begins with these five bytes.
  expect((await readFile(await file.path())).subarray(0, 5).toString()).toBe('%PDF-')
})
