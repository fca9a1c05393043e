/*
 * Plays the sale of templates from end to end against a test backend and a payment server that the
 * tests steer: purchase, copy, refund, dispute and payout. `service.pay` makes a payment and
 * returns its message, which a test passes on with `tell` or leaves out; `work` then runs what is
 * due. The seller, the shop and the payment server last for the whole run, so money adds up from
 * test to test and later balances are compared with earlier ones. The buying workspace is new for
 * each test.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'
import { openPaymentServer } from '../../../tests/ground/paymentServer.ts'

let backend: TestBackend
let service: Awaited<ReturnType<typeof openPaymentServer>>
let seller: TestUser
let buyer: TestUser
let curator: TestUser
let shop: string
let firm: string

const sql = async <Row>(text: string, params?: unknown[]) =>
  (await backend.context.engine.asOwner((db) => db.query<Row>(text, params))).rows
const pageUrl = 'https://suite.example.com'

beforeAll(async () => {
  service = await openPaymentServer()
  backend = await openTestBackend({ PAGE_URL: pageUrl, ...service.settings })
  seller = await backend.user('sara')
  buyer = await backend.user('ben')
  curator = await backend.user('cleo')
  shop = await backend.workspace(seller)
  await sql('insert into patternly_curators (user_id) values ($1)', [curator.id])
  await ask(seller, 'patternly-connect-onboard', { workspace_id: shop, window: pageUrl })
})
beforeEach(async () => {
  // A new workspace has bought nothing yet, so a purchase in one test can't count in the next. The
  // names of extra users are built from it too, which keeps them apart.
  firm = await backend.workspace(buyer)
})
afterAll(async () => {
  await backend.close()
  await service.close()
})

/**
 * A refusal isn't thrown but becomes a value, `{ refused }`, with the `detail` of the answer. A
 * test therefore has to look at the result to know whether the call went through.
 */
async function ask({ client }: TestUser, name: string, body: object) {
  const { data, error } = await client.functions.invoke(name, { body })
  return error ? { refused: (await error.context.json()).detail as string } : data
}
const tell = (message: object) =>
  backend.client().functions.invoke('patternly-payment-event', { body: message })
/**
 * Makes waiting jobs due now and runs one round, so that no test sits out a delay such as the
 * minute that a checkout sets. The update passes over jobs with another status, such as failed
 * ones.
 */
const work = async () => {
  await sql(
    `update due_work set due_at = now() where status = 'waiting' and kind like 'patternly-%'`,
  )
  expect((await backend.service.functions.invoke('run-due-work')).error).toBeNull()
}

const text = (words: string) => ({ type: 'paragraph', content: [{ type: 'text', text: words }] })

/**
 * Takes a template all the way to the marketplace: insert, price, request by the seller, approval
 * by the curator. Each step throws on an error, so no test goes on with a half-published template.
 * By default the paragraphs read “Secret 1” to “Secret 6”, which lets a test tell how much of the
 * text somebody can see.
 */
async function publish(price = 1999, length = 6) {
  const content = Array.from({ length }, (_, n) => text(`Secret ${n + 1}`))
  const { data } = await seller.client
    .from('patternly_templates')
    .insert({ workspace_id: shop, title: 'Lease', body_tiptap: { type: 'doc', content } })
    .select('id')
    .single()
    .throwOnError()
  const p_template_id = data.id
  await seller.client
    .rpc('set_patternly_price', { p_template_id, p_price_minor: price })
    .throwOnError()
  const request = await seller.client
    .rpc('submit_patternly_template', { p_template_id })
    .throwOnError()
  await curator.client
    .rpc('decide_patternly_request', { p_id: request.data, p_decision: 'approved' })
    .throwOnError()
  return data.id
}

const buy = (templateId: string, window = pageUrl) =>
  ask(buyer, 'patternly-checkout', { template_id: templateId, buyer_workspace_id: firm, window })
/**
 * Gives back the query itself, so a test can read `error` from it or add throwOnError().
 */
const install = (templateId: string) =>
  buyer.client.rpc('copy_patternly_template', { p_source_id: templateId, p_workspace_id: firm })
const statusOf = async (id: string) =>
  (await sql<{ status: string }>('select status from patternly_purchases where id = $1', [id]))[0]
    ?.status

/** What both sides say about the seller's money, which must be the same. */
async function balance() {
  // `due` is the royalties less what was reversed, `paid` what the database holds as transferred,
  // and `sent` what the payment server has as transfers. Without rows, coalesce makes 0 of the
  // null that sum gives. The amounts are in minor units and cover all sales of the shop so far.
  const [own] = await sql<{ due: number; paid: number }>(
    `select coalesce(sum(royalty_minor - reversed_minor), 0)::int as due, coalesce(sum(transferred_minor), 0)::int as paid
     from patternly_earnings where workspace_id = $1`,
    [shop],
  )
  return { ...own, sent: service.transfers.reduce((sum, { amount }) => sum + amount, 0) }
}

// Has to run before the other tests: it expects one session and 1399 due in all, and the shop and
// the payment server are shared with them.
it('gives a template to whoever paid for it, whatever becomes of the service’s messages', async () => {
  const templateId = await publish()
  expect((await install(templateId)).error?.message).toMatch(/Buy this template/)
  const sale = await buy(templateId)
  // Pressed twice, it is one sale.
  expect(await buy(templateId)).toEqual(sale)
  expect(service.sessions.size).toBe(1)
  // Somebody says that it was paid, and it wasn't.
  await tell({ data: { object: { client_reference_id: sale.purchase_id } } })
  // A message can't settle a sale by what it claims, so the purchase stays open until a payment is
  // really there.
  await work()
  expect(await statusOf(sale.purchase_id)).toBe('open')
  const message = service.pay(sale.purchase_id)
  // The same message comes twice at once, and once more after the sale is settled. The 1399 below
  // shows that the sale was booked a single time; twice would be 2798.
  await Promise.all([tell(message), tell(message)])
  await work()
  await tell(message)
  await work()
  expect(await statusOf(sale.purchase_id)).toBe('paid')
  expect((await install(templateId)).error).toBeNull()
  // 70 percent of 19.99.
  expect((await balance()).due).toBe(1399)
  // Without a message, the payment is asked after.
  const other = await publish(500)
  const silent = await buy(other)
  service.pay(silent.purchase_id)
  await work()
  expect(await statusOf(silent.purchase_id)).toBe('paid')
})

it('returns a second payment for the same template at once', async () => {
  const templateId = await publish()
  const first = await buy(templateId)
  // A colleague buys it at the same moment.
  const cy = await backend.user(`cy-${firm}`)
  await backend.service
    .from('workspace_members')
    .insert({ workspace_id: firm, user_id: cy.id, role: 'editor' })
  const second = await ask(cy, 'patternly-checkout', {
    template_id: templateId,
    buyer_workspace_id: firm,
    window: pageUrl,
  })
  // Unlike one buyer who presses twice, a second person gets a purchase of their own, so both can
  // be paid. Which of the two is kept doesn't matter, hence the sorting below.
  expect(second.purchase_id).not.toBe(first.purchase_id)
  const before = await balance()
  service.pay(first.purchase_id)
  service.pay(second.purchase_id)
  await work()
  expect([await statusOf(first.purchase_id), await statusOf(second.purchase_id)].sort()).toEqual([
    'paid',
    'refunded',
  ])
  const [session] = [...service.sessions.values()].filter(({ payment }) => payment?.returned)
  expect(session?.payment?.returned).toBe(1999)
  expect((await balance()).due).toBe(before.due! + 1399)
})

it('loses no payment, whichever window it was made in', async () => {
  const templateId = await publish()
  const first = await buy(templateId)
  // Another window means another way back, and here a sale of its own instead of the one already
  // open. Both can then be paid: the first is kept, the later one refunded.
  const second = await buy(templateId, 'http://backend.test')
  expect(second.purchase_id).toBeTruthy()
  service.pay(first.purchase_id)
  await work()
  expect(await statusOf(first.purchase_id)).toBe('paid')
  expect((await install(templateId)).error).toBeNull()
  service.pay(second.purchase_id)
  await work()
  expect(await statusOf(second.purchase_id)).toBe('refunded')
})

it('lets nobody pay for what they can’t have', async () => {
  // Both are bought while they are listed, but one is paid before the withdrawal and the other
  // after it. The first buyer can still install a copy, the second gets the money back.
  const [withdrawn, sold] = [await publish(), await publish()]
  const late = await buy(withdrawn)
  const paid = await buy(sold)
  service.pay(paid.purchase_id)
  await work()
  const editor = await backend.user(`del-${firm}`)
  await backend.service
    .from('workspace_members')
    .insert({ workspace_id: shop, user_id: editor.id, role: 'editor' })
  const remove = ({ client }: TestUser) =>
    client.from('patternly_templates').delete().eq('id', sold).select('id')
  expect((await remove(editor)).error?.message).toMatch(/in the marketplace/)
  for (const p_template_id of [withdrawn, sold]) {
    await seller.client.rpc('withdraw_patternly_listing', { p_template_id }).throwOnError()
  }
  expect((await remove(seller)).error?.message).toMatch(/was sold/)

  service.pay(late.purchase_id)
  await work()
  expect(await statusOf(late.purchase_id)).toBe('refunded')
  const { data: copyId } = await install(sold)
  const copy = await buyer.client
    .from('patternly_templates')
    .select('title, body_tiptap')
    .eq('id', copyId!)
    .single()
  expect(copy.data?.title).toBe('Lease')
  expect(JSON.stringify(copy.data)).toContain('Secret 6')
})

it('takes a purchase back until the first document, with its copies and the seller’s part', async () => {
  const templateId = await publish()
  const { purchase_id } = await buy(templateId)
  service.pay(purchase_id)
  await work()
  const { data: copyId } = await install(templateId)
  // A copy of the copy, to see that a refund removes what descends from the purchase and not only
  // the first copy.
  const { data: second } = await buyer.client
    .rpc('copy_patternly_template', { p_source_id: copyId!, p_workspace_id: firm })
    .throwOnError()
  const before = await balance()
  const stranger = await backend.user(`eve-${firm}`)
  expect((await ask(stranger, 'patternly-refund', { purchase_id })).refused).toMatch(/Only whoever/)
  // The service can't be reached: the money follows.
  service.setDown(true)
  // For the buyer the refund counts at once: `is_returned` is false as the money is still to come,
  // yet both copies are gone below before any work has run.
  expect(await ask(buyer, 'patternly-refund', { purchase_id })).toEqual({
    ok: true,
    is_returned: false,
  })
  service.setDown(false)
  const left = await buyer.client
    .from('patternly_templates')
    .select('id')
    .in('id', [copyId!, second])
  expect(left.data).toEqual([])
  await work()
  await work()
  expect(await statusOf(purchase_id)).toBe('refunded')
  expect((await balance()).due).toBe(before.due! - 1399)
  expect((await install(templateId)).error).not.toBeNull()

  // The same workspace may buy again after a refund. This time a document is made from the copy,
  // which ends the right to give it back.
  const again = await buy(templateId)
  service.pay(again.purchase_id)
  await work()
  const { data: used } = await install(templateId)
  const made = await ask(buyer, 'patternly-generate', {
    templateId: used,
    workspaceId: firm,
    title: 'Lease',
    format: 'pdf',
    values: {},
  })
  expect(made.title).toBe('Lease')
  expect(await ask(buyer, 'patternly-refund', { purchase_id: again.purchase_id })).toEqual({
    refused: expect.stringMatching(/Documents were made/),
  })
})

it('pays each sale out once and to the cent, less what banks took back', async () => {
  const payOut = () =>
    ask(seller, 'patternly-payout-request', { workspace_id: shop, currency: 'USD' })
  // Moves payments 15 days back. The condition passes over those already older than 14 days, so
  // calling it again doesn't shift a sale twice.
  const age = () =>
    sql(
      `update patternly_purchases set paid_at = paid_at - interval '15 days' where paid_at > now() - interval '14 days'`,
    )
  const sales = []
  // 70 percent of these prices is 700.7, 233.1 and 1785. The part of a cent is dropped: the
  // dispute further down takes back 700 for the sale of 1001, not 701.
  for (const price of [1001, 333, 2550]) {
    const { purchase_id } = await buy(await publish(price))
    service.pay(purchase_id)
    sales.push(purchase_id)
  }
  await work()
  await age()
  const { due } = await balance()
  // Pressed twice, and an answer is lost on its way; a day later the service has forgotten the wish's key.
  service.lose('transfers')
  const asked = await Promise.all([payOut(), payOut()])
  // Of two wishes at the same time one is refused, so the same sales aren't paid out under both.
  expect(asked.filter(({ refused }) => refused)).toHaveLength(1)
  await work()
  service.forget()
  await work()
  await work()
  expect(await balance()).toEqual({ due, paid: due, sent: due })
  // A transfer names its part of a payout in the metadata. As many different parts as transfers
  // means that none was sent twice.
  const partsPaid = new Set(service.transfers.map(({ metadata }) => metadata.part))
  expect(partsPaid.size).toBe(service.transfers.length)

  // A payout that was given up during an outage is gone on with.
  const { purchase_id: last } = await buy(await publish(1000))
  service.pay(last)
  await work()
  await age()
  expect(await payOut()).toMatchObject({ total_minor: 700 })
  // `work` makes only waiting jobs due, so the helper doesn't revive this failed one. The payouts
  // are made two days older as well, and the 700 still has to arrive.
  await sql(`update due_work set status = 'failed' where kind = 'patternly-payout'`)
  await sql(`update patternly_payouts set created_at = created_at - interval '2 days'`)
  await work()
  await work()
  expect(await balance()).toEqual({ due: due! + 700, paid: due! + 700, sent: due! + 700 })

  // A bank takes a sale back after it was paid out, and nobody tells us.
  const charged = [...service.payments.values()].find(({ amount }) => amount === 1001)!
  // The message that this returns isn't passed on with `tell`, so the dispute has to be found
  // without it. The next payout is 1400 for the sale of 2000, less the 700 already paid out for
  // the disputed one.
  service.dispute(charged, 'needs_response')
  const { purchase_id } = await buy(await publish(2000))
  service.pay(purchase_id)
  await work()
  await age()
  expect(await payOut()).toMatchObject({ ok: true, total_minor: 1400 - 700 })
  await work()
  const after = await balance()
  // 700 from the sale of 1000 and 1400 from that of 2000, less the 700 taken back, makes 1400 more
  // than the first `due`.
  expect(after).toEqual({ due: due! + 1400, paid: due! + 1400, sent: due! + 1400 })
  // The seller wins the dispute.
  await tell(service.dispute(charged, 'won'))
  await work()
  // With the dispute won, the 700 that was held back is owed to the seller again.
  expect(await payOut()).toMatchObject({ total_minor: 700 })
  await work()
  // Another one is lost: whoever has their money back keeps no template either.
  const lost = await buy(await publish(800))
  service.pay(lost.purchase_id)
  await work()
  const { template_id } = (
    await buyer.client
      .from('patternly_purchases')
      .select('template_id')
      .eq('id', lost.purchase_id)
      .single()
      .throwOnError()
  ).data
  const { data: copyId } = await install(template_id!)
  // The newest payment stands last, so this picks the sale of 800 just made.
  await tell(service.dispute([...service.payments.values()].at(-1)!, 'lost'))
  await work()
  expect(await statusOf(lost.purchase_id)).toBe('refunded')
  const left = buyer.client.from('patternly_templates').select('id')
  expect((await left.eq('id', copyId!)).data).toEqual([])
})

it('holds up no seller for a buyer who asks their bank and the shop for the money', async () => {
  const { purchase_id } = await buy(await publish())
  service.pay(purchase_id)
  await work()
  const payment = [...service.payments.values()].at(-1)!
  service.dispute(payment, 'needs_response')
  // While the dispute is open, the shop returns nothing, or the buyer could get the money from
  // both sides. Once the bank has decided against the buyer, the 1999 goes back after all.
  await ask(buyer, 'patternly-refund', { purchase_id })
  const other = await buy(await publish(1000))
  service.pay(other.purchase_id)
  await work()
  await sql(`update patternly_purchases set paid_at = now() - interval '15 days' where id = $1`, [
    other.purchase_id,
  ])
  const wish = { workspace_id: shop, currency: 'USD' }
  // 700 is the whole royalty for the sale of 1000, so the disputed sale takes nothing away from
  // it.
  expect(await ask(seller, 'patternly-payout-request', wish)).toMatchObject({ total_minor: 700 })
  expect(payment.returned).toBe(0)

  // The bank decides against the buyer, who has given the template back all the same.
  service.dispute(payment, 'won')
  await work()
  await ask(seller, 'patternly-payout-request', wish)
  await work()
  expect(payment.returned).toBe(1999)
  expect(await statusOf(purchase_id)).toBe('refunded')
})

it('lets nobody read, price, publish or be paid for what isn’t theirs to', async () => {
  const templateId = await publish()
  const editor = await backend.user(`ed-${firm}`)
  await backend.service
    .from('workspace_members')
    .insert({ workspace_id: shop, user_id: editor.id, role: 'editor' })
  // Four ways to the text for somebody who hasn't bought it. Together they may show its start,
  // “Secret 1”, but not “Secret 3”.
  const seen = await Promise.all([
    buyer.client.from('patternly_templates').select('body_tiptap').eq('id', templateId),
    buyer.client
      .from('patternly_template_versions')
      .select('body_tiptap')
      .eq('template_id', templateId),
    buyer.client.rpc('patternly_lineage', { p_template_id: templateId }),
    buyer.client.rpc('read_patternly_listing', { p_template_id: templateId, p_workspace_id: firm }),
  ])
  const words = JSON.stringify(seen.map(({ data }) => data))
  expect(words).toContain('Secret 1')
  expect(words).not.toContain('Secret 3')
  // A short one isn't all there to see.
  const short = await publish(500, 2)
  const shown = await buyer.client.rpc('read_patternly_listing', {
    p_template_id: short,
    p_workspace_id: firm,
  })
  expect(JSON.stringify(shown.data)).not.toContain('Secret')
  // Without throwOnError() a refusal comes back as `error`, so all of them can be collected. An
  // update that merely matches no row gives no error, so the check below asks for an outright
  // refusal each time.
  const refusals = await Promise.all([
    editor.client.rpc('set_patternly_price', { p_template_id: templateId, p_price_minor: 100 }),
    editor.client.rpc('submit_patternly_template', { p_template_id: templateId }),
    seller.client
      .from('patternly_template_pricing')
      .update({ royalty_percent: 100 })
      .eq('template_id', templateId),
    seller.client
      .from('patternly_templates')
      .update({ is_approved: true } as never)
      .eq('id', templateId),
    buyer.client
      .from('patternly_purchases')
      .insert({ workspace_id: firm, template_id: templateId, status: 'paid' } as never),
    seller.client.from('patternly_template_ratings').insert({ template_id: templateId, rating: 5 }),
    buyer.client.from('patternly_template_ratings').insert({ template_id: templateId, rating: 1 }),
  ])
  expect(refusals.map(({ error }) => Boolean(error))).toEqual(refusals.map(() => true))
  for (const name of ['patternly-connect-onboard', 'patternly-payout-request']) {
    const asked = await ask(editor, name, { workspace_id: shop, currency: 'USD', window: pageUrl })
    expect(asked.refused).toMatch(/Only admins/)
  }
  // A curator doesn't let in what their own workspace sells.
  await backend.service
    .from('workspace_members')
    .insert({ workspace_id: shop, user_id: curator.id, role: 'viewer' })
  const { data } = await seller.client.rpc('submit_patternly_template', {
    p_template_id: templateId,
  })
  // As a viewer in the shop, the curator now belongs to the seller's side, and the kind of
  // approval that `publish` relies on is refused.
  const own = await curator.client.rpc('decide_patternly_request', {
    p_id: data!,
    p_decision: 'approved',
  })
  expect(own.error?.message).toMatch(/own workspace/)
  // What was submitted by mistake is taken back, by an admin and before somebody decides.
  const takeBack = (who: TestUser) =>
    who.client.rpc('withdraw_patternly_request', { p_template_id: templateId })
  expect((await takeBack(editor)).error).not.toBeNull()
  expect((await takeBack(seller)).error).toBeNull()
  expect((await takeBack(seller)).error?.message).toMatch(/Nothing of this template waits/)
  // The curator has to leave the shop again, or `publish` would fail at the approval in the tests
  // below.
  await backend.service
    .from('workspace_members')
    .delete()
    .match({ workspace_id: shop, user_id: curator.id })
})

it('installs what the curators saw, whatever its owner makes of the template afterwards', async () => {
  const templateId = await publish(0)
  await seller.client
    .from('patternly_templates')
    .update({
      title: 'Not a lease',
      signature_required: true,
      signature_party_keys: ['Pay to DE00 1234'],
    })
    .eq('id', templateId)
    .throwOnError()
  // The price is 0, so no purchase is needed. The changes above came after the approval, so the
  // copy has the old title and neither the signature nor its parties.
  const { data: copyId } = await install(templateId).throwOnError()
  const { data } = await buyer.client
    .from('patternly_templates')
    .select('title, signature_required, signature_party_keys')
    .eq('id', copyId)
    .throwOnError()
  expect(data).toEqual([{ title: 'Lease', signature_required: false, signature_party_keys: [] }])
})

it('remembers what people said of a template that left the marketplace and comes back', async () => {
  const p_template_id = await publish(0)
  const template_id = p_template_id
  await buyer.client
    .from('patternly_template_ratings')
    .insert({ template_id, rating: 1 })
    .throwOnError()
  await buyer.client
    .from('patternly_abuse_reports')
    .insert({ template_id, reason: 'It is ours' })
    .throwOnError()
  await seller.client.rpc('withdraw_patternly_listing', { p_template_id }).throwOnError()
  // The match needs exactly one report, so no other test before this may leave one behind. The
  // report outlasts the listing, and a buyer who asks for reports gets an empty list.
  expect((await curator.client.rpc('patternly_reports')).data).toMatchObject([
    { title: 'Lease', reason: 'It is ours', status: 'open', is_listed: false },
  ])
  expect((await buyer.client.rpc('patternly_reports')).data).toEqual([])

  const again = await seller.client
    .rpc('submit_patternly_template', { p_template_id })
    .throwOnError()
  const decision = { p_id: again.data, p_decision: 'approved' }
  await curator.client.rpc('decide_patternly_request', decision).throwOnError()
  const place = { p_workspace_id: firm, p_ids: [template_id] }
  const { data } = await buyer.client.rpc('patternly_market', place).throwOnError()
  // The template was submitted and approved anew, but the rating from before still counts: one
  // vote, average 1.
  expect(data).toMatchObject([{ avg_rating: 1, rating_count: 1 }])
})
