import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'
import { openPipedriveServer } from '../../../../tests/ground/pipedriveServer.ts'

let backend: TestBackend
let pipedrive: Awaited<ReturnType<typeof openPipedriveServer>>
let ann: TestUser
let ben: TestUser
let workspaceId: string

beforeAll(async () => {
  // This server goes first, since the backend is opened with its address.
  pipedrive = await openPipedriveServer(60, 25)
  backend = await openTestBackend({
    PIPEDRIVE_SERVER: pipedrive.url,
    ALLOW_LOCAL_CALLS: 'true',
  })
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  workspaceId = await backend.workspace(ann, [[ben, 'editor']])
  await ann.client.rpc('dealwright_begin', { p_workspace_id: workspaceId })
  // Listens from before the first import, so that deliveries caused by imported deals would show
  // in the second test.
  await ann.client.from('dealwright_webhooks').insert({
    workspace_id: workspaceId,
    name: 'Listener',
    url: 'https://hooks.example/deals',
    events: ['deal.created', 'deal.won'],
  })
})
afterAll(async () => {
  await backend.close()
  await pipedrive.close()
})

const call = (person: TestUser, action: string, body: object = {}) =>
  person.client.functions.invoke(`dealwright-pipedrive-sync?action=${action}`, {
    body: { workspaceId, ...body },
  })
/**
 * The run itself has to succeed even where the import inside it fails, as it does the first time
 * below.
 */
const work = async () =>
  expect((await backend.service.functions.invoke('run-due-work')).error).toBeNull()
const status = async () => {
  const { data } = await ann.client.functions.invoke(
    `dealwright-pipedrive-sync?action=status&workspace_id=${workspaceId}`,
    { method: 'GET' },
  )
  return data
}
const imported = async () => {
  const { data } = await ann.client
    .from('dealwright_deals')
    .select(
      'id, title, value, currency, outcome, closed_at, owner_id, expected_close_date, stage_id',
    )
    .like('title', 'Deal %')
  return data!
}

it('brings each deal over once, also after a stop and a second run', async () => {
  // Ben is an editor and is turned away even with the right token; Ann, whose workspace it is,
  // fails only with a wrong one.
  expect((await call(ben, 'connect', { token: 'the token' })).error).toBeTruthy()
  expect((await call(ann, 'connect', { token: 'a wrong one' })).error).toBeTruthy()
  expect((await call(ann, 'connect', { token: 'the token' })).data).toEqual({
    company: 'Northwind',
  })
  // Postgres answers 42501 where a privilege is missing: even the person who entered the token
  // can't read it back.
  const readBack = await ann.client.from('dealwright_pipedrive').select('token')
  expect(readBack.error?.code).toBe('42501')

  // Stops the import partway: 50 deals are in, the step stays at deals and an error is kept.
  pipedrive.refusesFrom = 50
  await call(ann, 'start')
  await work()
  expect(await status()).toMatchObject({ step: 'deals', sync_stats: { deals_processed: 50 } })
  expect((await status()).error).toBeTruthy()

  pipedrive.refusesFrom = Number.POSITIVE_INFINITY
  // Starting again finishes the rest. The 50 deals from before the stop count once, so 60 are
  // created and not 110.
  expect((await call(ann, 'start')).error).toBeNull()
  await work()
  expect(await status()).toMatchObject({
    step: null,
    error: null,
    sync_stats: { deals_created: 60, contacts_created: 10, stages_imported: 2 },
  })

  const first = await imported()
  expect(first).toHaveLength(60)
  for (const there of pipedrive.deals) {
    const here = first.find(({ title }) => title === there.title)
    expect(here).toMatchObject({
      value: there.value,
      currency: there.currency,
      outcome: there.status,
      owner_id: ann.id,
      expected_close_date: '2026-07-31',
    })
    // Pipedrive's times come as "2026-06-01 08:00:00" in UTC. With the T and the Z they are parsed
    // as such, and not in the zone of the machine that runs the test.
    const closed = there.won_time ?? there.lost_time
    const at = closed && new Date(`${closed.replace(' ', 'T')}Z`).getTime()
    // A deal that is still open has null on both sides.
    expect(here?.closed_at ? Date.parse(here.closed_at) : null).toBe(at)
  }

  // What somebody changed here stays; what changed there alone comes in.
  const [changedHere, changedThere] = [pipedrive.deals[0]!, pipedrive.deals[4]!]
  await ann.client
    .from('dealwright_deals')
    .update({ value: 1 })
    .eq('id', first.find(({ title }) => title === changedHere.title)!.id)
  // This deal now differs on both sides, 1 here and 2 there, and the 1 has to stay. The next one
  // differs only there, so its 3 has to come in.
  changedHere.value = 2
  changedThere.value = 3
  const wonThere = pipedrive.deals[5]!
  Object.assign(wonThere, { status: 'won', won_time: '2026-06-01 08:00:00', stage_id: 11 })
  await call(ann, 'start')
  await work()
  const second = await imported()
  // The same ids as before: the second run updated deals and neither replaced nor doubled them.
  expect(second.map(({ id }) => id).sort()).toEqual(first.map(({ id }) => id).sort())
  const valueHere = (title: string) => second.find((deal) => deal.title === title)?.value
  expect([valueHere(changedHere.title), valueHere(changedThere.title)]).toEqual([1, 3])
  const { data: won } = await ann.client
    .from('dealwright_deals')
    .select('outcome, stage:closed_stage_id')
    .eq('title', wonThere.title)
    .single()
  const { data: stage } = await ann.client
    .from('dealwright_stages')
    .select('id')
    .eq('name', 'First call')
    .single()
  // The deal was won in stage 11 over there, which is the one called "First call" here.
  expect(won).toEqual({ outcome: 'won', stage: stage!.id })

  const { data: activities } = await ann.client.from('dealwright_activities').select('type, title')
  expect(activities).toHaveLength(21)
  expect(activities).toContainEqual({ type: 'note', title: 'Wants blue' })
})

it('tells webhooks of deals that are added here, not of those it brings', async () => {
  const { data: stages } = await ann.client.from('dealwright_stages').select('id, pipeline_id')
  const { id: stage_id, pipeline_id } = stages![0]!
  await ann.client
    .from('dealwright_deals')
    .insert({ workspace_id: workspaceId, stage_id, pipeline_id, title: 'By hand' })
  // The listener also wants deal.won, and the first test brought in 60 deals and a win. A single
  // delivery therefore shows that the import stayed silent.
  const { data } = await backend.service.from('webhook_deliveries').select('event')
  expect(data).toEqual([{ event: 'deal.created' }])
})
