import { expect, it } from 'vitest'
import { clientOf, openBrowser } from '../ground/journey.ts'

const { url, signUp, openSample } = openBrowser()

it('writes an option agreement from its grant, files it and sends it to be signed', async () => {
  const nora = await signUp('Nora Writer', '/sharewick')
  await openSample(nora, 'Lumen Tide')
  const { page } = nora
  await page.goto(`${url}/sharewick#view=documents/vault`)
  await page.getByRole('button', { name: 'Write an agreement' }).click()
  await page.getByRole('button', { name: 'Option Grant Agreement', exact: true }).click()

  await page.getByRole('button', { name: /^Grant: / }).click()
  const grant = page.getByRole('option').nth(1)
  const recipient = (await grant.innerText()).split('\n')[0]!
  await grant.click()
  await page.getByText(/pre-filled from .*'s grant/).waitFor()
  await page.getByLabel('Company Address').fill('410 Harbour Street, San Diego')

  const text = page.getByRole('textbox', { name: 'Agreement text' })
  await text.getByText('Stock Option Grant Agreement').first().click()
  await page.keyboard.press('End')
  await page.keyboard.type(' for Founders’ Friends')
  await page.getByRole('button', { name: 'File' }).click()
  await page.getByRole('menuitem', { name: 'PDF' }).click()
  await page.getByText('Filed to Document Vault').waitFor()

  const client = await clientOf(nora)
  const { data } = await client
    .from('sharewick_documents')
    .select()
    .contains('tags', ['doc-studio'])
  expect(data).toMatchObject([
    {
      title: 'Option Grant Agreement',
      status: 'draft',
      category: 'option_agreement',
      mime_type: 'application/pdf',
      grant_id: expect.any(String),
    },
  ])

  await page.getByRole('button', { name: 'Studio' }).click()
  await page.getByRole('button', { name: `Option Grant Agreement ${recipient}` }).click()
  await text.getByText('for Founders’ Friends').waitFor()
  await page.getByRole('radio', { name: 'Preview' }).click()
  const paper = page.frameLocator('iframe')
  await paper.getByText(`${recipient}, of`).waitFor()
  await paper.getByText('410 Harbour Street, San Diego').first().waitFor()

  // A second window on the same draft: whoever saves later is told, and both texts stay.
  const other = await page.context().newPage()
  await other.goto(`${url}/sharewick#view=documents/vault`)
  await other.getByRole('button', { name: 'Write an agreement' }).click()
  await other.getByRole('button', { name: `Option Grant Agreement ${recipient}` }).click()
  await other.getByLabel('Document title').fill('From the second window')
  const drafts = async () =>
    (await client.from('sharewick_studio_drafts').select('title').order('title')).data
  await expect.poll(drafts).toEqual([{ title: 'From the second window' }])
  await page.getByLabel('Document title').fill('From the first window')
  await page.getByRole('button', { name: 'Save mine as a copy' }).click()
  await expect
    .poll(drafts)
    .toEqual([{ title: 'From the first window (my version)' }, { title: 'From the second window' }])

  // On to the signers, each with a place in the text: the optionee, whose options they are, and the company.
  await page.getByRole('button', { name: 'Send for signature' }).click()
  await page.getByRole('button', { name: 'Send anyway' }).click()
  const dialog = page.getByRole('dialog', { name: 'Send for signature' })
  await dialog.getByLabel('Name of signer 1').fill('Nora Writer')
  await dialog.getByLabel('E-mail of signer 1').fill('nora.signs@example.com')
  expect(await dialog.getByLabel('Name of signer 2').inputValue()).toBe(recipient)
  await dialog.getByLabel('E-mail of signer 2').fill('optionee@example.com')
  await dialog.getByRole('button', { name: 'Send', exact: true }).click()
  // Without a mail server the sender is told to hand the links over.
  await page.getByRole('button', { name: 'Copy link' }).first().waitFor()
  const { data: fields } = await client
    .from('inkseal_fields')
    .select('field_type, page_number, x, y')
  const signatures = (fields ?? []).filter(({ field_type }) => field_type === 'signature')
  expect(signatures).toHaveLength(2)
  expect(signatures[0]!.page_number).toBeGreaterThan(1)
  expect(signatures[0]!.y).toBe(signatures[1]!.y)
  expect(signatures[0]!.x).not.toBe(signatures[1]!.x)
})
