/*
 * Translates files with two people in one workspace, one of whom loses the connection for a while.
 * The first test checks that only a segment written by both leads to a question, and that the
 * exported file keeps its comments and contexts. The second brings in a newer version of a file
 * while one translator is offline, and follows each translation to its new number. In both, the
 * offline page must be open and live before it is cut off, and the online work is stored before it
 * returns.
 */
import { readFile } from 'node:fs/promises'
import type { Page } from 'playwright'
import { expect, it } from 'vitest'
import { bringTogether, openBrowser } from '../ground/journey.ts'

const { signUp, url } = openBrowser(undefined, 'orvane')

/**
 * Four texts after the header entry: 'Send' occurs twice and is told apart by its msgctxt, and the
 * letter count has two plural forms. The doubled backslash leaves a literal \n in the file, as the
 * format wants it.
 */
const catalogue = `msgid ""
msgstr ""
"Content-Type: text/plain; charset=UTF-8\\n"

#. The button of a letter
msgid "Send"
msgstr ""

msgctxt "menu"
msgid "Send"
msgstr ""

#, c-format
msgid "%d letter"
msgid_plural "%d letters"
msgstr[0] ""
msgstr[1] ""

msgid "Good bye, %s!"
msgstr ""
`

/** Writes the translation of a segment and confirms it. */
async function translate(page: Page, number: number, text: string) {
  const field = page.getByRole('textbox', { name: `Translation of segment ${number}` })
  // A segment shows its field only while it is open, so one that is closed is opened through its
  // button first.
  if (!(await field.isVisible())) {
    await page
      .getByRole('button', { name: `Translate segment ${number}` })
      .first()
      .click()
  }
  await field.fill(text)
  // The keys go to whatever has the focus, which is the field, since fill focuses it.
  await page.keyboard.press('Control+Shift+Enter')
}

it('has two people translate one file, one of them on a train, and hands it back whole', async () => {
  const ann = await signUp('Ann Wort', '/versalo')
  const ben = await signUp('Ben Satz', '/versalo')
  const { workspace_id, db } = await bringTogether(ann, ben)
  const { page } = ann
  await page
    .locator('input[type=file]')
    .first()
    .setInputFiles({
      name: 'post.po',
      mimeType: 'text/x-gettext-translation',
      buffer: Buffer.from(catalogue),
    })
  await page.getByText('4 texts').waitFor()
  await page.getByRole('button', { name: 'Begin' }).click()
  await page.getByRole('textbox', { name: 'Translation of segment 1' }).waitFor()

  await ben.page.evaluate(
    (id) => localStorage.setItem('orvane-current-workspace-id', id),
    workspace_id,
  )
  // Opens the very file that Ann has open, by taking over the path of her page.
  await ben.page.goto(url + new URL(page.url()).pathname)
  await ben.page.getByRole('textbox', { name: 'Translation of segment 1' }).waitFor()
  // Going offline before the page is live could leave it without what it needs to work on its own.
  await ben.page.getByText('Live', { exact: true }).waitFor()

  await ben.page.context().setOffline(true)
  await translate(ben.page, 4, 'Auf Wiedersehen, %s!')
  // Segment 1 is the one both translate, with different words. Segment 4 is Ben's alone and has to
  // go through without a question.
  await translate(ben.page, 1, 'Absenden')
  await translate(page, 1, 'Senden')
  await translate(page, 2, 'Nachricht senden')
  // Gives five entries for four texts, as the third text is stored once for each plural form.
  // Sorting by number and then by form keeps their places fixed.
  const stored = async () => {
    const { data } = await db
      .from('versalo_segments')
      .select('target_text')
      .order('segment_number')
      .order('plural_form')
    return data?.map(({ target_text }) => target_text)
  }
  // Ann's words must be stored before Ben reconnects. Otherwise his might arrive first, and the
  // question would go to her.
  await expect.poll(stored).toEqual(['Senden', 'Nachricht senden', '', '', ''])
  await ben.page.context().setOffline(false)
  // What both wrote is asked about, and nothing else.
  await ben.page.getByRole('button', { name: /^\d question/ }).click()
  await ben.page.getByText('Somebody else was here, too').waitFor()
  await ben.page
    .getByRole('button', { name: /^Keep theirs/ })
    .last()
    .click()
  await expect.poll(stored).toEqual(['Senden', 'Nachricht senden', '', '', 'Auf Wiedersehen, %s!'])

  // Waits until Ben's translation shows on Ann's page, so the export made from there has it.
  await page.getByText('Auf Wiedersehen, %s!').first().waitFor()
  await page.getByRole('button', { name: 'Export' }).click()
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    page.getByRole('menuitem', { name: 'Translated file' }).click(),
  ])
  expect(download.suggestedFilename()).toBe('post.de.po')
  const written = await readFile(await download.path(), 'utf8')
  expect(written).toContain('#. The button of a letter\nmsgid "Send"\nmsgstr "Senden"')
  expect(written).toContain('msgctxt "menu"\nmsgid "Send"\nmsgstr "Nachricht senden"')
  expect(written).toContain('msgid "Good bye, %s!"\nmsgstr "Auf Wiedersehen, %s!"')
  // The catalogue came without a language, so this header was added on export.
  expect(written).toContain('"Language: de\\n"')
})

it('keeps what was translated when a newer version of the file comes, on a train, too', async () => {
  const cleo = await signUp('Cleo Neu', '/versalo')
  const olga = await signUp('Olga Zug', '/versalo')
  const { workspace_id } = await bringTogether(cleo, olga)
  const { page } = cleo
  // Hands over a file under the same name each time, which is how the second call counts as a
  // newer version of the first.
  const take = async (texts: object, count: number) => {
    await page
      .locator('input[type=file]')
      .first()
      .setInputFiles({
        name: 'en.json',
        mimeType: 'application/json',
        buffer: Buffer.from(JSON.stringify(texts)),
      })
    await page.getByText(`${count} texts`).waitFor()
  }
  const field = (where: Page, number: number) =>
    where.getByRole('textbox', { name: `Translation of segment ${number}` })
  await take({ title: 'Welcome', open: 'Open the file', quit: 'Quit' }, 3)
  await page.getByRole('button', { name: 'Begin' }).click()
  await field(page, 1).waitFor()
  await olga.page.evaluate(
    (id) => localStorage.setItem('orvane-current-workspace-id', id),
    workspace_id,
  )
  await olga.page.goto(url + new URL(page.url()).pathname)
  await field(olga.page, 1).waitFor()
  await olga.page.getByText('Live', { exact: true }).waitFor()
  await olga.page.context().setOffline(true)
  // Written against the old version, where 'Quit' is number 3. In the new one it is number 4.
  await translate(olga.page, 3, 'Beenden')

  await translate(page, 1, 'Willkommen')
  await translate(page, 2, 'Datei öffnen')
  await page.getByRole('button', { name: 'Back to Texts of en.json' }).click()
  // Two of three texts are done. Olga's is still on her machine and does not count.
  await page.getByText('67%').first().waitFor()
  // A new text comes first and pushes the others down by one: 'Welcome' is 2 under another key,
  // the file text is 3 with changed words, and 'Quit' is 4.
  await take({ added: 'New', home: { title: 'Welcome' }, open: 'Open the files', quit: 'Quit' }, 4)
  await page.getByText('The newer version of en.json').waitFor()
  await page.getByRole('button', { name: 'Begin' }).click()
  await field(page, 1).waitFor()
  const textOf = (number: number) =>
    page.getByRole('button', { name: `Translate segment ${number}` }).textContent()
  expect(await textOf(2)).toBe('Willkommen')
  expect(await textOf(3)).toBe('Datei öffnen')
  // The text that only moved stays confirmed. The one whose source changed keeps its translation,
  // but as a draft.
  await page.getByRole('button', { name: 'Confirmed' }).waitFor()
  await page.getByRole('button', { name: 'Draft' }).waitFor()

  await olga.page.context().setOffline(false)
  // What Olga wrote for segment 3 has to land on segment 4, so it follows the text and not the
  // number. Sending it after reconnecting can take a while, hence the longer limit.
  await expect.poll(() => textOf(4), { timeout: 20_000 }).toBe('Beenden')
  // She goes on in the same version as everybody.
  await olga.page.getByText('Willkommen').waitFor()

  // What a reviewer has to say confirms nothing, and waits while they look at another text.
  const translateAt = (number: number) =>
    page.getByRole('button', { name: `Translate segment ${number}` }).click()
  const said = page.getByRole('textbox', { name: 'What you have to say about it' })
  await page.getByText('Review', { exact: true }).click()
  await translateAt(3)
  await said.fill('Which files?')
  // In the translation field a similar key confirms the segment. Here it must not, which the last
  // line checks by finding the draft still there.
  await said.press('Control+Enter')
  // Leaves segment 3 and comes back, so the note has to be kept with its text and not be lost with
  // the field.
  await translateAt(2)
  await translateAt(3)
  expect(await said.inputValue()).toBe('Which files?')
  await page.getByRole('button', { name: 'Draft' }).waitFor()
})
