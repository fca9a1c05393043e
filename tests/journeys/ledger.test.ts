import { expect, it } from 'vitest'
import { openBooks } from '../ground/financeBooks.ts'
import { openBrowser } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

it('posts an entry from the keyboard, takes it back once, and asks before a closed period', async () => {
  const ann = await signUp('Ann Ledger')
  const { db, company_id } = await openBooks(ann, `${url}/fiscora/journal-entries`)
  const { page } = ann
  const { keyboard } = page
  await page.getByText('No journal entries yet').waitFor()
  await keyboard.press('n')
  await page.getByLabel('Description').and(page.locator(':focus')).waitFor()
  await keyboard.type('Owner pays in')
  for (let field = 0; field < 3; field += 1) await keyboard.press('Tab')
  await keyboard.type('1010')
  await page.getByRole('option', { name: /Business Checking/ }).waitFor()
  await keyboard.press('Tab')
  await keyboard.press('Tab')
  await keyboard.type('2500.50')
  await keyboard.press('Tab')
  await keyboard.press('Tab')
  await page.getByText('Balanced').waitFor()

  // What was typed isn't lost on the way out.
  await page.getByRole('button', { name: 'Back to the entries' }).click()
  await page.getByRole('button', { name: 'Keep editing' }).click()
  await page.getByLabel('Account of line 2').fill('owner')
  await page.getByRole('option', { name: /Owner's Equity/ }).waitFor()
  await keyboard.press('Tab')
  await keyboard.press('Control+Enter')
  await page.getByRole('row', { name: /JE-1001.*\$2,500\.50/ }).click()

  await page.getByRole('button', { name: 'Reverse' }).click()
  await page.getByRole('dialog').last().getByRole('button', { name: 'Reverse' }).click()
  await page.getByText('JE-1001 reversed by JE-1002').waitFor()
  await expect.poll(() => page.getByRole('button', { name: 'Reverse' }).count()).toBe(0)
  const { data } = await db.rpc('ledgra_sums', { p_company_id: company_id })
  for (const { debit, credit } of data as { debit: number; credit: number }[]) {
    expect(debit).toBe(credit)
  }

  const today = new Date().toISOString().slice(0, 10)
  await db.from('ledgra_period_locks').insert({ company_id, lock_through_date: today })
  const { data: accounts } = await db.from('ledgra_accounts').select('id').limit(2)
  const lines = [
    { account_id: accounts![0]!.id, debit: 5 },
    { account_id: accounts![1]!.id, credit: 5 },
  ]
  const draft = await db.rpc('ledgra_post_entry', {
    p_company_id: company_id,
    p_entry: { date: today, description: 'Late' },
    p_lines: lines,
    p_post: false,
  })
  await page.goto(`${url}/fiscora/journal-entries/${draft.data![0]!.id}`)
  await page.getByText(/The books are closed through/).waitFor()
  await page.getByRole('button', { name: 'Post', exact: true }).click()
  await page.getByRole('button', { name: 'Post anyway' }).click()
  await page.getByRole('row', { name: /JE-1003.*Late/ }).waitFor()
})

it('ties lines to a cost center, keeps them as a template, and has them booked every month', async () => {
  const ann = await signUp('Ann Monthly')
  const { db, company_id } = await openBooks(ann, `${url}/fiscora/dimensions`)
  const { page } = ann
  await page.getByRole('button', { name: 'Add Cost Center' }).first().click()
  await page.getByLabel('Code').fill('hq-1')
  await page.getByLabel('Name').fill('Head office')
  await page.getByRole('dialog').getByRole('button', { name: 'Add Cost Center' }).click()
  await page.getByRole('row', { name: /HQ-1/ }).waitFor()

  await page.goto(`${url}/fiscora/journal-entries/new`)
  await page.getByLabel('Description').fill('Office rent')
  for (const [line, account, side] of [
    [1, '6200', 'Debit'],
    [2, '1010', 'Credit'],
  ] as const) {
    await page.getByLabel(`Account of line ${line}`).fill(account)
    await page.getByRole('option', { name: new RegExp(account) }).click()
    await page.getByLabel(`${side} of line ${line}`).fill('900')
  }
  await page.getByRole('button', { name: 'Edit line details of line 1' }).click()
  await page.getByLabel('Cost Center').click()
  await page.getByRole('option', { name: 'HQ-1 · Head office' }).click()
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Templates' }).click()
  await page.getByRole('menuitem', { name: 'Save as a template…' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Save' }).click()
  await page.getByText('Template saved').waitFor()
  await page.getByRole('button', { name: 'Post', exact: true }).click()
  await page.getByRole('row', { name: /JE-1001/ }).click()
  await page.getByText('HQ-1 · Head office').waitFor()

  // A value that lines carry stays, and says why.
  await page.goto(`${url}/fiscora/dimensions`)
  await page.getByRole('row', { name: /HQ-1/ }).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  await page.getByRole('button', { name: 'Delete' }).click()
  await page.getByText('Other records still use this one.').waitFor()

  // What the template kept serves a schedule, which needs no open window.
  const { data: template } = await db.from('ledgra_journal_templates').select().single()
  const schedule = { company_id, name: 'Rent', next_run_date: '2026-01-31', end_after_count: 1 }
  await db.from('ledgra_recurring_journals').insert({ ...schedule, lines: template!.lines })
  await page.goto(`${url}/fiscora/recurring-journals/schedules`)
  await page.getByRole('row', { name: /Rent.*Stopped.*1 of 1.*\$900/ }).waitFor()
  const { data } = await db.rpc('ledgra_sums', { p_company_id: company_id, p_by: ['cost_center'] })
  const rent = (data as { cost_center_id: string | null; debit: number }[]).filter(
    (sum) => sum.cost_center_id,
  )
  expect(rent).toMatchObject([{ debit: 1800 }])
})
