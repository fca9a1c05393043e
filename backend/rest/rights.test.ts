/** Walks every table and function of the database, so that a new one is guarded from its first day. */
import { readFile } from 'node:fs/promises'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../tests/ground/backend.ts'

/** Tables that visitors may read, each with rules of its own for which rows. */
const readableByVisitors = ['app_settings']
/** Functions that visitors may call: what a page without sign-in needs. */
const callableByVisitors = ['read_workspace_invitation', 'sharewick_public_profile']
/** What whoever has an account may look through: the marketplace of templates, which shows no texts. */
const readableByAll = [
  'patternly_collection_items',
  'patternly_collections',
  'patternly_listings',
  'patternly_marketplace_stats',
]
/** Where whoever reads may have their say. */
const openToViewers = ['scrivana_comments']
/** What else an investor sees of a company's tables: who owns it, and nothing of anyone's grants. */
const readableByInvestors = [
  'sharewick_companies',
  'sharewick_share_classes',
  'sharewick_transactions',
]

/** What of a person's life stands in a table of the workspace. */
const telling = 'salary|wage|bonus|pay_rate|iban|bank_account|date_of_birth|tax_id|passport'

interface Right {
  name: string
  can: string[]
}

let backend: TestBackend
let owner: TestUser
let stranger: TestUser
let workspaceId: string
const members: Record<string, TestUser> = {}
const query = async <Row>(sql: string, params?: unknown[]) =>
  (
    await backend.context.engine.asOwner(async (db) => {
      // Triggers look after what a row holds, and here only who may touch it counts.
      await db.exec('set local session_replication_role = replica')
      return db.query<Row>(sql, params)
    })
  ).rows
const claimsOf = ({ id, email }: TestUser) => ({ sub: id, email, role: 'authenticated' })

beforeAll(async () => {
  backend = await openTestBackend()
  owner = await backend.user('owner')
  stranger = await backend.user('stranger')
  await backend.workspace(stranger)
  const roles = { guest: 'guest', viewer: 'viewer', editor: 'editor' } as const
  const levels = ['auditor', 'investor', 'employee'] as const
  /** Guests who came for a company, for its books, or for HR where they work. */
  const cameFor = ['shares', 'books', 'work'] as const
  for (const name of [...Object.keys(roles), ...levels, ...cameFor]) {
    members[name] = await backend.user(name)
  }
  workspaceId = await backend.workspace(owner, [
    ...Object.entries(roles).map(([name, role]) => [members[name]!, role] as const),
    // The widest role that a level has to hold back.
    ...levels.map((name) => [members[name]!, 'editor'] as const),
    ...cameFor.map((name) => [members[name]!, 'guest'] as const),
  ])
  const companyId = await backend.company(owner, workspaceId)
  const people = levels.map((role) => ({ email: members[role]!.email, role }))
  const { error } = await owner.client.rpc('sharewick_merge_settings', {
    p_company_id: companyId,
    p_patch: { access: { people } },
  })
  expect(error).toBeNull()
  await letIn(members.shares!, members.books!, members.work!)

  const sql = await readFile(new URL('../../tests/ground/tryRights.sql', import.meta.url), 'utf8')
  await backend.context.engine.asOwner((db) => db.exec(sql))
  await query('select probe.fill($1)', [
    {
      'workspaces.id': workspaceId,
      'sharewick_companies.id': companyId,
      'users.id': owner.id,
      workspace_id: workspaceId,
      user_id: owner.id,
    },
  ])
})
afterAll(() => backend.close())

/** Opens something to each guest that is not what is tried here: another company, other books, a colleague's workplace. */
async function letIn(shares: TestUser, books: TestUser, work: TestUser) {
  const place = { workspace_id: workspaceId }
  await owner.client
    .rpc('sharewick_invite_investor', {
      p_company_id: await backend.company(owner, workspaceId, 'Theirs'),
      p_email: shares.email,
      p_permission: 'cap_table',
    })
    .throwOnError()
  const { data } = await owner.client
    .from('ledgra_companies')
    .insert({ ...place, name: 'Theirs' })
    .select('id')
    .single()
    .throwOnError()
  const role = { company_id: data.id, email: books.email, role: 'ledgra_bookkeeper' }
  await owner.client.from('ledgra_members').insert(role).throwOnError()
  const person = { ...place, first_name: 'Wo', last_name: 'Rk', email: work.email }
  await owner.client.from('crewden_employees').insert(person).throwOnError()
  const invited = { p_workspace_id: workspaceId, p_email: work.email }
  await owner.client.rpc('crewden_invite', invited).throwOnError()
  for (const [{ client }, app] of [
    [shares, 'sharewick'],
    [books, 'fiscora'],
    [work, 'crewden'],
  ] as const) {
    const open = await client.rpc('my_guest_apps', { p_workspace_id: workspaceId })
    expect(open.data).toEqual([app])
  }
}

const walked = new Map<TestUser, Promise<Right[]>>()

/** What someone can do, told as a fault, but for the tables where it is meant. */
async function faults(
  who: TestUser,
  acts: string[],
  isMeant = (_name: string, _act: string) => false,
) {
  const rights = walked.get(who) ?? query<Right>('select * from probe.rights($1)', [claimsOf(who)])
  walked.set(who, rights)
  return (await rights).flatMap(({ name, can }) =>
    can
      // Everyone may begin a workspace of their own.
      .filter((act) => !(act === 'add to' && name === 'workspaces'))
      .filter((act) => !(act === 'read' && readableByAll.includes(name)))
      // Whoever sees a template in the marketplace may report it.
      .filter((act) => !(act === 'add to' && name === 'patternly_abuse_reports'))
      .filter((act) => acts.includes(act) && !isMeant(name, act))
      .map((act) => `${who.email.split('@')[0]} can ${act} ${name}`),
  )
}
const changes = ['add to', 'change', 'remove from']
const everything = ['read', ...changes]

const protect =
  "Protect the table in its migration with one line, such as select app.protect_workspace('public.x')."
const company =
  "A table of a company follows its levels: select app.protect_company('public.x', 'records')."

async function tablesWhere(condition: string): Promise<Set<string>> {
  const rows = await query<{ name: string }>(`select name from probe.tables t where ${condition}`)
  return new Set(rows.map(({ name }) => name))
}

it('has row rules on every table, and on views those of the tables behind them', async () => {
  const rows = await query<{ name: string }>(`select relname as name from pg_class
    where relnamespace = 'public'::regnamespace and (relkind in ('r', 'p') and not relrowsecurity or relkind = 'm'
      or relkind = 'v' and not coalesce(reloptions, '{}') && '{security_invoker=true,security_invoker=on}')`)
  expect(rows, `${protect} Create a view with (security_invoker = true).`).toEqual([])
})

it('finds a row to try in every table', async () => {
  const rows = await query(`select relname as name from pg_class
    where relnamespace = 'public'::regnamespace and relkind in ('r', 'p') and relname not in (select name from probe.tables)`)
  expect(rows, 'Say in tests/ground/tryRights.sql what its key can hold.').toEqual([])
})

it('keeps visitors out of all tables and functions but the few that are meant for them', async () => {
  const rows = await query<{ name: string }>(`
    select relname as name from pg_class where relnamespace = 'public'::regnamespace and relkind in ('r', 'p', 'v', 'm')
      and has_any_column_privilege('anon', oid, 'select, insert, update')
    union all
    select proname from pg_proc where pronamespace = 'public'::regnamespace and has_function_privilege('anon', oid, 'execute')`)
  expect(
    rows.map(({ name }) => name).sort(),
    `${protect} A function says who may call it: select app.offer('public.f()', 'authenticated').`,
  ).toEqual([...readableByVisitors, ...callableByVisitors].sort())
})

it('shows a stranger nothing, and lets nobody from outside change anything', async () => {
  expect(await faults(stranger, everything), protect).toEqual([])
})

it('shows a guest no more of a workspace than its name', async () => {
  const isMeant = (name: string) => name === 'workspaces'
  expect(await faults(members.guest!, ['read'], isMeant), protect).toEqual([])
  expect(await faults(members.guest!, changes), protect).toEqual([])
})

it('shows a guest who came for one thing that alone', async () => {
  const forEverybodyHere = new Set([
    ...['workspaces', 'crewden_departments', 'crewden_awards'],
    ...(await tablesWhere(
      `name in (select name from app.people_kinds where owner_right in ('shared', 'notices', 'booked'))`,
    )),
  ])
  for (const who of [members.shares!, members.books!]) {
    expect(await faults(who, everything, (name) => name === 'workspaces'), protect).toEqual([])
  }
  const isMeant = (name: string, act: string) => act === 'read' && forEverybodyHere.has(name)
  expect(await faults(members.work!, everything, isMeant), protect).toEqual([])
})

it('lets a viewer change nothing', async () => {
  const isMeant = (name: string) => openToViewers.includes(name)
  expect(await faults(members.viewer!, changes, isMeant), protect).toEqual([])
})

it("holds editors to their level in a company's tables", async () => {
  const ofCompany = await tablesWhere('is_company')
  const isElsewhere = (name: string) => !ofCompany.has(name)
  for (const level of ['auditor', 'investor', 'employee']) {
    // Whoever adds a company changes none of those that are there.
    const isMeant = (name: string, act: string) =>
      isElsewhere(name) || (name === 'sharewick_companies' && act === 'add to')
    expect(await faults(members[level]!, changes, isMeant), company).toEqual([])
  }
  const isOpen = (name: string) => isElsewhere(name) || readableByInvestors.includes(name)
  expect(await faults(members.investor!, ['read'], isOpen), company).toEqual([])
  expect(await faults(members.employee!, ['read'], isElsewhere), company).toEqual([])
})

it('shows pay and personal data of a workspace to nobody whom a company holds back', async () => {
  const private_ = await tablesWhere(`exists (select from pg_attribute
    where attrelid = format('public.%I', t.name)::regclass and attname ~ '${telling}')`)
  expect(
    await faults(members.employee!, everything, (name) => !private_.has(name)),
    "Add select app.hide_from_held_back('public.x') to its migration.",
  ).toEqual([])
})

it('lets an editor sign nothing with another name or day', async () => {
  expect(
    await query('select * from probe.forged($1, $2)', [claimsOf(members.editor!), stranger.id]),
    "Columns that came after the table was protected need select app.stamp('public.x').",
  ).toEqual([])
})

it('gives the id of what was deleted to nobody else, and back to whose it was', async () => {
  expect(
    await query('select * from probe.taken()'),
    'A migration calls app.lock_table once the table has all its columns.',
  ).toEqual([])
})

it('opens stored files to those whom their folder knows, and an unknown folder to nobody', async () => {
  const opened = await query<{ folder: string }>('select folder from app.file_folders')
  const folders = [...opened.map(({ folder }) => folder), 'crewden/payslips', 'fiscora/contracts']
  const open = async (who: TestUser, p_write: boolean) => {
    const answers = await Promise.all(
      folders.map(async (folder) => {
        const p_paths = [`${workspaceId}/${folder}/${crypto.randomUUID()}/a.pdf`]
        const { data, error } = await who.client.rpc('may_use_files', { p_paths, p_write })
        if (error) throw error
        return data ? [folder] : []
      }),
    )
    return answers.flat().sort()
  }
  const shared = [
    'capitra',
    'dealwright',
    'editor',
    'examora/images',
    'glyphen',
    'jotwell',
    'offerly',
    'sharewick',
    'workstep',
  ]
  // What customers and counsel mailed is filed by the backend alone.
  expect(await open(owner, false)).toEqual([...shared, 'assistra', 'juriva'].sort())
  expect(await open(members.viewer!, false)).not.toContain('juriva')
  expect(await open(owner, true)).toEqual(shared)
  expect(await open(members.viewer!, true)).toEqual([])
  for (const who of [stranger, members.guest!]) expect(await open(who, false)).toEqual([])
})
