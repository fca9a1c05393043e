import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, it } from 'vitest'
import { startBackend } from '../../backend/startBackend.ts'
import { openBrowser } from '../ground/journey.ts'
import { openModelServer } from '../ground/modelServer.ts'

const outline = {
  title: 'Our bakery',
  slides: [
    { kind: 'title', title: 'Our bakery', points: [] },
    { kind: 'chart-focus', title: 'Loaves a day', points: ['It grows'] },
    { kind: 'table-content', title: 'Prices', points: [] },
  ],
}
/**
 * Of these three slides only the chart says that its figures are invented, and the test looks for
 * "Sample figures" after turning to it.
 */
const written = [
  { kind: 'title', title: 'Our bakery', subtitle: 'For the bank', hasInventedFigures: false },
  {
    kind: 'chart-focus',
    title: 'More loaves each month',
    chart: {
      type: 'bar',
      labels: ['May', 'June'],
      series: [{ label: 'Loaves', values: [120, 180] }],
    },
    notes: 'June was warm.',
    hasInventedFigures: true,
  },
  {
    kind: 'table-content',
    title: 'Prices',
    rows: [
      ['Bread', 'Price'],
      ['Rye', '4.20'],
    ],
    hasInventedFigures: false,
  },
]
const one = {
  kind: 'quote',
  title: 'The best rye in town.',
  subtitle: 'A customer',
  hasInventedFigures: true,
}
/**
 * The words loan and customer come up again in what the test types, so those prompts and these
 * keys have to be changed together.
 */
const model = await openModelServer({
  '"kind': { text: JSON.stringify({ slides: written }) },
  customer: { text: JSON.stringify({ text: 'Here it is.', slides: [one] }) },
  loan: { text: JSON.stringify(outline) },
})
const folder = await mkdtemp(join(tmpdir(), 'slides-'))
/**
 * Port 0 lets the system choose a free one, so this backend does not collide with another that is
 * running.
 */
const backend = await startBackend({
  data: folder,
  port: 0,
  target: 'orvane',
  page: join(import.meta.dirname, '../../dist'),
  env: { AI_BASE_URL: model.url, AI_MODEL: 'small' },
  log: () => {},
})
// The backend is closed before its data folder is removed from under it.
afterAll(async () => {
  model.close()
  await backend.close()
  await rm(folder, { recursive: true, force: true })
})
const { signUp } = openBrowser(backend)

it('writes a first draft whose slides are changed like any other', async () => {
  const { page } = await signUp('Ann Baker', '/deckora')
  await page.getByRole('button', { name: 'Write with AI' }).click()
  await page.getByLabel('What is your talk about?').fill('Why our bakery needs a loan')
  await page.getByRole('button', { name: 'Outline' }).click()
  // The answer is fixed, so this title does not come back: the second slide will read "More loaves
  // each month" whatever is typed here.
  await page.getByRole('textbox', { name: 'Slide 2' }).fill('How many loaves')
  await page.getByRole('button', { name: 'Generate 3 slides' }).click()
  const element = (text: string) =>
    page.locator('[data-stage-element]').filter({ hasText: text }).first()
  await element('Our bakery').waitFor()
  await page.keyboard.press('PageDown')
  await element('More loaves each month').waitFor()
  // Whoever shows it has to know which figures nobody gave.
  await element('Sample figures').waitFor()
  await page.keyboard.press('PageDown')
  await element('4.20').waitFor()

  await page.getByRole('button', { name: 'More', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Write slides with AI…' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('textbox').fill('What a customer says')
  await page.keyboard.press('Enter')
  await dialog.getByText('Here it is.').waitFor()
  await dialog.getByRole('button', { name: /Add|Insert/ }).click()
  await page.keyboard.press('Escape')
  await element('The best rye in town.').waitFor()
  // The typed wish does not contain this title, so it can only have come from the slides sent
  // along with it.
  expect(JSON.stringify(model.asked.at(-1))).toContain('More loaves each month')
})
