import { readFile } from 'node:fs/promises'
import { PDFDocument } from '@cantoo/pdf-lib'
import { unzipSync } from 'fflate'
import { expect, it } from 'vitest'
import { clientOf, openBrowser, type Traveller } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

/** The suite's page, not the equity product's. */
async function openSuite({ page }: Traveller, workspaceId: string, path = '') {
  await page.addInitScript((id) => {
    let settings = {}
    Object.defineProperty(window, '__SHAREWICK__', {
      get: () => settings,
      set: (served) => {
        settings = { ...served, target: 'orvane' }
      },
    })
    localStorage.setItem('orvane-current-workspace-id', id)
  }, workspaceId)
  await page.goto(`${url}/inkseal/documents${path}`)
}

async function addAgreements(sender: Traveller, agreements: [title: string, signer: string][]) {
  const db = await clientOf(sender)
  const first = async () => (await db.from('workspaces').select('id').limit(1)).data?.[0]?.id ?? ''
  await expect.poll(first).not.toBe('')
  const workspaceId = await first()
  const files = db.storage.from('inkseal-documents')
  for (const [title, name] of agreements) {
    const pdf = await PDFDocument.create()
    pdf.addPage().drawText(`${title} with ${name}`, { x: 72, y: 700 })
    const path = `${workspaceId}/${crypto.randomUUID()}.pdf`
    await files.upload(path, await pdf.save(), { contentType: 'application/pdf' })
    const { error } = await db.rpc('inkseal_add_envelope', {
      p_document: {
        workspace_id: workspaceId,
        title,
        status: 'pending',
        file_url: files.getPublicUrl(path).data.publicUrl,
      },
      p_signers: [{ name, email: `${name.toLowerCase()}@example.com` }],
    })
    if (error) throw error
  }
  return { db, workspaceId }
}

it('files agreements, finds them again and downloads them together', async () => {
  const ann = await signUp('Ann Lee')
  const { workspaceId } = await addAgreements(ann, [
    ['Lease', 'Olga'],
    ['Lease', 'Piet'],
    ['Loan 50%', 'Olga'],
  ])
  const { page } = ann
  await openSuite(ann, workspaceId)
  const row = (text: string) => page.getByRole('row').filter({ hasText: text })
  const rows = page.getByRole('grid', { name: 'Agreements' }).locator('tbody tr')
  await expect.poll(() => rows.count()).toBe(3)

  await page.getByRole('button', { name: 'New Folder' }).click()
  await page.getByLabel('Folder name…').fill('Leases')
  await page.keyboard.press('Enter')
  await page.getByText('Folder created').waitFor()
  for (const name of ['Olga', 'Piet']) {
    await row('Lease').filter({ hasText: name }).getByRole('checkbox').click()
  }
  await page.getByRole('toolbar', { name: 'Selection' }).getByText('Move').click()
  await page.getByRole('dialog').getByRole('combobox').click()
  await page.getByRole('option', { name: 'Leases' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Move' }).click()
  await page.getByRole('button', { name: 'Leases', exact: true }).click()
  await expect.poll(() => rows.count()).toBe(2)

  await page.getByRole('toolbar', { name: 'Selection' }).getByText('Tag').click()
  await page.getByLabel('Add a tag').fill('urgent')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Remove tag urgent' }).waitFor()
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).click()
  await page.getByRole('button', { name: 'All Documents' }).click()
  await expect.poll(() => rows.count()).toBe(3)
  await page.getByRole('button', { name: /^urgent/ }).click()
  await expect.poll(() => rows.count()).toBe(2)

  const search = page.getByLabel('Search titles, files and signers')
  await search.fill('signer:PIET')
  await expect.poll(() => rows.allInnerTexts()).toEqual([expect.stringContaining('Piet')])
  // Signs that mean something to a database are found as they are typed.
  await page.getByRole('button', { name: /^urgent/ }).click()
  await search.fill('50%')
  await expect.poll(() => rows.allInnerTexts()).toEqual([expect.stringContaining('Loan 50%')])
  await search.fill('')
  await expect.poll(() => rows.count()).toBe(3)

  await page.getByLabel(/Select all/).click()
  const saved = page.waitForEvent('download')
  await page.getByRole('toolbar', { name: 'Selection' }).getByText('Download').click()
  const archive = unzipSync(await readFile(await (await saved).path()))
  expect(Object.keys(archive).sort()).toEqual(['Lease (1).pdf', 'Lease.pdf', 'Loan 50%.pdf'])
  for (const file of Object.values(archive)) await PDFDocument.load(file)
})

it('is talked about by two people who see each other', async () => {
  const mara = await signUp('Mara Mill')
  const { db, workspaceId } = await addAgreements(mara, [['Lease of the mill', 'Olga']])
  const jon = await signUp('Jon Race')
  const invitation = await db.rpc('invite_to_workspace', {
    p_workspace_id: workspaceId,
    p_email: jon.email,
    p_role: 'editor',
  })
  const { token } = invitation.data as { token: string }
  await (await clientOf(jon)).rpc('accept_workspace_invitation', { p_token: token })

  const { data } = await db.from('inkseal_documents').select('id').single()
  for (const one of [mara, jon]) {
    await openSuite(one, workspaceId, `/${data?.id}`)
    await one.page.getByRole('tab', { name: 'Comments' }).click()
  }
  await mara.page.getByRole('img', { name: 'Jon Race' }).waitFor()
  await jon.page.getByRole('img', { name: 'Mara Mill' }).waitFor()

  await mara.page.getByLabel('Add a comment…').fill('Is the rent right?\nPage one.')
  await mara.page.keyboard.press('Control+Enter')
  const heard = jon.page.getByRole('article', { name: 'Comment of Mara Mill' })
  await heard.getByText('Is the rent right?').hover()
  await heard.getByRole('button', { name: 'Reply' }).click()
  await jon.page.getByLabel('Reply…').fill('It is.')
  await jon.page.keyboard.press('Control+Enter')

  await mara.page.getByText('It is.').hover()
  await mara.page.getByText('Is the rent right?').hover()
  await mara.page.getByRole('button', { name: 'Resolve', exact: true }).click()
  await jon.page.getByText('No comments yet').waitFor()
  await jon.page.getByRole('button', { name: 'Show resolved' }).click()
  await jon.page.getByText('It is.').waitFor()
})
