/*
 * Runs the ready-made contract rules against a test backend and checks their effects while a faked
 * date moves on. The samples are stored as active rules before the contracts are inserted, so that
 * the rule for created contracts is there in time. After that onDay sets the date and runs the due
 * work, and the assertions read approvals, tags, status and archiving. Days have to be taken in
 * rising order, because each builds on what the earlier ones left in the database.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'
import { contractRules } from './contractRuleKinds.ts'

/**
 * Day 0 of the count: onDay(6) is 10 January 2027, the date on which 'Old' expires.
 */
const start = Date.parse('2027-01-04T07:00:00Z')
const day = 86_400_000

let backend: TestBackend
let ann: TestUser
let ben: TestUser
let cleo: TestUser
let workspace_id: string

beforeAll(async () => {
  // Only the date: what waits for a moment goes on. It is a Monday.
  vi.useFakeTimers({ toFake: ['Date'], now: start })
  backend = await openTestBackend()
  ;[ann, ben, cleo] = (await Promise.all(['ann', 'ben', 'cleo'].map(backend.user))) as [
    TestUser,
    TestUser,
    TestUser,
  ]
  workspace_id = await backend.workspace(ann, [
    [ben, 'editor'],
    [cleo, 'viewer'],
  ])
})
afterAll(async () => {
  vi.useRealTimers()
  await backend.close()
})

/**
 * Runs the due work twice under the same date, so that work which the first run leaves due still
 * gets its turn that day.
 */
const onDay = async (number: number) => {
  vi.setSystemTime(start + number * day)
  await backend.service.functions.invoke('run-due-work')
  await backend.service.functions.invoke('run-due-work')
}

it('does what the ready-made rules say, on the day that they name', async () => {
  const none = { logic: 'and', conditions: [] }
  const rules = contractRules.samples!.map(({ name, event, eventSettings, filter, steps }) => ({
    workspace_id,
    app: 'pactora',
    name: name!,
    event: event!,
    event_settings: eventSettings ?? {},
    filter: filter ?? none,
    steps: steps!,
    is_active: true,
  }))
  const added = await ben.client.from('rules').insert(rules as never)
  expect(added.error).toBeNull()

  const contract = { workspace_id, owner_id: ann.id, currency: 'USD' }
  const { data } = await ben.client
    .from('pactora_contracts')
    .insert([
      { ...contract, title: 'Fleet', value: 250_000, status: 'draft' },
      {
        ...contract,
        title: 'Old',
        value: 5,
        status: 'active',
        expiration_date: '2027-01-10',
      } as never,
    ])
    .select()
  const fleet = data!.find(({ title }) => title === 'Fleet')!
  await ben.client.rpc('ask_contract_approval', {
    p_contract_id: fleet.id,
    p_approver_ids: [cleo.id],
  })
  const approvals = async () => {
    const { data: rows } = await backend.service.from('pactora_approvals').select().order('status')
    return rows!.map(({ approver_id, status }) => [approver_id, status])
  }
  // Friday is the fourth working day, and on the weekend nobody counts.
  for (const number of [1, 2, 3, 4, 5, 6]) await onDay(number)
  expect(await approvals()).toEqual([[cleo.id, 'pending']])
  // Not even if nothing ran on the fifth.
  await onDay(9)
  expect(await approvals()).toEqual([
    [cleo.id, 'escalated'],
    [ann.id, 'pending'],
  ])

  const tagsOf = async (title: string) =>
    (await ben.client.from('pactora_contracts').select().eq('title', title).single()).data!
  expect((await tagsOf('Fleet')).tags).toEqual(['high-value'])
  expect((await tagsOf('Old')).status).toBe('expired')
  // The expiry is on day 6, so 90 days after it is day 96: day 95 is still too early, day 97 is
  // past it.
  await onDay(95)
  expect((await tagsOf('Old')).archived_at).toBeNull()
  await onDay(97)
  expect((await tagsOf('Old')).archived_at).not.toBeNull()
})
