/*
 * Checks against a test backend when expiring valuations bring notices and when they don't. A
 * helper sets up a company with settings and valuations, and returns a function that runs the due
 * work and reads that company's notices. The tests share one backend, one user and one mail log,
 * so each works on a company of its own.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { addDays, dayOf } from '#lib/day.ts'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
const log = vi.fn()
beforeAll(async () => {
  backend = await openTestBackend()
  backend.context.log = log
  ann = await backend.user('ann')
})
afterAll(() => backend.close())

const today = dayOf(new Date())
/**
 * Each number in daysLeft makes one valuation that runs out so many days from today. The word
 * "soon" among the windows is no number, and the marks 60 and 14 must still work beside it.
 */
const company = async (settings: object, daysLeft: number[]) => {
  const id = await backend.company(ann, await backend.workspace(ann), 'Northwind')
  const p_patch = { valuation_expiry: { enabled: true, windows: [60, 'soon', 14], ...settings } }
  await ann.client.rpc('sharewick_merge_settings', { p_company_id: id, p_patch })
  const valuations = daysLeft.map((days) => ({
    company_id: id,
    fmv_per_share: 1,
    valuation_date: addDays(today, days - 365),
    expiry_date: addDays(today, days),
  }))
  const { error } = await ann.client.from('sharewick_valuations').insert(valuations)
  expect(error).toBeNull()
  return async () => {
    await backend.service.functions.invoke('run-due-work')
    const { data } = await ann.client
      .from('sharewick_notifications')
      .select('title, severity, metadata')
      .eq('company_id', id)
      .order('created_at')
    return data
  }
}

it('warns once at each mark, and by mail where that is wanted', async () => {
  const notices = await company({ email_admins: true }, [40])
  // The title tells the days left, but metadata holds the mark that was reached: 40 is within 60
  // and not yet within 14.
  const first = { title: 'Valuation runs out in 40 days', severity: 'info', metadata: { days: 60 } }
  expect(await notices()).toEqual([first])
  expect(log.mock.calls).toContainEqual([
    `Mail to ${ann.email}: Northwind: Valuation runs out in 40 days`,
    { links: [expect.stringContaining('#view=compliance/overview')] },
  ])

  // The next day's look finds nothing new, until the next mark is reached.
  const waiting = { kind: 'valuation-expiry', status: 'waiting' }
  const tomorrow = await backend.service.from('due_work').select().match(waiting)
  expect(tomorrow.data).toMatchObject([{ occasion: addDays(today, 1) }])
  // Tomorrow's work isn't due yet, so the check is called directly. With 40 days left the mark of
  // 60 has been used, and no second notice may appear.
  await backend.service.rpc('sharewick_warn_of_expiry')
  expect(await notices()).toEqual([first])
  // One day left passes the mark of 14, which brings a new notice, now as a warning.
  await ann.client
    .from('sharewick_valuations')
    .update({ expiry_date: addDays(today, 1) })
    .eq('fmv_per_share', 1)
  await backend.service.rpc('sharewick_warn_of_expiry')
  expect(await notices()).toEqual([
    first,
    { title: 'Valuation runs out in 1 day', severity: 'warning', metadata: { days: 14 } },
  ])
})

it('warns of a date that was filled in later', async () => {
  const notices = await company({}, [])
  // The helper doesn't give out the company's id. Ordered by creation, the last one is the company
  // just made.
  const { data } = await ann.client.from('sharewick_companies').select('id').order('created_at')
  const valuation = { company_id: data!.at(-1)!.id, fmv_per_share: 2, valuation_date: today }
  await ann.client.from('sharewick_valuations').insert(valuation)
  // A valuation without an expiry date brings no notice, even after the due work has run.
  expect(await notices()).toEqual([])
  const late = { expiry_date: addDays(today, 40) }
  // The price of 2 picks out this valuation, as those made by the helper have a price of 1.
  await ann.client.from('sharewick_valuations').update(late).eq('fmv_per_share', 2)
  expect(await notices()).toMatchObject([{ metadata: { days: 60 } }])
})

it.each([
  ['the warnings are off', { enabled: false }, [40]],
  ['a later valuation holds longer', {}, [10, 200]],
])('stays silent when %s', async (_, settings, daysLeft) => {
  expect(await (await company(settings, daysLeft))()).toEqual([])
})
