import { expect, it } from 'vitest'
import { openBrowser } from '../ground/journey.ts'

const { signUp, openSample } = openBrowser()

it('asks before the pool is over-granted, too many shares are issued or a holder’s shares go', async () => {
  const ann = await signUp('Careful Manager')
  await openSample(ann, 'pre-seed')
  const { page } = ann
  const dialog = page.getByRole('dialog')
  const question = page.getByRole('alertdialog')
  const decline = () => question.getByRole('button', { name: 'Cancel' }).click()

  // Of the pool's 1,000,000 shares, 195,000 are granted.
  await page.getByRole('link', { name: 'Grants' }).click()
  await page.getByRole('button', { name: 'New grant' }).click()
  await dialog.getByRole('combobox', { name: 'Recipient' }).fill('Zoe Long')
  await page.keyboard.press('Tab')
  await dialog.getByRole('textbox', { name: 'Shares' }).fill('805,001')
  await dialog.getByRole('button', { name: 'Add grant' }).click()
  await question.getByText('The other 1 come on top').waitFor()
  await decline()
  await dialog.getByText('Nothing was saved.').waitFor()
  await dialog.getByRole('textbox', { name: 'Shares' }).fill('805,000')
  await dialog.getByRole('button', { name: 'Add grant' }).click()
  await page.getByText('Grant added').waitFor()

  // 8,125,000 of 10,000,000 authorized shares are issued.
  await page.getByRole('link', { name: 'Instruments' }).click()
  await page.getByRole('tab', { name: 'Warrants' }).click()
  await page.getByRole('button', { name: 'Add warrant' }).first().click()
  await dialog.getByRole('textbox', { name: 'Holder' }).first().fill('Silverline Bank')
  await dialog.getByRole('textbox', { name: 'Shares' }).first().fill('1,875,001')
  await dialog.getByRole('textbox', { name: 'Strike price' }).fill('0.01')
  await dialog.getByRole('button', { name: 'Add warrant' }).click()
  const warrant = page.getByRole('grid').getByText('Silverline Bank')
  await warrant.click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Record exercise' }).click()
  await dialog.getByRole('button', { name: 'Issue shares' }).click()
  await question.getByText('may issue 1,875,000 more').waitFor()
  await decline()
  await dialog.getByRole('button', { name: 'Cancel' }).click()

  // Who pays with a part of the shares gets the others: a quarter of these is worth the strike price.
  await page.getByRole('button', { name: 'Add warrant' }).first().click()
  await dialog.getByRole('textbox', { name: 'Holder' }).first().fill('Gulf Lending')
  await dialog.getByRole('textbox', { name: 'Shares' }).first().fill('1,000')
  await dialog.getByRole('textbox', { name: 'Strike price' }).fill('0.01')
  await dialog.getByRole('combobox', { name: 'Exercise', exact: true }).click()
  await page.getByRole('option', { name: 'Net exercise' }).click()
  await dialog.getByRole('button', { name: 'Add warrant' }).click()
  await page.getByRole('grid').getByText('Gulf Lending').click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Record exercise' }).click()
  await dialog.getByRole('textbox', { name: 'Value of one share' }).fill('0.04')
  await dialog.getByRole('button', { name: 'Issue shares' }).click()
  await page.getByText('Issued 750 shares to Gulf Lending').waitFor()

  await page.getByRole('link', { name: 'Stakeholders' }).click()
  const nora = page.getByRole('grid').getByText('Nora Lindqvist')
  await nora.click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Archive' }).click()
  await question.getByText('Their 4,200,000 shares leave the cap table').waitFor()
  await decline()
  expect(await nora.isVisible()).toBe(true)
})
