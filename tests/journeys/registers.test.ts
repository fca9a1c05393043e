import { expect, it } from 'vitest'
import { openBrowser } from '../ground/journey.ts'

const { signUp, openSample } = openBrowser()

it('corrects a mistyped valuation, gives its value to the grants and takes it back', async () => {
  const maya = await signUp('Maya Chen', '/sharewick')
  await openSample(maya, 'Northgate Robotics')
  const { page } = maya
  const dialog = page.getByRole('dialog')
  await page.getByRole('navigation', { name: 'Sections' }).getByText('Compliance').click()
  await page.getByRole('tab', { name: '409A' }).click()

  await page.getByRole('button', { name: 'Record valuation' }).click()
  await dialog.getByLabel('Value per share').fill('215')
  await dialog.getByRole('button', { name: 'Record valuation' }).click()
  await page.getByRole('row').filter({ hasText: '$215.0000' }).click()
  await dialog.getByRole('button', { name: 'Correct' }).click()
  await dialog.getByLabel('Value per share').fill('2.15')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await page.getByRole('row').filter({ hasText: '$2.1500' }).getByText('Active 409A').waitFor()

  await page.getByRole('button', { name: 'Recalculate grants' }).click()
  await dialog.getByRole('button', { name: /^Update \d+ grants$/ }).click()
  await dialog.getByText(/^\d+ grants updated$/).waitFor()
  await page.getByRole('button', { name: 'Rollback' }).click()
  await page.getByRole('button', { name: 'Restore prior FMV' }).click()
  await page.getByText('Rolled back').waitFor()
  await page.getByRole('button', { name: 'Rollback' }).waitFor({ state: 'detached' })
})

it('keeps a SAFE in euros beside those in dollars, and asks about unusual terms', async () => {
  const maya = await signUp('Maya Chen', '/sharewick')
  await openSample(maya, 'Lumen Tide')
  const { page } = maya
  const dialog = page.getByRole('dialog')
  await page.getByRole('navigation', { name: 'Sections' }).getByText('Instruments').click()
  await page.getByRole('button', { name: 'Add SAFE or note' }).click()
  await dialog.getByRole('combobox', { name: 'Currency' }).click()
  await page.getByPlaceholder('Search currencies…').fill('EUR')
  await page.getByRole('option', { name: /Euro/ }).click()
  await dialog.getByLabel('Investor', { exact: true }).fill('Ada Okafor')
  await dialog.getByLabel('Amount').fill('300000')
  await dialog.getByLabel('Valuation cap', { exact: true }).fill('1000000')
  await dialog.getByRole('button', { name: 'Add', exact: true }).click()
  await page.getByText('Please review the warnings').waitFor()
  await dialog.getByRole('checkbox', { name: 'These terms are as agreed' }).click()
  await dialog.getByRole('button', { name: 'Add', exact: true }).click()
  const totals = page.getByRole('row').filter({ hasText: /^Outstanding/ })
  await totals.filter({ hasText: '€300,000.00' }).waitFor()
  expect(await totals.innerText()).toContain('$1,350,000.00')
})

it('adds a warrant and a grant once, although the first reply gets lost', async () => {
  const maya = await signUp('Maya Chen', '/sharewick')
  await openSample(maya, 'Northgate Robotics')
  const { page } = maya
  const dialog = page.getByRole('dialog')
  const sections = page.getByRole('navigation', { name: 'Sections' })
  /** The first request is carried out, and nobody hears of it. */
  const loseReply = (address: string) => {
    let isLost = false
    return page.route(address, async (route) => {
      if (isLost || route.request().method() !== 'POST') return route.continue()
      isLost = true
      await route.fetch()
      await route.abort('connectionreset')
    })
  }
  const pressTwice = async (name: string) => {
    await dialog.getByRole('button', { name }).click()
    await dialog.getByText('t reach the backend').waitFor()
    await dialog.getByRole('button', { name }).click()
    await dialog.waitFor({ state: 'detached' })
  }

  await sections.getByText('Instruments').click()
  await page.getByRole('tab', { name: 'Warrants' }).click()
  await loseReply('**/rest/v1/sharewick_warrants*')
  await page.getByRole('button', { name: 'Add warrant' }).click()
  await dialog.getByLabel('Holder', { exact: true }).fill('Harbour Bank')
  await dialog.getByLabel('Shares', { exact: true }).fill('500')
  await dialog.getByLabel('Strike price').fill('1')
  await pressTwice('Add warrant')
  const rows = page.getByRole('row')
  await expect.poll(() => rows.filter({ hasText: 'Harbour Bank' }).count()).toBe(1)

  await sections.getByText('Grants').click()
  await loseReply('**/rest/v1/rpc/sharewick_add_grants*')
  await page.getByRole('button', { name: 'New grant' }).click()
  await dialog.getByLabel('Recipient').fill('Yuri Sato')
  await dialog.getByLabel('Shares', { exact: true }).fill('1234')
  await pressTwice('Add grant')
  await expect.poll(() => rows.filter({ hasText: 'Yuri Sato' }).count()).toBe(1)
})
