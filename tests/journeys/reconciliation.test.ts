import { createClient } from '@supabase/supabase-js'
import { expect, inject, it } from 'vitest'
import type { Database } from '../../src/lib/database.generated.ts'
import { openBooks } from '../ground/financeBooks.ts'
import { openBrowser } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

it('takes a month at two banks from statement to seal, and tells when either is tampered with', async () => {
  const ann = await signUp('Ann Sealing')
  const { db, company_id } = await openBooks(ann, `${url}/fiscora/invoices`)
  const must = async <T>(asked: PromiseLike<{ data: T; error: unknown }>) => {
    const { data, error } = await asked
    expect(error).toBeNull()
    return data!
  }
  const accounts = await must(db.from('ledgra_accounts').select('id, code'))
  const id = (code: string) => accounts.find((account) => account.code === code)!.id
  const banks = await must(
    db
      .from('ledgra_bank_accounts')
      .insert([
        { company_id, account_name: 'Operating', account_id: id('1010') },
        { company_id, account_name: 'Savings', account_id: id('1020') },
      ])
      .select('id'),
  )
  const post = (date: string, description: string, amount: number) =>
    must(
      db.rpc('ledgra_post_entry', {
        p_company_id: company_id,
        p_entry: { date, description },
        p_lines: [
          { account_id: id('6200'), debit: amount },
          { account_id: id('1010'), credit: amount },
        ],
      }),
    )
  await post('2024-01-02', 'Rent of January', 1200)
  // Written at the month's end; the bank tells of it in February.
  await post('2024-01-31', 'Cheque to the caterer', 80)
  const tell = (bank: number, lines: [day: string, description: string, balance: number][]) => {
    let before = 5000
    return must(
      db.rpc('ledgra_import_bank_lines', {
        p_bank_account_id: banks[bank]!.id,
        p_statement: { file_name: 'january.csv' },
        p_lines: lines.map(([day, description, balance]) => {
          const amount = balance - before
          before = balance
          return {
            date: `2024-01-${day}`,
            ...{ description, balance, amount: Math.abs(amount) },
            txn_type: amount > 0 ? 'credit' : 'debit',
          }
        }),
      }),
    )
  }
  await tell(0, [
    ['02', 'Landlord rent of January', 3800],
    ['12', 'Transfer to savings', 2300],
    ['31', 'Monthly account fee', 2290],
  ])
  await tell(1, [['13', 'From operating', 6500]])

  const { page } = ann
  const press = (name: string | RegExp) =>
    page.getByRole('button', { name }).filter({ visible: true }).last().click()
  const sign = async () => {
    await press('Sign off')
    await page.getByLabel('Signature name').fill('Ann Sealing')
    const statement = { name: 'January.pdf', mimeType: 'application/pdf' }
    await page
      .locator('input[type=file]')
      .setInputFiles({ ...statement, buffer: Buffer.from('%PDF-1.4') })
    await press('Sign and seal')
  }

  await page.goto(`${url}/fiscora/reconciliation`)
  await press('Match 1 sure pair')
  await page.getByText('2 of 3 lines').waitFor()
  await page.getByRole('option', { name: /Transfer to savings/ }).click()
  await press('Match as transfer')
  // What is left is the fee, whose account is suggested.
  await page.getByText('1 of 3 lines').waitFor()
  await press('Create and match')
  await page.getByText('1 posting not at the bank yet').waitFor()
  await sign()
  await page.getByText('Signed off · 3 transactions reconciled').waitFor()

  await page.getByRole('combobox', { name: 'Bank account' }).click()
  await page.getByRole('option', { name: /Savings/ }).click()
  await page.getByText('Every line is explained').waitFor()
  await sign()
  await page.getByText('Signed off · 1 transaction reconciled').waitFor()

  const archived = async () =>
    (
      await must(
        db
          .from('ledgra_reconciliation_reports')
          .select('id, pdf_url, bank_account_id, closing_balance')
          .order('closing_balance'),
      )
    ).filter(({ pdf_url }) => pdf_url)
  await expect.poll(archived).toHaveLength(2)
  const [operating, savings] = await archived()

  // Someone with the keys of the house changes a file of one month, and behind its seal a line of the other.
  const { serviceKey } = inject('site')
  const intruder = createClient<Database>(url, serviceKey, { auth: { persistSession: false } })
  const file = operating!.pdf_url!.split('/orvane-hub/')[1]!
  await must(intruder.storage.from('orvane-hub').upload(file, 'Another file', { upsert: true }))
  const setStatus = (status: string) =>
    must(
      intruder
        .from('ledgra_reconciliation_reports')
        .update({ status })
        .eq('id', savings!.id)
        .select(),
    )
  await setStatus('draft')
  await must(
    intruder
      .from('ledgra_bank_transactions')
      .update({ description: 'From elsewhere' })
      .eq('reconciliation_report_id', savings!.id)
      .select(),
  )
  await setStatus('signed_off')

  await page.goto(`${url}/fiscora/reconciliation/reports`)
  await press('Check all')
  const dialog = page.getByRole('dialog')
  await dialog.getByText('2 mismatched').waitFor()
  await dialog.getByText('PDF mismatch').waitFor()
  await dialog.getByText('Signed data changed').waitFor()
  // Only the month whose lines are sound can be archived again.
  await dialog.getByRole('button', { name: 'Re-archive' }).click()
  await dialog.getByText('1 mismatched').waitFor()
  await press('Close')
  const alerts = page.getByRole('region', { name: 'Alerts' })
  await alerts.getByText('1 alert to see to').waitFor()
  await alerts.getByText(/the archived PDF was changed/).waitFor()
  await alerts.getByText(/its signed lines or figures were changed/).waitFor()
})
