import { readFile } from 'node:fs/promises'
import type { Page } from 'playwright'
import { expect, it } from 'vitest'
import { clientOf, openBrowser } from '../ground/journey.ts'

const { arrive, signUp } = openBrowser(undefined, 'orvane')

it('takes an answer in Arabic once, through a connection that breaks while it is sent', async () => {
  const ann = await signUp('Ann Kite', '/inquira/templates')
  const { page } = ann
  await page.getByRole('button', { name: 'Quick poll' }).click()
  await page.getByRole('button', { name: 'Use this template' }).click()
  await page.getByRole('tab', { name: 'Languages' }).click()
  await page.getByRole('button', { name: 'Add language' }).click()
  await page.getByRole('button', { name: /Arabic/ }).click()
  const title = page.getByLabel('Which day suits you best? in Arabic')
  await title.fill('أي يوم يناسبك؟')
  await title.blur()
  await page.getByText(/1\/\d+ strings/).waitFor()
  await page.getByRole('button', { name: 'Publish', exact: true }).click()
  await page.getByText('The form is published').waitFor()

  const db = await clientOf(ann)
  const { data: form } = await db.from('inquira_forms').select('id, slug').single().throwOnError()
  const phone = await arrive('Nour', `/form/${form.slug}`, { width: 390, height: 780 }, 'ar-EG')
  const visitor = phone.page
  await visitor.getByRole('heading', { name: 'أي يوم يناسبك؟' }).waitFor()
  expect(await visitor.locator('[lang=ar]').getAttribute('dir')).toBe('rtl')
  const next = visitor.getByRole('button', { name: 'التالي' })
  await next.click()
  await visitor.getByRole('alert').getByText('هذا الحقل مطلوب').waitFor()
  await visitor.getByText('Wednesday').click()
  await next.click()

  // Somebody else answers in a copy of the tab, and begins with the first question.
  const [copy] = await Promise.all([
    visitor.context().waitForEvent('page'),
    visitor.evaluate(() => void window.open(location.href)),
  ])
  await copy.getByRole('heading', { name: 'أي يوم يناسبك؟' }).waitFor()
  await copy.close()

  // The server hears the last step, and its reply is lost.
  let lost = 0
  await visitor.route('**/functions/v1/inquira-form', async (route) => {
    if (lost > 0) return route.continue()
    lost += 1
    await route.fetch()
    await route.abort('connectionreset')
  })
  await visitor.getByRole('textbox').fill('بعد الظهر')
  await visitor.getByRole('button', { name: 'إرسال' }).click()
  await visitor.getByText('Noted. Thank you!').waitFor()
  expect(lost).toBe(1)

  const { data: answers } = await db.from('inquira_responses').select('partial, language, answers')
  expect(answers).toMatchObject([{ partial: false, language: 'ar' }])
  expect(Object.values(answers![0]!.answers as object)).toEqual(
    expect.arrayContaining(['Wednesday', 'بعد الظهر']),
  )

  // Worded anew, the option is still the one that was chosen.
  await page.getByRole('tab', { name: 'Questions' }).click()
  await page.getByRole('button', { name: 'Option 2: Wednesday' }).click()
  await page.keyboard.type('Midweek')
  await page.keyboard.press('Enter')
  await page.getByRole('tab', { name: 'Answers' }).click()

  await page.getByRole('row').getByText('Wednesday').waitFor()
  await page.getByText('Summary', { exact: true }).click()
  await page.getByRole('listitem').filter({ hasText: 'Midweek' }).getByText('1 · 100').waitFor()
})

async function savedFile(page: Page) {
  await page.getByRole('button', { name: 'More', exact: true }).click()
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    page.getByRole('menuitem', { name: 'Save as a file' }).click(),
  ])
  const path = await download.path()
  // Pictures get a place of their own wherever they are brought.
  const text = (await readFile(path, 'utf8')).replace(/[\da-f-]{36}\/[\da-f-]{36}/g, 'place')
  return { path, text, file: JSON.parse(text) }
}

it('comes back whole from a file, with its languages and pictures', async () => {
  const ann = await signUp('Ann Kite', '/inquira/templates')
  const { page } = ann
  await page.getByRole('button', { name: 'Quick poll' }).click()
  await page.getByRole('button', { name: 'Use this template' }).click()
  await page.getByRole('tab', { name: 'Languages' }).click()
  await page.getByRole('button', { name: 'Add language' }).click()
  await page.getByRole('button', { name: /German/ }).click()
  const title = page.getByLabel('Which day suits you best? in German')
  await title.fill('Welcher Tag passt?')
  await title.blur()
  await page.getByText(/1\/\d+ strings/).waitFor()
  await page.getByRole('tab', { name: 'Design' }).click()
  await page.getByRole('tab', { name: 'Logo' }).click()
  const logo = await page.screenshot({ clip: { x: 0, y: 0, width: 40, height: 40 } })
  await page
    .locator('input[type=file]')
    .setInputFiles({ name: 'logo.png', mimeType: 'image/png', buffer: logo })
  await page.getByRole('img', { name: 'Logo' }).waitFor()
  const first = await savedFile(page)
  expect(first.text).toContain('Welcher Tag passt?')
  expect(first.text).toContain('data:image/png;base64,')

  const ben = await signUp('Ben Other', '/inquira/forms')
  await ben.page.getByText('No forms yet').first().waitFor()
  await ben.page
    .locator('input[type=file]')
    .setInputFiles({ name: 'poll.json', mimeType: '', buffer: await readFile(first.path) })
  await ben.page.getByRole('tab', { name: 'Questions' }).waitFor()
  expect((await savedFile(ben.page)).file).toEqual(first.file)
})
