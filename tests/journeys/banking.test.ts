import { expect, it } from 'vitest'
import { openBooks } from '../ground/financeBooks.ts'
import { openBrowser } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

/** As a bank exports it: two equal fares, and a rent that the books know. */
const statement = `Account Holder: Harbor & Pine
Date,Details,Money out,Money in
03/02/2024,ACME Hosting,45.10,
05/02/2024,City Transport,2.50,
05/02/2024,City Transport,2.50,
13/02/2024,Aster Studio INV-1001,,250.00
17/02/2024,Landlord,"1,200.00",
`

it('takes a dropped statement to matched and posted lines, and the books are right by themselves', async () => {
  const ann = await signUp('Ann Banking')
  const { db, company_id } = await openBooks(ann, `${url}/fiscora/invoices`)
  const { data: accounts } = await db.from('ledgra_accounts').select('id, code')
  const id = (code: string) => accounts!.find((account) => account.code === code)!.id
  const must = async <T>(asked: PromiseLike<{ data: T; error: unknown }>) => {
    const { data, error } = await asked
    expect(error).toBeNull()
    return data!
  }
  await must(
    db
      .from('ledgra_bank_accounts')
      .insert({ company_id, account_name: 'Operating', account_id: id('1010') }),
  )
  const customer = await must(
    db.from('ledgra_contacts').insert({ company_id, name: 'Aster Studio' }).select().single(),
  )
  await must(
    db.rpc('ledgra_save_document', {
      p_company_id: company_id,
      p_kind: 'invoice',
      p_document: { contact_id: customer.id, issue_date: '2024-01-31', due_date: '2024-02-14' },
      p_lines: [{ description: 'Design', quantity: 1, unit_price: 250 }],
      p_status: 'sent',
    }),
  )
  await must(
    db.rpc('ledgra_post_entry', {
      p_company_id: company_id,
      p_entry: { date: '2024-02-16', description: 'Rent of February' },
      p_lines: [
        { account_id: id('6200'), debit: 1200 },
        { account_id: id('1010'), credit: 1200 },
      ],
    }),
  )
  const rule = (name: string, value: string, code: string, auto_create_journal: boolean) => ({
    ...{ company_id, name, auto_create_journal },
    conditions: [{ field: 'description', op: 'contains', value }],
    actions: { contra_account_id: id(code) },
  })
  await must(
    db
      .from('ledgra_bank_rules')
      .insert([
        rule('Fares', 'transport', '6400', true),
        rule('Hosting', 'hosting', '6310', false),
      ]),
  )

  // What no rule takes, the banking defaults suggest an account for.
  await must(
    db.rpc('ledgra_merge_settings', {
      p_company_id: company_id,
      p_patch: {
        banking: {
          rules: [
            {
              ...{ id: 'a1', field: 'counterparty', operator: 'contains', value: 'aster' },
              account_id: id('1200'),
            },
          ],
        },
      },
    }),
  )

  const { page } = ann
  const dialog = page.getByRole('dialog')
  const press = (name: string | RegExp) =>
    page.getByRole('button', { name }).filter({ visible: true }).last().click()
  const drop = async () => {
    const dataTransfer = await page.evaluateHandle((text) => {
      const held = new DataTransfer()
      held.items.add(new File([text], 'february.csv', { type: 'text/csv' }))
      return held
    }, statement)
    await page
      .getByRole('region', { name: 'Bank transactions' })
      .dispatchEvent('drop', { dataTransfer })
    await press('Import 5 lines')
  }

  await page.goto(`${url}/fiscora/transactions`)
  await drop()
  // The rent is a pair, the fares are posted, hosting is ready, and the customer is left.
  await dialog.getByText('1matched').waitFor()
  await dialog.getByText('2posted by rules').waitFor()
  await dialog.getByText('1classified by rules').waitFor()
  await press('Review 1 line')

  await page.getByRole('row', { name: /Aster Studio.*Suggested/ }).click()
  await press('Post')
  await dialog.getByText('Choose the contact whose invoices this pays.').waitFor()
  await dialog.getByRole('combobox', { name: 'Contact' }).click()
  await page.getByRole('option', { name: /Aster Studio/ }).click()
  await press('Save and post')
  await page.getByText('Nothing left to review').waitFor()

  await page.getByRole('radio', { name: /Ready/ }).click()
  const hosting = page.getByRole('row', { name: /ACME Hosting/ })
  expect(await hosting.getByTitle(/By the rule/).getAttribute('title')).toBe(
    'By the rule “Hosting”, since description contains “hosting”',
  )
  await hosting.getByRole('checkbox').click()
  await page
    .getByRole('toolbar', { name: 'Selection' })
    .getByRole('button', { name: 'Post' })
    .click()
  await page.getByText('Posted 1 line').waitFor()

  // The same file again adds nothing.
  await drop()
  await page.getByRole('heading', { name: 'Nothing new in this file' }).waitFor()
  await press('Done')

  const sums = async () => {
    const rows = await must(db.rpc('ledgra_sums', { p_company_id: company_id }))
    const balances = (rows as { account_id: string; debit: number; credit: number }[]).map(
      ({ account_id, debit, credit }) => [
        accounts!.find((account) => account.id === account_id)!.code,
        Math.round((debit - credit) * 100) / 100,
      ],
    )
    return Object.fromEntries(balances)
  }
  const posted = {
    1010: -1000.1, // 250 in; 1,200, 45.10 and twice 2.50 out
    1200: 0,
    4000: -250,
    6200: 1200,
    6310: 45.1,
    6400: 5,
  }
  expect(await sums()).toEqual(posted)
  const status = async () =>
    await must(db.from('ledgra_invoices').select('status, amount_due').single())
  expect(await status()).toEqual({ status: 'paid', amount_due: 0 })

  // Taken back, the line and the invoice are open again.
  await page.getByRole('radio', { name: 'All' }).click()
  await page.getByRole('row', { name: /Aster Studio/ }).click()
  await press('Take back')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Take back' }).click()
  await page.getByText('Taken back. The line is open again.').waitFor()
  expect(await sums()).toEqual({ ...posted, 1010: -1250.1, 1200: 250 })
  expect(await status()).toEqual({ status: 'sent', amount_due: 250 })
})
