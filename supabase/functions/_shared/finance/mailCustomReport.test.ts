import { afterAll, beforeAll, expect, it } from 'vitest'
import { readTableFile } from '#lib/tables/readTableFile.ts'
import { openTestCompany, type TestCompany } from '../../../../tests/ground/financeCompany.ts'
import { attachmentOf, openMailServer } from '../../../../tests/ground/mailServer.ts'

let c: TestCompany
let mail: Awaited<ReturnType<typeof openMailServer>>

beforeAll(async () => {
  mail = await openMailServer()
  c = await openTestCompany('USD', { PAGE_URL: 'https://suite.example.com', ...mail.settings })
})
afterAll(async () => {
  await c.backend.close()
  await mail.close()
})

/** What is due runs, also what failed a moment ago and would wait. */
const runAll = async () => {
  await c.sql(
    `update due_work set due_at = now() where kind = 'fiscora-report' and status = 'waiting' and attempts > 0`,
  )
  const { error } = await c.backend.service.functions.invoke('run-due-work')
  expect(error).toBeNull()
}

it('mails a report every Monday, once, to someone who may see it', async () => {
  const customer = await c.add('ledgra_contacts', { name: 'Aster Studio' })
  const today = new Date().toISOString().slice(0, 10)
  const document = { contact_id: customer, issue_date: today, due_date: today }
  const euros = { currency: 'EUR', exchange_rate: 0.8 }
  await c.save('invoice', document, [{ description: 'Work', quantity: 1, unit_price: 50 }], 'sent')
  await c.save(
    'invoice',
    { ...document, ...euros },
    [{ description: 'Work', quantity: 1, unit_price: 80 }],
    'sent',
  )
  await c.save('invoice', document, [{ description: 'Draft', quantity: 1, unit_price: 999 }])

  const report = { name: 'Who pays us', config: { source: 'invoices', preset: 'all_time' } }
  const weekly = { ...report, frequency: 'weekly' }
  const [mate] = await Promise.all([c.backend.user('mate'), c.backend.user('stranger')])
  await c.sql(
    `insert into workspace_members (workspace_id, user_id, role)
     select workspace_id, $2, 'viewer' from ledgra_companies where id = $1`,
    [c.companyId, mate.id],
  )
  await expect(
    c.add('ledgra_custom_reports', { ...weekly, email: 'stranger@example.com' }),
  ).rejects.toMatchObject({ message: expect.stringContaining('only to people who may see them') })
  const id = await c.add('ledgra_custom_reports', { ...weekly, email: ' Mate@example.com' })
  const read = async () =>
    (
      await c.sql<Record<string, Date>>('select * from ledgra_custom_reports where id = $1', [id])
    )[0]!
  const planned = (await read()).next_run_at!
  expect([planned.getUTCDay(), planned.getUTCHours()]).toEqual([1, 6])

  // Its Monday has come: the plan moves back, and its work with it.
  const move = async () => {
    await c.sql('alter table ledgra_custom_reports disable trigger plan')
    await c.sql(`update ledgra_custom_reports set next_run_at = now() - interval '1 hour'`)
    await c.sql('alter table ledgra_custom_reports enable trigger plan')
  }
  await move()
  mail.setAway(true)
  await runAll()
  expect((await read()).last_error).toMatch(/^Not sent: .*come back later/)
  mail.setAway(false)
  await runAll()
  await runAll()
  const letters = mail.lettersTo('Mate@example.com')
  expect(letters).toHaveLength(1)
  expect(letters[0]).toContain('Subject: Northwind: Who pays us')
  expect(letters[0]).toContain('Total: $150.00')
  const { filename, bytes } = attachmentOf(letters[0]!)
  const { sheets } = readTableFile(bytes, filename)
  expect(sheets[0]?.rows.flat()).toEqual(
    expect.arrayContaining(['Aster Studio', { number: 150, text: '150.00' }]),
  )
  expect((await read()).last_error).toBeNull()

  // Whoever has left the workspace gets nothing more.
  await c.sql('delete from workspace_members where user_id = $1', [mate.id])
  await move()
  await runAll()
  expect(mail.lettersTo('Mate@example.com')).toHaveLength(1)
  expect((await read()).last_error).toContain('may not see')
})
