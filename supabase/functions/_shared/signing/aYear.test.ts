import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { PDFDocument } from '@cantoo/pdf-lib'
import { generate } from 'lean-qr'
import { toPngBuffer } from 'lean-qr/extras/node_export'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { readCsv } from '#lib/csv.ts'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'
import { attachmentOf, openMailServer } from '../../../../tests/ground/mailServer.ts'

/** Plays a year of agreements with the clock moved on, and keeps a log of its own to hold the reports against. */

const day = 24 * 3_600_000
const ink = `data:image/png;base64,${Buffer.from(toPngBuffer(generate('ink'), { scale: 2 })).toString('base64')}`
const settings: Record<string, string> = { ALLOW_LOCAL_CALLS: 'true' }

let backend: TestBackend
let mail: Awaited<ReturnType<typeof openMailServer>>
let folder: string
let ann: TestUser
let eve: TestUser
let workspace_id: string
let file_url: string

beforeAll(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  mail = await openMailServer()
  folder = await mkdtemp(join(tmpdir(), 'year-'))
  // Only the date: what waits for a moment goes on.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2027-01-01T07:00:00Z') })
  Object.assign(settings, mail.settings, { PAGE_URL: 'https://sign.example.com' })
  backend = await openTestBackend(settings)
  backend.context.folder = folder
  ;[ann, eve] = await Promise.all([backend.user('ann'), backend.user('eve')])
  workspace_id = await backend.workspace(ann, [[eve, 'editor']])
  const pdf = await PDFDocument.create()
  pdf.addPage()
  const files = ann.client.storage.from('inkseal-documents')
  const path = `${workspace_id}/lease.pdf`
  await files.upload(path, await pdf.save(), { contentType: 'application/pdf' })
  file_url = files.getPublicUrl(path).data.publicUrl
})
afterAll(async () => {
  vi.useRealTimers()
  await backend.close()
  await mail.close()
  await rm(folder, { recursive: true })
})

async function get<T>(asked: PromiseLike<{ data: T; error: { message: string } | null }>) {
  const { data, error } = await asked
  if (error) throw new Error(error.message)
  return data as NonNullable<T>
}

interface Month {
  made: number
  sent: number
  completed: number
  declined: number
  expired: number
  /** Days from the first letter to the first thing that a signer did, of those sent in the month. */
  answers: number[]
}
const log = new Map<string, Month>()
const monthOf = (time = Date.now()) => {
  const key = new Date(time).toISOString().slice(0, 7)
  const month = log.get(key) ?? {
    made: 0,
    sent: 0,
    completed: 0,
    declined: 0,
    expired: 0,
    answers: [],
  }
  log.set(key, month)
  return month
}
/** Who made and sent each agreement. */
const senders = new Map<string, string>()

/** How an agreement ends, and after how many days. */
const fates = [
  ['completed', 1],
  ['completed', 4],
  ['expired', 10],
  ['completed', 9],
  ['declined', 2],
  ['voided', 5],
  ['completed', 33],
  ['waiting', 0],
] as const

const plans = new Map<number, (() => Promise<void>)[]>()
const plan = (at: number, work: () => Promise<void>) =>
  plans.set(at, [...(plans.get(at) ?? []), work])

async function begin(n: number, today: number) {
  const sender = n % 3 === 0 ? eve : ann
  const [fate, after] = fates[n % fates.length]!
  const made = (await get(
    sender.client.rpc('inkseal_add_envelope', {
      p_document: {
        workspace_id,
        title: `Lease ${n}`,
        file_url,
        ...(fate === 'expired' && {
          expires_at: new Date(Date.now() + after * day).toISOString(),
        }),
      },
      p_signers: [{ name: `Signer ${n}`, email: `signer${n}@example.com` }],
    }),
  )) as unknown as { id: string; signers: { signing_token: string }[] }
  monthOf().made++
  senders.set(made.id, sender === eve ? 'eve' : 'ann')
  // Reminders go out on the way, and must not shorten anybody's time.
  await get(
    sender.client
      .from('inkseal_reminder_schedules')
      .insert({ document_id: made.id, first_after_days: 2, repeat_every_days: 2 })
      .select('id'),
  )
  const sent = await sender.client.functions.invoke('inkseal-send', {
    body: { document_id: made.id },
  })
  expect(sent.data).toMatchObject({ success: true })
  const sentIn = monthOf()
  sentIn.sent++

  const p_entry = { token: made.signers[0]!.signing_token, can_mail: false }
  if (fate === 'expired') {
    plan(today + after, async () => void monthOf().expired++)
  } else if (fate === 'completed') {
    plan(today + after, async () => {
      await get(backend.service.rpc('inkseal_consent', { p_entry, p_words: 'I agree.' }))
      await get(backend.service.rpc('inkseal_sign', { p_entry, p_values: {}, p_signature: ink }))
      monthOf().completed++
      sentIn.answers.push(after)
    })
  } else if (fate === 'declined') {
    plan(today + after, async () => {
      await get(backend.service.rpc('inkseal_decline', { p_entry, p_reason: 'Too dear' }))
      monthOf().declined++
    })
  } else if (fate === 'voided') {
    plan(today + after, async () => {
      await get(
        sender.client
          .from('inkseal_documents')
          .update({ status: 'voided' })
          .eq('id', made.id)
          .select(),
      )
    })
  }
}

it('reports a year as it was, and tells of everything that failed', async () => {
  await get(
    ann.client
      .from('inkseal_reports')
      .insert({
        workspace_id,
        name: 'The month',
        settings: {
          metrics: [
            'total_docs',
            'docs_sent',
            'docs_completed',
            'docs_declined',
            'docs_expired',
            'avg_response',
          ],
          period: 'last_month',
          format: 'csv',
        },
        frequency: 'monthly',
        recipients: [ann.email],
      })
      .select('id'),
  )
  // Nobody answers at this address.
  const gone = 'http://127.0.0.1:9/'
  await get(
    ann.client
      .from('inkseal_webhooks')
      .insert({
        workspace_id,
        name: 'Books',
        url: gone,
        events: ['agreement.declined'],
        secret: 'a secret that both sides know',
      })
      .select('id'),
  )
  await get(
    eve.client
      .from('inkseal_workflows')
      .insert({
        workspace_id,
        name: 'Tell the archive',
        trigger_event: 'voided',
        steps: [
          {
            id: 'call',
            type: 'webhook',
            label: 'Archive',
            config: { url: gone },
            errorHandling: 'retry',
          },
        ],
      })
      .select('id'),
  )

  for (let today = 0, n = 0; today < 370; today++) {
    vi.setSystemTime(new Date('2027-01-01T07:00:00Z').getTime() + today * day)
    // What is due goes first: time that has run out isn't signed any more.
    await backend.service.functions.invoke('run-due-work')
    for (const work of plans.get(today) ?? []) await work()
    if (today % 7 === 0 && today < 360) await begin(n++, today)
    await backend.service.functions.invoke('run-due-work')
  }

  const reports = mail.lettersTo(ann.email).filter((letter) => /^Subject: The month/m.test(letter))
  expect(reports).toHaveLength(12)
  const reported = reports.map((letter) => {
    const rows = readCsv(attachmentOf(letter).bytes.toString())
    const value = (label: string) => rows.find(([first]) => first === label)?.[1]
    return {
      made: value('Total Documents'),
      sent: value('Documents Sent'),
      completed: value('Documents Completed'),
      declined: value('Documents Declined'),
      expired: value('Documents Expired'),
    }
  })
  const months = [...log.entries()].sort(([a], [b]) => a.localeCompare(b)).slice(0, 12)
  expect(reported).toEqual(
    months.map(([, { answers: _, ...month }]) =>
      Object.fromEntries(Object.entries(month).map(([key, count]) => [key, String(count)])),
    ),
  )

  // Once everybody has answered, how long they took: from their first letter, however often they were reminded.
  for (const [key, { answers }] of months) {
    const from = new Date(`${key}-01T00:00:00Z`)
    const to = new Date(Date.UTC(from.getUTCFullYear(), from.getUTCMonth() + 1))
    const figures = (await get(
      ann.client.rpc('inkseal_figures', {
        p_workspace_id: workspace_id,
        p_from: from.toISOString(),
        p_to: to.toISOString(),
      }),
    )) as { first_action_days: number | null }
    const mean = answers.reduce((sum, one) => sum + one, 0) / answers.length
    expect(figures.first_action_days, key).toBeCloseTo(mean, 1)
  }

  const history = await get(
    ann.client.rpc('inkseal_audit_events', { p_workspace_id: workspace_id, p_most: 5000 }),
  )
  const strange = history.filter(
    ({ document_id, action, actor }) =>
      ['created', 'sent', 'voided'].includes(action) && actor !== senders.get(document_id),
  )
  expect(strange).toEqual([])
  expect(new Set(history.map(({ action }) => action))).toContain('reminder_sent')

  const [runs, deliveries, work, notices] = await Promise.all([
    get(backend.service.from('inkseal_workflow_runs').select('document_id').eq('status', 'failed')),
    get(backend.service.from('webhook_deliveries').select('payload').eq('status', 'failed')),
    get(backend.service.from('due_work').select('kind').eq('status', 'failed')),
    get(ann.client.from('inkseal_notifications').select('document_id, title').eq('type', 'failed')),
  ])
  expect(runs.length).toBeGreaterThan(3)
  expect(deliveries.length).toBeGreaterThan(0)
  expect(work).toEqual([])
  const told = new Set(notices.map(({ document_id }) => document_id))
  const failed = [
    ...runs.map(({ document_id }) => document_id),
    ...deliveries.map(({ payload }) => (payload as { agreement: { id: string } }).agreement.id),
  ]
  // Eve's agreements are hers to hear of.
  const annOwns = failed.filter((id) => senders.get(id!) === 'ann')
  expect(annOwns.filter((id) => !told.has(id))).toEqual([])
}, 300_000)
