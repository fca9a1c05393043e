import { randomUUID } from 'node:crypto'
import type { SupabaseClient } from '@supabase/supabase-js'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
let ben: TestUser
let vic: TestUser
let eve: TestUser
let workspaceId: string

const owner = (sql: string, params: unknown[] = []) =>
  backend.context.engine.asOwner(async (db) => {
    if (params.length > 0) await db.query(sql, params)
    else await db.exec(sql)
  })

/** As an app would: a table with rules of its own, one line of registration, and a trigger that tells. */
beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  vic = await backend.user('vic')
  eve = await backend.user('eve')
  workspaceId = await backend.workspace(ann, [
    [ben, 'editor'],
    [vic, 'viewer'],
  ])
  await backend.workspace(eve)
  await owner(`
    create table public.test_deeds (
      id uuid primary key default gen_random_uuid(),
      workspace_id uuid not null references public.workspaces (id) on delete cascade,
      title text not null, status text not null default 'draft', owner_id uuid, is_secret boolean not null default false
    );
    select app.protect_workspace('public.test_deeds');
    create policy secrets on public.test_deeds as restrictive to authenticated using (not is_secret or owner_id = auth.uid());
    create table public.test_webhooks (
      id uuid primary key default gen_random_uuid(), workspace_id uuid not null, url text, secret text, events text[], is_active boolean default true);
    select app.protect_workspace('public.test_webhooks', 'admin', 'admin'), app.open_webhooks('testing', 'public.test_webhooks');
    select app.keep_history('public.test_deeds', 'testing', 'deed', 'title', 'deeds/{id}', p_tells => '{status}', p_remains => 'admin');
    create function app.test_follow() returns trigger language plpgsql security definer set search_path = '' as $$
    begin
      perform app.happened(new, 'changed', (select array_agg(user_id) from public.workspace_members),
        app.changes(old, new, 'status', 'owner_id'));
      return null;
    end $$;
    create trigger follow after update on public.test_deeds for each row execute function app.test_follow();
    notify pgrst, 'reload schema';`)
})
afterAll(() => backend.close())

/** The test's own table is unknown to the generated types. */
const of = ({ client }: TestUser, table: string) =>
  (client as unknown as SupabaseClient).from(table)
async function addDeed(more: object = {}): Promise<string> {
  const row = { workspace_id: workspaceId, title: 'Roof', owner_id: ben.id, ...more }
  return (await of(ben, 'test_deeds').insert(row).select('id').single().throwOnError()).data!.id
}
const change = async (who: TestUser, id: string, values: object) =>
  of(who, 'test_deeds').update(values).eq('id', id).throwOnError()
const historyOf = async (who: TestUser, id: string) =>
  (await who.client.from('history').select().eq('record_id', id).order('id').throwOnError()).data
const noticesOf = async (who: TestUser) =>
  (await who.client.from('notices').select().order('created_at').throwOnError()).data

it('keeps who changed what, under the names of that day, and tells everybody else once', async () => {
  const hook = {
    workspace_id: workspaceId,
    url: 'https://example.com',
    secret: 's',
    events: ['deed.changed'],
  }
  await of(ann, 'test_webhooks').insert(hook).throwOnError()
  const id = await addDeed()
  await change(ann, id, { status: 'signed', owner_id: vic.id })
  await change(ann, id, { title: 'Roof and walls' })
  await ann.client.from('profiles').update({ display_name: 'Ann Married' }).eq('user_id', ann.id)

  expect(await historyOf(vic, id)).toEqual([
    expect.objectContaining({
      app: 'testing',
      record_title: 'Roof',
      event: 'changed',
      actor_id: ann.id,
      actor_name: 'ann',
      details: {
        changes: { status: { from: 'draft', to: 'signed' }, owner_id: { from: 'ben', to: 'vic' } },
      },
    }),
  ])
  expect(await noticesOf(ann)).toEqual([])
  expect(await noticesOf(eve)).toEqual([])
  expect(await noticesOf(ben)).toEqual([
    expect.objectContaining({
      title: 'Deed changed',
      message: 'Roof',
      place: `deeds/${id}`,
      is_read: false,
    }),
  ])
  const { data } = await ann.client
    .from('webhook_deliveries')
    .select('event, payload')
    .throwOnError()
  expect(data).toEqual([
    {
      event: 'deed.changed',
      payload: expect.objectContaining({ deed: { id, title: 'Roof', status: 'signed' } }),
    },
  ])
})

it('names a rule or a person without an account as who did it, and then tells its caller too', async () => {
  const id = await addDeed()
  await owner(
    `select set_config('app.actor', 'Rule “Renew”', true); update public.test_deeds set status = 'renewed' where id = '${id}'`,
  )
  expect(await historyOf(ann, id)).toMatchObject([{ actor_id: null, actor_name: 'Rule “Renew”' }])
  expect((await noticesOf(ann)).at(-1)).toMatchObject({ place: `deeds/${id}` })
})

it('shows history and notices to those alone who may read the record, for as long as they may', async () => {
  const id = await addDeed({ title: 'Salary of Vic', is_secret: true })
  await change(ben, id, { status: 'sent' })
  expect(await historyOf(ben, id)).toHaveLength(1)
  const seen = async (who: TestUser) =>
    JSON.stringify([await historyOf(who, id), await noticesOf(who)])
  expect(await seen(ann)).not.toContain('Salary')
  await change(ben, id, { is_secret: false })
  expect(await seen(ann)).toContain('Salary')

  const forged = {
    workspace_id: workspaceId,
    app: 'testing',
    record_table: 'test_deeds',
    record_id: id,
    event: 'signed',
  }
  expect((await ben.client.from('history').insert(forged)).error).not.toBeNull()
  expect((await ben.client.from('history').delete().eq('record_id', id)).error).not.toBeNull()
})

it('keeps the history of a deleted record, and opens it to nobody who gives its id to another', async () => {
  const id = await addDeed()
  await change(ben, id, { status: 'sent' })
  await of(ben, 'test_deeds').delete().eq('id', id).throwOnError()
  await addDeed({ id })
  expect(await historyOf(ben, id)).toEqual([])
  expect(await historyOf(ann, id)).toHaveLength(1)
})

it('tells of thousands in one call, with one notice', async () => {
  const batch = randomUUID()
  await owner(
    `with added as (
       insert into public.test_deeds (workspace_id, title, status) select $1::text::uuid, 'Deed ' || n, $2 from generate_series(1, 5000) n returning *)
     select app.happened(array_agg(added::public.test_deeds order by length(title), title), 'added', array[$3::text::uuid]) from added`,
    [workspaceId, batch, vic.id],
  )
  const { count } = await vic.client
    .from('history')
    .select('*', { count: 'exact', head: true })
    .eq('event', 'added')
  expect(count).toBe(5000)
  expect((await noticesOf(vic)).filter(({ event }) => event === 'added')).toMatchObject([
    {
      title: '5000 deeds added',
      place: 'deeds',
      message: expect.stringMatching(/^Deed 1, Deed 2, .*Deed 10 …$/),
    },
  ])
})

it('names nobody from elsewhere, whose id somebody wrote into a record', async () => {
  const id = await addDeed()
  await change(ben, id, { status: eve.id })
  const [entry] = await historyOf(ben, id)
  expect(entry?.details).toMatchObject({ changes: { status: { to: eve.id } } })
})
