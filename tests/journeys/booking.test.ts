import { expect, it } from 'vitest'
import { linkMailedTo, openBrowser } from '../ground/journey.ts'

const { url, arrive, signUp } = openBrowser(undefined, 'orvane')

it('lets a guest book, move and cancel an hour with somebody who set it up in four steps', async () => {
  const name = `hanna-${Date.now()}`
  const { page: host } = await signUp('Hanna Host', '/daymark/schedule')
  const goOn = host.getByRole('button', { name: 'Continue' })
  await host.getByLabel('Username').fill(name)
  await goOn.click()
  await host.getByRole('heading', { name: 'When can you be booked?' }).waitFor()
  await goOn.click()
  await host.getByLabel('Name').fill('Cap table review')
  await goOn.click()
  await host.getByRole('heading', { name: 'Do you have another calendar?' }).waitFor()
  await goOn.click()
  await host.getByRole('button', { name: 'Open Daymark' }).click()

  const phone = { width: 390, height: 844 }
  const { page: guest, email } = await arrive('Gustav Guest', `/book/${name}`, phone)
  await guest.getByRole('button', { name: /Cap table review/ }).click()
  const times = guest.getByRole('button', { name: /^\d+:\d\d [AP]M$/ })
  await times.first().click()
  await guest.getByLabel('Name').fill('Gustav Guest')
  await guest.getByRole('button', { name: 'Another time' }).click()
  await times.first().click()
  expect(await guest.getByLabel('Name').inputValue()).toBe('Gustav Guest')
  await guest.getByLabel('Email').fill(email)
  await guest.getByRole('button', { name: 'Book this time' }).click()
  await guest.getByRole('heading', { name: 'You are booked' }).waitFor()
  expect(await guest.evaluate(() => document.body.scrollWidth)).toBe(phone.width)

  await host.goto(`${url}/daymark/bookings`)
  const row = host.getByRole('row', { name: /Gustav Guest/ })
  await row.getByText('Confirmed').waitFor()

  // The letter opens the booking on any device.
  await guest.goto(await linkMailedTo(email, /\/booking\//))
  await guest.getByRole('button', { name: 'Move' }).click()
  await times.last().click()
  await guest.getByRole('button', { name: 'Move it there' }).click()
  await guest.getByRole('button', { name: 'Move', exact: true }).waitFor()
  await guest.getByRole('button', { name: 'Cancel' }).click()
  await guest.getByLabel(/^Why/).fill('I am ill')
  await guest.getByRole('button', { name: 'Cancel the booking' }).click()
  await guest.getByText('I am ill').waitFor()
  await host.reload()
  await row.waitFor({ state: 'detached' })
})
