import { join } from 'node:path'
import { expect, inject, it } from 'vitest'
import { linkMailedTo, openAs, openBrowser, password } from '../ground/journey.ts'

const { url, arrive, signUp } = openBrowser()

it('signs up, comes back to the page that was asked for, and signs out of a closed door', async () => {
  const { page, email } = await signUp('Ann Lee', '/sharewick#view=settings')
  await expect.poll(() => page.url()).toBe(`${url}/sharewick#view=settings`)
  await page.reload()
  await expect.poll(() => page.url()).toBe(`${url}/sharewick#view=settings`)

  const again = await arrive('Ann Lee', '/auth?redirect=https://elsewhere.example')
  await again.page.getByLabel('E-mail').fill(email)
  await again.page.getByRole('textbox', { name: 'Password' }).fill('not the password')
  await again.page.getByRole('button', { name: 'Sign in' }).click()
  await again.page.getByText('The e-mail address or password is wrong.').waitFor()
  expect(await again.page.getByLabel('E-mail').inputValue()).toBe(email)
  await again.page.getByRole('textbox', { name: 'Password' }).fill(password)
  await again.page.keyboard.press('Enter')
  await expect.poll(() => again.page.url()).toBe(`${url}/sharewick`)
})

it('resets a forgotten password by mail', async () => {
  const { email } = await signUp('Bo Berg')
  const { page } = await arrive('Bo Berg')
  await page.getByRole('button', { name: 'Forgot your password?' }).click()
  await page.getByLabel('E-mail').fill(email)
  await page.getByRole('button', { name: 'Send the link' }).click()
  // Nothing was sent, so the notice leads to the letter.
  await page.getByText(join(inject('site').folder, 'mail')).waitFor()

  await page.goto(await linkMailedTo(email, /recovery/))
  await page.getByRole('textbox', { name: 'New password' }).fill('Another-horse-10')
  await page.getByRole('button', { name: 'Save password' }).click()
  await expect.poll(() => page.url()).toBe(`${url}/sharewick`)

  const later = await arrive('Bo Berg')
  await later.page.getByLabel('E-mail').fill(email)
  await later.page.getByRole('textbox', { name: 'Password' }).fill('Another-horse-10')
  await later.page.keyboard.press('Enter')
  await expect.poll(() => later.page.url()).toBe(`${url}/sharewick`)
})

it('leaves nothing on the device that the next person could read', async () => {
  const ann = await signUp('Ann Leaver')
  await openAs(ann, 'orvane')
  const { page } = ann
  const copies = () =>
    page.evaluate(async () => {
      const opening = indexedDB.open('kept-lists')
      await new Promise((done) => {
        opening.onsuccess = done
      })
      const { result: db } = opening
      const counts = ['lists', 'parts', 'answers'].map((store) => {
        const counting = db.transaction(store).objectStore(store).count()
        return new Promise<number>((done) => {
          counting.onsuccess = () => done(counting.result)
        })
      })
      const all = await Promise.all(counts)
      db.close()
      return all
    })
  await page.goto(`${url}/workstep`)
  await page
    .getByRole('button', { name: /New project/ })
    .first()
    .waitFor()
  await expect.poll(async () => (await copies())[2]).toBeGreaterThan(0)

  // No such list has been opened since.
  await page.goto(`${url}/launcher`)
  await page.getByRole('button', { name: /Your account/ }).click()
  await page.getByRole('menuitem', { name: 'Sign out' }).click()
  await page.getByLabel('E-mail').waitFor()
  await expect.poll(copies).toEqual([0, 0, 0])
})
