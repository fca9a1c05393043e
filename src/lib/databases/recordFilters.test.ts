/*
 * Runs the same filters through the page's own code and through the SQL that the database builds
 * from them, and expects one verdict from both. One backend serves all the tests: it is opened
 * once with a people table, and each comparison puts a single row in, queries it and takes it out
 * again. Other tests cover how groups join, which filters app.filter_gap objects to, and how long
 * a generated query takes on a large table.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend } from '../../../tests/ground/backend.ts'
import { workTime } from '../../../tests/ground/workTime.ts'
import { meetsCondition, meetsFilter, type RecordFilter } from './recordFilters.ts'

let backend: TestBackend
beforeAll(async () => {
  backend = await openTestBackend()
  // The columns cover text, number, list, moment, date and JSON, as each type has to become
  // comparable text or numbers in SQL too. Hiding secret matters only to the app.filter_gap test.
  await backend.context.engine.asOwner((db) =>
    db.exec(`
      create table public.people (
        id int primary key, name text, score numeric, tags text[], joined_at timestamptz, born date,
        custom_fields jsonb, secret text);
      select app.hide_columns('public.people', 'secret')`),
  )
})
afterAll(() => backend.close())

/**
 * The page is asked with this fixed moment, but the database isn't given it. Hence 6.99 days and
 * not 7: the 0.01 leaves about 14 minutes before the row would drop out of the last 7 days.
 */
const now = Date.now()
const ago = (days: number) => new Date(now - days * 86_400_000).toISOString()
const values: Record<string, unknown> = {
  name: 'VIP Ärzte',
  score: 50,
  tags: ['vip', 'beta'],
  joined_at: ago(6.99),
  born: '1990-05-31',
  custom_fields: { city: 'Köln', seats: 1.5, joined: ago(8), odd: '2026-02-31', list: ['a', 2] },
}

/** What the page finds, and the database for the same row. */
async function answers(filter: RecordFilter, row: Record<string, unknown> = values) {
  const { rows } = await backend.context.engine.asOwner(async (db) => {
    // The seven values go in by column order, so secret stays null, as does any column the row has
    // no key for.
    await db.query(
      `insert into public.people select 1, name, score, tags, joined_at, born, custom_fields
       from jsonb_populate_record(null::public.people, $1)`,
      [JSON.stringify(row)],
    )
    const { rows } = await db.query<{ sql: string }>(
      `select app.filter_sql('public.people', $1) as sql`,
      [JSON.stringify(filter)],
    )
    const found = await db.query(`select from public.people r where ${rows[0]?.sql}`)
    // Each row has id 1, so the next insert would break the primary key if this one stayed.
    await db.exec('delete from public.people')
    return found
  })
  return [meetsFilter(row, filter, now), rows.length === 1]
}

// Each case is field, operator, value, expected verdict and, for "between", an upper bound;
// without one, 40 is both bounds and 50 falls outside. A missing field counts as 0, so it is less
// than 50, while "many" is no number and meets no comparison. "%" and "vip_" must be taken
// literally, though SQL's LIKE would read them as wildcards. Midnight at +02:00 is 22:00 UTC the
// day before, so the born date comes after it.
it.each<[string, string, unknown, boolean, unknown?]>([
  ['name', 'equals', 'vip ÄRZTE', true],
  ['name', 'not_equals', "o'hara", true],
  ['tags', 'contains', 'VIP', true],
  ['tags', 'equals', 'vip', false],
  ['name', 'not_contains', '%', true],
  ['name', 'starts_with', 'vip_', false],
  ['name', 'ends_with', 'ärzte', true],
  ['missing', 'equals', '', true],
  ['score', 'equals', '50', true],
  ['score', 'greater_than', ' 49.5 ', true],
  ['score', 'greater_than', 'many', false],
  ['score', 'less_than', 'many', false],
  ['missing', 'greater_than', 50, false],
  ['missing', 'less_than', 50, true],
  ['name', 'less_than', 50, false],
  ['score', 'between', 40, true, 50],
  ['score', 'between', 40, false],
  ['custom_fields.seats', 'equals', '1.5', true],
  ['custom_fields.seats', 'is_set', '', true],
  ['custom_fields.list', 'equals', 'A,2', true],
  ['custom_fields.none', 'is_not_set', '', true],
  ['joined_at', 'in_last_days', 7, true],
  ['joined_at', 'in_last_days', 6, false],
  ['custom_fields.joined', 'not_in_last_days', '7', true],
  ['missing', 'in_last_days', 7, false],
  ['missing', 'not_in_last_days', 7, true],
  ['name', 'not_in_last_days', 7, false],
  ['born', 'before', '1990-06-01', true],
  ['born', 'after', '1990-05-31T00:00:00+02:00', true],
  ['born', 'after', '1990-05-31', false],
  ['born', 'before', 'soon', false],
  ['custom_fields.odd', 'after', '2000-01-01', false],
  ['missing', 'before', '2026-01-01', false],
  ['name', 'sounds_like', 'x', true],
])(
  '%s %s %j: %s, on the page and in the database',
  async (field, operator, value, expected, value2) => {
    const condition = { field, operator, value, ...(value2 === undefined ? {} : { value2 }) }
    expect(meetsCondition(values, condition, now)).toBe(expected)
    expect(await answers({ logic: 'and', conditions: [condition] })).toEqual([expected, expected])
  },
)

it('joins conditions within groups as they say, and groups by "and"', async () => {
  const is = (value: string) => ({ field: 'name', operator: 'equals', value })
  const any = { logic: 'or' as const, conditions: [is('Ann'), is('Bo')] }
  const all = { logic: 'and' as const, conditions: [is('Ann')] }
  // A group without conditions asks nothing. Bo meets the first group but not the second, so he is
  // out.
  const empty = { logic: 'and' as const, conditions: [] }
  const found = async (name: string) => await answers({ groups: [any, all, empty] }, { name })
  expect([await found('Ann'), await found('Bo')]).toEqual([
    [true, true],
    [false, false],
  ])
})

it('says why nobody can be written to by a filter that would reach everyone', async () => {
  // The conditions are joined by "or", so a single one that holds for everybody opens the whole
  // filter, however strict its neighbour is.
  const gap = async (...conditions: object[]) => {
    const { rows } = await backend.context.engine.asOwner((db) =>
      db.query<{ gap: string | null }>(`select app.filter_gap('public.people', $1) as gap`, [
        JSON.stringify({ groups: [{ logic: 'or', conditions }] }),
      ]),
    )
    return rows[0]!.gap
  }
  const fine = { field: 'name', operator: 'equals', value: 'Ann' }
  expect(await gap(fine)).toBeNull()
  expect(await gap()).toContain('no condition')
  // An unknown operator holds always, as the "sounds_like" case above shows, so Ann's condition no
  // longer narrows anything.
  expect(await gap(fine, { ...fine, operator: 'sounds_like' })).toContain('sounds_like')
  expect(await gap(fine, { ...fine, value: ' ' })).toContain('no value')
  // What people can't read they can't find out by filtering either.
  expect(await gap({ field: 'secret', operator: 'starts_with', value: 'a' })).toContain('secret')
})

it('finds its way through 50,000 rows within two seconds', async () => {
  const filter = {
    groups: [
      {
        logic: 'and',
        conditions: [
          { field: 'name', operator: 'contains', value: 'person 4' },
          { field: 'score', operator: 'greater_than', value: 10 },
          { field: 'custom_fields.city', operator: 'equals', value: 'köln' },
          { field: 'joined_at', operator: 'in_last_days', value: 30 },
        ],
      },
    ],
  }
  const time = await backend.context.engine.asOwner(async (db) => {
    // These rows stay in the table, so a test placed after this one would collide on id 1 when it
    // calls answers.
    await db.exec(`insert into public.people
      select n, 'Person ' || n, n % 100, '{vip}', now(), '1990-01-01', '{"city": "Köln"}' from generate_series(1, 50000) n`)
    const { rows } = await db.query<{ sql: string }>(
      `select app.filter_sql('public.people', $1) as sql`,
      [JSON.stringify(filter)],
    )
    // The clock starts after the inserts and the building of the SQL, so only the query counts.
    const start = workTime()
    const found = await db.query<{ n: number }>(
      `select count(*)::int as n from public.people r where ${rows[0]?.sql}`,
    )
    // Names with "person 4" are the numbers that begin with 4. Scores above 10 leave 0 of 4, 10 of
    // 40 to 49, 89 of the 400s, 890 of the 4000s and 8900 of the 40000s: 9889 together.
    expect(found.rows[0]?.n).toBe(9889)
    return workTime() - start
  })
  console.info(`50,000 rows in ${Math.round(time)} ms`)
  expect(time).toBeLessThan(2000)
})
