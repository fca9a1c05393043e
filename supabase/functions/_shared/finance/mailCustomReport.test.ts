import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { readTableFile } from '#lib/tables/readTableFile.ts'
import { openTestCompany, type TestCompany } from '../../../../tests/ground/financeCompany.ts'
import type { FunctionHost } from '../host.ts'
import type { Mail } from '../mail/mail.ts'
import { mailCustomReport } from './mailCustomReport.ts'

let c: TestCompany
let host: FunctionHost
const sendMail = vi.fn(async (_: Mail) => true)

beforeAll(async () => {
  c = await openTestCompany()
  const { app, context } = c.backend
  const settings: Record<string, string> = {
    SUPABASE_URL: context.url,
    SUPABASE_SERVICE_ROLE_KEY: context.serviceKey,
    PAGE_URL: 'https://suite.example.com',
  }
  host = {
    env: (name) => settings[name],
    fetch: async (input, init) => app.fetch(new Request(input, init)),
    sendMail,
    finishLater: () => {},
  }
})
afterAll(() => c.backend.close())

const runAll = async () => {
  const due = await c.sql<{ payload: unknown }>(
    `select payload from due_work where kind = 'fiscora-report' and due_at <= now()`,
  )
  for (const { payload } of due) await mailCustomReport(payload, host)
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
  sendMail.mockRejectedValueOnce(new Error('The mail server is away'))
  await expect(runAll()).rejects.toThrow('away')
  await runAll()
  await runAll()
  expect(sendMail).toHaveBeenCalledTimes(2)
  const mail = sendMail.mock.lastCall![0]
  expect(mail).toMatchObject({ to: 'Mate@example.com', subject: 'Northwind: Who pays us' })
  expect(mail.text).toContain('Total: $150.00')
  const [file] = mail.attachments!
  const bytes = Buffer.from(file!.content, 'base64')
  const { sheets } = readTableFile(bytes, file!.filename)
  expect(JSON.stringify(sheets)).toContain('Aster Studio')

  // Whoever has left the workspace gets nothing more.
  await c.sql('delete from workspace_members where user_id = $1', [mate.id])
  await move()
  sendMail.mockClear()
  await runAll()
  expect(sendMail).not.toHaveBeenCalled()
  expect((await read()).last_error).toContain('may not see')
})
