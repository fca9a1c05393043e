import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import type { Page } from 'playwright'
import { expect, it } from 'vitest'
import { clientOf, linkMailedTo, openBrowser } from '../ground/journey.ts'

const { url, arrive, signUp } = openBrowser()

/** Opens the suite's page, which has all apps. */
async function openDocuments(page: Page) {
  await page.addInitScript(() => {
    let settings = {}
    Object.defineProperty(window, '__SHAREWICK__', {
      get: () => settings,
      set: (served) => {
        settings = { ...served, target: 'orvane' }
      },
    })
  })
  await page.goto(`${url}/scrivana`)
}

async function beginFrom(page: Page, template: string) {
  await page.getByRole('button', { name: 'Template', exact: true }).click()
  const library = page.getByRole('dialog')
  await library.getByRole('button', { name: template }).click()
  await library.getByRole('button', { name: 'Use Template' }).click()
  await library.waitFor({ state: 'detached' })
  await page.getByLabel('Document text').waitFor()
}

const openPanel = (page: Page, name: string) =>
  page.getByRole('navigation', { name: 'Panels' }).getByRole('button', { name }).click()

/** Each text of a PDF's page with its place, counted from the top left. */
async function textsOf(file: Blob, pageNumber: number) {
  const pdf = await getDocument({ data: new Uint8Array(await file.arrayBuffer()) }).promise
  const page = await pdf.getPage(pageNumber)
  const { width, height } = page.getViewport({ scale: 1 })
  const { items } = await page.getTextContent()
  const texts = items.flatMap((item) =>
    'str' in item
      ? [
          {
            text: item.str,
            x: item.transform[4] as number,
            y: height - (item.transform[5] as number),
          },
        ]
      : [],
  )
  return { texts, width, height }
}

it('goes from a template to a signed PDF, its prices right and its fields in place', async () => {
  const sender = await signUp('Tilda Term')
  const { page } = sender
  await openDocuments(page)
  await beginFrom(page, 'Price Quote')

  await openPanel(page, 'Variables')
  await page.getByRole('textbox', { name: 'Client company' }).fill('Fjord & Sons')
  await page.getByRole('textbox', { name: 'Quote number' }).fill('Q-17')

  await page.getByText('Grand Total').click()
  await page.getByRole('tab', { name: 'Insert', exact: true }).click()
  await page.getByRole('button', { name: 'Pricing Table' }).click()
  const pricing = page.getByRole('dialog')
  await pricing.getByRole('group', { name: 'Item 2' }).getByLabel('Quantity').fill('7')
  await pricing.getByRole('button', { name: 'Update Table' }).click()
  await pricing.waitFor({ state: 'detached' })
  // 1,200.00 + 7 × 89.90 less 5% + 150.00, and 20% tax on that.
  await page.getByText('$2,337.41').waitFor()
  expect(await page.getByText('Grand Total').count()).toBe(1)

  const email = `fjord-${Date.now()}@example.com`
  await openPanel(page, 'Recipients')
  await page.getByRole('button', { name: 'Edit Client' }).click()
  const form = page.getByRole('complementary', { name: 'Recipients' })
  await form.getByRole('textbox', { name: 'Name' }).fill('Finn Fjord')
  await form.getByRole('textbox', { name: 'E-mail' }).fill(email)
  await form.getByRole('button', { name: 'Save' }).click()
  await page.getByRole('button', { name: 'Edit Finn Fjord' }).waitFor()

  await page.getByRole('tab', { name: 'Sign', exact: true }).click()
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  const sending = page.getByRole('dialog', { name: 'Send for Signature' })
  const question = page.getByRole('alertdialog')
  await sending.getByRole('button', { name: 'Send', exact: true }).click()
  await question.getByText('Client address').waitFor()
  await question.getByRole('button', { name: 'Fill in' }).click()
  await sending.waitFor({ state: 'detached' })
  await page.getByRole('textbox', { name: 'Client address' }).waitFor()
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await sending.getByRole('button', { name: 'Send', exact: true }).click()
  await question.getByRole('button', { name: 'Send anyway' }).click()
  await sending.waitFor({ state: 'detached' })

  // Each field of the agreement lies around the label that the PDF has for it.
  const db = await clientOf(sender)
  const { data: agreement } = await db
    .from('inkseal_documents')
    .select('id, file_url, inkseal_fields (field_type, label, page_number, x, y, width, height)')
    .single()
  const path = agreement!.file_url!.split('/inkseal-documents/')[1]!
  const file = (await db.storage.from('inkseal-documents').download(path)).data!
  const fields = agreement!.inkseal_fields
  expect(fields.map(({ field_type }) => field_type).sort()).toEqual(['date_signed', 'signature'])
  for (const field of fields) {
    const { texts, width, height } = await textsOf(file, field.page_number)
    const left = (field.x * width) / 612
    const top = (field.y * height) / 792
    const label = texts.find(
      ({ text, x, y }) =>
        text === field.label &&
        x > left &&
        x < left + (field.width * width) / 612 &&
        y > top &&
        y < top + (field.height * height) / 792,
    )
    expect(label, field.label ?? '').toBeDefined()
  }
  const words = (await textsOf(file, 1)).texts.map(({ text }) => text).join(' ')
  expect(words).toContain('Fjord & Sons')
  expect(words).toContain('$2,337.41')

  const link = new URL(await linkMailedTo(email, /\/sign\//))
  const { page: client } = await arrive('Finn', link.pathname, { width: 390, height: 844 })
  await client.locator('canvas[data-drawn]').first().waitFor()
  await client.getByRole('button', { name: 'I have read it' }).click()
  await client.getByRole('tab', { name: 'Type' }).click()
  await client.getByRole('button', { name: 'Use this signature' }).click()
  await client.getByText('I agree to read and sign').click()
  await client.getByRole('button', { name: 'Continue', exact: true }).click()
  await client.getByRole('button', { name: 'Sign now' }).click()
  await client.getByRole('button', { name: 'Download the signed file' }).waitFor()

  // The sender, who has the document open all the while, learns of it there.
  await page.getByRole('complementary', { name: 'Signatures' }).getByText('Completed').waitFor()
  await page.getByRole('combobox').filter({ hasText: 'Completed' }).waitFor()
  const saved = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Download signed PDF' }).click()
  expect((await saved).suggestedFilename()).toBe('price-quote-signed.pdf')
})

it('keeps a comment that could not be saved, and finds its words after the text has moved', async () => {
  const { page } = await signUp('Cora Note')
  await openDocuments(page)
  await beginFrom(page, 'Project Brief')
  const words = 'What happens if we don’t do this?'.replace('’', "'")
  const sentence = page.getByText(words)
  await sentence.click({ clickCount: 3 })
  const passage = await page.evaluate(() => getSelection()?.toString().trim())
  await openPanel(page, 'Comments')
  const comment = page.getByPlaceholder('Write a comment...')
  const send = page.getByRole('button', { name: 'Comment', exact: true })
  await page.route('**/rest/v1/scrivana_comments*', (route) =>
    route.request().method() === 'POST' ? route.abort() : route.continue(),
  )
  await comment.fill('Say what it costs us.')
  await send.click()
  await page.getByText('Failed to add comment').waitFor()
  expect(await comment.inputValue()).toBe('Say what it costs us.')
  await page.unroute('**/rest/v1/scrivana_comments*')
  await send.click()
  await page.getByRole('article').getByText('Say what it costs us.').waitFor()

  await page.getByRole('heading', { name: 'Why now' }).click()
  await page.keyboard.press('Home')
  await page.keyboard.type('A new beginning. ')
  await page.getByTitle('Go to this passage').click()
  const selected = () => page.evaluate(() => getSelection()?.toString().trim())
  await expect.poll(selected).toBe(passage)
})
