/*
 * Runs a January payroll through the pages, from two employees to a paid run, and then compares
 * the ledger with sums worked out by hand. One employee comes from the HR table and the other is
 * added in the finance pages. The steps build on each other: bank details and leave come before
 * the run, the deduction is typed before approval, and the payslips are written before paying.
 */
import { expect, it } from 'vitest'
import { openBooks } from '../ground/financeBooks.ts'
import { openBrowser } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

it('goes from people over a checked payslip to a paid run and the bank’s file, and the books follow', async () => {
  const ann = await signUp('Ann Payroll')
  const { db, company_id } = await openBooks(ann, `${url}/fiscora/employees`)
  const { data: company } = await db.from('ledgra_companies').select('workspace_id').single()
  const { data: accounts } = await db.from('ledgra_accounts').select('id, code')
  const rows = [
    db.from('ledgra_companies').update({ tax_id: '12-3456789' }).eq('id', company_id),
    db.from('crewden_employees').insert({
      workspace_id: company!.workspace_id,
      first_name: 'Grace',
      last_name: 'Hopper',
      email: 'grace@example.com',
      salary: 6200,
    }),
    db.from('ledgra_bank_accounts').insert({
      company_id,
      account_name: 'Operating',
      routing_number: '021000021',
      account_id: accounts!.find(({ code }) => code === '1010')!.id,
    }),
  ]
  // The client reports a failed insert in its result and doesn't throw, so each error is checked.
  for (const { error } of await Promise.all(rows)) expect(error).toBeNull()

  const { page } = ann
  const { keyboard } = page
  // Takes the last match, as a dialog's button can share its name with one on the page behind it.
  const press = (name: string | RegExp) =>
    page.getByRole('button', { name, exact: true }).last().click()
  const closed = () => page.getByRole('dialog').waitFor({ state: 'detached' })
  const open = (section: string) =>
    page.getByRole('navigation').getByRole('link', { name: section, exact: true }).click()

  // Someone from HR gets an account and a state; someone else is added here.
  await page.reload()
  await page.getByRole('row', { name: /Grace Hopper/ }).click()
  await page.getByLabel('State').click()
  await keyboard.type('PA')
  await keyboard.press('Enter')
  await page.getByLabel('Account number').fill('12345678')
  // Fails the check digit of routing numbers: weighted 3, 7, 1 in turn, the digits sum to 61,
  // which isn't a multiple of ten. With 3 at the end they give 60.
  await page.getByLabel('Routing number').fill('011401534')
  await press('Save')
  await page.getByText('No bank has this code. Look for a typing mistake.').waitFor()
  await page.getByLabel('Routing number').fill('011401533')
  await press('Save')
  await closed()
  // A shortcut that opens the form for a new entry. The former dialog has to be gone first, or the
  // key could end up in it.
  await keyboard.press('n')
  await page.getByLabel('Name').fill('Ida Holm')
  await page.getByLabel('Salary per pay period').fill('1000')
  await press('Add employee')
  await closed()

  // Two days without pay.
  await page.getByRole('tab', { name: 'Leave', exact: true }).click()
  await page.getByText('No leave recorded yet').waitFor()
  await keyboard.press('n')
  await page.getByRole('combobox', { name: 'Employee' }).click()
  await page.getByRole('option', { name: /Grace/ }).click()
  // The leave runs into February, but only 30 and 31 January fall into the pay period. At 6,200
  // for 31 days, or 200 a day, that takes off 400.
  await page.getByLabel('First day').fill('30 Jan 2026')
  await page.getByLabel('Last day').fill('1 Feb 2026')
  await page.getByRole('checkbox', { name: /Without pay/ }).click()
  await press('Record leave')
  await closed()

  await open('Pay Runs')
  await page.getByText('No pay runs yet').waitFor()
  await keyboard.press('n')
  await page.getByLabel('Pay period from').fill('1 Jan 2026')
  await press('Create 2 payslips')
  await page.getByRole('heading', { name: 'PAY-1001' }).waitFor()

  // 6,200 less 2 of 31 days, and its deductions as one works them out by hand.
  await page.getByRole('row', { name: /Grace Hopper/ }).click()
  for (const text of ['2 of 31 days', '$5,800.00', '$1,161.93', '$4,638.07']) {
    await page.getByText(text, { exact: true }).last().waitFor()
  }
  await press('Next')
  await page.getByRole('dialog', { name: 'Ida Holm' }).waitFor()
  // With three digits after the point this may mean 23.5 or 23,500, so the form asks instead of
  // choosing.
  await page.getByLabel('Other deductions').fill('23.500')
  await press('Save')
  await page.getByText('This can be read in two ways.').waitFor()
  await page.getByLabel('Other deductions').fill('23.50')
  await press('Save')
  await closed()
  await press('Approve')
  // Ida was added with just a name and a salary, so the bank file names what she lacks.
  await press('Bank file')
  await page.getByText('Ida Holm: account number, routing number').waitFor()
  await keyboard.press('Escape')
  await press('Payslips')
  // The second match is awaited, so both payslips are written before the run is paid.
  await page.getByText('Written', { exact: true }).nth(1).waitFor()
  await press(/^Pay \$/)
  await press('Pay')
  await page.getByText('Paid from Operating').waitFor()

  // Ida: 1,000 less 76.50 for Social Security and Medicare, and what was typed.
  const { data: sums } = await db.rpc('ledgra_sums', { p_company_id: company_id })
  // Debit less credit for each account, rounded to cents because sums of fractions can be off in
  // the last places.
  const balances = (sums as { account_id: string; debit: number; credit: number }[]).map(
    ({ account_id, debit, credit }) => [
      accounts!.find(({ id }) => id === account_id)!.code,
      Math.round((debit - credit) * 100) / 100,
    ],
  )
  // Wages are 5,800 and 1,000. Withheld are 1,161.93 for Grace and 100 for Ida, and the bank pays
  // out 4,638.07 and 900. The three balances add up to zero.
  expect(Object.fromEntries(balances)).toEqual({ '6100': 6800, '2310': -1261.93, '1010': -5538.07 })

  // Nobody is paid a second time.
  await open('Pay Runs')
  await page.getByRole('row', { name: /PAY-1001/ }).waitFor()
  await keyboard.press('n')
  // The same period again, so both employees have to be left out, with the earlier run given as
  // the reason.
  await page.getByLabel('Pay period from').fill('1 Jan 2026')
  await page.getByText('2 employees left out').click()
  await page.getByText('In pay run PAY-1001 already').first().waitFor()
})
