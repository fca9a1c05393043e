import { expect, it } from 'vitest'
import { writeDocx } from '../../src/lib/papers/writeDocx.ts'
import { docText } from '../../src/lib/richText/docText.ts'
import type { RichDocument } from '../../src/lib/richText/document.ts'
import { bringTogether, openBrowser } from '../ground/journey.ts'

const { url, signUp } = openBrowser(undefined, 'orvane')

it('takes a matter from the first call to its invoice, with a colleague and the other side’s draft', async () => {
  const ann = await signUp('Ann Lawyer', '/juriva/matters')
  const ben = await signUp('Ben Lawyer', '/juriva/matters')
  const { workspace_id, db } = await bringTogether(ann, ben)
  await db
    .from('ledgra_companies')
    .insert({ workspace_id, name: 'Lind & Roe', base_currency: 'USD' } as never)
    .throwOnError()

  const { page } = ann
  const openMatter = async (title: string, client: string, other: string) => {
    await page.goto(`${url}/juriva/matters/new`)
    await page.getByLabel('Title').fill(title)
    await page.getByLabel('Name of party 1').fill(client)
    await page.getByLabel('Name of party 2').fill(other)
  }
  const opened = page.getByRole('button', { name: 'Open matter' })
  await openMatter('Old case', 'Jürgen Søndergaard', 'Somebody Else')
  await opened.click()
  await page.getByRole('heading', { name: 'Old case' }).waitFor()
  await openMatter('Lease of the mill', 'Umbra Ltd', 'Juergen Sondergard')
  await page
    .getByText('was our client in another matter')
    .or(page.getByText('is our client in another matter'))
    .first()
    .waitFor()
  await opened.click()
  await page.getByRole('heading', { name: 'Lease of the mill' }).waitFor()
  const matterId = /matter-detail\/([^/]+)/.exec(page.url())![1]!

  const { data: paper } = await db
    .from('juriva_documents')
    .insert({ workspace_id, matter_id: matterId, title: 'Lease' })
    .select('id')
    .single()
    .throwOnError()
  const line = (text: string) => ({ type: 'paragraph', content: [{ type: 'text', text }] })
  const lines = ['The lease ends in May.', 'The tenant insures the mill.']
  await db
    .rpc('open_record_text', {
      p_table: 'juriva_documents',
      p_record_id: paper.id,
      p_content: { type: 'doc', content: lines.map(line) } as never,
    })
    .throwOnError()
  const text = async () => {
    const { data } = await db.from('scrivana_documents').select('content').eq('record_id', paper.id)
    return docText(data![0]!.content as unknown as RichDocument).text
  }
  // Both write in it at once.
  const texts = await Promise.all(
    [ann, ben].map(async (lawyer) => {
      await lawyer.page.goto(`${url}/juriva/editor/${paper.id}`)
      const editor = lawyer.page.locator('.ProseMirror').first()
      await editor.getByText('The lease ends').waitFor()
      return editor
    }),
  )
  await texts[0]!.getByText('The lease ends').click()
  await page.keyboard.press('End')
  await page.keyboard.type(' Ann was here.')
  await texts[1]!.getByText('The tenant insures').click()
  await ben.page.keyboard.press('End')
  await ben.page.keyboard.type(' Ben was here.')
  await expect.poll(text).toMatch(/May\. Ann was here\.\n.*mill\. Ben was here\./)

  const theirDraft = await writeDocx({
    title: 'Lease',
    blocks: [
      'The lease ends in June. Ann was here.',
      'The tenant insures the mill. Ben was here.',
    ].map((words) => ({ kind: 'paragraph' as const, text: words })) as never,
  })
  await page.goto(`${url}/juriva/doc-compare/${paper.id}`)
  await page.locator('input[type=file]').setInputFiles({
    name: 'theirs.docx',
    mimeType: 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
    buffer: Buffer.from(theirDraft),
  })
  await page.getByText('1 changes, 0 decided').waitFor()
  await page.getByRole('button', { name: 'Accept all' }).click()
  await page.getByRole('button', { name: 'Save as new version' }).click()
  await expect.poll(text).toContain('ends in June. Ann was here.')

  await page.goto(`${url}/juriva/matter-detail/${matterId}/hours`)
  await page.getByRole('button', { name: 'Log hours' }).click()
  await page.getByLabel('Hours', { exact: true }).fill('1:30')
  await page.getByLabel('Hourly rate').fill('300')
  await page.getByRole('dialog').getByRole('button', { name: 'Save' }).click()
  // With a colleague there, hours are approved before anybody bills them.
  await page.getByText('1 of these is billed once somebody approved it.').waitFor()
  await page.goto(`${url}/juriva/billing`)
  await page.getByText('Lease of the mill').waitFor()
  await page.getByText('$450.00').first().waitFor()
})
