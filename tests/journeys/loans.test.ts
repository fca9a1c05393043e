import { expect, it } from 'vitest'
import { openBooks } from '../ground/financeBooks.ts'
import { clientOf, linkMailedTo, openBrowser } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

it('takes a loan from its application over a question to the decision', async () => {
  const ann = await signUp('Ann Applicant')
  const { db } = await openBooks(ann, `${url}/fiscora/loans`)
  const { data: company } = await db.from('ledgra_companies').select('workspace_id').single()
  const workspace_id = company!.workspace_id
  const { page } = ann
  const press = (name: string | RegExp, on = page) =>
    on.getByRole('button', { name, exact: true }).first().click()

  await press('New application')
  const fill = async (values: Record<string, string>) => {
    for (const [label, value] of Object.entries(values)) {
      await page.getByLabel(label, { exact: true }).fill(value)
    }
  }
  await fill({ Amount: '50000', Term: '24', 'What is it for?': 'A second oven' })
  await press('Submit application')
  await page.getByText('Title is required').waitFor()
  await fill({ Title: 'CEO', Phone: '+1 555 000 0000', 'Annual Revenue': '820000' })
  await fill({ 'Avg Monthly Revenue': '68000', 'Avg Monthly Expenses': '59000' })
  await fill({ 'Existing Debt': '0', 'Cash on Hand': '22000' })
  await fill({ 'Accounts Receivable': '0', 'Accounts Payable': '0' })
  const accounts = {
    name: 'accounts.pdf',
    mimeType: 'application/pdf',
    buffer: Buffer.from('%PDF-1.7'),
  }
  await page.locator('input[type=file]').setInputFiles(accounts)
  await page.getByRole('button', { name: 'accounts.pdf', exact: true }).waitFor()
  await press('Submit application')
  await page.getByText('With the reviewers').waitFor()

  // Someone who may only look otherwise is asked to review it.
  const cleo = await signUp('Cleo Reviewer')
  await db.rpc('invite_to_workspace', {
    p_workspace_id: workspace_id,
    p_email: cleo.email,
    p_role: 'viewer',
  })
  const { data: invitation } = await db.from('workspace_invitations').select('token').single()
  await (await clientOf(cleo)).rpc('accept_workspace_invitation', { p_token: invitation!.token })
  await page.reload()
  await page.getByRole('combobox', { name: 'Reviewer' }).click()
  await page.getByRole('option', { name: 'Cleo Reviewer' }).click()
  const link = new URL(await linkMailedTo(cleo.email, /loan=/))

  await cleo.page.addInitScript((id) => {
    let settings = {}
    Object.defineProperty(window, '__SHAREWICK__', {
      get: () => settings,
      set: (served) => {
        settings = { ...served, target: 'orvane' }
      },
    })
    localStorage.setItem('orvane-current-workspace-id', id)
  }, workspace_id)
  await cleo.page.goto(url + link.pathname + link.search)
  await cleo.page.getByText('A second oven').waitFor()
  await press('Ask for more info', cleo.page)
  await cleo.page.getByText('Say what is missing').waitFor()
  await cleo.page.getByLabel('Notes for the applicant').fill('Which oven?')
  await press('Ask for more info', cleo.page)

  await page.getByText('Which oven?').waitFor()
  await fill({ 'What is it for?': 'A deck oven' })
  await press('Submit again')
  await page.getByText('With the reviewers').waitFor()
  await cleo.page.getByText('A deck oven').waitFor()
  await press('Approve', cleo.page)

  await page.getByRole('button', { name: 'All applications' }).click()
  const updates = page.getByRole('region', { name: 'Loan application updates' })
  await updates.getByText('Approved').waitFor()
  await press('Mark all updates as read')
  await updates.waitFor({ state: 'detached' })
  const { data: loan } = await db.from('ledgra_loan_applications').select('status').single()
  expect(loan).toEqual({ status: 'approved' })
  const { data: decisions } = await db
    .from('ledgra_loan_decisions')
    .select('to_status')
    .order('created_at')
  expect(decisions!.map(({ to_status }) => to_status)).toEqual(['additional_info', 'approved'])
})
