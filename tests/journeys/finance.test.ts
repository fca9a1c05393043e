import { expect, it } from 'vitest'
import { openAs, openBrowser, type Traveller } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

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
  await openAs(ann, 'fiscora')
  await page.goto(url)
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
