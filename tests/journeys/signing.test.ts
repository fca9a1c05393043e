import { PDFDocument } from '@cantoo/pdf-lib'
import type { Page } from 'playwright'
import { expect, it } from 'vitest'
import { clientOf, linkMailedTo, openBrowser, password, type Traveller } from '../ground/journey.ts'

const { url, arrive, signUp } = openBrowser()
const phone = { width: 390, height: 844 }

/** An agreement that the traveller sends to people with a signature and a name to fill in. */
async function sendAgreement(sender: Traveller, names: string[], send = true) {
  const db = await clientOf(sender)
  // The page makes the first workspace of a new account.
  const first = async () => (await db.from('workspaces').select('id').limit(1)).data?.[0]?.id ?? ''
  await expect.poll(first).not.toBe('')
  const workspaceId = await first()
  const pdf = await PDFDocument.create()
  for (let i = 0; i < 3; i++) {
    pdf.addPage([595, 842]).drawText(`Lease of the mill, page ${i + 1}`, { x: 72, y: 760 })
  }
  const path = `${workspaceId}/${crypto.randomUUID()}.pdf`
  const files = db.storage.from('inkseal-documents')
  await files.upload(path, await pdf.save(), { contentType: 'application/pdf' })
  const signers = names.map((name, i) => ({
    name,
    email: `${name.toLowerCase()}-${Date.now()}@example.com`,
    fields: [
      { field_type: 'signature', page_number: 3, x: 60 + 260 * i, y: 300, width: 200, height: 50 },
      { field_type: 'title', label: 'Job title', x: 60 + 260 * i, y: 120, width: 200, height: 24 },
    ],
  }))
  const { data, error } = await db.rpc('inkseal_add_envelope', {
    p_document: {
      workspace_id: workspaceId,
      title: 'Lease of the mill',
      file_url: files.getPublicUrl(path).data.publicUrl,
      signing_order: 'sequential',
    },
    p_signers: signers,
  })
  if (error) throw error
  const { id } = data as { id: string }
  if (send) await db.functions.invoke('inkseal-send', { body: { document_id: id } })
  const read = async () => (await db.from('inkseal_documents').select().eq('id', id).single()).data!
  return { db, read, emails: signers.map(({ email }) => email) }
}

async function openLink(name: string, email: string, size = phone) {
  const link = new URL(await linkMailedTo(email, /\/sign\//))
  const { page } = await arrive(name, link.pathname, size)
  await page.locator('canvas[data-drawn]').first().waitFor()
  return page
}

/** Fills in, signs and confirms, as far as the last button. */
async function signOn(page: Page, how: 'Draw' | 'Type' = 'Draw') {
  await page.getByRole('button', { name: 'I have read it' }).click()
  await page.getByRole('button', { name: 'Continue', exact: true }).click()
  await page.getByText('Fill this in to go on.').waitFor()
  await page.getByLabel('Job title').fill('Miller')
  await page.getByRole('button', { name: 'Continue', exact: true }).click()
  if (how === 'Draw') {
    const pad = page.getByRole('img', { name: 'Draw your signature' })
    await pad.scrollIntoViewIfNeeded()
    const { x, y, width, height } = (await pad.boundingBox())!
    await page.mouse.move(x + width * 0.2, y + height * 0.6)
    await page.mouse.down()
    await page.mouse.move(x + width * 0.5, y + height * 0.2, { steps: 8 })
    await page.mouse.move(x + width * 0.8, y + height * 0.6, { steps: 8 })
    await page.mouse.up()
  } else await page.getByRole('tab', { name: how }).click()
  await page.getByRole('button', { name: 'Use this signature' }).click()
  await page.getByText('I agree to read and sign').click()
  await page.getByRole('button', { name: 'Continue', exact: true }).click()
  await page.getByRole('button', { name: 'Sign now' }).waitFor()
}

/** The same without a mouse: each step begins at its heading, and arrow keys choose how to sign. */
async function signByKeyboard(page: Page) {
  const { keyboard } = page
  const isAt = (name: string) =>
    page.evaluate((wanted) => {
      const at = document.activeElement as HTMLInputElement | null
      const own = at?.getAttribute('aria-label') ?? at?.labels?.[0]?.textContent
      return (own ?? at?.textContent ?? '').includes(wanted)
    }, name)
  const goTo = async (name: string) => {
    for (let press = 0; press < 40; press += 1) {
      await keyboard.press('Tab')
      if (await isAt(name)) return
    }
    throw new Error(`Tab doesn't reach “${name}”`)
  }
  const goOn = async (button: string, heading: RegExp) => {
    await goTo(button)
    await keyboard.press('Enter')
    await page.getByRole('heading', { name: heading }).and(page.locator(':focus')).waitFor()
  }
  await goOn('I have read it', /Fill in your part/)
  await goTo('Job title')
  await keyboard.type('Miller')
  await goOn('Continue', /Your signature/)
  await goTo('Draw')
  await keyboard.press('ArrowRight')
  await page
    .getByRole('tab', { name: 'Type', selected: true })
    .and(page.locator(':focus'))
    .waitFor()
  await goTo('Use this signature')
  await keyboard.press('Enter')
  await goTo('I agree to read and sign')
  await keyboard.press('Space')
  await goOn('Continue', /Ready to sign/)
  await goTo('Sign now')
  await keyboard.press('Enter')
}

it('is signed by two people in order, on a phone and a desk, and proved by the file', async () => {
  const { db, read, emails } = await sendAgreement(await signUp('Mara Mill'), ['Olga', 'Piet'])
  const olga = await openLink('Olga', emails[0]!)
  expect(await olga.evaluate(() => document.body.scrollWidth)).toBe(phone.width)
  await signOn(olga)
  await olga.getByRole('button', { name: 'Sign now' }).click()
  await olga.getByText('You have signed').waitFor()
  expect((await read()).status).toBe('in_progress')
  const visit = await db.from('inkseal_signer_events').select('event_type, metadata')
  expect(visit.data).toContainEqual({
    event_type: 'left_field',
    metadata: expect.objectContaining({ field_label: 'Job title', filled: true }),
  })

  const piet = await openLink('Piet', emails[1]!, { width: 1360, height: 880 })
  await signByKeyboard(piet)
  const saved = piet.waitForEvent('download')
  await piet.getByRole('button', { name: 'Download the signed file' }).click()
  const file = await (await saved).path()
  expect((await read()).status).toBe('completed')

  const { id } = await read()
  const { page } = await arrive('Judge', `/verify/${id}`, phone)
  await page.locator('input[type=file]').setInputFiles({
    name: 'lease.pdf',
    mimeType: 'application/pdf',
    buffer: await import('node:fs/promises').then(({ readFile }) => readFile(file)),
  })
  await page.getByText('Yes, nothing was changed').waitFor()
  const original = await db.storage
    .from('inkseal-documents')
    .download((await read()).file_url!.split('/inkseal-documents/')[1]!)
  await page.locator('input[type=file]').setInputFiles({
    name: 'lease.pdf',
    mimeType: 'application/pdf',
    buffer: Buffer.from(await original.data!.arrayBuffer()),
  })
  await page.getByText('This is the file before it was signed').waitFor()
})

it('ends when someone declines, with the reason', async () => {
  const { db, read, emails } = await sendAgreement(await signUp('Nora Mill'), ['Olga', 'Piet'])
  const page = await openLink('Olga', emails[0]!)
  await page.getByRole('button', { name: 'Decline' }).click()
  await page.getByLabel('Reason').fill('  The rent is too high ')
  await page.getByRole('dialog').getByRole('button', { name: 'Decline' }).click()
  await page.getByText('This agreement was declined').waitFor()
  const { id, status } = await read()
  expect(status).toBe('declined')
  const { data } = await db
    .from('inkseal_signers')
    .select('decline_reason')
    .eq('document_id', id)
    .order('order_position')
  expect(data?.map((signer) => signer.decline_reason)).toEqual(['The rent is too high', null])
})

it('is signed in person on one device that goes around', async () => {
  const sender = await signUp('Vera Mill')
  const { read } = await sendAgreement(sender, ['Olga', 'Piet'], false)
  const { page } = sender
  // The suite's page, not the equity product's.
  await page.addInitScript(() => {
    let settings = {}
    Object.defineProperty(window, '__SHAREWICK__', {
      get: () => settings,
      set: (served) => {
        settings = { ...served, target: 'orvane' }
      },
    })
  })
  await page.goto(`${url}/inkseal/in-person`)
  await page.getByRole('combobox', { name: 'Agreement' }).click()
  await page.getByRole('option', { name: 'Lease of the mill' }).click()
  await page.getByRole('button', { name: 'Start session' }).click()
  for (const name of ['Olga', 'Piet']) {
    await page.getByRole('heading', { name: `Hand the device to ${name}` }).waitFor()
    await page.getByRole('button', { name: `I am ${name}` }).click()
    await signOn(page, 'Type')
    await page.getByRole('button', { name: 'Sign now' }).click()
  }
  await page.getByRole('heading', { name: 'Everyone has signed' }).waitFor()
  expect((await read()).status).toBe('completed')

  // Whoever holds the device gets to no other agreement, whatever address they type.
  await page.goto(`${url}/inkseal/documents`)
  await page.getByRole('button', { name: 'Back to the app' }).click()
  await page.getByLabel('Password').fill('a guess')
  await page.getByRole('button', { name: 'Continue' }).click()
  await page.getByRole('main').getByRole('alert').waitFor()
  await page.getByLabel('Password').fill(password)
  await page.getByRole('button', { name: 'Continue' }).click()
  await page.getByRole('heading', { name: 'Sign at one table' }).waitFor()
})
