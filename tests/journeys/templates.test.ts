/*
 * Follows one letter template from the gallery to finished documents. Ann takes it over, edits it
 * across a reload and in two windows, makes 30 documents from a list, and publishes a link through
 * which a visitor makes one more. A placeholder typed at the start is filled from the list later,
 * so the editing steps have to be saved before the documents are made.
 */
import { expect, it } from 'vitest'
import { clientOf, openAs, openBrowser } from '../ground/journey.ts'

const { url, arrive, signUp } = openBrowser(undefined, 'orvane')

it('writes a template once, makes a document for each row of a list, and lets a visitor fill it in', async () => {
  const ann = await signUp('Ann Lawson')
  const { page } = ann
  await page.goto(`${url}/juriva/templates`)
  const offer = page.getByRole('listitem').filter({ hasText: 'Employment Offer Letter' })
  await offer.getByRole('button', { name: 'Take over' }).click()

  // What is typed outlives a reload, and is the template's once it is saved.
  const opening = page.locator('main [contenteditable=true]').first()
  // Clicking the text is what turns it into an editable field. The locator above is looked up only
  // when used, so it may be defined before that field exists.
  await page.getByText('We look forward to working with you.').click()
  await opening.waitFor()
  await page.keyboard.press('Control+End')
  await page.keyboard.type(' Bring {{lucky_charm}}.')
  await page.getByText('Not saved').waitFor()
  // Reloads while the text is still unsaved, so what comes back is the kept draft and not the
  // stored template.
  await page.reload()
  await page.getByText('Bring {{lucky_charm}}.').waitFor()
  await page.keyboard.press('Control+s')
  await page.getByText('Template saved').waitFor()
  await page.getByRole('button', { name: 'Section', exact: true }).click()
  const heading = page.getByLabel('Section title').last()
  await heading.click()
  // Typed key by key with a pause, so that a redraw in between would show as lost or misplaced
  // letters in the check below.
  await page.keyboard.type('Lucky charms', { delay: 50 })
  expect(await heading.inputValue()).toBe('Lucky charms')
  await page.keyboard.press('Control+s')

  // Typed in one window, it stands in the other too, and once, whichever of them saves it.
  await page.getByText('Bring {{lucky_charm}}.').click()
  await page.keyboard.press('Control+End')
  await page.keyboard.type(' Wear it.')
  await page.getByText('Not saved').waitFor()
  const beside = await page.context().newPage()
  await openAs({ page: beside }, 'orvane')
  await beside.goto(page.url())
  await beside.getByText('Wear it.').waitFor()
  await page.getByRole('heading', { name: 'Employment Offer Letter' }).click()
  // The text typed in the first window is saved from the second, and the first has to notice that
  // it is saved.
  await beside.keyboard.press('Control+s')
  await page.getByText('· Saved').waitFor()
  await page.getByText('Wear it.').click()
  await page.keyboard.press('Control+End')
  // Nobody waits before they save.
  await page.keyboard.type(' Daily.')
  await page.keyboard.press('Control+s')
  await beside.getByText('Wear it. Daily.').waitFor()
  await beside.close()
  // The s flag lets the dot cross line breaks, so a second 'Wear it.' is found even in another
  // paragraph.
  expect(await page.locator('main').innerText()).not.toMatch(/Wear it\..*Wear it\./s)

  await page.getByRole('button', { name: 'More' }).click()
  await page.getByRole('menuitem', { name: 'Generate from a list' }).click()
  const list = page.getByRole('dialog')
  // The rows differ only in the number after the name. The salary is written the German way, and
  // 72.500,50 has to come out as $72,500.50 in the documents.
  const rows = Array.from({ length: 30 }, (_, i) => `Jörg Groß ${i + 1};"72.500,50";Kleeblatt`)
  await list.locator('input[type=file]').setInputFiles({
    name: 'liste.csv',
    mimeType: 'text/csv',
    buffer: Buffer.from(['Candidate name;Annual salary;Lucky charm', ...rows].join('\n')),
  })
  await list.getByRole('button', { name: 'Preview' }).click()
  await list.getByRole('button', { name: 'Make 30 documents' }).click()
  await page.getByText('30 of 30 rows').waitFor({ timeout: 60_000 })
  const db = await clientOf(ann)
  const { data } = await db.from('patternly_generated_documents').select('title, body_text')
  // Counts distinct titles, so a row made twice would fail. It also guards the loop below, which
  // would pass on an empty answer.
  expect(new Set(data?.map(({ title }) => title)).size).toBe(30)
  for (const { body_text } of data ?? []) {
    expect(body_text).toContain('$72,500.50')
    expect(body_text).toContain('Bring Kleeblatt.')
  }

  await page.goto(`${url}/juriva/templates/settings/links`)
  await page.getByRole('button', { name: 'New link' }).first().click()
  await page.getByRole('combobox', { name: 'Template' }).click()
  await page.getByRole('option', { name: 'Employment Offer Letter' }).click()
  await page.getByRole('button', { name: 'Create link' }).click()
  const link = new URL(await page.getByLabel('Link', { exact: true }).inputValue())
  // Takes only the path of the link, so the visitor opens it on the site under test, whatever host
  // it names.
  const { page: form } = await arrive('Visitor', link.pathname)
  await form.getByLabel('Candidate name').fill('Kim')
  await form.getByLabel('Your e-mail').fill('kim@example.com')
  // Starts listening before the click and awaits afterwards, since a download that begins at once
  // would otherwise be missed.
  const file = form.waitForEvent('download')
  await form.getByRole('button', { name: 'Make my document' }).click()
  expect((await file).suggestedFilename()).toBe('employment-offer-letter.pdf')
  await page.getByText('kim@example.com').waitFor()
  const kept = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Download “Employment Offer Letter”' }).click()
  expect((await kept).suggestedFilename()).toBe('employment-offer-letter.pdf')
})
