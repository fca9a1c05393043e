import { expect, it } from 'vitest'
import { openAs, openBrowser } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

it('goes from no company to the first posted entry, written as the company likes it', async () => {
  const ben = await signUp('Ben Founder')
  const { page } = ben
  await openAs(ben, 'fiscora')
  await page.goto(`${url}/fiscora`)
  await page.getByLabel('Company name').fill('Birkenhof Möbel')
  await page.getByLabel('Country').click()
  await page.keyboard.type('Germany')
  await page.keyboard.press('Enter')
  await page.getByText('EUR — Euro').waitFor()
  // What was typed stays through the steps and back.
  await page.getByRole('button', { name: 'Continue' }).click()
  await page.getByRole('radio', { name: /^Products Goods/ }).click()
  await page.getByRole('button', { name: 'Back' }).click()
  expect(await page.getByLabel('Company name').inputValue()).toBe('Birkenhof Möbel')
  await page.getByRole('button', { name: 'Continue' }).click()
  await page.getByRole('button', { name: 'Continue' }).click()
  await page.getByText('Tax rates: VAT 19%, VAT 7%, VAT 0%').waitFor()
  await page.getByRole('button', { name: 'Create company' }).click()
  await page.getByRole('heading', { name: 'Birkenhof Möbel' }).waitFor()

  await page.getByRole('button', { name: 'Accounting' }).click()
  await page.getByRole('link', { name: 'Journal Entries' }).first().click()
  await page.getByText('No journal entries yet').waitFor()
  const { keyboard } = page
  await keyboard.press('n')
  await page.getByLabel('Description').and(page.locator(':focus')).waitFor()
  await keyboard.type('Owner pays in')
  await page.getByLabel('Account of line 1').fill('1010')
  await page.getByRole('option', { name: /Business Checking/ }).waitFor()
  for (const key of ['Tab', 'Tab']) await keyboard.press(key)
  await keyboard.type('2500,50')
  await page.getByLabel('Account of line 2').fill('owner')
  await page.getByRole('option', { name: /Owner's Equity/ }).waitFor()
  await keyboard.press('Tab')
  await keyboard.press('Control+Enter')
  await page.getByRole('row', { name: /JE-1001.*2\.500,50\s€/ }).waitFor()

  // Another way to write money holds everywhere at once.
  await page.goto(`${url}/fiscora#settings/localization`)
  await page.getByLabel('Currency sign').click()
  await page.getByRole('option', { name: '$ 1,234.56', exact: true }).click()
  await page.getByRole('button', { name: 'Save' }).click()
  await page.getByText('Localization saved').waitFor()
  await page.getByRole('link', { name: 'Journal Entries' }).first().click()
  await page.getByRole('row', { name: /JE-1001.*€\s2\.500,50/ }).waitFor()
})
