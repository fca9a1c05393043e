import { expect, it } from 'vitest'
import { openBrowser } from '../ground/journey.ts'

const { url, signUp, openSample } = openBrowser()

it('lets people type at once in a dialog that a row’s menu has opened', async () => {
  const traveller = await signUp('Mia Menu')
  await openSample(traveller, 'Lumen Tide')
  const { page } = traveller
  await page.goto(`${url}/sharewick#view=stakeholders`)
  await page.getByText('Grace Okonkwo').click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Edit', exact: true }).click()
  const name = page.getByRole('dialog').getByLabel('Name', { exact: true })
  await name.waitFor()
  // The menu gives the focus back when it has faded out.
  await page.getByRole('menu').waitFor({ state: 'detached' })
  await page.keyboard.press('End')
  await page.keyboard.type(' Jr.')
  await expect.poll(() => name.inputValue()).toBe('Grace Okonkwo Jr.')
})
