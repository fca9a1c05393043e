/** Compares every kind of record with its table: what the page offers, the database has to take. */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { fromForm, statusChange, toForm } from '#core/registers/formValues.ts'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'
import { modules } from './records/allModules.ts'
import { asRegister } from './records/asRegister.ts'
import type { Module } from './records/module.ts'
import type { Me } from './records/people.ts'
import { views } from './views.ts'

/**
 * The tests share this backend, and the second one needs the entries that the first one leaves
 * behind.
 */
let backend: TestBackend
let owner: TestUser
let workspaceId: string
const people: string[] = []
let courseId: string
/** What the first journey added, each about somebody else than those who try to reach it. */
const entries: { module: Module; row: Record<string, unknown> & { id: string } }[] = []

beforeAll(async () => {
  backend = await openTestBackend()
  owner = await backend.user('owner')
  workspaceId = await backend.workspace(owner)
  const workspace_id = workspaceId
  // The owner inserts a record of each kind below, including cases, which need this right.
  await owner.client
    .from('crewden_roles')
    .insert({ workspace_id, user_id: owner.id, handles_cases: true })
  // Two people are needed because some kinds of record name more than one.
  for (const first_name of ['Ada', 'Ben']) {
    const person = { workspace_id, first_name, last_name: 'Lee' }
    people.push(
      (await owner.client.from('crewden_employees').insert(person).select('id').single()).data!.id,
    )
  }
  const course = { workspace_id, title: 'First aid' }
  courseId = (
    await owner.client.from('crewden_training_courses').insert(course).select('id').single()
  ).data!.id
})
afterAll(() => backend.close())

it('takes an entry of every kind with what its form begins with, and leads it through every status', async () => {
  const { data: me } = await owner.client.rpc('crewden_me', { p_workspace_id: workspaceId })
  // One value for each kind of field, used where a required field starts out empty and offers no
  // choices. Kinds that aren't listed get 'Text'.
  const typed: Partial<Record<string, string>> = {
    day: '2027-03-01',
    time: '09:00',
    moment: '2027-03-01T09:00',
    wallTime: '2027-03-01T09:00',
    number: '1',
    decimal: '1',
    money: '1',
    data: '[{"question":"Why?"}]',
  }
  const choices = people.map((value) => ({ value, label: value }))
  const courses = [{ value: courseId, label: 'First aid' }]
  // Faults are gathered instead of thrown, so one run names all kinds that disagree with their
  // table.
  const faults: string[] = []
  for (const [name, module] of modules) {
    const register = asRegister(module, me as unknown as Me, {
      people: choices,
      departments: [],
      courses,
    })
    const values = toForm(register)
    // Two people in one record are two.
    let next = 0
    // Fields that the form already fills keep their value, and optional ones stay empty. Of two
    // required people, the first gets index 0 % 2, which is Ada, and the second 1 % 2, which is
    // Ben.
    for (const { key, kind = 'text', required, choices: offered } of register.fields) {
      if (required && !values[key]) {
        const other = offered?.[next++ % offered.length]?.value
        values[key] = other ?? typed[kind] ?? 'Text'
      }
    }
    // Start and end would otherwise get the same moment. The end moves from 09:00 to 10:00 on the
    // same day, or to 23:00 where the field holds a time alone.
    if (values.end_time === typed.wallTime) values.end_time = '2027-03-01T10:00'
    if (values.end_time === typed.time) values.end_time = '23:00'
    // Empty values are left out, because an explicit null would override the default of the
    // column.
    const given = Object.entries(fromForm(register, values)).filter(([, value]) => value !== null)
    // The cast serves the type checker alone; at run time the table is the one that the module
    // names.
    const rows = owner.client.from(module.table as 'crewden_goals')
    const row = { workspace_id: workspaceId, ...Object.fromEntries(given) } as never
    const { data, error } = await rows.insert(row).select().single()
    if (error) {
      faults.push(`${name}: ${error.message}`)
      continue
    }
    entries.push({ module, row: data })
    // The insert returns the whole row, so a form field without a key in it has no column behind
    // it.
    const columns = new Set(Object.keys(data))
    const missing = register.fields.filter(({ key }) => !columns.has(key))
    if (missing.length > 0) faults.push(`${name} lacks ${missing.map(({ key }) => key)}`)
    // The status listed first has to be the one with which the database starts a new record,
    // except where its name contains 'stock'.
    const first = Object.keys(module.statuses ?? {})[0]
    if (first && data.status !== first && !/stock/.test(first))
      faults.push(`${name} begins as ${data.status}, not as ${first}`)
    // Each status with a verb is set in turn on the same record. The from lists aren't consulted,
    // so this tests what the column accepts and not the path.
    for (const [status, { verb }] of Object.entries(module.statuses ?? {})) {
      if (!verb) continue
      const change = statusChange(register, status)
      const { error: refused } = await rows
        .update(change as never)
        .eq('id', data.id)
        .select()
        .single()
      if (refused) faults.push(`${name} to ${status}: ${refused.message}`)
    }
  }
  expect(faults).toEqual([])
})

it('shows a colleague what is meant for all, and lets them change, remove, replace or forge nothing of others', async () => {
  const eve = await backend.user('eve')
  const clerk = await backend.user('clerk')
  const join = (user: TestUser) => ({
    workspace_id: workspaceId,
    user_id: user.id,
    role: 'viewer' as const,
  })
  await backend.service.from('workspace_members').insert([join(eve), join(clerk)])
  // Eve is an employee too, but the entries name Ada and Ben, so none is hers. The clerk has a
  // role in HR without the rights to pay or cases.
  const { email } = eve
  const person = { workspace_id: workspaceId, first_name: 'Eve', last_name: 'Moss', email }
  await owner.client.from('crewden_employees').insert(person)
  await owner.client.from('crewden_roles').insert({ workspace_id: workspaceId, user_id: clerk.id })

  /** What the database works out by itself. */
  const worked = new Set(
    await backend.context.engine.asOwner(async (db) =>
      (
        await db.query<{ name: string }>(
          `select attrelid::regclass || '.' || attname as name from pg_attribute where attgenerated <> ''`,
        )
      ).rows.map(({ name }) => name),
    ),
  )
  const faults: string[] = []
  for (const { module, row } of entries) {
    const of = ({ client }: TestUser) => client.from(module.table as 'crewden_goals')
    // A row policy makes a forbidden read, update or delete match no rows instead of failing, so
    // the rows that come back are counted.
    const found = async (call: PromiseLike<{ data: unknown[] | null }>) =>
      ((await call).data?.length ?? 0) > 0
    const { id } = row
    // Postgres refuses a value for a generated column with another code than those below, and
    // added would then take the refusal for a success.
    const given = Object.fromEntries(
      Object.entries(row).filter(([column]) => !worked.has(`${module.table}.${column}`)),
    )
    // Refused for whose it is, and not for some mistake; a room that is taken, and a second enrolment, come before that.
    const added = async (call: PromiseLike<{ error: { code?: string } | null }>) =>
      !/^(42501|23505)$/.test((await call).error?.code ?? '')
    // Adding uses a fresh id, while replacing sends the same id through an upsert, which could
    // otherwise overwrite the record.
    const can = {
      read: await found(of(eve).select('id').eq('id', id)),
      change: await found(of(eve).update({ updated_at: '2020-01-01' }).eq('id', id).select('id')),
      remove: await found(of(eve).delete().eq('id', id).select('id')),
      add: await added(of(eve).insert({ ...given, id: crypto.randomUUID() } as never)),
      replace: await added(of(eve).upsert(given as never)),
      'be read by HR': await found(of(clerk).select('id').eq('id', id)),
    }
    // A 'shared' record is readable for Eve and the clerk, one that is 'asked' for the clerk
    // alone, and one under 'cases' for neither. Drafts stay hidden from Eve even if they are
    // public.
    const isPublic = /shared|notices|booked/.test(module.right) || row.is_public === true
    const isForHr = !/pay|cases|private/.test(module.right)
    const may = { read: isPublic && row.status !== 'draft', 'be read by HR': isForHr }
    // Acts that may doesn't list, such as change or add, count as forbidden.
    for (const [act, isPossible] of Object.entries(can))
      if (isPossible !== (may[act as 'read'] ?? false))
        faults.push(`${module.table} ${act}: ${isPossible}`)
  }
  // Guards against an empty pass: with few or no entries, the loop would find no faults.
  expect(entries.length).toBeGreaterThan(100)
  expect(faults).toEqual([])
})

it('says of each kind whose it is as the database does, and lists each in one place', async () => {
  const kinds = await backend.context.engine.asOwner(
    async (db) =>
      (
        await db.query<{ name: string; owner_right: string; people: string[] }>(
          'select name, owner_right, people from app.people_kinds',
        )
      ).rows,
  )
  // Keyed by table, so modules that share one count once, as they do in the database.
  const told = new Map([...modules.values()].map((module) => [module.table as string, module]))
  // Applicants have a board of their own.
  const stored = kinds.filter(({ name }) => name !== 'crewden_applicants')
  expect(stored.map(({ name, owner_right, people }) => [name, owner_right, people]).sort()).toEqual(
    [...told.values()]
      .filter(({ table }) => table !== 'crewden_applicants')
      .map(({ table, right, people }) => [table, right, [...people]])
      .sort(),
  )
  // Both lists keep duplicates, so a kind that stands under two tabs fails just like one that is
  // missing.
  const listed = views.flatMap((group) =>
    group.views.flatMap(({ tabs = [] }) => tabs.map(({ key }) => key)),
  )
  expect(listed.sort()).toEqual([...modules.keys()].sort())
})
