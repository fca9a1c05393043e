import { expect, it } from 'vitest'
import { openBrowser, type Traveller } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

/** The finance product's page, not the equity product's. */
async function openFinance({ page }: Traveller, path = '') {
  await page.addInitScript(() => {
    let settings = {}
    Object.defineProperty(window, '__SHAREWICK__', {
      get: () => settings,
      set: (served) => {
        settings = { ...served, target: 'fiscora' }
      },
    })
  })
  await page.goto(`${url}${path}`)
}

/** Takes what the steps of the set-up propose. */
async function finishSetup({ page }: Traveller) {
  await page.getByRole('button', { name: 'Continue' }).click()
  await page.getByRole('heading', { name: 'How does the company work?' }).waitFor()
  await page.getByRole('button', { name: 'Continue' }).click()
  await page.getByRole('button', { name: 'Create company' }).click()
}

it('opens on a company, keeps its settings by address, and ends it only by name', async () => {
  const ann = await signUp('Ann Keeper')
  const { page } = ann
  // Without a path, the product's own app is what opens.
  await openFinance(ann)
  await page.getByLabel('Company name').fill('Northwind')
  await finishSetup(ann)
  await page.getByRole('heading', { name: 'Northwind' }).waitFor()
  expect(await page.title()).toBe('Fiscora')

  await page.goto(`${url}/fiscora#settings/companies`)
  await page.getByRole('button', { name: 'Add company' }).click()
  await page.getByLabel('Company name').fill('Southwind')
  await finishSetup(ann)
  await page.getByRole('heading', { name: 'Southwind' }).waitFor()
  await page.reload()
  await page.getByRole('heading', { name: 'Southwind' }).waitFor()

  await page.evaluate(() => {
    location.hash = '#settings/companies'
  })
  await page.getByRole('button', { name: 'Delete Southwind' }).click()
  const end = page.getByRole('button', { name: 'Delete company' })
  await page.getByLabel(/^Type/).fill('Northwind')
  expect(await end.isDisabled()).toBe(true)
  await page.getByLabel(/^Type/).fill('Southwind')
  await end.click()
  // The company that is left opens by itself.
  await page.getByRole('button', { name: 'Delete Northwind' }).waitFor()
  expect(new URL(page.url()).hash).toBe('#settings/companies')
})
