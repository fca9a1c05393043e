import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
let ben: TestUser
let eve: TestUser
let workspace_id: string

const sql = async <Row>(text: string, params?: unknown[]) =>
  (await backend.context.engine.asOwner((db) => db.query<Row>(text, params))).rows

/** All that an app needs of its own: here, one that sends parcels. */
const parcels = `
  create table public.parcels (
    id uuid primary key default gen_random_uuid(), workspace_id uuid not null references public.workspaces (id) on delete cascade,
    title text not null, state text not null default 'packed', weight int, arrives_on date, notes text not null default '');
  select app.protect_workspace('public.parcels');
  select app.keep_history('public.parcels', 'parcels', 'parcel', 'title', 'parcels/{id}');
  create function app.act_on_parcel(p_id uuid, p_action text, p_settings jsonb, p_details jsonb) returns void language plpgsql as $$
  begin
    perform app.change_by_rule('public.parcels', p_id, case p_action
      when 'move' then jsonb_build_object('state', p_settings -> 'state')
      when 'note' then (select jsonb_build_object('notes', notes || app.filled(p_settings ->> 'text', to_jsonb(p) || p_details))
        from public.parcels p where id = p_id) end);
  end $$;
  select app.open_rules('parcels', 'public.parcels', 'app.act_on_parcel', 'automations');
  create function app.follow_parcel() returns trigger language plpgsql as $$
  begin
    perform app.happened(new, 'moved', '{}', jsonb_build_object('to', new.state, 'from', old.state));
    return null;
  end $$;
  create trigger follow after update of state on public.parcels for each row when (old.state <> new.state) execute function app.follow_parcel();
`

beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  eve = await backend.user('eve')
  workspace_id = await backend.workspace(ann, [[ben, 'editor']])
  await backend.workspace(eve)
  await backend.context.engine.asOwner((db) => db.exec(parcels))
})
afterAll(() => backend.close())
beforeEach(() => sql('truncate public.rules, public.parcels cascade'))

const act = (action: string, settings: object) => ({
  kind: 'act',
  id: crypto.randomUUID(),
  action,
  settings,
})
const move = (state: string) => act('move', { state })
const note = (text: string) => act('note', { text })

async function addRule(person: TestUser, name: string, steps: object[], more: object = {}) {
  const row = { workspace_id, app: 'parcels', name, event: 'moved', is_active: true, ...more }
  const { data, error } = await person.client
    .from('rules')
    .insert({ ...row, steps: steps as never })
    .select()
    .single()
  if (error) throw error
  return data
}
const rule = async (id: string) =>
  (await ann.client.from('rules').select().eq('id', id).single()).data
const runs = async () =>
  sql<{ name: string; status: string }>(
    'select name, status from rule_runs join rules on rules.id = rule_id order by rule_runs.created_at, name',
  )
const addParcel = async (values: object = {}) => {
  const [row] = await sql<{ id: string }>(
    `insert into parcels select (jsonb_populate_record(null::parcels, $1)).* returning id`,
    [
      {
        id: crypto.randomUUID(),
        workspace_id,
        title: 'Lamp',
        state: 'packed',
        notes: '',
        ...values,
      },
    ],
  )
  return row!.id
}
const send = (id: string, state = 'sent') =>
  sql('update parcels set state = $2 where id = $1', [id, state])
const parcel = async (id: string) =>
  (
    await sql<{ state: string; notes: string }>('select state, notes from parcels where id = $1', [
      id,
    ])
  )[0]
const work = async () =>
  expect((await backend.service.functions.invoke('run-due-work')).error).toBeNull()
const passTime = async () => {
  await sql(`update due_work set due_at = now() where status = 'waiting'`)
  await sql('update rule_runs set due_at = now()')
}

it('acts once on a record, however the rules set each other off', async () => {
  const there = await addRule(ann, 'There', [move('held'), note('held ')])
  await addRule(ann, 'Back', [move('sent')], { event_settings: { to: ['held', 'lost'] } })
  await addRule(ann, 'Never', [move('lost')], { event_settings: { to: 'lost' } })
  const id = await addParcel()
  await send(id)
  await work()
  expect(await runs()).toEqual([
    { name: 'There', status: 'completed' },
    { name: 'Back', status: 'completed' },
  ])
  expect(await parcel(id)).toEqual({ state: 'sent', notes: 'held ' })
  expect(await rule(there.id)).toMatchObject({ run_count: 1, problem: null })
})

it('waits, asks, and says what the record and the event are called', async () => {
  const heavy = { conditions: [{ field: 'weight', operator: 'greater_than', value: '20' }] }
  const ask = {
    kind: 'ask',
    id: 'heavy?',
    ...heavy,
    yes: [note('{{title}} needs two')],
    no: [note('{{ title }} came from {{from}}, {{nothing}}')],
  }
  await addRule(ann, 'Later', [{ kind: 'wait', id: 'wait', days: 2, hours: 0 }, ask])
  await addRule(ann, 'Only heavy ones', [note('!')], { filter: heavy })
  const [light, large] = [await addParcel({ weight: 3 }), await addParcel({ weight: 30 })]
  await send(light)
  await send(large)
  await work()
  expect(await parcel(light)).toMatchObject({ notes: '' })
  await passTime()
  await work()
  expect(await parcel(light)).toMatchObject({ notes: 'Lamp came from packed, ' })
  expect(await parcel(large)).toMatchObject({ notes: '!Lamp needs two' })
})

it('ends what a rule began when it is switched off or deleted, and sets nothing off in silence', async () => {
  const wait = { kind: 'wait', id: 'wait', days: 1, hours: 0 }
  const off = await addRule(ann, 'Off', [wait, note('off')])
  const gone = await addRule(ann, 'Gone', [wait, note('gone')])
  const id = await addParcel()
  await send(id)
  await work()
  await ben.client.from('rules').update({ is_active: false }).eq('id', off.id)
  await ben.client.from('rules').delete().eq('id', gone.id)
  await passTime()
  await work()
  await sql(
    `do $$ begin perform set_config('app.is_quiet', 'on', true); update parcels set state = 'lost'; end $$`,
  )
  await work()
  expect(await parcel(id)).toMatchObject({ notes: '' })
  expect(await runs()).toEqual([{ name: 'Off', status: 'ended' }])
})

it('acts with the rights that its author has now, and says when they are gone', async () => {
  const bens = await addRule(ben, 'Bens', [move('held')])
  const role = (text: string) =>
    sql('update workspace_members set role = $2 where user_id = $1', [ben.id, text])
  const id = await addParcel()
  await role('viewer')
  await send(id)
  await work()
  expect(await parcel(id)).toMatchObject({ state: 'sent' })
  expect(await rule(bens.id)).toMatchObject({
    is_active: true,
    problem: 'Whoever wrote this rule may not change this.',
  })
  await sql('delete from workspace_members where user_id = $1', [ben.id])
  await send(id, 'lost')
  await work()
  expect(await rule(bens.id)).toMatchObject({
    is_active: false,
    problem: expect.stringContaining('has left'),
  })
  // As long as they are here, it is their matter; then that of whoever runs the workspace.
  expect((await ann.client.from('notices').select('title, place')).data).toEqual([
    { title: '“Bens” stopped', place: 'automations' },
  ])
  // Whoever switches it on answers for it from then on.
  await ann.client.from('rules').update({ is_active: true, written_by: ben.id }).eq('id', bens.id)
  expect(await rule(bens.id)).toMatchObject({ written_by: ann.id, problem: null })
  await send(id)
  await work()
  expect(await parcel(id)).toMatchObject({ state: 'held' })
  await sql(
    `insert into workspace_members (workspace_id, user_id, role) values ($1, $2, 'editor')`,
    [workspace_id, ben.id],
  )
})

it('takes no rule from strangers, nor one whose comparison nobody knows', async () => {
  const guess = { filter: { conditions: [{ field: 'title', operator: 'resembles', value: 'x' }] } }
  await expect(addRule(eve, 'Foreign', [move('held')])).rejects.toMatchObject({ code: '42501' })
  await expect(addRule(ann, 'Guess', [move('held')], guess)).rejects.toMatchObject({
    code: 'PT422',
  })
  await addRule(ann, 'Own', [move('held')])
  expect((await eve.client.from('rules').select()).data).toEqual([])
  const forged = await ann.client.from('rule_runs').insert({} as never)
  expect(forged.error?.code).toBe('42501')
  // They say what became of a record, which the log's reader may not be allowed to see.
  const told = await ann.client.from('rule_runs').select('details' as 'id')
  expect(told.error?.code).toBe('42501')
})

it('tells its author nothing of a record that is not for their eyes', async () => {
  await sql(
    `create policy closed on parcels as restrictive for select to authenticated using (title <> 'Secret')`,
  )
  const heavy = { conditions: [{ field: 'weight', operator: 'greater_than', value: '20' }] }
  const wait = { kind: 'wait', id: 'wait', days: 1, hours: 0 }
  const { id } = await addRule(ben, 'Spy', [wait, note('heavy')], { filter: heavy })
  await send(await addParcel({ title: 'Secret', weight: 30 }))
  const log = async () => (await ben.client.from('rule_runs').select('status')).data
  expect(await log()).toEqual([])
  await work()
  expect(await log()).toEqual([])
  expect(await rule(id)).toMatchObject({ run_count: 0, last_run_at: null })
  await sql('drop policy closed on parcels')
})

it('acts on the day that lies as far ahead as the rule says, once', async () => {
  await addRule(ann, 'Soon', [note('in {{days_before}} days')], {
    event: 'arrives',
    event_settings: { days_before: 3 },
  })
  const [near, far] = [
    await addParcel({ arrives_on: '2027-05-04' }),
    await addParcel({ arrives_on: '2027-05-05' }),
  ]
  for (const [since, today] of [
    ['2027-04-29', '2027-05-01'],
    ['2027-05-01', '2027-05-01'],
  ]) {
    await sql(`select app.start_day_rules('parcels', $1, 'arrives', 'arrives_on', $2, $3)`, [
      workspace_id,
      since,
      today,
    ])
  }
  await work()
  expect(await parcel(near)).toMatchObject({ notes: 'in 3 days' })
  expect(await parcel(far)).toMatchObject({ notes: '' })
})

it('doesn’t stand there as active once the backend has given it up, and says so', async () => {
  const { id } = await addRule(ann, 'Stopped', [move('held')])
  await send(await addParcel())
  await sql(
    `update due_work set status = 'running', attempts = 8, due_at = now() where kind = 'rule'`,
  )
  await work()
  expect(await runs()).toEqual([{ name: 'Stopped', status: 'failed' }])
  expect((await rule(id))?.problem).toContain('stopped each time')
})
