import { expect, it } from 'vitest'
import { openBooks } from '../ground/financeBooks.ts'
import { openBrowser } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

it('goes from an estimate to a paid invoice in two deliveries, and the books are right by themselves', async () => {
  const ann = await signUp('Ann Selling')
  const { db, company_id } = await openBooks(ann, `${url}/fiscora/estimates`)
  const add = async (table: 'ledgra_contacts', row: object) => {
    const { data, error } = await db
      .from(table)
      .insert({ company_id, ...row } as never)
      .select('id')
      .single()
    expect(error).toBeNull()
    return data!.id
  }
  const save = async (kind: string, document: object, lines: object[], status: string) => {
    const { data, error } = await db.rpc('ledgra_save_document', {
      p_company_id: company_id,
      p_kind: kind,
      p_document: document as never,
      p_lines: lines as never,
      p_status: status,
    })
    expect(error).toBeNull()
    return data as { id: string }
  }
  // Ten lamps came in for 40 each.
  await add('ledgra_tax_rates' as never, { name: 'VAT', rate: 10, is_default: true })
  await add('ledgra_warehouses' as never, { name: 'Main' })
  const lamp = await add('ledgra_items' as never, {
    name: 'Desk lamp',
    unit_price: 89.5,
    track_inventory: true,
  })
  const vendor = await add('ledgra_contacts', { name: 'Lumen Works', contact_type: 'vendor' })
  const today = new Date().toISOString().slice(0, 10)
  const line = { description: 'Desk lamp', item_id: lamp, quantity: 10, unit_price: 40 }
  const order = { contact_id: vendor, order_date: today }
  const { id: po_id } = await save('purchase_order', order, [line], 'sent')
  const { data: bought } = await db.from('ledgra_purchase_order_lines').select('id').single()
  const received = { po_line_id: bought!.id, item_id: lamp, received_quantity: 10 }
  await save('goods_receipt', { po_id, receipt_date: today }, [received], 'posted')

  const { page } = ann
  const { keyboard } = page
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  const agree = (name: string) =>
    page.getByRole('alertdialog').getByRole('button', { name }).click()
  const heading = (name: string) => page.getByRole('heading', { name }).waitFor()

  await page.reload()
  await page.getByText('No estimates yet').waitFor()
  await keyboard.press('n')
  await page.getByLabel('Customer').and(page.locator(':focus')).waitFor()
  await keyboard.type('Cedar Dental')
  await page.getByRole('option', { name: 'Add “Cedar Dental”' }).waitFor()
  await keyboard.press('Tab')
  await page.getByLabel('Item or description of line 1').click()
  await keyboard.type('lam')
  await page.getByRole('option', { name: /Desk lamp/ }).waitFor()
  await keyboard.press('Tab')
  await keyboard.type('5')
  for (let field = 0; field < 4; field += 1) await keyboard.press('Tab')
  await page.getByLabel('Item or description of line 2').and(page.locator(':focus')).waitFor()
  await keyboard.type('Installation')
  await keyboard.press('Tab')
  await keyboard.press('Tab')
  await keyboard.type('100')
  await page.getByText('$602.25').waitFor()
  await press('Mark as sent')

  await heading('EST-1001')
  await press('Accept')
  await press('Convert to Sales Order')
  await heading('SO-1001')
  await press('Confirm')

  // Two of the five lamps go first; the rest stays open on the order.
  const deliver = async (number: string) => {
    await press('Create delivery note')
    await heading(number)
    if (number === 'DN-1001') {
      await page.getByLabel('Quantity of Desk lamp').fill('2')
      await page.getByLabel('Quantity of Installation').fill('0')
    }
    await press('Pack')
    await agree('Pack delivery note')
    await press('Ship')
    await agree('Ship delivery note')
    await page.getByRole('button', { name: 'Mark delivered' }).waitFor()
  }
  const collect = async (number: string, amount: string) => {
    await press('Mark as sent')
    await heading(number)
    await press('Record payment')
    expect(await page.getByLabel('Amount *').inputValue()).toBe(amount)
    await keyboard.press('Enter')
    await page.getByText('Paid', { exact: true }).first().waitFor()
  }
  await deliver('DN-1001')
  await press('Create invoice')
  await agree('Create invoice')
  await collect('INV-1001', '196.90')

  await page.goto(`${url}/fiscora/sales-orders`)
  await page.getByRole('row', { name: /SO-1001.*Partially shipped/ }).click()
  await page.getByText('Still to deliver: 3 × Desk lamp, 1 × Installation').waitFor()
  await deliver('DN-1002')
  await page.getByRole('link', { name: 'SO-1001' }).click()
  await press('Convert to invoice')
  await collect('INV-1002', '405.35')

  // The paper is there to be read, with its text.
  await press('Print / PDF')
  await page.getByRole('region', { name: 'Page 1' }).getByText('Installation').waitFor({
    state: 'attached',
  })

  const { data: accounts } = await db.from('ledgra_accounts').select('id, code')
  const { data: sums } = await db.rpc('ledgra_sums', { p_company_id: company_id })
  const balances = (sums as { account_id: string; debit: number; credit: number }[]).map(
    ({ account_id, debit, credit }) => [
      accounts!.find(({ id }) => id === account_id)!.code,
      Math.round((debit - credit) * 100) / 100,
    ],
  )
  expect(Object.fromEntries(balances)).toEqual({
    // 5 lamps at 89.50 and 100 for the installation, with a tenth on top: all of it was paid.
    1090: 602.25,
    1200: 0,
    4000: -547.5,
    2200: -54.75,
    // Five of ten lamps at 40 have left.
    1300: 200,
    5000: 200,
    2050: -400,
  })
})
