import { PDFDocument } from '@cantoo/pdf-lib'
import type { Locator, Page } from 'playwright'
import { expect, it } from 'vitest'
import { clientOf, linkMailedTo, openBrowser, type Traveller } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

/** Opens a place of the e-signature app, which only the suite's page has. */
async function openInkseal({ page }: Traveller, place: string) {
  await page.addInitScript(() => {
    localStorage.setItem('inkseal-welcome', 'true')
    let settings = {}
    Object.defineProperty(window, '__SHAREWICK__', {
      get: () => settings,
      set: (served) => {
        settings = { ...served, target: 'orvane' }
      },
    })
  })
  await page.goto(`${url}/inkseal/${place}`)
}

async function dropPdf(page: Page, name: string) {
  const pdf = await PDFDocument.create()
  for (let i = 0; i < 2; i++) pdf.addPage([595, 842]).drawText(`${name}, page ${i + 1}`, { x: 72 })
  const buffer = Buffer.from(await pdf.save())
  const file = { name: `${name}.pdf`, mimeType: 'application/pdf', buffer }
  await page.locator('input[type=file]').setInputFiles(file)
}

const middleOf = async (place: Locator) => {
  const { x, y, width, height } = (await place.boundingBox())!
  return [x + width / 2, y + height / 2] as const
}

it('goes from a PDF to two signers, with fields placed by mouse and by keyboard', async () => {
  const sender = await signUp('Sara Send')
  const { page } = sender
  await openInkseal(sender, 'templates')
  await page.getByRole('button', { name: 'New agreement' }).click()
  await dropPdf(page, 'Lease_of_the_mill')
  const emails = ['Olga', 'Piet'].map((name) => `${name}-${Date.now()}@example.com`.toLowerCase())
  for (const [i, name] of ['Olga', 'Piet'].entries()) {
    await page.getByPlaceholder('Name').fill(name)
    await page.getByPlaceholder('Email').fill(emails[i]!)
    // The second one is still being typed when the dialog is left.
    if (i === 0) await page.keyboard.press('Enter')
  }
  await page.getByRole('button', { name: 'Place fields' }).click()
  await page.locator('canvas[data-drawn]').first().waitFor()

  // By mouse: dragged from the toolbox to a third of the page.
  const sheet = (await page.locator('[data-page="1"]').boundingBox())!
  const tool = page.getByRole('button', { name: 'Signature', exact: true })
  await page.mouse.move(...(await middleOf(tool)))
  await page.mouse.down()
  await page.mouse.move(sheet.x + sheet.width / 3, sheet.y + sheet.height / 4, { steps: 6 })
  await page.mouse.up()
  // Moved until its middle is 3 units beside that of the page, it lies on it.
  const first = page.getByRole('button', { name: 'Signature, Olga' })
  await page.mouse.move(...(await middleOf(first)))
  await page.mouse.down()
  const unit = sheet.width / 612
  await page.mouse.move(sheet.x + 309 * unit, sheet.y + sheet.height / 4, { steps: 6 })
  expect(await page.locator('[data-guide=x]').count()).toBeGreaterThan(0)
  await page.mouse.up()

  // By keyboard: placed for the other signer, moved, and one too many taken back.
  await page.getByRole('button', { name: 'Piet', exact: true }).press('Enter')
  await tool.press('Enter')
  await page.getByRole('button', { name: 'Signature, Piet' }).waitFor()
  for (let i = 0; i < 80; i++) await page.keyboard.press('Shift+ArrowDown')
  await page.keyboard.press('Control+d')
  await expect.poll(() => page.locator('[data-field]').count()).toBe(3)
  await page.keyboard.press('Control+z')

  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Send', exact: true }).click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  for (const email of emails) await linkMailedTo(email, /\/sign\//)
  const db = await clientOf(sender)
  const { data } = await db
    .from('inkseal_documents')
    .select('title, status, inkseal_fields (x, y, width, page_number, inkseal_signers (name))')
    .single()
  expect(data).toMatchObject({ title: 'Lease of the mill', status: 'pending' })
  const fields = data!.inkseal_fields.toSorted((a, b) => a.y - b.y)
  expect(fields).toMatchObject([
    { x: 206, width: 200, page_number: 1, inkseal_signers: { name: 'Olga' } },
    // As far down as the page goes.
    { x: 206, y: 742, page_number: 1, inkseal_signers: { name: 'Piet' } },
  ])
})

it('sends a template to fifty people from a list, and says who was left out', async () => {
  const sender = await signUp('Bram Bulk')
  const { page } = sender
  await openInkseal(sender, 'templates')
  await page.getByRole('button', { name: 'New template' }).first().click()
  await dropPdf(page, 'Notice')
  await page.getByRole('button', { name: 'Place fields' }).click()
  await page.locator('canvas[data-drawn]').first().waitFor()
  await page.getByRole('button', { name: 'More fields' }).click()
  for (const name of ['Signature', 'Company']) {
    await page.getByRole('button', { name, exact: true }).click()
  }
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await page.getByText('2 fields across 2 pages').waitFor()

  await page.getByRole('link', { name: 'Bulk Send' }).click()
  await page.getByRole('radio', { name: 'Notice' }).click()
  await page.getByRole('button', { name: 'Next' }).click()
  const stamp = Date.now()
  const people = Array.from({ length: 50 }, (_, i) =>
    i === 20
      ? 'Bad Address,bad@,'
      : `"No. ${i}, Jr.",p${i}-${stamp}@example.com,"Marsh, Hill & Co."`,
  )
  const buffer = Buffer.from(['Name,Email,Company', ...people, 'Nobody,nowhere,'].join('\n'))
  await page
    .locator('input[type=file]')
    .setInputFiles({ name: 'people.csv', mimeType: 'text/csv', buffer })
  await page.getByText('2 rows left out').waitFor()
  await page.getByText('Bad Address, bad@').waitFor()
  await page.getByRole('button', { name: 'Next' }).click()
  await page.getByRole('button', { name: 'Send to 49' }).click()
  await page.getByText('Bulk Send Complete').waitFor({ timeout: 60_000 })

  await linkMailedTo(`p49-${stamp}@example.com`, /\/sign\//)
  const db = await clientOf(sender)
  const { data } = await db
    .from('inkseal_documents')
    .select('title, status, inkseal_fields (label, default_value)')
    .order('title')
  expect(data).toHaveLength(49)
  expect(data!.every(({ status }) => status === 'pending')).toBe(true)
  expect(data!.find(({ title }) => title === 'Notice — No. 7, Jr.')?.inkseal_fields).toContainEqual(
    {
      label: 'Company',
      default_value: 'Marsh, Hill & Co.',
    },
  )
})

it('keeps an agreement for later, with its signers in their order', async () => {
  const sender = await signUp('Lena Later')
  const { page } = sender
  await openInkseal(sender, 'templates')
  await page.getByRole('button', { name: 'New agreement' }).click()
  await dropPdf(page, 'Lease')
  for (const name of ['Olga', 'Piet']) {
    await page.getByPlaceholder('Name').fill(name)
    await page.getByPlaceholder('Email').fill(`${name}@example.com`)
    await page.keyboard.press('Enter')
  }
  await page.getByRole('button', { name: 'Place fields' }).click()
  await page.getByRole('button', { name: 'Signature', exact: true }).click()
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await page.getByRole('button', { name: 'Order, message, schedule…' }).click()
  await page.getByRole('button', { name: 'Next' }).click()
  await page.getByRole('button', { name: 'Move Piet up' }).click()
  await page.getByRole('radio', { name: 'One after another' }).click()
  const next = async (at: string) => {
    await page.getByLabel('Send later').fill(at)
    await page.getByRole('button', { name: 'Next' }).click()
    await page.getByRole('button', { name: 'Schedule', exact: true }).click()
  }
  await next('2020-05-04T10:00')
  await page.getByRole('textbox', { name: 'Name of your company' }).fill('Later & Co')
  await page.getByRole('button', { name: 'Save and go on' }).click()
  await page.getByText('Scheduled time must be in the future.').waitFor()
  await page.getByRole('button', { name: 'Back' }).click()
  // The first attempt still holds its lock for a moment.
  await page.waitForTimeout(5000)
  await next('2035-05-04T10:00')
  await page.getByText('Will be sent on May 4, 2035 at 10:00 AM').waitFor()

  const db = await clientOf(sender)
  const { data } = await db
    .from('inkseal_documents')
    .select(
      'status, signing_order, scheduled_send_at, expires_at, inkseal_signers (name, order_position)',
    )
    .single()
  expect(data).toMatchObject({ status: 'draft', signing_order: 'sequential' })
  const length = Date.parse(data!.expires_at!) - Date.parse(data!.scheduled_send_at!)
  expect(length / 86_400_000).toBeCloseTo(30, 0)
  const signers = data!.inkseal_signers.toSorted((a, b) => a.order_position - b.order_position)
  expect(signers.map(({ name }) => name)).toEqual(['Piet', 'Olga'])
})
