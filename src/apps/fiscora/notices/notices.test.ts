import { afterAll, beforeAll, expect, it } from 'vitest'
import { addDays } from '#lib/day.ts'
import { nextDigest } from '#lib/ledger/notifications.ts'
import { readTableFile } from '#lib/tables/readTableFile.ts'
import { openTestCompany, type TestCompany } from '../../../../tests/ground/financeCompany.ts'
import { attachmentOf, openMailServer } from '../../../../tests/ground/mailServer.ts'

let c: TestCompany
let mail: Awaited<ReturnType<typeof openMailServer>>
const today = new Date().toISOString().slice(0, 10)

beforeAll(async () => {
  mail = await openMailServer()
  c = await openTestCompany('USD', { PAGE_URL: 'https://books.example.com', ...mail.settings })
})
afterAll(async () => {
  await c.backend.close()
  await mail.close()
})

const ask = (name: string, args: object) => c.call(name, { p_company_id: c.companyId, ...args })
const watch = async () => {
  const { error } = await c.backend.service.rpc('ledgra_watch_books', { p_company_id: c.companyId })
  expect(error).toBeNull()
  for (let round = 0; round < 3; round += 1) {
    await c.backend.service.functions.invoke('run-due-work')
  }
}
const subjects = (address: string) =>
  mail.lettersTo(address).map((letter) => /^Subject: (.*)$/m.exec(letter)?.[1]?.trim())

it('tells of what falls due, of limits and statements, once and to those who may know', async () => {
  await ask('ledgra_save_admin_settings', {
    p_key: 'notifications',
    p_value: {
      channels: { email: { enabled: true, target: 'books@example.com' } },
      events: { 'invoice.overdue': { email: true } },
      escalations: [
        { id: '1', event: 'invoice.overdue', after_hours: 48, email: 'boss@example.com' },
      ],
    },
  })
  const email = c.owner.email
  await ask('ledgra_merge_settings', {
    p_patch: {
      automation: {
        alerts: [
          { id: 'a', about: 'bank_balance', limit: 500, email },
          { id: 'b', about: 'bank_balance', limit: 500, email: 'stranger@example.com' },
          { id: 'c', about: 'overdue', limit: 5000, email },
        ],
        schedules: [{ id: 's', what: 'profit_loss', frequency: 'monthly', email }],
      },
    },
  })
  const contact_id = await c.add('ledgra_contacts', { name: 'Ann' })
  const lastMonth = addDays(`${today.slice(0, 8)}01`, -1)
  const dates = { contact_id, issue_date: lastMonth, due_date: addDays(today, -1) }
  const work = [{ description: 'Work', quantity: 1, unit_price: 70 }]
  await c.save('invoice', { ...dates, due_date: addDays(today, 5) }, work, 'sent')
  const late = await c.save('invoice', dates, work, 'sent')

  // The machine was off for a month, in which a month ended.
  await c.sql('insert into app.watched_books values ($1, current_date - 35)', [c.companyId])
  await watch()
  await watch()
  expect(subjects('books@example.com')).toEqual(['Northwind: Invoice overdue'])
  expect(subjects('stranger@example.com')).toEqual([])
  expect(subjects(email).sort()).toEqual(['Northwind: Alert', 'Northwind: Profit and Loss'])
  expect(subjects('boss@example.com')).toEqual([])
  await c.sql(`update due_work set due_at = now() where payload ? 'waited_hours'`)
  await watch()
  expect(mail.lettersTo('boss@example.com')[0]).toContain('Nobody has seen to it in 48 hours')
  const { filename, bytes } = attachmentOf(
    mail.lettersTo(email).find((letter) => letter.includes('Profit and Loss'))!,
  )
  expect(JSON.stringify(readTableFile(bytes, filename).sheets)).toContain('"number":140')

  await c.pay('invoice', late.id, { amount: 70, account_id: c.accounts['1010'] })
  const shown = await c.owner.client.from('ledgra_notices').select('event').order('created_at')
  expect(shown.data?.map(({ event }) => event)).toEqual(
    expect.arrayContaining(['invoice.overdue', 'invoice.paid']),
  )
  const mate = await c.backend.user('mate')
  await c.sql(
    `insert into workspace_members (workspace_id, user_id, role)
     select workspace_id, $2, 'editor' from ledgra_companies where id = $1`,
    [c.companyId, mate.id],
  )
  const role = await c.add('ledgra_roles', { name: 'Buyer', permissions: { purchases: ['view'] } })
  await c.add('ledgra_members', { email: mate.email, role_id: role })
  expect((await mate.client.from('ledgra_notices').select('event')).data).toEqual([])
})

it('sends a digest at the hour of the company’s clock', () => {
  const weekly = { enabled: true, frequency: 'weekly', day_of_week: 1, hour: 8 }
  const now = new Date('2027-01-01T12:30:00Z')
  const next = (change = {}, zone = 'Asia/Dubai') =>
    nextDigest(now, { ...weekly, ...change }, zone).toISOString()
  expect(next()).toBe('2027-01-04T04:00:00.000Z')
  expect(next({ frequency: 'daily' })).toBe('2027-01-02T04:00:00.000Z')
  expect(next({ frequency: 'daily', hour: 17 })).toBe('2027-01-01T13:00:00.000Z')
})
