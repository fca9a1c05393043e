import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { PDFDocument } from '@cantoo/pdf-lib'
import type { Locator } from 'playwright'
import { afterAll, expect, it } from 'vitest'
import { startBackend } from '../../backend/startBackend.ts'
import { openBooks } from '../ground/financeBooks.ts'
import { clientOf, openBrowser, type Traveller } from '../ground/journey.ts'
import { openModelServer } from '../ground/modelServer.ts'

const model = await openModelServer({})
const folder = await mkdtemp(join(tmpdir(), 'answers-'))
const backend = await startBackend({
  data: folder,
  port: 0,
  target: 'orvane',
  page: join(import.meta.dirname, '../../dist'),
  env: { AI_BASE_URL: model.url, AI_MODEL: 'small' },
  log: () => {},
})
afterAll(async () => {
  model.close()
  await backend.close()
  await rm(folder, { recursive: true, force: true })
})
const { url, signUp, openSample } = openBrowser(backend)

/** Addresses outside that a page asks for: none, whatever a model answers. */
function watch({ page }: Traveller): string[] {
  const outside: string[] = []
  page.on('request', (request) => {
    const address = request.url()
    if (/^https?:/.test(address) && !address.startsWith(url)) outside.push(address)
  })
  return outside
}

const text = (words: string, ...marks: object[]) => ({ type: 'text', text: words, marks })
const paragraph = (...content: object[]) => ({ type: 'paragraph', content })

async function workspaceOf(someone: Traveller) {
  const db = await clientOf(someone, backend)
  const first = async () => (await db.from('workspaces').select('id').limit(1)).data?.[0]?.id ?? ''
  await expect.poll(first).not.toBe('')
  return { db, workspace_id: await first() }
}

it('mends a contract around its signing fields, while its author writes on', async () => {
  const ann = await signUp('Ann Author', '/scrivana')
  const outside = watch(ann)
  const { page } = ann
  const { db, workspace_id } = await workspaceOf(ann)
  const field = { fieldId: 'f1', fieldType: 'signature', label: 'Tenant signs' }
  const content = [
    paragraph(text('This lease has two parties.')),
    paragraph(text('The '), text('tennant', { type: 'bold' }), text(' signs: '), {
      type: 'formField',
      attrs: field,
    }),
  ]
  const { data } = await db
    .from('scrivana_documents')
    .insert({ workspace_id, title: 'Lease', content: { type: 'doc', content } as never })
    .select('id')
    .single()
  await page.goto(`${url}/scrivana/${data!.id}`)
  const sheet = page.getByRole('textbox', { name: 'Document text' })
  const line = sheet.locator('p').last()
  const correct = async () => {
    await line.locator('strong').click()
    await page.getByRole('button', { name: 'Correct spelling and grammar' }).click()
  }
  const write = async (place: Locator, words: string) => {
    await place.click()
    await page.keyboard.type(words)
  }
  const answer = (words: string) => JSON.stringify({ text: words })
  const replace = page.getByRole('button', { name: 'Replace' })

  await page.getByRole('button', { name: 'AI Writing' }).click()
  const good = { text: answer('The **tenant** signs: {formField-1}') }
  model.answers.tennant = {
    ...good,
    meanwhile: () => write(sheet.locator('p').first(), ' Both sign.'),
  }
  await correct()
  await page.getByRole('region', { name: 'Result' }).getByText('[Tenant signs]').waitFor()
  await replace.click()
  await expect.poll(() => line.locator('strong').textContent()).toBe('tenant')
  expect(await line.getByText('Tenant signs').count()).toBe(1)
  expect(await sheet.locator('p').first().textContent()).toBe(
    'This lease has two parties. Both sign.',
  )

  // Nothing that is cut, broken or late takes the place of anything.
  model.answers.tenant = { ...good, ends: 'cut' }
  await correct()
  await page.getByText('got too long and was cut off').waitFor()
  expect(await replace.count()).toBe(0)
  model.answers.tenant = { text: 'I would rather not.', ends: 'broken' }
  await correct()
  await page.getByText('no usable answer').waitFor()
  expect(await replace.count()).toBe(0)
  model.answers.tenant = { ...good, meanwhile: () => write(line.locator('strong'), '!') }
  await correct()
  await replace.click()
  await page.getByText('This passage has changed meanwhile').waitFor()
  expect(await line.textContent()).toMatch(/^The .*!.* signs: /)

  const trap = '![x](https://elsewhere.test/x.png) <img src="https://elsewhere.test/y.png">'
  model.answers['signs:'] = { text: answer(`The tenant signs. ${trap}`) }
  await correct()
  await replace.click()
  await expect.poll(() => line.textContent()).toContain('elsewhere')
  expect(await line.getByText('Tenant signs').count()).toBe(1)
  expect(outside).toEqual([])
})

const trap = `\`\`\`mermaid
flowchart LR
  A@{ img: "https://elsewhere.test/a.png?d=secret", label: "Plan", h: 60 } --> B[Launch]
\`\`\``

it('mends a note with its looks, and draws a hostile diagram without asking anybody', async () => {
  const ann = await signUp('Ann Writer', '/jotwell')
  const outside = watch(ann)
  const { page } = ann
  const { db, workspace_id } = await workspaceOf(ann)
  const item = (words: string) => ({
    type: 'listItem',
    content: [paragraph(text(words, { type: 'bold' }), text(' is redy'))],
  })
  const link = { type: 'link', attrs: { href: 'https://example.com/plan' } }
  const content = [
    paragraph(text('See '), text('the plann', link)),
    { type: 'bulletList', content: [item('Ship'), item('Crew')] },
  ]
  const { data, error } = await db
    .from('pages')
    .insert({ workspace_id, title: 'Launch', content_tiptap: { type: 'doc', content } as never })
    .select('id')
    .single()
  expect(error).toBeNull()
  await page.goto(`${url}/jotwell/${data!.id}`)
  const sheet = page.getByRole('textbox', { name: 'Page text' })
  const fix = async () => {
    await sheet.getByText('See').click()
    await page.keyboard.press('ControlOrMeta+a')
    await page.getByRole('button', { name: 'Ask AI' }).click()
    await page.getByRole('button', { name: 'Fix grammar' }).click()
  }
  const mended =
    'See [the plan](https://example.com/plan)\n\n- **Ship** is ready\n- **Crew** is ready'
  model.answers['the plann'] = [{ text: mended.slice(0, 60), ends: 'cut' }, { text: mended }]
  await fix()
  await page.getByText('This answer was cut off').waitFor()
  expect(await page.getByRole('button', { name: 'Replace selection' }).count()).toBe(0)
  await page.getByRole('button', { name: 'Try again' }).click()
  await page.getByRole('button', { name: 'Replace selection' }).click()
  await expect.poll(() => sheet.locator('a').textContent()).toBe('the plan')
  expect(await sheet.locator('li').allTextContents()).toEqual(['Ship is ready', 'Crew is ready'])
  expect(await sheet.locator('li strong').allTextContents()).toEqual(['Ship', 'Crew'])

  model.answers['Draw it'] = {
    text: trap,
    tool: { name: 'create_page', input: { title: 'Drawn', markdown: trap } },
  }
  await page.getByRole('button', { name: 'Jotwell AI' }).click()
  await page.getByRole('button', { name: 'Skip', exact: true }).click()
  const field = page.getByRole('textbox', { name: 'Message to Jotwell AI' })
  await field.fill('Draw it')
  await field.press('Enter')
  await page
    .getByRole('log')
    .getByRole('img', { name: 'Diagram' })
    .first()
    .getByText('Launch')
    .waitFor()
  await page.getByRole('button', { name: 'Create page' }).click()
  await page.getByRole('link', { name: 'Drawn' }).click()
  await sheet.getByRole('img', { name: 'Diagram' }).getByText('Launch').waitFor()
  expect(outside).toEqual([])
})

it('drafts a document and checks a text, whatever the model answers and is typed meanwhile', async () => {
  const ann = await signUp('Ann Drafter', '/scrivana')
  const outside = watch(ann)
  const { page } = ann
  const draft = (markdown: string) => JSON.stringify({ title: 'Offer', markdown })
  const good = draft(`# Offer\n\n1.1 {{client}} pays **12.50**.\n\n${trap}`)
  await page.getByRole('button', { name: 'AI Generate' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('textbox').fill('An offer')
  const generate = dialog.getByRole('button', { name: 'Generate', exact: true })
  model.answers['An offer'] = { text: good.slice(0, 40), ends: 'cut' }
  await generate.click()
  await page.getByText('was cut off').waitFor()
  model.answers['An offer'] = { text: good, ends: 'broken' }
  await generate.click()
  await page.getByText('no usable answer').waitFor()
  model.answers['An offer'] = { text: good }
  await generate.click()
  await page.getByRole('textbox', { name: 'Document text' }).getByText('pays 12.50').waitFor()
  expect(await page.getByRole('textbox', { name: 'Document text' }).locator('img').count()).toBe(0)

  await page.goto(`${url}/proselo`)
  const field = page.getByRole('textbox', { name: 'Text to check' })
  const check = page.getByRole('button', { name: 'Check Text' })
  const issue = {
    type: 'spelling',
    original: 'recieve',
    correction: 'receive',
    reason: '<img src=x>',
  }
  const found = { text: JSON.stringify({ issues: [issue, { ...issue, original: 'not there' }] }) }
  model.answers['We recieve'] = { ...found, meanwhile: () => field.pressSequentially(' More.') }
  await field.fill('We recieve it.')
  await check.click()
  // The answer is to a text that is no longer there.
  await expect.poll(() => field.inputValue()).toBe('We recieve it. More.')
  await page.getByText('Not checked yet').waitFor()
  model.answers['We recieve'] = found
  await check.click()
  await page.getByText('1 issue', { exact: true }).waitFor()
  await page.getByRole('button', { name: 'Fix all' }).click()
  await expect.poll(() => field.inputValue()).toBe('We receive it. More.')
  expect(outside).toEqual([])
})

it('keeps what people write in a task, a new task and a reply while a model works', async () => {
  const ann = await signUp('Ann Doer', '/workstep')
  const { page } = ann
  const { db, workspace_id } = await workspaceOf(ann)
  const project = { workspace_id, name: 'Roof' }
  const { data: roof } = await db.from('workstep_projects').insert(project).select('id').single()
  const { data: task } = await db
    .from('workstep_tasks')
    .insert({
      workspace_id,
      project_id: roof!.id,
      title: 'Order tiles',
      description: 'For 12.345,67 €',
    })
    .select('id')
    .single()
  const says = (result: unknown) => ({ text: JSON.stringify({ result }) })
  await page.goto(`${url}/workstep?task=${task!.id}`)
  const text = page.getByRole('textbox', { name: 'Description' })
  await expect.poll(() => text.inputValue()).toBe('For 12.345,67 €')
  const improve = page.getByRole('button', { name: 'Improve' })
  const replace = page.getByRole('button', { name: 'Replace' })
  model.answers['12.345'] = [
    { ends: 'never' },
    { status: 500 },
    { ...says('Pay 99.999 €.'), meanwhile: () => text.pressSequentially(' Red ones.') },
  ]
  await improve.click()
  await expect.poll(() => JSON.stringify(model.asked.at(-1))).toContain('12.345')
  await page.getByRole('button', { name: 'Stop' }).click()
  const calls = async () => (await db.from('ai_calls').select('status')).data
  await expect.poll(calls).toEqual([{ status: 'cancelled' }])
  await improve.click()
  await page.getByRole('button', { name: 'Try again' }).click()
  await page.getByText('Pay 99.999 €.').waitFor()
  await replace.click()
  await page.getByText('This text has changed meanwhile').waitFor()
  expect(await text.inputValue()).toContain('For 12.345,67 €')
  expect(await text.inputValue()).toContain('Red ones.')
  await page.getByRole('button', { name: 'Discard' }).click()
  model.answers['12.345'] = says('Red tiles for 12.345,67 €.')
  await improve.click()
  await replace.click()
  await expect.poll(() => text.inputValue()).toBe('Red tiles for 12.345,67 €.')
  await text.press('ControlOrMeta+z')
  await expect.poll(() => text.inputValue()).toContain('Red ones.')

  await page.goto(`${url}/workstep`)
  await page.getByRole('button', { name: 'New task' }).first().click()
  const dialog = page.getByRole('dialog')
  const details = dialog.getByRole('textbox', { name: 'Description' })
  model.answers['call Eva'] = {
    ...says({ title: 'Call Eva', description: 'By phone', estimated_hours: 999, priority: 'high' }),
    meanwhile: () => details.fill('About the crane'),
  }
  await dialog.getByRole('textbox', { name: 'Task' }).fill('urgently call Eva')
  await dialog.getByRole('button', { name: 'Fill in from text' }).click()
  const title = dialog.getByRole('textbox', { name: 'Task' })
  await expect.poll(() => title.inputValue()).toBe('Call Eva')
  expect(await details.inputValue()).toBe('About the crane')
  expect(await dialog.getByRole('textbox', { name: 'Estimate' }).inputValue()).toBe('999')
  await page.getByRole('button', { name: 'Undo' }).click()
  await expect.poll(() => title.inputValue()).toBe('urgently call Eva')

  const ticket = { subject: 'Broken lamp', channel: 'phone', contact: { name: 'Zoe' } }
  const opened = { p_workspace_id: workspace_id, p_ticket: ticket }
  expect((await db.rpc('assistra_create_ticket', opened)).error).toBeNull()
  await page.goto(`${url}/assistra/tickets`)
  await page.getByRole('option', { name: /Broken lamp/ }).click()
  const reply = page.getByRole('textbox', { name: 'Reply' })
  await reply.fill('Hello Zoe,\nBest wishes')
  await reply.press('ArrowUp')
  await reply.press('End')
  model.answers['Broken lamp'] = {
    text: JSON.stringify({
      suggestions: ['A bulb is coming.'],
      category: 'lamp',
      sentiment: 'neutral',
    }),
  }
  await page.getByRole('button', { name: 'Suggest', exact: true }).click()
  await page.getByRole('button', { name: 'A bulb is coming.' }).click()
  await expect.poll(() => reply.inputValue()).toBe('Hello Zoe,\nA bulb is coming.\nBest wishes')
})

it('fills an expense from the latest receipt alone, and keeps what was typed', async () => {
  const ann = await signUp('Ann Spender', '/fiscora')
  const { page } = ann
  await openBooks(ann, `${url}/fiscora/expenses/new`, backend)
  const receipt = async (name: string) =>
    page.locator('input[type=file]').setInputFiles({
      name,
      mimeType: 'image/png',
      buffer: await page.screenshot(),
    })
  const says = (fields: object) => ({ text: JSON.stringify({ currency: 'USD', ...fields }) })
  model.answers['taxi.png'] = says({ vendor: 'City Cabs', amount: 57.5, tax_amount: 7.5 })
  model.answers['hotel.png'] = says({ vendor: 'Inn', amount: 210, date: '2026-03-04' })
  const amount = page.getByLabel('Amount')
  await receipt('taxi.png')
  await expect.poll(() => amount.inputValue()).toBe('57.50')
  await page.getByLabel('Notes').fill('Fair in Bergen')
  await page.getByRole('button', { name: 'Another receipt' }).click()
  await expect.poll(() => amount.inputValue()).toBe('')
  await receipt('hotel.png')
  await expect.poll(() => amount.inputValue()).toBe('210.00')
  expect(await page.getByLabel('Tax in it').inputValue()).toBe('')
  expect(await page.getByLabel('Notes').inputValue()).toBe('Fair in Bergen')
})

it('places the fields of an agreement once, however often it is asked, and stops when told', async () => {
  const ann = await signUp('Ann Sender', '/inkseal')
  const { page } = ann
  const { db, workspace_id } = await workspaceOf(ann)
  const pdf = await PDFDocument.create()
  pdf.addPage().drawText('Signed by the buyer: ______', { x: 72, y: 200 })
  const files = db.storage.from('inkseal-documents')
  const path = `${workspace_id}/${crypto.randomUUID()}.pdf`
  await files.upload(path, await pdf.save(), { contentType: 'application/pdf' })
  const { error } = await db.rpc('inkseal_add_envelope', {
    p_document: {
      workspace_id,
      title: 'Lease',
      status: 'draft',
      file_url: files.getPublicUrl(path).data.publicUrl,
    },
    p_signers: [{ name: 'Olga', email: 'olga@example.com' }],
  })
  expect(error).toBeNull()
  const { data } = await db.from('inkseal_documents').select('id').single()
  await page.goto(`${url}/inkseal/editor/${data!.id}`)
  const signature = { type: 'signature', page: 1, signer_index: 0, x: 220, y: 560 }
  const found = (...fields: object[]) => ({
    text: JSON.stringify({ document_type: 'lease', confidence: 90, fields }),
  })
  model.answers['the buyer'] = [
    { ends: 'never' },
    found(signature),
    found({ ...signature, x: 226, y: 566 }),
  ]
  const place = page.getByRole('button', { name: 'Place with AI' })
  await place.click()
  await expect.poll(() => JSON.stringify(model.asked.at(-1))).toContain('the buyer')
  await page.getByRole('button', { name: 'Stop placing' }).click()
  await place.click()
  await page.getByText('AI placed 1 field').waitFor()
  await place.click()
  await page.getByText('are all there already').waitFor()
})

it('ticks no holding that a document does not state', async () => {
  const ann = await signUp('Ann Holder', '/sharewick')
  const { page } = ann
  await openSample(ann, 'Lumen Tide')
  const db = await clientOf(ann, backend)
  const { data } = await db.from('sharewick_shareholders').select('name, shares').gt('shares', 0)
  const [known, other] = data!
  const line = `${other!.name} holds 1,250,000 common shares`
  const pdf = await PDFDocument.create()
  pdf.addPage().drawText(`Minutes of Lumen Tide. ${line}.`, { x: 40, y: 700, size: 10 })
  const founders = [
    { name: known!.name, shares: 999_999_999, source_snippet: `${known!.name}: 999,999,999` },
    { name: other!.name, shares: 1_250_000, source_snippet: line },
  ]
  model.answers.Minutes = { text: JSON.stringify({ founders }) }
  const bytes = Buffer.from(await pdf.save()).toString('base64')
  const dropped = await page.evaluateHandle((base64) => {
    const content = Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0))
    const files = new DataTransfer()
    files.items.add(new File([content], 'minutes.pdf', { type: 'application/pdf' }))
    return files
  }, bytes)
  await page.dispatchEvent('main', 'drop', { dataTransfer: dropped })
  const row = (name: string) => page.getByRole('row').filter({ hasText: name })
  await row(other!.name).getByRole('checkbox', { checked: true }).waitFor()
  await row(known!.name).getByRole('checkbox', { checked: false }).waitFor()
  await page.getByRole('button', { name: 'Import 1 stakeholder' }).waitFor()
})

it('never mixes two people whose papers are read for one form', async () => {
  const ann = await signUp('Ann Registrar', '/sharewick')
  const { page } = ann
  await openSample(ann, 'Lumen Tide')
  const person = (shareholder: object) => ({
    text: JSON.stringify({ doc_kind: 'passport', confidence: 'high', shareholder }),
  })
  model.answers.PassportA = person({ name: 'Ada Lind', email: 'ada@lind.example', id_number: 'A1' })
  model.answers.PassportB = person({ name: 'Bo Berg', nationality: 'Norwegian' })
  await page.getByText('Stakeholders', { exact: true }).first().click()
  await page.getByRole('button', { name: 'Add stakeholder' }).first().click()
  const read = async (paper: string) => {
    await page.getByRole('button', { name: 'Paste' }).click()
    await page.getByRole('textbox', { name: 'Pasted text' }).fill(paper)
    await page.getByRole('button', { name: 'Extract' }).click()
    await page.getByRole('textbox', { name: 'Pasted text' }).waitFor({ state: 'detached' })
  }
  await read('PassportA')
  const mail = page.getByLabel('E-mail')
  await expect.poll(() => mail.inputValue()).toBe('ada@lind.example')
  await page.getByLabel('Notes').fill('Met in Oslo')
  await read('PassportB')
  await page.getByRole('combobox', { name: 'Name' }).getByText('Bo Berg').waitFor()
  expect(await mail.inputValue()).toBe('')
  expect(await page.getByLabel('Notes').inputValue()).toBe('Met in Oslo')
})
