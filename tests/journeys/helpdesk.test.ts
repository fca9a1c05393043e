import { createClient } from '@supabase/supabase-js'
import { afterAll, expect, it } from 'vitest'
import { startBackend } from '../../backend/startBackend.ts'
import type { Database } from '../../src/lib/database.generated.ts'
import { clientOf, openBrowser, ownDomain, type Traveller } from '../ground/journey.ts'
import { openMailServer } from '../ground/mailServer.ts'

const server = await openMailServer()
const backend = await startBackend({
  data: 'memory',
  port: 0,
  page: 'dist',
  target: 'orvane',
  env: { ...server.settings, CONFIRM_EMAIL: 'false' },
  log: () => {},
})
afterAll(async () => {
  await backend.close()
  await server.close()
})
const { signUp, arrive } = openBrowser(backend)
const service = createClient<Database>(backend.url, backend.serviceKey!)

const answer = ({ page }: Pick<Traveller, 'page'>) => page.getByRole('textbox', { name: 'Reply' })

it('answers a question from the public desk, and hears the customer again by their own link', async () => {
  const ann = await signUp('Ann Helper', '/assistra/setup')
  await ann.page.getByRole('switch', { name: 'Public help desk' }).click()
  const address = ann.page.getByText(/\/support\//)
  await address.waitFor()
  const { pathname } = new URL((await address.textContent())!.trim())
  await ann.page.goto(`${backend.url}/assistra/tickets`)
  await ann.page.getByText('No tickets yet').waitFor()

  const customer = `zoe@${ownDomain()}`
  const zoe = await arrive('Zoe', pathname)
  await zoe.page.getByLabel('Your name').fill('Zoe Hill')
  await zoe.page.getByLabel('Your e-mail address').fill(customer)
  await zoe.page.getByLabel('What it is about').fill('Broken lamp')
  await zoe.page.getByLabel('Your question').fill('It is dark here.')
  await zoe.page.getByRole('button', { name: 'Send' }).click()
  await zoe.page.getByText('We have your question').waitFor()

  // It comes by itself, and what was begun as a note comes back as one.
  await ann.page.getByRole('option', { name: /Broken lamp/ }).click()
  await ann.page.getByText('It is dark here.').waitFor()
  await ann.page.getByRole('radio', { name: 'Internal note' }).click()
  await ann.page.getByRole('textbox', { name: 'Internal note' }).fill('Secretword')
  await ann.page.reload()
  // Nor does it stand where answers are written.
  await ann.page.getByRole('radio', { name: 'Reply' }).click()
  expect(await answer(ann).inputValue()).toBe('')
  await answer(ann).press('Control+Enter')
  await ann.page.getByRole('radio', { name: 'Internal note' }).click()
  const note = ann.page.getByRole('textbox', { name: 'Internal note' })
  await note.press('Control+Enter')
  await ann.page.getByRole('article', { name: 'Ann Helper, internal note' }).waitFor()
  // Whoever writes on at once writes the next note, also one whose first letter is a shortcut.
  await ann.page.keyboard.type('really')
  expect(await note.inputValue()).toBe('really')
  await note.fill('')
  await ann.page.getByRole('radio', { name: 'Reply' }).click()
  await answer(ann).fill('A new bulb is on its way.')
  await ann.page.getByRole('button', { name: 'Schedule send' }).click()
  await ann.page.getByRole('button', { name: /In one hour/ }).click()
  await ann.page.getByText('goes out').waitFor()
  await expect.poll(() => answer(ann).inputValue()).toBe('')
  await ann.page.getByRole('log').getByRole('button', { name: 'Cancel' }).click()
  await expect.poll(() => answer(ann).inputValue()).toBe('A new bulb is on its way.')
  // It arrives, and nobody hears of it: sent again, it is still one answer.
  await ann.page.route('**/rest/v1/assistra_messages*', async (route) => {
    if (route.request().method() !== 'POST') return route.continue()
    await route.fetch()
    await route.abort()
  })
  await answer(ann).press('Control+Enter')
  // Before the first letter the workspace gets its name.
  await ann.page.getByRole('textbox', { name: 'Name of your company' }).fill('Lamps & Co')
  await ann.page.getByRole('button', { name: 'Save and go on' }).click()
  await ann.page.getByText('This was not sent').waitFor()
  await ann.page.unroute('**/rest/v1/assistra_messages*')
  await answer(ann).press('Control+Enter')
  await expect.poll(() => server.lettersTo(customer)).toHaveLength(1)
  await expect.poll(() => answer(ann).inputValue()).toBe('')

  await ann.page.getByText('A new bulb is on its way.').waitFor()
  expect(server.lettersTo(customer)).toHaveLength(1)

  const [letter = ''] = server.lettersTo(customer)
  expect(letter).toMatch(/^From: Ann Helper </m)
  expect(letter).not.toContain('Secretword')
  const token = /support\/(\w+)/.exec(letter.replace(/=\r\n/g, ''))![1]
  await zoe.page.goto(`${backend.url}/support/${token}`)
  await zoe.page.getByText('A new bulb is on its way.').waitFor()
  expect(await zoe.page.content()).not.toContain('Secretword')
  await zoe.page.getByLabel('Your answer').fill('Thank you, Ann!')
  await zoe.page.getByRole('button', { name: 'Send' }).click()
  await zoe.page.getByText('We have your answer').waitFor()
  await ann.page.getByText('Thank you, Ann!').waitFor()

  // Two don't promise two things: whoever wrote meanwhile is heard of before sending.
  await answer(ann).fill('You get 10 % off.')
  const db = await clientOf(ann, backend)
  const ticket = async () => (await db.from('assistra_tickets').select().single()).data
  const { id: ticket_id, workspace_id } = (await ticket())!
  const other = { ticket_id, workspace_id, sender_name: 'Ben', body: 'You get 20 % off.' }
  await service.from('assistra_messages').insert(other).throwOnError()
  await ann.page.getByText('You get 20 % off.').waitFor()
  await answer(ann).press('Control+Enter')
  await ann.page.getByText('Ben has answered meanwhile').waitFor()
  await ann.page.getByRole('button', { name: 'Look at it again' }).click()
  await answer(ann).fill('')

  // One press is an answer to the survey.
  const survey = { ticket_id, workspace_id, kind: 'survey' }
  const link = await service.from('assistra_outside_links').insert(survey).select().single()
  await zoe.page.goto(`${backend.url}/support/${link.data!.token}`)
  await zoe.page.getByTitle('Good', { exact: true }).click()
  await expect.poll(ticket).toMatchObject({ satisfaction_rating: 4 })

  await ann.page.getByRole('combobox', { name: 'Status' }).last().click()
  await ann.page.getByRole('option', { name: 'Resolved' }).click()
  await expect.poll(ticket).toMatchObject({ status: 'resolved', assignee_id: null })
})

it('goes on from the latest words of an article, and asks before it replaces a colleague’s', async () => {
  const ben = await signUp('Ben Helper', '/assistra/knowledge/new')
  const text = ben.page.getByRole('textbox', { name: 'Article' })
  const save = ben.page.getByRole('button', { name: 'Save as draft' })
  const open = ben.page.getByRole('button', { name: 'Open Lamps' })
  await ben.page.getByLabel('Title').fill('Lamps')
  // Whoever ends the title goes on writing.
  await ben.page.getByLabel('Title').press('Enter')
  await text.fill('Old words')
  await save.click()
  await open.click()
  await text.getByText('Old words').waitFor()
  await text.fill('New words')
  await save.click()
  await open.click()
  await text.getByText('New words').waitFor()

  const db = await clientOf(ben, backend)
  const { error } = await db
    .from('assistra_kb_articles')
    .update({ excerpt: 'By a colleague' })
    .eq('title', 'Lamps')
  expect(error).toBeNull()
  await text.fill('My words')
  await save.click()
  await ben.page.getByText('A colleague changed this article meanwhile').waitFor()
})
