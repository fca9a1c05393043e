import { readFile } from 'node:fs/promises'
import { createClient } from '@supabase/supabase-js'
import { expect, inject, it } from 'vitest'
import { pdfText } from '#functions/_shared/ai/pdfText.ts'
import { clientOf, linkMailedTo, openBrowser, type Traveller } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

/** The suite's page, not the equity product's. */
async function openSuite({ page }: Pick<Traveller, 'page'>, path: string) {
  await page.addInitScript(() => {
    let settings = {}
    Object.defineProperty(window, '__SHAREWICK__', {
      get: () => settings,
      set: (served) => {
        settings = { ...served, target: 'orvane' }
      },
    })
  })
  await page.goto(url + path)
}

it('loses no word between two windows, goes back to a version, and comes out as PDF', async () => {
  const ann = await signUp('Ann Author')
  const db = await clientOf(ann)
  const { page } = ann
  await openSuite(ann, '/scrivana')
  await page.getByRole('button', { name: 'New Document' }).first().click()
  const text = page.getByRole('textbox', { name: 'Document text' })
  await text.click()
  await page.keyboard.type('# Offer\nWe deliver in May.')
  const title = page.getByRole('textbox', { name: 'Document title' })
  await title.fill('Offer for Halden')

  // A second window writes in the same sentence.
  const other = await page.context().newPage()
  await openSuite({ page: other }, new URL(page.url()).pathname)
  const otherText = other.getByRole('textbox', { name: 'Document text' })
  await otherText.getByText('We deliver').click()
  await other.keyboard.press('End')
  await text.getByText('We deliver').click()
  await page.keyboard.press('Home')
  await Promise.all([other.keyboard.type(' Or June.'), page.keyboard.type('Gladly: ')])
  const merged = 'Gladly: We deliver in May. Or June.'
  for (const window of [text, otherText]) {
    await expect.poll(() => window.locator('p').first().textContent()).toBe(merged)
  }
  await other.close()

  // What is written after a version was kept is itself kept when that version comes back.
  await page.getByRole('tab', { name: 'Review' }).click()
  await page.getByRole('button', { name: 'Version History' }).click()
  await page.getByRole('button', { name: 'Save this version' }).click()
  await text.getByText(merged).click()
  await page.keyboard.press('End')
  await page.keyboard.type(' Spoiled')
  await page.getByRole('button', { name: /^Version \d+ .*Saved by hand/ }).click()
  await expect
    .poll(() => page.getByRole('list', { name: 'Changes' }).textContent())
    .toContain(`Added: ${merged} Spoiled`)
  await page.getByRole('button', { name: 'Restore this version' }).click()
  await expect.poll(() => text.locator('p').first().textContent()).toBe(merged)
  const kept = async () =>
    (await db.from('scrivana_versions').select('content').order('version_number')).data ?? []
  await expect.poll(async () => JSON.stringify((await kept()).at(-1))).toContain('Spoiled')

  await page.getByRole('tab', { name: 'Design' }).click()
  await page.getByRole('combobox', { name: 'Size' }).click()
  await page.getByRole('option', { name: 'Letter' }).click()
  await page.getByRole('combobox', { name: 'Watermark' }).click()
  await page.getByRole('option', { name: 'Confidential' }).click()
  await page.locator('.document-watermark').waitFor()
  const download = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Export' }).first().click()
  await page.getByRole('menuitem', { name: 'PDF' }).click()
  const file = await download
  expect(file.suggestedFilename()).toBe('offer-for-halden.pdf')
  const pdf = await readFile(await file.path())
  expect(pdf.toString('latin1')).toMatch(/MediaBox \[0 0 612\.?\d* 792\.?\d*\]/)
  const { pages } = await pdfText(new Uint8Array(pdf), 2)
  expect(pages).toHaveLength(1)
  for (const words of ['Offer', merged, 'CONFIDENTIAL']) expect(pages[0]).toContain(words)
})

it('never writes over a document that could not be loaded', async () => {
  const ann = await signUp('Ben Unlucky')
  const db = await clientOf(ann)
  const { page } = ann
  await expect.poll(async () => (await db.from('workspaces').select('id')).data?.length).toBe(1)
  const { data: workspaces } = await db.from('workspaces').select('id')
  const content = {
    type: 'doc',
    content: [{ type: 'paragraph', content: [{ type: 'text', text: 'Kept' }] }],
  }
  const { data } = await db
    .from('scrivana_documents')
    .insert({ workspace_id: workspaces![0]!.id, title: 'Deed', content })
    .select('id')
    .single()
  await page.route(/rpc\/scrivana_text/, (route) =>
    route.fulfill({ status: 400, json: { message: 'No luck', code: 'XX000' } }),
  )
  await openSuite(ann, `/scrivana/${data!.id}`)
  await page.getByText('Failed to load document').waitFor()
  expect(await page.getByRole('textbox', { name: 'Document text' }).count()).toBe(0)
  await page.unroute(/rpc\/scrivana_text/)
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect
    .poll(() => page.getByRole('textbox', { name: 'Document text' }).textContent())
    .toBe('Kept')
})

it('asks a colleague who may only read for approval, and hears what they say', async () => {
  const [ann, ben] = [await signUp('Cleo Writer'), await signUp('Dan Reader')]
  const db = await clientOf(ann)
  await expect.poll(async () => (await db.from('workspaces').select('id')).data?.length).toBe(1)
  const { data: workspace } = await db.from('workspaces').select('id').single()
  const { serviceKey } = inject('site')
  const service = createClient(url, serviceKey)
  const { data: reader } = await service
    .from('profiles')
    .select('user_id')
    .eq('email', ben.email)
    .single()
  const member = { workspace_id: workspace!.id, user_id: reader!.user_id, role: 'viewer' }
  expect((await service.from('workspace_members').insert(member)).error).toBeNull()

  await openSuite(ann, '/scrivana')
  await ann.page.getByRole('button', { name: 'New Document' }).first().click()
  await ann.page.getByRole('textbox', { name: 'Document text' }).click()
  await ann.page.keyboard.type('We deliver on time.')
  await ann.page.getByRole('button', { name: 'Approvals' }).click()
  await ann.page.getByRole('combobox', { name: 'Approver' }).click()
  await ann.page.getByRole('option', { name: /Dan Reader/ }).click()
  await ann.page.getByRole('button', { name: 'Request Approval' }).click()

  // The letter leads into the workspace of the document, where Dan may read and has a say.
  const link = await linkMailedTo(ben.email, /scrivana/)
  await openSuite(ben, new URL(link).pathname)
  const { page } = ben
  const request = page.getByRole('region', { name: 'Your approval' })
  await request.waitFor()
  await page.getByText('You can read this document.').waitFor()
  await page.getByRole('button', { name: 'Comments' }).click()
  await page.getByRole('textbox', { name: 'Write a comment...' }).fill('By when? @Cleo Writer ')
  await page.getByRole('button', { name: 'Comment', exact: true }).click()
  await page.getByRole('article', { name: 'Comment of Dan Reader' }).waitFor()
  await linkMailedTo(ann.email, /scrivana/)
  await page.getByRole('button', { name: 'Approvals' }).click()
  await request.getByRole('button', { name: 'Approve' }).click()
  await ann.page.getByRole('combobox', { name: 'Status' }).getByText('Approved').waitFor()
})
