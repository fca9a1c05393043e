import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, it } from 'vitest'
import { startBackend } from '../../backend/startBackend.ts'
import { openBrowser } from '../ground/journey.ts'
import { openModelServer } from '../ground/modelServer.ts'

const model = await openModelServer({
  'When do we': {
    text: 'In **May**, for $5 or $x^2$. ![x](https://elsewhere.test/x.png?page=secret)',
  },
  'whole story': { text: 'and then '.repeat(3000), pace: 20 },
  'page about': {
    tool: { name: 'create_page', input: { title: 'Checklist', markdown: '- Ship' } },
  },
  'So what': { text: 'Ask Ben for the budget.' },
})
const folder = await mkdtemp(join(tmpdir(), 'assistant-'))
const backend = await startBackend({
  data: folder,
  port: 0,
  target: 'orvane',
  page: join(import.meta.dirname, '../../dist'),
  env: { AI_BASE_URL: model.url, AI_MODEL: 'small' },
  log: () => {},
})
afterAll(async () => {
  model.close()
  await backend.close()
  await rm(folder, { recursive: true, force: true })
})
const { url, signUp } = openBrowser(backend)

it('answers on a page, can be stopped, goes on later, and writes only what its reader agrees to', async () => {
  const { page } = await signUp('Ann Writer')
  const outside: string[] = []
  page.on('request', (request) => {
    if (!request.url().startsWith(url) && /^https?:/.test(request.url()))
      outside.push(request.url())
  })
  await page.goto(`${url}/jotwell`)
  await page.getByRole('button', { name: 'New Page', exact: true }).click()
  await page.getByRole('textbox', { name: 'Page title' }).pressSequentially('Launch plan')
  await page.keyboard.press('Enter')
  await page.keyboard.type('We begin in May.\nBen knows more.')
  await page.getByRole('button', { name: 'Jotwell AI' }).click()
  await page.getByRole('button', { name: 'Skip', exact: true }).click()

  const field = page.getByRole('textbox', { name: 'Message to Jotwell AI' })
  const answers = page.getByRole('log').getByRole('article')
  const ask = async (question: string) => {
    await field.fill(question)
    await field.press('Enter')
  }
  await ask('When do we launch?')
  await expect.poll(() => answers.last().locator('strong').textContent()).toBe('May')
  await expect.poll(() => answers.last().locator('.katex-html').textContent()).toBe('x2')
  // What was typed a moment ago is known.
  expect(JSON.stringify(model.asked.at(-1))).toContain('Ben knows more.')

  await ask('Tell the whole story')
  await expect.poll(() => answers.last().textContent()).toContain('and then and then')
  await page.getByRole('button', { name: 'Stop' }).click()
  await expect.poll(() => answers.last().textContent()).toContain('Stopped')

  // Later, the chat is found again and goes on.
  await page.reload()
  await page.getByRole('button', { name: 'When do we launch?' }).click()
  await ask('So what is next?')
  await expect.poll(() => answers.last().textContent()).toContain('Ask Ben')
  expect(model.asked.at(-1)!.map(({ role }) => role)).toEqual([
    'system',
    ...['user', 'assistant'],
    ...['user', 'assistant'],
    'user',
  ])

  const text = page.getByRole('textbox', { name: 'Page text' })
  await text.locator('p', { hasText: 'We begin' }).click()
  await answers.last().hover()
  await answers.last().getByRole('button', { name: 'Insert below current block' }).click()
  await expect
    .poll(() => text.locator('p').allTextContents())
    .toEqual(['We begin in May.', 'Ask Ben for the budget.', 'Ben knows more.'])

  await ask('Write a page about it')
  const proposal = page.getByRole('region', { name: 'Proposed page' })
  await proposal.getByRole('button', { name: 'Create page' }).waitFor()
  expect(await page.getByRole('link', { name: 'Checklist' }).count()).toBe(0)
  await proposal.getByRole('button', { name: 'Create page' }).click()
  await page.getByRole('link', { name: 'Checklist' }).waitFor()
  await proposal.getByText('Page created').waitFor()
  expect(outside).toEqual([])
})
