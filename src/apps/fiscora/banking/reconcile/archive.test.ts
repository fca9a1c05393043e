import { createHash } from 'node:crypto'
import { read, utils } from '@e965/xlsx'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestCompany, type TestCompany } from '../../../../../tests/ground/financeCompany.ts'
import { openMailServer } from '../../../../../tests/ground/mailServer.ts'

let c: TestCompany
let mail: Awaited<ReturnType<typeof openMailServer>>
let report: string
let workspaceId: string
beforeAll(async () => {
  mail = await openMailServer()
  c = await openTestCompany('USD', { PAGE_URL: 'https://books.example.com', ...mail.settings })
  const bank = await c.add('ledgra_bank_accounts', {
    account_name: 'Operating',
    account_id: c.accounts['1010'],
  })
  const lines = []
  for (const [date, description, amount, code] of [
    ['2024-01-10', '=Sale', 1000.1, '4100'],
    ['2024-01-20', 'Rent', -25.05, '6100'],
  ] as const) {
    const side = (isDebit: boolean) => (isDebit ? 'debit' : 'credit')
    const { data } = await c.owner.client.rpc('ledgra_post_entry', {
      p_company_id: c.companyId,
      p_entry: { date, description },
      p_lines: [
        { account_id: c.accounts['1010']!, [side(amount > 0)]: Math.abs(amount) },
        { account_id: c.accounts[code]!, [side(amount < 0)]: Math.abs(amount) },
      ],
    })
    const [line] = await c.sql<{ id: string }>(
      'select id from ledgra_bank_transactions where journal_entry_id = $1',
      [data![0]!.id],
    )
    lines.push(line!.id)
  }
  const { data, error } = await c.owner.client.rpc('ledgra_finalize_reconciliation', {
    ...{ p_bank_account_id: bank, p_signature_name: 'Ada', p_txn_ids: lines },
    ...{ p_period_start: '2024-01-01', p_period_end: '2024-01-31' },
    ...{ p_opening_balance: 100, p_closing_balance: 1075.05 },
  })
  expect(error).toBeNull()
  report = data!
  const [company] = await c.sql<{ workspace_id: string }>(
    'select workspace_id from ledgra_companies',
  )
  workspaceId = company!.workspace_id
  // What becomes due later is due now.
  await runDue()
})
afterAll(async () => {
  await c.backend.close()
  mail.close()
})

async function runDue() {
  await c.sql(
    "update due_work set due_at = now() where status = 'waiting' and kind = 'fiscora-reconciliation-archive'",
  )
  expect((await c.backend.service.functions.invoke('run-due-work')).data).toEqual({
    done: expect.any(Number),
  })
}
const sweep = async () => {
  await c.sql("update due_work set occasion = occasion || random() where status = 'done'")
  await c.backend.service.rpc('ledgra_begin_archive_sweep', { p_company_id: c.companyId })
  await runDue()
}
/** The archived files, as someone with the key of the store reaches them. */
const files = () => c.backend.service.storage.from('orvane-hub')
const pathOf = (kind: string) => `${workspaceId}/fiscora/reconciliations/${report}/report.${kind}`
async function archived(kind: string): Promise<Buffer> {
  const { data, error } = await files().download(pathOf(kind))
  if (error) throw error
  return Buffer.from(await data.arrayBuffer())
}
async function tamper(kind: string) {
  const { error } = await files().upload(pathOf(kind), 'Another file', { upsert: true })
  expect(error).toBeNull()
}
const alerts = async () =>
  (
    await c.owner.client
      .from('ledgra_archive_alerts')
      .select('status, severity, message, escalated_to')
      .order('created_at')
  ).data

it('archives a sealed month by itself, exact to the cell', async () => {
  const { data: row } = await c.owner.client
    .from('ledgra_reconciliation_reports')
    .select()
    .eq('id', report)
    .single()
  const digest = async (kind: string) =>
    createHash('sha256')
      .update(await archived(kind))
      .digest('hex')
  expect([row!.excel_sha256, row!.pdf_sha256]).toEqual([await digest('xlsx'), await digest('pdf')])
  expect(await alerts()).toEqual([])

  const book = read(await archived('xlsx'))
  const cells = (sheet: string) =>
    utils.sheet_to_json(book.Sheets[sheet]!, { header: 1, defval: null, blankrows: true })
  const summary = cells('Summary')
  expect(summary.slice(0, 20)).toEqual([
    ['Fiscora Reconciliation Report', null],
    [null, null],
    ['Company', 'Northwind'],
    ['Tax ID', null],
    ['Report number', 'REC-1001'],
    ['Status', 'signed_off'],
    ['Currency', 'USD'],
    [null, null],
    ['Bank account', 'Operating'],
    ['Account number', null],
    ['Period start', '2024-01-01'],
    ['Period end', '2024-01-31'],
    [null, null],
    ['Opening balance', 100],
    ['Statement closing balance', 1075.05],
    ['Ledger balance', 1075.05],
    ['Difference', 0],
    [null, null],
    ['Sealed at', row!.sealed_at],
    ['Seal hash', row!.seal_hash],
  ])
  expect(summary.slice(20, 24)).toEqual([
    [null, null],
    ['Sign-off', null],
    ['Signature name', 'Ada'],
    ['Signed off at', expect.any(String)],
  ])
  expect(cells('Reconciled Lines')).toEqual([
    ['Date', 'Description', 'Reference', 'Money in', 'Money out'],
    ['2024-01-10', '=Sale', null, 1000.1, null],
    ['2024-01-20', 'Rent', null, null, 25.05],
    [null, null, null, null, null],
    [null, null, 'Totals', 1000.1, 25.05],
    [null, null, 'Net movement', 975.05, null],
  ])
  expect(book.Props).toMatchObject({
    Title: 'Reconciliation REC-1001',
    Author: 'Fiscora',
    LastAuthor: 'Fiscora',
    Company: 'Northwind',
  })
})

it('is read by those who see the bank, and written by nobody', async () => {
  const stranger = await c.backend.user('stranger')
  await c.backend.workspace(stranger)
  const key = `reconciliations/${report}/report.pdf`
  const place = { workspaceId, app: 'fiscora' }
  const asked = async (who: typeof stranger, body: object) =>
    (await who.client.functions.invoke('s3-presign', { body })).error?.context.status ?? 200
  expect(await asked(c.owner, { action: 'get', ...place, key })).toBe(200)
  expect(await asked(stranger, { action: 'get', ...place, key })).toBe(403)
  const upload = { action: 'upload', contentType: 'application/pdf', ...place, key }
  expect(await asked(c.owner, upload)).toBe(403)
  expect(await asked(c.owner, { action: 'delete', ...place, keys: [key] })).toBe(403)
})

it('makes a changed archive anew, the same to the last byte, and tells the admins', async () => {
  for (const kind of ['pdf', 'xlsx']) {
    const before = await archived(kind)
    await tamper(kind)
    await sweep()
    expect((await archived(kind)).equals(before)).toBe(true)
  }
  const message = (what: string) =>
    `REC-1001, 2024-01-01 to 2024-01-31: the archived ${what} was changed.`
  const healed = {
    status: 'auto_healed',
    severity: 'critical',
    escalated_to: ['owner@example.com'],
  }
  expect(await alerts()).toEqual([
    { ...healed, message: message('PDF') },
    { ...healed, message: message('workbook') },
  ])
  expect(mail.lettersTo('owner@example.com')).toHaveLength(2)
})

it('tells of changed lines until someone settles it, and makes no archive of them', async () => {
  await c.sql('alter table ledgra_bank_transactions disable trigger guard_sealed_line')
  await c.sql('update ledgra_bank_transactions set amount = 1000 where amount = 1000.1')
  await tamper('pdf')
  await sweep()
  await sweep()
  const open = async () =>
    (await c.owner.client.from('ledgra_archive_alerts').select().eq('status', 'open')).data!
  const [alert, ...others] = await open()
  expect(others).toEqual([])
  expect(alert!.message).toContain('its signed lines or figures were changed')
  expect(alert!.auto_heal_skipped_reason).toContain('no new files')
  expect((await archived('pdf')).toString()).toBe('Another file')

  // Changed back, it was changed all the same.
  await c.sql('update ledgra_bank_transactions set amount = 1000.1 where amount = 1000')
  await sweep()
  expect((await open()).map(({ message }) => message)).toEqual([alert!.message])

  const settle = (note: string) =>
    c.owner.client.rpc('ledgra_handle_archive_alerts', {
      ...{ p_company_id: c.companyId, p_alert_ids: [alert!.id] },
      ...{ p_action: 'resolve', p_note: note },
    })
  expect((await settle(' ')).error?.message).toContain('Say in a few words')
  expect((await settle('Restored from the backup')).data).toBe(1)
  await sweep()
  expect(await open()).toEqual([])
  const changed = async () =>
    (await c.owner.client.rpc('ledgra_changed_reconciliations', { p_company_id: c.companyId })).data
  expect(await changed()).toEqual([])

  // A settled alert doesn't make a changed month the one that was signed.
  await c.sql("update ledgra_bank_transactions set description = 'Other' where amount = 1000.1")
  await sweep()
  const [again] = await open()
  await c.owner.client.rpc('ledgra_handle_archive_alerts', {
    ...{ p_company_id: c.companyId, p_alert_ids: [again!.id] },
    ...{ p_action: 'resolve', p_note: 'Seen' },
  })
  expect([await open(), await changed()]).toEqual([[], [report]])
  await c.sql("update ledgra_bank_transactions set description = '=Sale' where amount = 1000.1")
})

it('tells the admins again when an incomplete archive turns out to be tampered with', async () => {
  // An hour later, so that the letters above don't count.
  await c.sql('delete from app.letters')
  const letters = () => mail.lettersTo('owner@example.com').length
  const before = letters()
  const found = async (pdf: object) => {
    const sound = { present: true, ok: true, actual: 'a', expected: 'a' }
    const { error } = await c.backend.service.rpc('ledgra_record_archive_check', {
      ...{ p_report_id: report, p_check: { pdf: { ...sound, ...pdf }, xlsx: sound } },
    })
    expect(error).toBeNull()
    await c.sql(
      "update due_work set due_at = now() where status = 'waiting' and kind = 'fiscora-archive-alert'",
    )
    await c.backend.service.functions.invoke('run-due-work')
  }
  await found({ present: false, ok: false, actual: null })
  await expect.poll(letters).toBe(before + 1)
  await found({ ok: false, actual: 'b' })
  await expect.poll(letters).toBe(before + 2)
  expect((await alerts())!.at(-1)).toMatchObject({
    severity: 'critical',
    escalated_to: ['owner@example.com'],
  })
})

it('lets a company go with all that it sealed', async () => {
  const { error } = await c.owner.client.rpc('ledgra_delete_company', {
    ...{ p_company_id: c.companyId, p_name: 'Northwind' },
  })
  expect(error).toBeNull()
})
