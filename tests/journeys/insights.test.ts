import { readFile } from 'node:fs/promises'
import { expect, it } from 'vitest'
import { openBrowser } from '../ground/journey.ts'

const { url, signUp, openSample } = openBrowser()

it('shows how long the pool lasts, what changed since a snapshot, and the companies side by side', async () => {
  const traveller = await signUp('Insight Seeker')
  const { page } = traveller
  await openSample(traveller, 'Series B')
  const go = (place: string) => page.goto(`${url}/sharewick#view=${place}`)
  const textOf = async (download: Promise<{ path: () => Promise<string> }>) =>
    readFile(await (await download).path(), 'utf8')

  await go('charts/insights')
  await page.getByText('the median founding team holds 23%').waitFor()
  await page.getByRole('radio', { name: 'Option pool' }).click()
  // 265,000 of the last year's days, and 1,022,500 left, 22,500 of them by someone who left.
  await page.getByRole('button', { name: 'Runway: Healthy, 51mo' }).waitFor()
  const pool = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Export', exact: true }).click()
  await page.getByRole('menuitem', { name: 'CSV' }).click()
  expect(await textOf(pool)).toContain('Option pool,2320000,1297500,0,1022500,55.9267')

  await go('history/snapshots')
  await page.getByRole('button', { name: 'Take snapshot' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('Name').fill('Today, by hand')
  await dialog.getByRole('button', { name: 'Take snapshot' }).click()
  await page.getByRole('listitem').filter({ hasText: 'Today, by hand' }).waitFor()
  await page.getByRole('combobox', { name: 'From' }).click()
  await page.getByRole('option', { name: /Before Series B/ }).click()
  const changed = page.getByRole('grid', { name: 'Changed shareholders' })
  await expect.poll(() => changed.textContent()).toMatch(/Borealis Growth Partners.*\+2,600,000/)

  await go('company/portfolio')
  await page.getByRole('button', { name: 'Open Northgate Robotics, Inc.' }).waitFor()
  await page.getByText('$104.3M').first().waitFor()
  const portfolio = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Export CSV' }).click()
  expect(await textOf(portfolio)).toContain('"Northgate Robotics, Inc.",Delaware,33,3,32300000')
})
