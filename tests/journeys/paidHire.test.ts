/*
 * Takes one person through recruiting, employment, equity and payroll, and checks that the amounts
 * and the identity hold all the way. Rows that the story merely needs are inserted through the
 * database client; the hire, the raise, the leaving, the leave and the payment go through the
 * pages. The order matters: the grant is linked before the last day is set, and the leave is
 * recorded after that but before the pay run.
 */
import { expect, it } from 'vitest'
import { openBooks } from '../ground/financeBooks.ts'
import { openBrowser } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

it('pays a contractor who is hired, gets a raise, takes a week off and leaves, to the cent and as one person', async () => {
  const hr = await signUp('Nora Reed')
  const { page } = hr
  const { db, company_id } = await openBooks(hr, `${url}/crewden/recruiting`)
  const { data: workspace } = await db.from('workspaces').select('id').single()
  const workspace_id = workspace!.id
  const email = 'ida@example.com'
  const { data: accounts } = await db.from('ledgra_accounts').select('id').eq('code', '1010')
  // Ida is put into the finance employees here and among the applicants below with the same
  // address, so hiring her has to end in one person and not two.
  const [position, company, ...added] = await Promise.all([
    db.from('crewden_job_postings').insert({ workspace_id, title: 'Engineer' }).select().single(),
    db.from('sharewick_companies').insert({ workspace_id, name: 'Harbor' }).select().single(),
    db.from('ledgra_employees').insert({ company_id, name: 'Ida Holm', email, country: 'US' }),
    db
      .from('ledgra_bank_accounts')
      .insert({ company_id, account_name: 'Operating', account_id: accounts![0]!.id }),
  ])
  expect(added.map(({ error }) => error)).toEqual([null, null])
  const applicant = { workspace_id, job_posting_id: position.data!.id, email }
  await db
    .from('crewden_applicants')
    .insert({ ...applicant, first_name: 'Ida', last_name: 'Holm', stage: 'offer' })

  const dialog = page.getByRole('dialog')
  // Waits until the dialog is gone, so that the next step can't act on the old one.
  const press = async (name: string) => {
    await dialog.getByRole('button', { name }).click()
    await dialog.waitFor({ state: 'detached' })
  }
  await page.reload()
  await page.getByRole('button', { name: 'Hire', exact: true }).click()
  await dialog.getByLabel('Hire Date').fill('1 Jun 2026')
  await dialog.getByLabel('Salary a month').fill('3000')
  await press('Add Employee')

  // Asks for a single row, so it also fails if the hire made no employee or more than one.
  const { data: ida } = await db.from('crewden_employees').select('id').single()
  const grant = { company_id: company.data!.id, recipient_name: 'Ida Holm', shares_granted: 4800 }
  const { data: granted } = await db
    .from('sharewick_option_grants')
    .insert({ ...grant, recipient_email: email })
    .select('id')
    .single()
  const link = { p_employee_id: ida!.id, p_grant_ids: [granted!.id] }
  expect((await db.rpc('sharewick_link_option_holder', link)).error).toBeNull()

  await page.goto(`${url}/crewden/person/${ida!.id}`)
  await page.getByRole('button', { name: 'Change salary' }).click()
  await dialog.getByLabel('A month').fill('6000')
  await dialog.getByLabel('From').fill('16 Jun 2026')
  await press('Save salary')
  await page.getByRole('button', { name: 'Last day' }).click()
  await dialog.getByLabel('Last day').fill('20 Jun 2026')
  await press('Save last day')
  // The last day was entered on the person's page, yet has to arrive in the linked grant too.
  const vested = await db.from('sharewick_option_grants').select('termination_date').single()
  expect(vested.data).toEqual({ termination_date: '2026-06-20' })

  // The week off is only known when she has left.
  await page.goto(`${url}/fiscora/employees`)
  await page.getByRole('tab', { name: 'Leave', exact: true }).click()
  await page.getByRole('button', { name: 'Record leave' }).first().click()
  await dialog.getByRole('combobox', { name: 'Employee' }).click()
  await page.getByRole('option', { name: /Ida Holm/ }).click()
  // Both ends count, so seven days go unpaid, all of them before the raise. Of the fifteen days at
  // 3,000 a month, or 100 a day, eight are left.
  await dialog.getByLabel('First day').fill('7 Jun 2026')
  await dialog.getByLabel('Last day').fill('13 Jun 2026')
  await dialog.getByRole('checkbox', { name: /Without pay/ }).click()
  await press('Record leave')

  await page.goto(`${url}/fiscora/pay-runs/runs`)
  await page.getByRole('button', { name: 'New pay run' }).first().click()
  await page.getByLabel('Pay period from').fill('1 Jun 2026')
  // One payslip, although both the finance side and the hire brought an Ida.
  await page.getByRole('button', { name: 'Create 1 payslip' }).click()
  await page.getByRole('heading', { name: 'PAY-1001' }).waitFor()
  await page.goto(`${url}/crewden/payroll`)
  await page.getByRole('button', { name: /Pay run PAY-1001/ }).click()
  await page.getByRole('button', { name: 'Process & Pay' }).click()
  await press('Process & Pay')
  // Eight days at 100 and five at 200, less 6.2 %, 1.45 %, and a tenth of what 21,600 a year is above 16,100.
  await page.getByRole('row', { name: /Ida Holm.*\$1,616\.47.*Paid/ }).waitFor()
  // Eight days at 100 and five at 200 make 1,800. Off go 111.60, 26.10 and 45.83, the last being a
  // twelfth of 550, which leaves 1,616.47. The list must hold exactly one entry, so her year isn't
  // split between two people.
  const year = { p_company_id: company_id, p_country: 'US', p_from: '2026-01-01' }
  const { data: forms } = await db.rpc('ledgra_pay_sums', { ...year, p_to: '2026-12-31' })
  expect(forms).toMatchObject([{ gross_pay: 1800, net_pay: 1616.47 }])
})
