import { readFile } from 'node:fs/promises'
import { expect, it } from 'vitest'
import { openBrowser } from '../ground/journey.ts'

const { signUp } = openBrowser()

it('shows who owns a company, issued, diluted and with its SAFEs, and guards its share classes', async () => {
  const { page } = await signUp('Cap Reader')
  await page.getByRole('button', { name: 'Just exploring' }).click()
  await page.getByRole('listitem').filter({ hasText: 'pre-seed' }).getByText('Open').click()

  // 8,125,000 shares and a pool of 1,000,000. Of the whole, Nora's 4,200,000 are 46.03 %.
  const chart = page.getByRole('figure', { name: 'fully diluted' })
  const nora = chart.getByRole('button', { name: 'Nora Lindqvist' })
  await chart.getByText('9,125,000').waitFor()
  await expect.poll(() => nora.textContent()).toContain('46.03%')

  // Three SAFEs take 1,100,000 / 9,000,000 of what stands after them; two have no cap.
  await page.getByRole('radio', { name: 'With SAFEs' }).click()
  await chart.getByText('10,395,568').waitFor()
  await expect.poll(() => nora.textContent()).toContain('40.40%')
  await page.getByText(/Not counted: .*Rafael Monteiro da Silva/).waitFor()

  await nora.click()
  const sheet = page.getByRole('dialog', { name: 'Nora Lindqvist' })
  await expect.poll(() => sheet.textContent()).toMatch(/Common.*4,200,000.*Total.*4,200,000/)
  await page.keyboard.press('Escape')

  await page.getByRole('tab', { name: 'Holders' }).click()
  const download = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Export CSV' }).click()
  const lines = (await readFile(await (await download).path(), 'utf8')).split('\n')
  expect(lines[1]).toBe('Founders,Nora Lindqvist,4200000,40.4018,51.6923,51.6923,4200000,0,0')
  expect(lines.at(-1)).toBe('Total,,10395568,100.0000,100.0000,100.0000,8125000,195000,1270568')

  await page.getByRole('tab', { name: 'Share classes' }).click()
  const classes = page.getByRole('grid', { name: 'Share classes' })
  await classes.getByText('Common').first().click()
  await page.getByRole('textbox', { name: 'Authorized shares' }).click()
  await page.keyboard.press('ControlOrMeta+A')
  await page.keyboard.type('5000')
  await page.getByRole('button', { name: 'Save terms' }).click()
  await page.getByText('8,125,000 shares are issued already.').waitFor()
  await page.getByRole('button', { name: 'Cancel' }).click()

  const askToDelete = async (name: string) => {
    await classes.getByText(name).first().click({ button: 'right' })
    await page.getByRole('menuitem', { name: 'Delete class' }).click()
  }
  await askToDelete('Common')
  const question = page.getByRole('alertdialog')
  await question.getByText('Cannot delete "Common"').waitFor()
  expect(await question.getByRole('button', { name: 'Delete class' }).isDisabled()).toBe(true)
  await page.keyboard.press('Escape')

  await page.getByRole('button', { name: 'Add share class' }).click()
  await page.getByLabel('Name').fill('Series Seed')
  await page.getByRole('dialog').getByRole('button', { name: 'Add share class' }).click()
  await askToDelete('Series Seed')
  await question.getByText('Delete share class "Series Seed"?').waitFor()
  await question.getByRole('button', { name: 'Delete class' }).click()
  await classes.getByText('Series Seed').waitFor({ state: 'detached' })
})
