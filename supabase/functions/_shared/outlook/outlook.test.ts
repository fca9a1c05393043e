import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'
import { type OutlookEvent, openOutlookServer } from '../../../../tests/ground/outlookServer.ts'

let backend: TestBackend
let outlook: Awaited<ReturnType<typeof openOutlookServer>>
let ann: TestUser
let ben: TestUser
let workspaceId: string

beforeAll(async () => {
  outlook = await openOutlookServer()
  backend = await openTestBackend({ ...outlook.settings, SUPABASE_URL: 'http://backend.test' })
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  workspaceId = await backend.workspace(ann, [[ben, 'editor']])
  await ann.client.rpc('dealwright_begin', { p_workspace_id: workspaceId })
  const { data: stages } = await ann.client.from('dealwright_stages').select().order('position')
  const { data: zoe } = await ann.client
    .from('dealwright_contacts')
    .insert({ workspace_id: workspaceId, name: 'Zoe Day', email: 'zoe@x.example' })
    .select()
    .single()
  await ann.client.from('dealwright_deals').insert({
    workspace_id: workspaceId,
    pipeline_id: stages![0]!.pipeline_id,
    stage_id: stages![0]!.id,
    title: 'Roof',
    contact_id: zoe!.id,
  })
})
afterAll(async () => {
  await backend.close()
  await outlook.close()
})

const call = (person: TestUser, name: string, action: string, body: object = {}) =>
  person.client.functions.invoke(`dealwright-outlook-${name}?action=${action}`, {
    body: { workspaceId, ...body },
  })
const redirectUri = 'http://localhost:5173/dealwright/integrations/outlook'
const begin = async (person: TestUser) => {
  const { data } = await call(person, 'auth', 'url', { redirectUri })
  return new URL(data.url).searchParams.get('state')
}
const finish = (person: TestUser, state: string | null) =>
  call(person, 'auth', 'exchange', { code: 'ann@office.example', state, redirectUri })

it('connects an account for whoever began the sign-in, once', async () => {
  const elsewhere = { redirectUri: 'https://evil.example/take' }
  expect((await call(ann, 'auth', 'url', elsewhere)).error).toBeTruthy()

  const taken = await begin(ann)
  expect((await finish(ben, taken)).error?.context.status).toBe(403)
  expect((await finish(ann, taken)).error?.context.status).toBe(410)

  const state = await begin(ann)
  expect((await finish(ann, state)).data).toMatchObject({ address: 'ann@office.example' })
  expect((await finish(ann, state)).error?.context.status).toBe(410)

  expect((await ann.client.from('connected_accounts').select('address')).data).toHaveLength(1)
  expect((await ben.client.from('connected_accounts').select('address')).data).toEqual([])
  const keys = await ann.client.from('connected_accounts').select('refresh_token')
  expect(keys.error?.code).toBe('42501')
})

const tomorrow = (hour: number) => {
  const at = new Date(Date.now() + 86_400_000)
  at.setUTCHours(hour, 0, 0, 0)
  return { dateTime: at.toISOString().replace('Z', '') }
}
const event = (id: string, email: string, more: Partial<OutlookEvent> = {}): OutlookEvent => ({
  id,
  subject: id,
  bodyPreview: '',
  start: tomorrow(9),
  end: tomorrow(10),
  attendees: [{ emailAddress: { address: email } }],
  ...more,
})
const meetings = async () =>
  (
    await ann.client
      .from('dealwright_activities')
      .select('id, title, deal_id')
      .is('deleted_at', null)
      .order('title')
  ).data!

it('brings in customers’ appointments alone, and invites nobody', async () => {
  outlook.events.push(
    event('Roof talk', 'ZOE@x.example'),
    event('Dentist', 'doctor@x.example'),
    event('Secret', 'zoe@x.example', { sensitivity: 'private' }),
  )
  const first = await call(ann, 'calendar-sync', 'sync')
  expect(first.data.counts).toMatchObject({ events_created: 1, events_skipped: 2 })
  const [talk, ...others] = await meetings()
  expect([talk?.title, others]).toEqual(['Roof talk', []])
  expect(talk?.deal_id).toBeTruthy()
  expect((await call(ann, 'calendar-sync', 'sync')).data.counts.events_created).toBe(0)

  // Changed on both sides: somebody decides, and the guests hear nothing of it.
  outlook.events[0]!.subject = 'Roof talk at noon'
  await ann.client.from('dealwright_activities').update({ title: 'Roof visit' }).eq('id', talk!.id)
  const { conflicts } = (await call(ann, 'calendar-sync', 'sync')).data
  expect(conflicts).toHaveLength(1)
  const resolutions = [{ dealwright_activity_id: talk!.id, winner: 'dealwright' }]
  expect((await call(ann, 'calendar-sync', 'resolve', { resolutions })).error).toBeNull()
  expect((await meetings())[0]?.title).toBe('Roof visit')
  expect((await call(ann, 'calendar-sync', 'sync')).data.conflicts).toEqual([])
  expect(outlook.changes).toEqual([])

  outlook.events.shift()
  await call(ann, 'calendar-sync', 'sync')
  expect((await meetings()).map(({ title }) => title)).toEqual(['Roof visit'])
})

it('loses no text and no length of a meeting on the way, however many there were before', async () => {
  const agenda = 'Gutters, tiles, prices. '.repeat(20)
  const { data: own } = await ann.client
    .from('dealwright_activities')
    .insert({
      workspace_id: workspaceId,
      type: 'meeting',
      title: 'Own meeting',
      description: agenda,
      scheduled_at: `${tomorrow(12).dateTime}Z`,
    })
    .select()
    .single()
  // Of a busy year.
  const past = { title: 'Past', description: '', scheduled_at: '2026-01-05T09:00:00Z' }
  const links = Array.from({ length: 1100 }, (_, i) => ({
    user_id: ann.id,
    workspace_id: workspaceId,
    event_id: `a past one ${i}`,
    activity_id: crypto.randomUUID(),
    agreed: past,
  }))
  await backend.service.from('dealwright_outlook_events').insert(links.slice(0, 600))
  await backend.service.from('dealwright_outlook_events').insert(links.slice(600))
  const sync = async () => (await call(ann, 'calendar-sync', 'sync')).data.counts
  await sync()
  const there = outlook.events.find(({ subject }) => subject === 'Own meeting')!
  const end = tomorrow(15)
  there.end = end
  expect(await sync()).toMatchObject({ events_created: 0, events_updated: 0 })

  const change = { title: 'Own long meeting' }
  await ann.client.from('dealwright_activities').update(change).eq('id', own!.id)
  await sync()
  expect(there).toMatchObject({ subject: change.title, end })
  there.subject = 'Their name'
  await sync()
  const { data: kept } = await ann.client
    .from('dealwright_activities')
    .select('title, description')
    .eq('id', own!.id)
  expect(kept).toEqual([{ title: 'Their name', description: agenda }])
  expect(there.body?.content).toBe(agenda)
})

it('changes a text in the calendar of which only the beginning was seen here', async () => {
  const agenda = 'Gutters, tiles, prices. '.repeat(20).trim()
  const own = (id: string) =>
    event(id, 'ann@office.example', {
      bodyPreview: agenda.slice(0, 255),
      body: { content: agenda.replaceAll('. ', '.\r\n') },
      organizer: { emailAddress: { address: 'zoe@x.example' } },
      attendees: [],
    })
  outlook.events.push(own('Longer'), own('Corrected'), own('Left alone'))
  const sync = async () => (await call(ann, 'calendar-sync', 'sync')).data.counts
  await sync()
  const change = async (title: string, edit: (text: string) => string, more: object = {}) => {
    const rows = () => ann.client.from('dealwright_activities')
    const { data } = await rows().select('id, description').eq('title', title).single()
    const description = edit(data!.description)
    await rows()
      .update({ description, ...more })
      .eq('id', data!.id)
  }
  await change('Longer', (text) => `${text} Bring the ladder.`)
  await change('Corrected', (text) => text.replace('Gutters', 'Pipes'))
  await change('Left alone', (text) => text, { title: 'Renamed' })
  expect(await sync()).toMatchObject({ events_updated: 3 })
  const textOf = (id: string) =>
    outlook.events.find((each) => each.id === id)!.body!.content.replace(/\s+/g, ' ')
  expect(textOf('Longer')).toBe(`${agenda} Bring the ladder.`)
  expect(textOf('Corrected')).toBe(agenda.replace('Gutters', 'Pipes'))
  expect(textOf('Left alone')).toBe(agenda)
  expect(await sync()).toMatchObject({ events_updated: 0, conflicts_found: 0 })

  // Both gave it another name: whoever decides for their own brings their text along.
  outlook.events.push(own('Argued'))
  await sync()
  outlook.events.at(-1)!.subject = 'Argued there'
  await change('Argued', (text) => `${text} Bring cake.`, { title: 'Argued here' })
  const { conflicts } = (await call(ann, 'calendar-sync', 'sync')).data
  const resolutions = [{ ...conflicts[0], winner: 'dealwright' }]
  await call(ann, 'calendar-sync', 'resolve', { resolutions })
  expect(outlook.events.at(-1)!.subject).toBe('Argued here')
  expect(textOf('Argued')).toBe(`${agenda} Bring cake.`)
  expect(await sync()).toMatchObject({ events_updated: 0, conflicts_found: 0 })

  // It is whole here now, and may become shorter.
  await change('Longer', () => 'Cancelled')
  await sync()
  expect(textOf('Longer')).toBe('Cancelled')
})
