import { expect, it } from 'vitest'
import { giveName, openBrowser } from '../ground/journey.ts'

const { url, arrive, signUp } = openBrowser()

it('publishes a section, sends a link to it and sees that it was read', async () => {
  const { page } = await signUp('Nora Seller', '/offerly/proposal-editor')
  await page.getByRole('button', { name: 'New section' }).first().click()
  await page.getByLabel('Title').fill('Our offer')
  await page.getByRole('button', { name: 'Create section' }).click()
  const text = page.getByRole('textbox', { name: 'Section text' })
  await text.click()
  await page.keyboard.type('A warehouse that runs by itself.')
  await page.getByRole('button', { name: 'Publish', exact: true }).click()
  await page.getByText('Status updated').waitFor()
  await text.click()
  await page.keyboard.press('End')
  await page.keyboard.type(' For half the price?')
  await page.getByRole('button', { name: 'Publish changes' }).waitFor()

  await page.goto(`${url}/offerly/links`)
  await page.getByRole('button', { name: 'New link' }).first().click()
  await page.getByLabel('Title').fill('For Fjord AS')
  await page.getByRole('button', { name: 'Create and copy' }).click()
  await giveName(page)
  const row = page.getByRole('row', { name: /For Fjord AS/ })
  await row.click({ button: 'right' })
  const [opened] = await Promise.all([
    page.context().waitForEvent('page'),
    page.getByRole('menuitem', { name: 'Open as a visitor' }).click(),
  ])
  await opened.waitForURL(/\/offer\//)
  const path = new URL(opened.url()).pathname
  await opened.close()

  const { page: visitor } = await arrive('Visitor', path, { width: 390, height: 844 })
  await visitor.getByRole('heading', { name: 'For Fjord AS' }).waitFor()
  await visitor.getByText('Northwind', { exact: true }).waitFor()
  await visitor.getByText('A warehouse that runs by itself.', { exact: true }).waitFor()
  const [file] = await Promise.all([
    visitor.waitForEvent('download'),
    visitor.getByRole('button', { name: 'Save as PDF' }).click(),
  ])
  expect(file.suggestedFilename()).toMatch(/\.pdf$/)

  await page.goto(`${url}/offerly/analytics`)
  await page.getByRole('heading', { name: 'What is read for longest' }).waitFor()

  await page.goto(`${url}/offerly/links`)
  await row.click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'End link' }).click()
  await page
    .getByRole('dialog')
    .or(page.getByRole('alertdialog'))
    .getByRole('button', { name: 'End link' })
    .click()
  await page.getByText('Link deactivated').waitFor()
  await visitor.reload()
  await visitor.getByText('This link doesn’t work.').waitFor()
})
