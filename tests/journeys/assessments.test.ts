import type { Page } from 'playwright'
import { expect, it } from 'vitest'
import { clientOf, giveName, openBrowser, type Traveller } from '../ground/journey.ts'

const { arrive, signUp } = openBrowser(undefined, 'orvane')

const phone = { width: 390, height: 780 }

/** Makes an assessment from a template and invites somebody to it; gives the end of their link. */
async function invite(sender: Traveller, person: string) {
  const { page } = sender
  await page.getByRole('button', { name: 'Numerical Reasoning', exact: true }).click()
  await page.getByRole('button', { name: 'Make an assessment' }).click()
  await page.getByRole('button', { name: 'Invite', exact: true }).click()
  await page.getByRole('textbox', { name: 'People' }).fill(person)
  await page.getByRole('button', { name: 'Invite 1 person' }).click()
  await giveName(page)
  await page.getByText('1 invitation created.').waitFor()
  const db = await clientOf(sender)
  const { data: invitation } = await db.from('examora_invitations').select('id').single()
  const { data: token } = await db
    .rpc('own_outside_link', { p_kind: 'quiz', p_id: invitation!.id })
    .throwOnError()
  return { db, token }
}

/** Opens the question that begins with these words, wherever it stands for this candidate. */
async function goTo(page: Page, words: string) {
  const questions = page.getByRole('navigation', { name: 'Questions' }).getByRole('button')
  const heading = page.getByRole('heading', { level: 1 }).filter({ hasText: words })
  await questions.first().waitFor()
  for (let i = 0; i < (await questions.count()); i += 1) {
    await questions.nth(i).click()
    if (await heading.isVisible()) return
  }
  throw new Error(`There is no question “${words}”.`)
}

async function answer(page: Page, words: string, text: string) {
  await goTo(page, words)
  await page.getByRole('textbox').fill(text)
  await page.getByRole('textbox').blur()
}

it('begins on a phone, loses the connection and the window, and ends at a laptop with every answer', async () => {
  const ann = await signUp('Ann Exam', '/examora/templates')
  const { page } = ann
  const { db, token } = await invite(ann, 'Ida Berg, ida@outside.example')

  const ida = await arrive('Ida', `/quiz/${token}`, phone)
  await ida.page.getByText('Hello Ida Berg').waitFor()
  await ida.page.getByRole('button', { name: 'Begin' }).click()
  await answer(ida.page, 'A price of 80', '80')
  const context = ida.page.context()
  const stored = async () => (await db.from('examora_responses').select('question_id')).data?.length
  await expect.poll(stored).toBe(1)
  await context.setOffline(true)
  await answer(ida.page, 'A team of 6', '15')
  await ida.page.getByText('There is no connection.').waitFor()
  // Closed before it was sent: the next window of this device brings it along.
  await ida.page.close()
  await context.setOffline(false)
  const again = await context.newPage()
  await again.goto(page.url().replace(/\/examora.*/, `/quiz/${token}`))
  await goTo(again, 'A team of 6')
  await expect.poll(() => again.getByRole('textbox').inputValue()).toBe('15')

  const laptop = await arrive('Ida at home', `/quiz/${token}`)
  await answer(laptop.page, 'Of 250 people', '88')
  await answer(laptop.page, 'A team of 6', '14')
  await answer(laptop.page, 'A mix has', '24')
  await expect.poll(stored).toBe(4)
  // The phone still shows what it knew, and doesn’t put it in the place of the newer answer.
  await answer(again, 'A team of 6', '16')
  await again.getByText('You have gone on in another window.').waitFor()
  await expect.poll(() => again.getByRole('textbox').inputValue()).toBe('14')

  const questions = laptop.page.getByRole('navigation', { name: 'Questions' }).getByRole('button')
  await questions.last().click()
  await laptop.page.getByRole('button', { name: 'Finish' }).click()
  await laptop.page.getByRole('heading', { name: '3 questions left open' }).waitFor()
  await laptop.page.getByRole('button', { name: 'Hand in' }).click()
  await laptop.page.getByRole('heading', { name: 'Thank you' }).waitFor()

  // 3 of 7 points, which nobody reached by hand.
  await page.getByText('New result: 42.86% ✗ Failed').waitFor()
  await page.getByRole('link', { name: 'Results' }).click()
  await page.getByRole('row', { name: /Ida Berg/ }).click()
  await page.getByText('Written in a window that didn’t know the newer answer').waitFor()
})

it('leaves the end of a test to the server, which may have given more time', async () => {
  const ann = await signUp('Ann Clock', '/examora/templates')
  const { db, token } = await invite(ann, 'bo@outside.example')

  const bo = await arrive('Bo', `/quiz/${token}`, phone)
  await bo.page.clock.install()
  await bo.page.getByRole('button', { name: 'Begin' }).click()
  await bo.page.getByRole('navigation', { name: 'Questions' }).waitFor()
  // This device's clock goes wrong. The server knows how much time there is.
  const asked = bo.page.waitForResponse(/examora-quiz/)
  await bo.page.clock.fastForward('25:00')
  await bo.page.clock.resume()
  await asked
  await bo.page.getByText(/^(20:00|19:\d\d)$/).waitFor()
  expect(await bo.page.getByText('Time is up.').isVisible()).toBe(false)
  const { data } = await db.from('examora_invitations').select('status').single()
  expect(data).toEqual({ status: 'started' })
})
