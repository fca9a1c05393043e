import { readFile } from 'node:fs/promises'
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { expect, it } from 'vitest'
import { openBrowser } from '../ground/journey.ts'

const { signUp, openSample } = openBrowser()

async function wordsOf(path: string): Promise<string> {
  const pdf = await getDocument({ data: new Uint8Array(await readFile(path)) }).promise
  const { items } = await (await pdf.getPage(1)).getTextContent()
  return items.map((item) => ('str' in item ? item.str : '')).join(' ')
}

it('leads from a sample company to a saved scenario, a comparison and the PDF of a sale', async () => {
  const founder = await signUp('Nora Planner')
  const { page } = founder
  await openSample(founder, 'pre-seed')
  await page.getByRole('link', { name: 'Modeling' }).click()

  const type = async (label: string, figure: string) => {
    await page.getByLabel(label, { exact: true }).fill(figure)
    await page.keyboard.press('Tab')
  }
  await type('Raise Amount', '3000000')
  await type('Pre-Money Valuation', '12000000')
  await type('Pool Expansion (% post)', '0')

  // The money buys a quarter of 12 million: 20 %. The SAFEs take 14.618 % of what stands before it,
  // so that 9,125,000 shares are 85.382 % of that, and Nora's 4,200,000 are 31.44 % in the end.
  const owners = page.getByRole('grid', { name: 'Ownership after each round' })
  const rowOf = (name: string) => owners.getByRole('row').filter({ hasText: name }).textContent()
  await expect.poll(() => rowOf('Seed Investors')).toContain('20.00%')
  await expect.poll(() => rowOf('Nora Lindqvist')).toContain('31.44%')
  await expect.poll(() => rowOf('Tidewater Seed Fund')).toContain('5.33%')

  await page.getByRole('button', { name: 'Save scenario' }).click()
  const dialog = page.getByRole('dialog', { name: 'Save scenario' })
  await dialog.getByLabel('Name').fill('Seed at 12')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await page.getByText('Scenario saved').waitFor()

  // Half the price costs the founders more, which the saved scenario shows.
  await page.getByRole('combobox', { name: 'Compare with' }).click()
  await page.getByRole('option', { name: 'Seed at 12' }).click()
  await type('Pre-Money Valuation', '6000000')
  const comparison = page.getByRole('region', { name: 'Compared with Seed at 12' })
  await expect.poll(() => comparison.textContent()).toMatch(/Post-money\$15.0M.*\$9.0M−\$6.0M/)

  // What was typed is still there after a reload, and the saved one behind it.
  await page.reload()
  await page.getByText('Changed since it was saved').waitFor()
  expect(await page.getByLabel('Pre-Money Valuation').inputValue()).toBe('6,000,000')

  await page.getByRole('tab', { name: 'Exit' }).click()
  await type('Exit value', '10000000')
  // The SAFEs with a cap take 12.222 % of the shares, which makes 9,478,481. They share 10,024,300 with the
  // strike prices, but for 287,500 that go to the SAFEs without one: 1.0272532 a share.
  const payouts = page.getByRole('grid', { name: 'Payouts by holder' })
  const nora = payouts.getByRole('row').filter({ hasText: 'Nora Lindqvist' })
  await expect.poll(() => nora.textContent()).toContain('$4,314,463.46')

  const download = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Export PDF' }).click()
  const file = await download
  expect(file.suggestedFilename()).toBe('lumen-tide-inc-seed-at-12-adjusted-cap-table.pdf')
  const words = await wordsOf(await file.path())
  expect(words).toContain('Seed at 12')
  expect(words).toMatch(/Nora Lindqvist.*\$4,314,463\.46/)
  expect(words).toMatch(/Total.*\$10,000,000\.00\s+\$1,000,000\.00\s+\$9,000,000\.00/)
})
