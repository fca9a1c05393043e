/** Calls every function that the API offers, so that a new one is guarded from its first day. */
import { readFile } from 'node:fs/promises'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../tests/ground/backend.ts'

/** Whatever takes an id finds something under this one: each table has a row with it, in the workspace of that id. */
const id = '11111111-1111-4111-8111-111111111111'

interface Offered {
  name: string
  names: string[]
  types: string[]
  source: string
}

let backend: TestBackend
let calls: { name: string; call: string }[]
const people: Record<string, TestUser> = {}
const query = async <Row>(sql: string, params?: unknown[]) =>
  (await backend.context.engine.asOwner((db) => db.query<Row>(sql, params))).rows

beforeAll(async () => {
  backend = await openTestBackend()
  await query(
    `insert into auth.users (id, email, email_confirmed_at) values ($1, 'ann@example.com', now())`,
    [id],
  )
  await query(`insert into workspaces (id, name, created_by) values ($1, 'Theirs', $1)`, [id])
  for (const role of ['guest', 'viewer', 'editor']) {
    people[role] = await backend.user(role)
    const values = [id, people[role].id, role]
    await query(
      'insert into workspace_members (workspace_id, user_id, role) values ($1, $2, $3)',
      values,
    )
  }

  for (const file of ['tryRights', 'callFunctions']) {
    const sql = await readFile(new URL(`../../tests/ground/${file}.sql`, import.meta.url), 'utf8')
    await backend.context.engine.asOwner((db) => db.exec(sql))
  }
  await backend.context.engine.asOwner(async (db) => {
    await db.exec('set local session_replication_role = replica')
    await db.query(
      `select probe.fill(jsonb_object_agg(relname || '.id', $1::text) || jsonb_build_object('user_id', $1::text, 'users.id', $1::text))
      from pg_class where relnamespace = 'public'::regnamespace and relkind = 'r'`,
      [id],
    )
    await db.query('select probe.complete()')
  })

  const offered = await query<Offered>(`
    select proname as name, coalesce(proargnames, '{}') as names, prosrc as source,
      array(select format_type(t, null) from unnest(proargtypes) t) as types
    from pg_proc where pronamespace = 'public'::regnamespace and has_function_privilege('authenticated', oid, 'execute')
    order by proname`)
  calls = offered.flatMap(callsOf)
})
afterAll(() => backend.close())

/** Calls of a function, each with other ones of the words and parts that its text asks for. */
function callsOf({ name, names, types, source }: Offered) {
  const keys = [...source.matchAll(/->>? '(\w+)'/g)].map((match) => match[1]!)
  const given = Object.fromEntries(keys.map((key) => [key, /(^|_)id$/.test(key) ? id : '1']))
  const values = types.map((type, index) => {
    if (type === 'uuid') return [id]
    if (type === 'uuid[]') return [`{${id}}`]
    if (type === 'jsonb') return [given, [given], {}].map((value) => JSON.stringify(value))
    if (type === 'boolean') return ['true', 'false']
    if (type === 'date' || type.startsWith('timestamp')) return ['2027-01-05']
    if (type.endsWith('[]')) return ['{1}']
    if (type !== 'text') return ['1']
    const asked = new RegExp(`\\b${names[index]}\\b.{0,30}?(?:=|in|any|case)(.{0,200})`, 'g')
    const words = [...source.matchAll(asked)].flatMap(
      (match) => match[1]!.match(/(?<=')[a-z_]+(?=')/g) ?? [],
    )
    return [...new Set(words)].slice(0, 3).concat('x')
  })
  const count = Math.max(1, ...values.map((each) => each.length))
  return Array.from({ length: count }, (_, turn) => {
    const given = values.map((each, index) => `'${each[turn % each.length]}'::${types[index]}`)
    return { name, call: `public.${name}(${given.join(', ')})` }
  })
}

/** What somebody learns from functions, or changes by them, but for what its tables let them read anyway. */
async function found(who: TestUser) {
  const claims = { sub: who.id, email: who.email, role: 'authenticated' }
  const all = new Set<string>()
  // A statement of a person has its limit of time, also here.
  for (let from = 0; from < calls.length; from += 50) {
    const rows = await query<{ found: string }>(
      `select c ->> 'name' || ' ' || f as found
      from jsonb_array_elements($2::jsonb) c cross join lateral unnest(probe.call($1, c ->> 'call')) f
      where f = 'writes' or coalesce(probe.attempt($1, '', 'select from public.' || substring(f, '\\w+$')), 0) = 0`,
      [claims, JSON.stringify(calls.slice(from, from + 50))],
    )
    for (const row of rows) all.add(row.found)
  }
  return [...all].sort()
}

it('lets a guest learn and change nothing by functions', async () => {
  expect(await found(people.guest!)).toEqual(['merge_user_preferences writes'])
})

it('lets a viewer change nothing but what is their own, and learn no more than from the tables', async () => {
  expect(await found(people.viewer!)).toEqual([
    // Names and work addresses, without the rest of the staff's records.
    'crewden_directory tells of crewden_employees',
    // That they exported something.
    'dealwright_log_action writes',
    'heraldo_freshen writes',
    'ledgra_merge_ui_prefs writes',
    'ledgra_switch_modules writes',
    'merge_user_preferences writes',
  ])
})

it('lets an editor learn nothing of what a colleague keeps to themselves', async () => {
  const told = (await found(people.editor!)).filter((each) => !each.endsWith('writes'))
  expect(told).toEqual([])
})
