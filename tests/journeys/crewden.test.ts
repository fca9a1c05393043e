import { expect, inject, it } from 'vitest'
import { clientOf, openBrowser } from '../ground/journey.ts'

const { url, signUp } = openBrowser(inject('site'), 'orvane')

it('hires an applicant, gives them a raise, lends them a laptop and sees them off', async () => {
  const hr = await signUp('Hanna Reed')
  const { page } = hr
  await page.getByRole('searchbox', { name: 'Find an app' }).waitFor()
  await page.goto(`${url}/crewden/recruiting`)
  const dialog = page.getByRole('dialog')
  const press = (name: string | RegExp) => dialog.getByRole('button', { name }).click()

  await page.getByRole('button', { name: 'Add position' }).first().click()
  await dialog.getByLabel('Title').fill('Engineer')
  await press('Add job posting')
  await dialog.waitFor({ state: 'detached' })
  await page.getByRole('button', { name: 'Add applicant' }).click()
  await dialog.getByLabel('First name').fill('Ida')
  await dialog.getByLabel('Last name').fill('Holm')
  await press('Add applicant')
  await dialog.waitFor({ state: 'detached' })
  await page.getByRole('combobox', { name: 'Stage of Ida Holm' }).click()
  await page.getByRole('option', { name: 'Hired' }).click()
  await dialog.getByLabel('Salary a month').fill('3000')
  await press('Add Employee')
  await dialog.waitFor({ state: 'detached' })

  await page
    .getByRole('button', { name: 'People', exact: true })
    .or(page.getByRole('link', { name: 'People', exact: true }))
    .first()
    .click()
  await page.getByRole('row').filter({ hasText: 'Ida Holm' }).click()
  await page.getByRole('button', { name: 'Change salary' }).click()
  await dialog.getByLabel('A month').fill('3500.50')
  await press('Save salary')
  await page.getByText('$3,500.50').waitFor()

  await page.goto(`${url}/crewden/things/assets`)
  await page.getByRole('button', { name: 'Add asset' }).first().click()
  await dialog.getByLabel('Asset tag').fill('L-1')
  await dialog.getByLabel('Name', { exact: true }).fill('Laptop')
  await press('Add asset')
  await page.getByRole('button', { name: 'Assign', exact: true }).click()
  await dialog.getByRole('combobox', { name: 'Who has it' }).click()
  await page.keyboard.type('ida')
  await page.getByRole('option', { name: /Ida Holm/ }).click()
  await press('Save')
  await page.getByRole('button', { name: 'Reassign' }).waitFor()

  const db = await clientOf(hr)
  const { data: ida } = await db.from('crewden_employees').select('id').single()
  await page.goto(`${url}/crewden/person/${ida!.id}`)
  await page.getByRole('tab', { name: /Assets/ }).waitFor()
  await page.getByRole('button', { name: 'Last day' }).click()
  await press('Save last day')
  await page.getByText('Leaving', { exact: true }).waitFor()
  const events = await db
    .from('sharewick_crewden_sync_events')
    .select('event_type')
    .order('created_at')
  expect(events.data?.map(({ event_type }) => event_type)).toEqual(['new_hire', 'termination_pte'])
})
