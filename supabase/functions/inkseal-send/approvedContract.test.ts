/*
 * Checks on a test backend that a contract's agreement goes out when its PDF carries the approved
 * wording, and is refused otherwise. The setup makes a workspace with Ben as an editor beside Ann.
 * The test opens a contract text and records an approval of its revision; then send writes a PDF
 * at a given price, uploads it, wraps it in an agreement and invokes inkseal-send. One text and
 * one approval serve three attempts, which differ in price and in when the link is made.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { documentPage } from '#lib/documents/documentPage.ts'
import { writePdf } from '#lib/papers/writePdf.ts'
import type { RichNode } from '#lib/richText/document.ts'
import { fillIn, type Variables } from '#lib/richText/fillIn.ts'
import { toPaper } from '#lib/richText/toPaper.ts'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
let ben: TestUser
let workspace_id: string

beforeAll(async () => {
  backend = await openTestBackend({ PAGE_URL: 'https://sign.example.com' })
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  workspace_id = await backend.workspace(ann, [[ben, 'editor']])
  const looks = { user_id: ann.id, document_company_name: 'شركة Northwind', footer_text: 'Oslo' }
  await ok(backend.service.from('booking_page_branding').insert(looks).select())
})
afterAll(() => backend.close())

/**
 * Turns a returned error into a throw, so a failed step stops the test where it happens.
 * NonNullable is a cast alone: null data would still pass through.
 */
async function ok<T>(asked: PromiseLike<{ data: T; error: { message: string } | null }>) {
  const { data, error } = await asked
  if (error) throw new Error(error.message)
  return data as NonNullable<T>
}
const node = (type: string, content: RichNode[], attrs = {}): RichNode => ({ type, content, attrs })
const words = (text: string): RichNode => ({ type: 'text', text })
const p = (...content: RichNode[]) => node('paragraph', content)
const row = (type: string, ...cells: string[]) =>
  node(
    'tableRow',
    cells.map((cell) => node(type, [p(words(cell))])),
  )

/** Several pages, with all that a page adds of its own. */
const text = (price: string): RichNode =>
  node('doc', [
    node('heading', [words('Supply')], { level: 1 }),
    p(words('Between us and '), { type: 'variable', attrs: { variableName: 'counterparty' } }),
    node('image', [], { src: 'https://x.example/a.svg', alt: 'Our hall' }),
    node('orderedList', [node('listItem', [p(words(`The price is ${price} a month.`))])]),
    ...Array.from({ length: 30 }, (_, i) =>
      p(words(`${i} Parts are delivered on time. `.repeat(9))),
    ),
    node('table', [
      row('tableHeader', 'Part', 'Price'),
      ...Array.from({ length: 90 }, (_, i) => row('tableCell', `Part ${i}`, `${i}.00`)),
    ]),
    p(words('يدفع المستأجر الإيجار في أول كل شهر. '.repeat(12))),
  ])

it('sends a contract only in the words that were approved', async () => {
  const contract = await ok(
    ann.client
      .from('pactora_contracts')
      .insert({ workspace_id, title: 'Supply' })
      .select()
      .single(),
  )
  const party = { contract_id: contract.id, name: 'Gil Hart', email: 'gil@x.io' }
  await ok(ann.client.from('pactora_parties').insert(party).select())
  const place = { p_table: 'pactora_contracts', p_record_id: contract.id }
  // EUR 1,200 is the approved price, which the last of the three attempts repeats.
  const content = text('EUR 1,200') as never
  const documentId = await ok(ann.client.rpc('open_record_text', { ...place, p_content: content }))
  // Read after the text is opened, so that the approval below names the revision the contract has
  // by then.
  const { revision } = await ok(
    ann.client.from('pactora_contracts').select().eq('id', contract.id).single(),
  )
  const approval = { contract_id: contract.id, approver_id: ben.id, status: 'approved', revision }
  await ok(backend.service.from('pactora_approvals').insert(approval).select())

  const document = await ok(
    ann.client.from('scrivana_documents').select().eq('id', documentId).single(),
  )
  // Goes all the way from a price to an outcome: 'sent', the error code of a refused sending, or,
  // with isLinkedLater, the message of the refused link. Each call uploads a file and makes an
  // agreement of its own, so one attempt doesn't disturb the next.
  const send = async (price: string, isLinkedLater = false) => {
    const looks = { company_name: 'شركة Northwind', footer_text: 'Oslo', font_family: 'sans' }
    // The text holds a variable node for the counterparty, which gets its value from the opened
    // document before the layout.
    const filled = fillIn(text(price), document.variables as Variables)
    const page = documentPage(document, { ...looks, hide_powered_by: false })
    const paper = toPaper(filled, { title: 'Supply', ...page })
    paper.blocks.push({ kind: 'signatures', parties: [{ name: 'Gil Hart' }] })
    const { bytes, pages } = await writePdf(paper)
    // Makes sure that the thirty paragraphs and ninety table rows really spill over several pages.
    expect(pages).toBeGreaterThan(3)
    const files = ann.client.storage.from('inkseal-documents')
    const path = `${workspace_id}/${crypto.randomUUID()}.pdf`
    await ok(files.upload(path, bytes, { contentType: 'application/pdf' }))
    const file_url = files.getPublicUrl(path).data.publicUrl
    const { id } = (await ok(
      ann.client.rpc('inkseal_add_envelope', {
        p_document: { workspace_id, title: 'Supply', file_url },
        p_signers: [{ name: 'Gil Hart', email: 'gil@x.io', fields: [] }],
      }),
    )) as { id: string }
    // Both steps are functions, so nothing starts until a branch below calls them in its own
    // order.
    const link = () =>
      ann.client.rpc('link_scrivana_agreement', { p_document_id: documentId, p_agreement_id: id })
    const goOut = () => ann.client.functions.invoke('inkseal-send', { body: { document_id: id } })
    // Here the agreement goes out unlinked, which must succeed; the link made afterwards is what
    // gets refused.
    if (isLinkedLater) {
      await ok(goOut())
      return (await link()).error?.message
    }
    expect((await link()).error).toBeNull()
    const sent = await goOut()
    return sent.error ? (await sent.error.context.json()).error : 'sent'
  }
  // EUR 9,200 differs from the approved text. Sent first, it can't be linked any more; linked
  // first, it isn't sent. EUR 1,200 matches and goes out.
  expect(await send('EUR 9,200', true)).toMatch(/went out before/)
  expect(await send('EUR 9,200')).toBe('not_approved')
  expect(await send('EUR 1,200')).toBe('sent')
})
