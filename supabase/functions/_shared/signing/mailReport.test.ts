/*
 * Runs the figures and the mailed reports of agreements against a test backend with a real
 * database engine, with only the sending of mail replaced. The tests share one workspace and build
 * on each other: the first makes the three agreements that the later two count and name, so they
 * have to run in this order. Dates and states that can't wait for real time are written straight
 * into the tables.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'
import { pdfText } from '../ai/pdfText.ts'
import { asService } from '../clients.ts'
import { inksealHandlers } from '../due/inkseal.ts'
import type { FunctionHost } from '../host.ts'
import type { Mail } from '../mail/mail.ts'
import { mailReport } from './mailReport.ts'

let backend: TestBackend
let ann: TestUser
let ben: TestUser
let workspaceId: string
/**
 * Records each letter and reports it as sent. It isn't cleared between tests, which is why they
 * look at `lastCall` for the newest one.
 */
const sendMail = vi.fn(async (_: Mail) => true)
let host: FunctionHost

beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  // Ben is a member, but only as a viewer; both the figures and the mailing rely on that
  // difference.
  workspaceId = await backend.workspace(ann, [[ben, 'viewer']])
  const env: Record<string, string> = {
    SUPABASE_URL: backend.context.url,
    SUPABASE_SERVICE_ROLE_KEY: backend.context.serviceKey,
    PAGE_URL: 'https://sign.example.com',
  }
  // Requests go to the backend's app in this process instead of over the network, and work handed
  // to `finishLater` is dropped.
  host = {
    env: (name) => env[name],
    fetch: async (input, init) => backend.app.fetch(new Request(input, init)),
    sendMail,
    finishLater: () => {},
  }
})
afterAll(() => backend.close())

/**
 * Runs SQL as the owner of the database, for changes that a signed-in user has no call for.
 */
const change = (sql: string, ...values: unknown[]) =>
  backend.context.engine.asOwner((db) => db.query(sql, values))

it('counts every agreement of a period, and what happened to it', async () => {
  for (const [title, type] of [
    ['Lease', 'lease'],
    ['Loan', 'contract'],
    ['Draft', 'contract'],
  ]) {
    await ann.client.rpc('inkseal_add_envelope', {
      p_document: {
        ...{ workspace_id: workspaceId, title, document_type: type },
        signing_order: 'sequential',
      },
      p_signers: [
        { name: 'Olga', email: 'Olga@example.com', order_position: 1 },
        { name: 'Copy', email: 'copy@example.com', role: 'cc' },
        // Has their turn after Olga, and isn't asked before.
        ...(title === 'Loan' ? [{ name: 'Tom', email: 'tom@example.com', order_position: 3 }] : []),
      ],
    })
  }
  // This comes first, since the next statements derive the other moments from created_at.
  await change(`update public.inkseal_documents set created_at = now() - interval '3 days'`)
  await change(
    `update public.inkseal_documents set sent_at = created_at, status = 'pending' where title <> 'Draft'`,
  )
  // Thirty-six hours after sending is the turnaround of 1.5 days expected below.
  await change(`update public.inkseal_documents set status = 'completed', completed_at = created_at + interval '36 hours',
    signed_file_url = 'file' where title = 'Lease'`)
  // Opened after 12 hours and signed after 36, which gives the steps of 0.5 day to open and 1 more
  // day to sign.
  await change(`update public.inkseal_signers s set status = 'signed', viewed_at = d.sent_at + interval '12 hours',
    signed_at = d.sent_at + interval '36 hours', reminder_count = 3
    from public.inkseal_documents d where d.id = s.document_id and d.title = 'Lease' and s.name = 'Olga'`)
  const args = { p_workspace_id: workspaceId, p_from: '2000-01-01', p_to: '2100-01-01' }
  const { data } = await ann.client.rpc('inkseal_figures', args)
  // Two are asked: Olga for the lease and Olga for the loan. Tom still waits for his turn and the
  // draft was never sent. Her address was entered with a capital, yet is expected in small letters
  // and as one person with two agreements.
  expect(data).toMatchObject({
    statuses: { completed: 1, pending: 1, draft: 1 },
    types: { lease: 1, contract: 2 },
    signed_pdfs: 1,
    turnaround_days: 1.5,
    signers: { asked: 2, opened: 1, agreed: 1, signed: 1, reminders: 0 },
    people: 2,
    repeat_people: 1,
    top_people: [
      { email: 'olga@example.com', agreements: 2, signed: 1 },
      { name: 'Tom', signed: 0 },
    ],
    steps: { open: 0.5, sign: 1 },
    first_action_days: 0.5,
    response_hours: { 3: 1 },
    events: 3,
    places: { Unknown: 3 },
  })
  // What was made before the period and signed in it counts as signed in it.
  const lately = {
    ...args,
    p_from: new Date(Date.now() - 2 * 24 * 3_600_000).toISOString(),
  }
  // The period starts two days ago. The lease was made and sent three days ago, so neither counts,
  // but it was completed 36 hours later, which is a day and a half ago and inside the period.
  expect((await ann.client.rpc('inkseal_figures', lately)).data).toMatchObject({
    made: 0,
    sent: 0,
    statuses: { completed: 1 },
  })
  // A viewer may not read agreements, and counts none.
  expect((await ben.client.rpc('inkseal_figures', args)).data).toMatchObject({ statuses: {} })
})

it('mails a due report once to each reader who may still see the agreements', async () => {
  const { data, error } = await ann.client
    .from('inkseal_reports')
    .insert({
      workspace_id: workspaceId,
      name: 'Monday figures',
      settings: { metrics: ['total_docs', 'top_signers'], period: '7d', format: 'csv' },
      frequency: 'weekly',
      recipients: ['Ann@example.com', 'ben@example.com', 'stranger@example.com'],
      next_run_at: '2000-01-01',
    })
    .select()
    .single()
  expect(error).toBeNull()
  // The date in 2000 given above isn't kept: the plan_report trigger sets the next run itself,
  // here on a Monday at six in the morning UTC.
  const planned = new Date(data!.next_run_at!)
  expect([planned.getUTCDay(), planned.getUTCHours()]).toEqual([1, 6])
  expect(planned.getTime()).toBeGreaterThan(Date.now())

  // Does what is due of one kind, one piece after another, by giving each payload to its handler.
  const run = async (kind: string) => {
    const due = await asService(host).from('due_work').select('payload').eq('kind', kind)
    for (const { payload } of due.data ?? []) await inksealHandlers[kind]?.(payload, host)
  }
  // Too early: nothing goes out.
  await run('inkseal-report')
  await run('inkseal-report-copy')
  expect(sendMail).not.toHaveBeenCalled()

  // With the trigger on, a moment in the past would be planned anew at once, so it is off for just
  // this update.
  await change('alter table public.inkseal_reports disable trigger plan_report')
  await change(`update public.inkseal_reports set next_run_at = now() - interval '1 hour'`)
  await change('alter table public.inkseal_reports enable trigger plan_report')
  await run('inkseal-report')
  // A second run straight after the first must not lead to a second letter. The letters themselves
  // are due work of their own kind, which the next line carries out.
  await run('inkseal-report')
  await run('inkseal-report-copy')
  // Of three recipients only Ann is left: Ben may not read agreements as a viewer, and the
  // stranger isn't a member.
  expect(sendMail.mock.calls.map(([mail]) => mail.to)).toEqual(['ann@example.com'])
  const [file] = sendMail.mock.lastCall![0].attachments!
  expect(file?.filename).toBe('monday-figures.csv')
  const text = Buffer.from(file!.content, 'base64').toString()
  // All three agreements were made three days ago, within the report's seven days.
  expect(text).toContain('Total Documents,3,')
  expect(text).toContain('Olga,olga@example.com,2,1')
  const next = await ann.client.from('inkseal_reports').select('next_run_at').single()
  // Once it has run, the report is planned again for the same coming Monday as when it was made.
  expect(Date.parse(next.data!.next_run_at!)).toBe(planned.getTime())
})

it('writes an audit report as PDF, with what does not hold', async () => {
  const { data } = await ann.client
    .from('inkseal_reports')
    .insert({
      workspace_id: workspaceId,
      name: 'Proof',
      kind: 'audit',
      settings: { type: 'signer_activity', sections: ['compliance_checks', 'signatures'] },
      recipients: ['ann@example.com'],
    })
    .select()
    .single()
  // Makes the history of the loan speak of a signing while the loan itself is still pending, so
  // that the report has something that doesn't hold: the No expected below.
  await change(`update public.inkseal_audit_trail set action = 'signed'
    where document_id = (select id from public.inkseal_documents where title = 'Loan')`)
  // Called directly, without the due work that the test before this one goes through.
  await mailReport(host, data!.id, 'ann@example.com')
  const [file] = sendMail.mock.lastCall![0].attachments!
  const { pages } = await pdfText(new Uint8Array(Buffer.from(file!.content, 'base64')), 5)
  // Text taken from a PDF breaks where cells and lines end; folding the white space lets a whole
  // table row match as one phrase.
  const text = pages.join(' ').replace(/\s+/g, ' ')
  expect(text).toContain('olga@example.com')
  expect(text).toMatch(/Lease completed Yes No Yes/)
  expect(text).toMatch(/Loan pending No — —/)
})
