import type { Page } from 'playwright'
import { expect, it } from 'vitest'
import { linkMailedTo, openBrowser, password } from '../ground/journey.ts'

const { url, signUp, arrive, openSample } = openBrowser()

/** Moves the focus on until it stands on what is named so, as someone without a mouse does. */
async function tabTo(page: Page, name: string | RegExp) {
  const wanted = new RegExp(name)
  for (let presses = 0; presses < 80; presses += 1) {
    await page.keyboard.press('Tab')
    const focused = await page.evaluate(() => {
      const element = document.activeElement
      return element?.getAttribute('aria-label') ?? element?.textContent ?? ''
    })
    if (wanted.test(focused)) return
  }
  throw new Error(`The keyboard never reaches ${wanted}`)
}

async function setUpCompany(page: Page, name: string) {
  await page.getByText('What brings you here?').waitFor()
  await tabTo(page, 'I run a company')
  await page.keyboard.press('Enter')
  await page.getByLabel('Company name').waitFor()
  await page.keyboard.type(name)
  await page.keyboard.press('Enter')
  await page.getByRole('dialog', { name: `${name} is ready` }).waitFor()
  await tabTo(page, 'Get started')
  await page.keyboard.press('Enter')
}

it('goes from a new account through every section by keyboard alone', async () => {
  const { page } = await signUp('Nadia Rahman')
  await setUpCompany(page, 'Halden Robotics')

  const arriveAt = (title = '') =>
    page.getByRole('heading', { level: 1, name: title, exact: true }).waitFor()
  const links = page.getByRole('navigation', { name: 'Sections' }).getByRole('link')
  const sections = await links.allTextContents()
  expect(sections.length).toBeGreaterThan(1)
  for (const section of sections) {
    await tabTo(page, `^${section}$`)
    await page.keyboard.press('Enter')
    await arriveAt(section)
  }
  await page.goBack()
  await arriveAt(sections.at(-2))
  await page.reload()
  await arriveAt(sections.at(-2))

  // Adding to a list works from anywhere: its screen opens first.
  await page.keyboard.press('n')
  await page.getByRole('dialog', { name: 'Add stakeholder' }).waitFor()
  await page.keyboard.press('Escape')
  await arriveAt('Stakeholders')

  await page.keyboard.press('Control+k')
  await page.getByPlaceholder('What would you like to do?').waitFor()
  await page.keyboard.type('region')
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { name: 'Region & formats' }).waitFor()
  await page.keyboard.press('/')
  await page.keyboard.type('dark mode')
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { name: 'Appearance' }).waitFor()
})

it('asks before unsaved settings are left behind, by whichever way', async () => {
  const { page } = await signUp('Omar Haddad')
  await setUpCompany(page, 'Qasr Logistics')
  await page.getByRole('link', { name: 'Settings' }).click()
  const name = page.getByLabel('Company name')
  await name.fill('Qasr Freight')

  await page.goBack()
  await page.getByRole('button', { name: 'Keep editing' }).click()
  expect(await name.inputValue()).toBe('Qasr Freight')
  await page.waitForURL(/#view=settings/)

  await page.getByRole('link', { name: 'Your account' }).click()
  await page.getByRole('button', { name: 'Discard changes' }).click()
  await page.getByRole('heading', { name: 'Profile' }).waitFor()
  await page.goBack()
  await name.waitFor()
  expect(await name.inputValue()).toBe('Qasr Logistics')
})

it('lets an invited investor see who owns the company, and nothing else', async () => {
  const { page } = await signUp('Priya Natarajan')
  await setUpCompany(page, 'Lumen Foods')
  await page.goto(page.url().replace(/#.*/, '#view=settings/people'))
  const email = `investor-${Date.now()}@example.com`
  await page.getByLabel('Invite by e-mail').fill(email)
  await page.getByRole('combobox', { name: 'Access', exact: true }).click()
  await page.getByRole('option', { name: 'Investor' }).click()
  await page.getByRole('button', { name: 'Invite' }).click()
  await page.getByText('Has not joined yet').waitFor()

  const { page: theirs } = await arrive('Ines Investor')
  await theirs.goto(await linkMailedTo(email))
  await theirs.getByLabel('Name').fill('Ines Investor')
  await theirs.getByRole('textbox', { name: 'Password' }).fill(password)
  await theirs.getByRole('button', { name: 'Create account' }).click()

  await theirs.getByRole('button', { name: /Lumen Foods/ }).waitFor()
  const sections = theirs.getByRole('navigation', { name: 'Sections' }).getByRole('link')
  await expect.poll(() => sections.allTextContents()).toContain('Cap table')
  const offered = await sections.allTextContents()
  expect(offered).not.toContain('Instruments')
  await theirs.goto(theirs.url().replace(/#.*/, '#view=settings/company-profile'))
  await theirs.getByRole('heading', { name: 'Appearance' }).waitFor()
  expect(await theirs.getByRole('button', { name: 'People & Access' }).count()).toBe(0)
})

it('has no button that a finger presses unseen', async () => {
  const owner = await signUp('Tove Finger')
  await openSample(owner, 'Lumen Tide')
  const context = owner.page.context()
  const phone = await context.browser()!.newContext({
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    isMobile: true,
    storageState: await context.storageState(),
  })
  const page = await phone.newPage()
  for (const [view, content] of [
    ['board', /^Remove /],
    ['stakeholders', 'Actions'],
    ['grants', 'Actions'],
  ] as const) {
    await page.goto(`${url}/sharewick#view=${view}`)
    await page.getByRole('button', { name: content }).first().waitFor()
    const unseen = await page
      .getByRole('button')
      .evaluateAll((buttons) =>
        buttons
          .filter((it) => it.checkVisibility() && !it.checkVisibility({ opacityProperty: true }))
          .map((it) => it.getAttribute('aria-label') ?? it.textContent),
      )
    expect(unseen, view).toEqual([])
  }
  await phone.close()
})
