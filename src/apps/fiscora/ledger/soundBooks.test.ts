import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestCompany, type TestCompany } from '../../../../tests/ground/financeCompany.ts'

// What someone can send past the page: none of it may leave the books wrong.

let c: TestCompany
let contact: string
const day = '2026-12-01'
const line = (unit_price: unknown, more = {}) => [
  { description: 'Work', quantity: 1, unit_price, ...more },
]
const document = (more = {}) => ({ contact_id: contact, issue_date: day, due_date: day, ...more })
const pair = (amount: unknown, more = {}) => [
  { account_id: c.accounts['1000'], debit: amount, ...more },
  { account_id: c.accounts['4000'], credit: amount },
]
const post = (entry: object, lines: object[]) =>
  c.call('ledgra_post_entry', {
    p_company_id: c.companyId,
    p_entry: { date: day, description: 'Sale', ...entry },
    p_lines: lines,
  })

/** Every control account agrees with what is open, as the company's own check sees it. */
async function expectSoundBooks() {
  const pairs = (await c.call('ledgra_check_books', {
    p_company_id: c.companyId,
  })) as unknown as { key: string; booked: number; expected: number }[]
  expect(pairs.map(({ key, booked }) => [key, booked])).toEqual(
    pairs.map(({ key, expected }) => [key, expected]),
  )
}

beforeAll(async () => {
  c = await openTestCompany()
  contact = await c.add('ledgra_contacts', { name: 'Ann', contact_type: 'both' })
})
afterAll(() => c.backend.close())

it('takes no amount, rate or day that every later sum would be lost in', async () => {
  for (const amount of ['NaN', 'Infinity', 1e300]) {
    await expect(post({}, pair(amount))).rejects.toThrow('finite_amounts')
    await expect(c.save('invoice', document(), line(amount), 'sent')).rejects.toThrow(
      'finite_amounts',
    )
  }
  await expect(post({ currency: 'EUR', exchange_rate: 1e-300 }, pair(1))).rejects.toThrow(
    'finite_amounts',
  )
  for (const date of ['infinity', '0026-12-01']) {
    await expect(post({ date }, pair(1))).rejects.toThrow('day_of_our_time')
  }
  await expect(post({}, pair(100, { base_debit: 1 }))).rejects.toThrow('follows from')
  await expectSoundBooks()
})

it('lets nothing stand in for the entry of an invoice, or take it back alone', async () => {
  const { id } = await c.save('invoice', document(), line(100))
  const forged = { source_type: 'invoice', source_id: id }
  await expect(post(forged, pair(0.01))).rejects.toThrow('posted with that record')
  await c.call('ledgra_import_records', {
    p_company_id: c.companyId,
    p_kind: 'journals',
    p_records: [{ ...forged, date: day, description: 'Sale', import_key: '1', lines: pair(0.01) }],
  })
  const sent = await c.move('invoice', id, 'sent')
  await expectSoundBooks()
  await expect(
    c.call('ledgra_reverse_entry', { p_entry_id: sent.journal_entry_id }),
  ).rejects.toThrow('belongs to invoice')
  await c.move('invoice', id, 'void')
  await expectSoundBooks()
})

it('counts as paid only what was paid, from where it is owed', async () => {
  const byWord = 'What is paid follows from the payments'
  const draft = await c.save('invoice', document(), line(100))
  await expect(c.move('invoice', draft.id, 'partial')).rejects.toThrow(byWord)
  const bill = await c.save('bill', document({ bill_number: '1' }), line(70))
  await expect(c.move('bill', bill.id, 'paid')).rejects.toThrow(byWord)

  await c.move('invoice', draft.id, 'sent')
  const intoItself = { amount: 50, account_id: c.accounts['1200'] }
  await expect(c.pay('invoice', draft.id, intoItself)).rejects.toThrow('Choose the account')

  // Another default account from here on.
  await c.call('ledgra_merge_settings', {
    p_company_id: c.companyId,
    p_patch: { default_accounts: { receivables: c.accounts['1250'] } },
  })
  await c.save('invoice', document(), line(30), 'sent')
  const credit = await c.save(
    'credit_note',
    { contact_id: contact, total: 40.005 },
    undefined,
    'open',
  )
  expect(credit.total).toBe(40.01)
  await c.useCredit('credit_note', credit.id, { amount: 40.01, invoice_id: draft.id })
  await c.pay('invoice', draft.id, { amount: 59.99 })
  await expect(c.move('invoice', draft.id, 'sent')).rejects.toThrow(byWord)
  const { 1200: before, 1250: now, 2400: credits } = await c.trialBalance()
  expect([before, now, credits]).toEqual([undefined, 30, undefined])
  await expectSoundBooks()
})

it('believes no form about what was received or billed', async () => {
  const item = await c.add('ledgra_items', { name: 'Chair', track_inventory: true })
  await c.add('ledgra_warehouses', { name: 'Main' })
  const chairs = (more = {}) => [
    { description: 'Chair', item_id: item, quantity: 10, unit_price: 5, ...more },
  ]
  const order = await c.save(
    'purchase_order',
    { contact_id: contact, order_date: day },
    chairs({ quantity_received: 10 }),
    'sent',
  )
  const [ordered] = await c.sql<{ id: string }>(
    'select id from ledgra_purchase_order_lines where po_id = $1',
    [order.id],
  )
  const po_line_id = ordered!.id
  const receive = (...quantities: number[]) =>
    c.save(
      'goods_receipt',
      { po_id: order.id, receipt_date: day },
      quantities.map((received_quantity) => ({
        ...{ po_line_id, item_id: item, received_quantity },
        accrued_cost: 1_000_000,
      })),
      'posted',
    )
  await expect(receive(8, 8)).rejects.toThrow('exceeds the 10 ordered')
  await receive(10, 0)
  const forged = chairs({ po_line_id, received_cost: -1_000_000 })
  await c.save('bill', document({ bill_number: '2' }), forged)
  await c.save('bill', document({ bill_number: '3' }), chairs({ po_line_id }), 'awaiting_payment')
  const { 1300: stock, 2050: notBilled } = await c.trialBalance()
  expect([stock, notBilled]).toEqual([50, undefined])

  // Two people make the delivery note of one order.
  const sold = await c.save(
    'sales_order',
    { contact_id: contact, issue_date: day },
    chairs({ quantity: 4 }),
    'confirmed',
  )
  const next = { p_kind: 'sales_order', p_id: sold.id, p_to: 'delivery_note' }
  const notes = [await c.call('ledgra_make_next', next), await c.call('ledgra_make_next', next)]
  for (const { id } of notes) await c.move('delivery_note', id, 'packed')
  await c.move('delivery_note', notes[0]!.id, 'shipped')
  await expect(c.move('delivery_note', notes[1]!.id, 'shipped')).rejects.toThrow(
    'shipping 8 exceeds the 4 ordered',
  )

  // What is in stock leaves the account that it came to.
  const elsewhere = c.accounts['1310']!
  const moved = await c.owner.client
    .from('ledgra_items')
    .update({ inventory_account_id: elsewhere })
    .eq('id', item)
  expect(moved.error?.message).toContain('inventory account stays')
  await expect(
    c.call('ledgra_merge_settings', {
      p_company_id: c.companyId,
      p_patch: { default_accounts: { inventory: elsewhere } },
    }),
  ).rejects.toThrow('Stock is booked on')
  await expectSoundBooks()
})

async function addEditor(name: string) {
  const [company] = await c.sql<{ workspace_id: string }>(
    'select workspace_id from ledgra_companies where id = $1',
    [c.companyId],
  )
  const workspace_id = company!.workspace_id
  const person = await c.backend.user(name)
  const member = { workspace_id, user_id: person.id, role: 'editor' as const }
  await c.backend.service.from('workspace_members').insert(member)
  return { ...person, workspace_id }
}

it('keeps the documents of an entry from those who may not see or change it', async () => {
  const sent = await c.save('invoice', document(), line(10), 'sent')
  for (const [name, role, seen] of [
    ['reader', { role: 'ledgra_viewer' }, true],
    ['seller', { permissions: { sales: ['view', 'edit'] } }, false],
  ] as const) {
    const person = await addEditor(name)
    const given =
      'role' in role ? role : { role_id: await c.add('ledgra_roles', { name, ...role }) }
    await c.add('ledgra_members', { email: person.email, ...given })
    const p_paths = [
      `${person.workspace_id}/fiscora/journals/${sent.journal_entry_id}/1-receipt.pdf`,
    ]
    const may = async (p_write: boolean) =>
      (await person.client.rpc('may_use_files', { p_paths, p_write })).data
    expect([await may(false), await may(true)]).toEqual([seen, false])
  }
})

it('asks for an approval whichever way a large entry comes', async () => {
  const bookkeeper = await addEditor('bookkeeper')
  await c.call('ledgra_merge_settings', {
    p_company_id: c.companyId,
    p_patch: { accounting_policy: { approval_enabled: true, approval_required_over: 1000 } },
  })
  const schedule = (amount: number) =>
    bookkeeper.client.from('ledgra_recurring_journals').insert({
      company_id: c.companyId,
      name: 'Rent',
      next_run_date: day,
      lines: pair(amount) as never,
    })
  expect((await schedule(1000)).error).toBeNull()
  expect((await schedule(1001)).error?.message).toContain('may approve')
  const imported = await bookkeeper.client.rpc('ledgra_import_records', {
    p_company_id: c.companyId,
    p_kind: 'journals',
    p_records: [{ date: day, description: 'Rent', import_key: '2', lines: pair(1001) }] as never,
  })
  expect(JSON.stringify(imported.data)).toContain('may approve')
})
