/** The client library against a small schema of films, where each way of asking has its place. */
import type { SupabaseClient } from '@supabase/supabase-js'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend } from '../../tests/ground/backend.ts'

/**
 * Run once by the owner, these rows are what the expected answers below are worked out from. Film
 * 3 is null wherever it may be, so it shows how filters and embedding treat missing values. The
 * unique pair (id, studio_id) looks redundant beside the primary key, but the two-column foreign
 * key of scenes needs it. Both forms of pick accept a lone a, which makes that call ambiguous. The
 * select right on films is taken back as a whole and given again column by column without secret,
 * because revoking one column does nothing while the right to the table stands.
 */
const schema = `
  create table studios (id int primary key, name varchar(20), budget numeric);
  create table films (
    id int primary key, title text, studio_id int references studios, sequel_of int references films,
    tags text[] not null default '{}', facts jsonb, seen int8range, rating int default 3, secret text,
    unique (id, studio_id));
  create table actors (id int primary key, name text);
  create table roles (
    film_id int references films, actor_id int references actors, character text, primary key (film_id, actor_id));
  create table posters (film_id int primary key references films, colour text);
  create table scenes (
    id int primary key, film_id int, studio_id int, length int,
    foreign key (film_id, studio_id) references films (id, studio_id));

  insert into studios values (1, 'North', 12345678901234567.25), (2, 'South', null);
  insert into films values
    (1, 'Dawn', 1, null, '{old,"a, b"}', '{"crew": {"size": 4}, "places": ["sea"]}', '[1,5)', 5, 'x'),
    (2, 'Dusk', 1, 1, '{new}', '{"crew": {"size": 9}, "places": []}', '[5,9)', 4, 'x'),
    (3, 'Noon, {again}', null, null, '{}', null, null, null, 'x');
  insert into actors values (1, 'Ada'), (2, 'Bo');
  insert into roles values (1, 1, 'Queen'), (1, 2, 'King'), (2, 1, 'Queen');
  insert into posters values (1, 'red');
  insert into scenes values (1, 1, 1, 30), (2, 1, 1, 60), (3, 2, 1, 10);

  create function add_up(a int, b int default 10) returns int language sql as 'select a + b';
  create function longest(p_tags text[]) returns setof text language sql as
    'select t from unnest(p_tags) t order by length(t) desc';
  create function films_of(p_studio int) returns setof films language sql stable security definer as
    'select * from films where studio_id = p_studio';
  create function forget(p_id int) returns void language sql as 'delete from posters where film_id = p_id';
  create function pick(a int) returns int language sql as 'select 1';
  create function pick(a int, b int default 1) returns int language sql as 'select 2';
  create type credit as (name text, films bigint);
  create function credits() returns setof credit language sql stable as
    'select a.name, count(*) from actors a join roles r on r.actor_id = a.id group by a.name';
  create view long_scenes with (security_invoker = true) as select s.id as scene, film_id, studio_id, length from scenes s where length > 20;
  create view titles with (security_invoker = true) as select id as film, title, sequel_of as after from films;
  create function complain() returns void language plpgsql as $$
    begin raise exception 'No.' using detail = 'Why', hint = 'Ask again'; end $$;

  grant all on all tables in schema public to service_role;
  revoke select on films from service_role;
  grant select (id, title, studio_id, sequel_of, tags, facts, seen, rating) on films to service_role;
  notify pgrst, 'reload schema';
`

/**
 * One backend serves every test here, and its rows outlive a test. A test that writes must
 * therefore roll back or delete what it added, as later ones count studios, posters and roles.
 */
let backend: TestBackend
// These tables are none of the project's own, so the client can't know their types.
let db: SupabaseClient
beforeAll(async () => {
  backend = await openTestBackend()
  // This request goes out before the new tables exist, so anything the backend has learned of the
  // schema by now lacks them. The notify at the end of the schema is what announces them.
  await backend.service.from('profiles').select()
  // Creating tables and changing grants takes the owner; the service client used by the tests is
  // bound by the grants made here.
  await backend.context.engine.asOwner((owner) => owner.exec(schema))
  db = backend.service as unknown as SupabaseClient
})
afterAll(() => backend.close())

/**
 * Nothing is sent until the returned builder is awaited, so callers can go on chaining filters.
 * The default of id keeps the expected rows short where only the choice of rows matters.
 */
const films = (select = 'id') => db.from('films').select(select)

// Each entry holds a function and not a query, because the table is built while the tests are
// collected, when beforeAll has not yet set db. Some expectations turn on nulls:
// isDistinct('rating', 5) gives films 2 and 3, whereas a plain unequal would lose 3, whose rating
// is null. In the nested group, film 1 passes by its tag and id, 2 by its crew size of 9, and 3
// because its id is not below 3.
it.each<[string, () => PromiseLike<{ data: unknown; error: unknown }>, unknown]>([
  // -- columns
  [
    'a path into JSON, renamed and cast',
    () => films('size:facts->crew->>size,places:facts->places->0,rating::text').eq('id', 1),
    [{ size: '4', places: 'sea', rating: '5' }],
  ],
  [
    'every digit of a large amount',
    () => db.from('studios').select('budget::text').eq('id', 1),
    [{ budget: '12345678901234567.25' }],
  ],
  // -- filters
  ['a value with braces', () => films().in('title', ['Noon, {again}', '{x}']), [{ id: 3 }]],
  ['no values', () => films().in('id', []), []],
  ['values but these', () => films().not('id', 'in', '(1,2)'), [{ id: 3 }]],
  ['a list that holds', () => films().contains('tags', ['old']), [{ id: 1 }]],
  [
    'a list within',
    () => films().containedBy('tags', ['new', 'old']).neq('tags', '{}'),
    [{ id: 2 }],
  ],
  ['lists that overlap', () => films().overlaps('tags', ['new', 'none']), [{ id: 2 }]],
  ['JSON that holds', () => films().contains('facts', { crew: { size: 9 } }), [{ id: 2 }]],
  ['JSON compared as a number', () => films().gt('facts->crew->size', 5), [{ id: 2 }]],
  ['a range beside', () => films().rangeAdjacent('seen', '[9,12)'), [{ id: 2 }]],
  ['a range before', () => films().rangeLt('seen', '[5,6)'), [{ id: 1 }]],
  ['patterns, any', () => films().ilikeAnyOf('title', ['da%', '%AGAIN%']), [{ id: 1 }, { id: 3 }]],
  ['patterns, all', () => films().likeAllOf('title', ['D%', '%k']), [{ id: 2 }]],
  ['distinct, with null', () => films().isDistinct('rating', 5), [{ id: 2 }, { id: 3 }]],
  [
    'text longer than its column',
    () => db.from('studios').select('id').eq('name', 'North'.padEnd(25, ' x')),
    [],
  ],
  [
    'JSON and lists inside a group',
    () =>
      films().or('facts.cs.{"crew":{"size":9}},and(tags.cs.{old},id.in.(1,3)),not.and(id.lt.3)'),
    [{ id: 1 }, { id: 2 }, { id: 3 }],
  ],
  // -- embedded records
  [
    'one, by table, column and nothing',
    () => films('id,studios(name),original:sequel_of(title)').gte('id', 2),
    [
      { id: 2, studios: { name: 'North' }, original: { title: 'Dawn' } },
      { id: 3, studios: null, original: null },
    ],
  ],
  [
    'many, by a key of several columns',
    () => films('id,scenes(length)').order('length', { referencedTable: 'scenes' }).limit(2),
    [
      { id: 1, scenes: [{ length: 30 }, { length: 60 }] },
      { id: 2, scenes: [{ length: 10 }] },
    ],
  ],
  [
    'one, the other way round',
    () => films('posters(colour)').eq('id', 1),
    [{ posters: { colour: 'red' } }],
  ],
  [
    'a table in itself, both ways',
    () => films('id,films(id),next:films!sequel_of(id),previous:sequel_of(id)').lt('id', 3),
    [
      { id: 1, films: [{ id: 2 }], next: [{ id: 2 }], previous: null },
      { id: 2, films: [], next: [], previous: { id: 1 } },
    ],
  ],
  [
    'a view, as its table would be',
    () => films('id,long_scenes(length)').lt('id', 3),
    [
      { id: 1, long_scenes: [{ length: 30 }, { length: 60 }] },
      { id: 2, long_scenes: [] },
    ],
  ],
  [
    'what belongs to a view, and the view in itself',
    () =>
      db.from('titles').select('title,posters(colour),titles(title),after(title)').lte('film', 2),
    [
      { title: 'Dawn', posters: { colour: 'red' }, titles: [{ title: 'Dusk' }], after: null },
      { title: 'Dusk', posters: null, titles: [], after: { title: 'Dawn' } },
    ],
  ],
  [
    'many through a table between',
    () => db.from('actors').select('name,films(title)').eq('films.id', 2),
    [
      { name: 'Ada', films: [{ title: 'Dusk' }] },
      { name: 'Bo', films: [] },
    ],
  ],
  [
    'spread into the row',
    () => films('id,roles(character,...actors(name))').eq('id', 2),
    [{ id: 2, roles: [{ character: 'Queen', name: 'Ada' }] }],
  ],
  [
    'three levels, each narrowing the list',
    () =>
      db
        .from('studios')
        .select('name,films!inner(id,roles!inner(actors!inner(name)))')
        .eq('films.roles.actors.name', 'Bo'),
    [{ name: 'North', films: [{ id: 1, roles: [{ actors: { name: 'Bo' } }] }] }],
  ],
  ['none', () => films('id,posters()').is('posters', null), [{ id: 2 }, { id: 3 }]],
  [
    'none, or another filter',
    () => films('id,posters()').or('posters.not.is.null,id.eq.3'),
    [{ id: 1 }, { id: 3 }],
  ],
  [
    'filters in a group of their own',
    () =>
      films('id,roles(character)')
        .or('character.eq.King,actor_id.gt.5', { referencedTable: 'roles' })
        .lt('id', 3),
    [
      { id: 1, roles: [{ character: 'King' }] },
      { id: 2, roles: [] },
    ],
  ],
  [
    'an order by the embedded one',
    () =>
      films('id,studios(name)')
        .order('studios(name)', { nullsFirst: true })
        .order('id', { ascending: false }),
    [
      { id: 3, studios: null },
      { id: 2, studios: { name: 'North' } },
      { id: 1, studios: { name: 'North' } },
    ],
  ],
  // -- forms of the answer
  ['no nulls', () => films('id,rating,facts->none').eq('id', 3).stripNulls(), [{ id: 3 }]],
  [
    'a table as text',
    () => films('id,title,tags').neq('id', 2).csv(),
    'id,title,tags\n1,Dawn,"{old,""a, b""}"\n3,"Noon, {again}",{}',
  ],
  // -- functions
  ['a value', () => db.rpc('add_up', { a: 1 }), 11],
  ['a value, asked for in the address', () => db.rpc('add_up', { a: 1, b: 2 }, { get: true }), 3],
  ['values', () => db.rpc('longest', { p_tags: ['a', 'b, c'] }), ['b, c', 'a']],
  [
    'values, from the address',
    () => db.rpc('longest', { p_tags: ['a', 'bc'] }, { get: true }),
    ['bc', 'a'],
  ],
  ['nothing', () => db.rpc('forget', { p_id: 9 }), null],
])('answers with %s', async (_, ask, expected) => {
  // Calling ask builds the query, and awaiting it sends the request.
  const { data, error } = await ask()
  // The error has to be looked at by itself: a call of forget is expected to give null, and a
  // failed call has null data as well.
  expect(error).toBeNull()
  // Lists are compared in order, and a null is not the same as a missing key. That is how the
  // entry without nulls proves itself: { id: 3, rating: null } would not equal { id: 3 }.
  expect(data).toEqual(expected)
})

// The exact count covers all rows that pass the filters, while the limit cuts only what is sent,
// so each count here is larger than the list beside it.
it('selects, filters, orders and counts what a function returns', async () => {
  // Studio 1 has Dawn with rating 5 and Dusk with rating 4. Ordering by rating puts Dusk first,
  // though rating itself is not selected, and the count still tells 2.
  const { data, count, error } = await db
    .rpc('films_of', { p_studio: 1 }, { count: 'exact' })
    .select('title,studios(name)')
    .order('rating')
    .limit(1)
  expect(error).toBeNull()
  expect([data, count]).toEqual([[{ title: 'Dusk', studios: { name: 'North' } }], 2])

  // This function returns a composite type of its own and not the rows of a table. Ada has two
  // roles and Bo one, so both pass the filter and Ada comes first.
  const credits = await db
    .rpc('credits', {}, { count: 'exact' })
    .gt('films', 0)
    .order('films', { ascending: false })
    .limit(1)
  expect([credits.data, credits.count]).toEqual([[{ name: 'Ada', films: 2 }], 2])
  const values = { p_tags: ['a', 'b, c'] }
  // Bare values have no columns, yet limit and count must work on them too. 'b, c' is the longer
  // text and arrives whole, its comma not taken for a separator.
  const longest = await db.rpc('longest', values, { count: 'exact' }).limit(1)
  expect([longest.data, longest.count]).toEqual([['b, c'], 2])
  // With head there is no body to count from, so the number has to come from the headers of the
  // answer.
  expect(
    (await db.rpc('longest', { p_tags: ['a', 'b'] }, { count: 'exact', head: true })).count,
  ).toBe(2)
})

it('returns of a change what may be read, and only that', async () => {
  // The service role may write secret, since only the right to select was narrowed.
  const row = { id: 4, title: 'Eve', secret: 'y', studio_id: 2 }
  // Asking for title alone keeps the returned columns within what may be read, and the embedded
  // studio is looked up for the row just added.
  const added = await db.from('films').insert(row).select('title,studios(name)').single()
  expect(added.data).toEqual({ title: 'Eve', studios: { name: 'South' } })
  // A bare select asks for every column, secret among them, so the whole update is refused and not
  // merely its answer.
  expect((await db.from('films').update({ secret: 'z' }).eq('id', 4).select()).error?.code).toBe(
    '42501',
  )
  // No rows are asked back here, and the filter reads only id, so the delete is allowed. It also
  // brings films back to the three rows that later tests expect.
  expect((await db.from('films').delete({ count: 'exact' }).eq('id', 4)).count).toBe(1)
})

it('fills what some rows leave out with null, or with the default where asked', async () => {
  // The two rows differ in their keys. Row 5 has no rating, and the column has a default of 3, so
  // null and 3 tell the two ways apart.
  const rows = [{ id: 5 }, { id: 6, rating: 1 }]
  // The rollback lets the same ids be inserted a second time; if the first call stayed, the second
  // would end in a duplicate key.
  const add = (defaultToNull: boolean) =>
    db.from('films').insert(rows, { defaultToNull }).select('rating').order('id').rollback()
  expect((await add(true)).data).toEqual([{ rating: null }, { rating: 1 }])
  expect((await add(false)).data).toEqual([{ rating: 3 }, { rating: 1 }])
  // Both tries must have left nothing behind. Film 4 of the test before is gone as well, so no id
  // above 3 remains.
  expect((await films().gt('id', 3)).data).toEqual([])
})

it('undoes a call that is only tried', async () => {
  // The function returns nothing, so a null error is the only sign that it ran.
  expect((await db.rpc('forget', { p_id: 1 }).rollback()).error).toBeNull()
  // Film 1 has the only poster. One row left means that the delete inside the function was undone.
  expect((await db.from('posters').select('film_id')).data).toHaveLength(1)
})

/**
 * Goes to the app directly, because the client library turns values into JSON itself and could not
 * send a broken body. The callers below keep the default path, so every bad body is aimed at
 * studios.
 */
const post = (body: string, path = 'studios') =>
  backend.app.request(`/rest/v1/${path}`, {
    method: 'POST',
    body,
    headers: { apikey: backend.context.serviceKey, 'content-type': 'application/json' },
  })

// Several of these would change rows if they were let through: the deletes on posters match its
// single row, and film 1 has two roles where single allows one. Three thousand nested groups must
// end in a parse error and not in an exhausted stack. The name constructor would be found on the
// prototype of a plain object, so it must not pass for a known operator.
it.each<
  [string, () => PromiseLike<{ status: number; error?: { code?: string } | null }>, number, string]
>([
  [
    'a filter on records that are not selected',
    () => films().eq('roles.character', 'King'),
    400,
    'PGRST108',
  ],
  [
    'the same in a change',
    () => db.from('posters').delete().gt('film_id', 0).eq('films.title', 'Dawn'),
    400,
    'PGRST108',
  ],
  [
    'a change with a limit',
    () => db.from('posters').delete().gt('film_id', 0).limit(1),
    400,
    'PGRST109',
  ],
  [
    'more changes than allowed',
    () =>
      db
        .from('posters')
        .delete()
        .gt('film_id', 0)
        .setHeader('Prefer', 'handling=strict, max-affected=0'),
    400,
    'PGRST124',
  ],
  [
    'a function with a limit of the rows that it changes',
    () => db.rpc('add_up', { a: 1, b: 2 }).setHeader('Prefer', 'handling=strict, max-affected=1'),
    400,
    'PGRST122',
  ],
  [
    'a change of other than the one row asked for',
    () => db.from('roles').delete().eq('film_id', 1).select().single(),
    406,
    'PGRST116',
  ],
  [
    'a page behind the end',
    () => db.from('posters').select('*', { count: 'exact' }).range(5, 9),
    416,
    'PGRST103',
  ],
  ['records without a link', () => db.from('posters').select('actors(name)'), 400, 'PGRST200'],
  ['an order by many', () => films('id,scenes(id)').order('scenes(id)'), 400, 'PGRST118'],
  ['another schema', () => db.schema('auth').from('users').select(), 406, 'PGRST106'],
  ['a column that may not be read', () => films('secret'), 403, '42501'],
  ['a name that ends a statement', () => films('"a\0":id'), 400, 'PGRST100'],
  ['an operator of nobody', () => films().filter('id', 'is-like', 1), 400, 'PGRST100'],
  [
    'an operator that every object has',
    () => films().filter('id', 'constructor', 1),
    400,
    'PGRST100',
  ],
  ['half a group', () => films().or('id.eq.1,and(id.eq.2'), 400, 'PGRST100'],
  [
    'groups without end',
    () => films().or(`${'and('.repeat(3000)}id.eq.1${')'.repeat(3000)}`),
    400,
    'PGRST100',
  ],
  ['a duplicate', () => db.from('actors').insert({ id: 1 }), 409, '23505'],
  ['a function that complains', () => db.rpc('complain'), 400, 'P0001'],
  ['a change by reading', () => db.rpc('forget', { p_id: 1 }, { get: true }), 405, '25006'],
  ['a plan', () => films().explain(), 406, 'PGRST107'],
  ['a call that fits two functions', () => db.rpc('pick', { a: 1 }), 300, 'PGRST203'],
  ['an address of nothing', () => db.from('films/1').select(), 404, 'PGRST125'],
])('answers %s with its own code', async (_, ask, status, code) => {
  const answer = await ask()
  // Status and code are compared together, so a failure shows both. A call that wrongly succeeds
  // has no error and gives an empty code, which matches no entry.
  expect([answer.status, answer.error?.code ?? '']).toEqual([status, code])
})

// The bodies fail at different depths. Half a body is not JSON at all, while the escaped zero
// character is valid JSON that the database cannot keep as text. In the list of two rows, id 9 is
// free and id 1 is taken, so the first row must vanish along with the second.
it.each([
  ['half a body', '{"id": 9', 'PGRST102'],
  ['a list of numbers', '[1, 2]', 'PGRST102'],
  ['text that no database keeps', '{"id": 9, "name": "\\u0000"}', '22P05'],
  ['a value of another type', '{"id": "nine"}', '22P02'],
  ['a second row that is wrong', '[{"id": 9}, {"id": 1}]', '23505'],
  ['more than anyone means to send', `[{"id": 9, "name": "${'x'.repeat(5e7)}"}]`, 'PGRST102'],
])('refuses %s and changes nothing', async (_, body, code) => {
  const answer = await post(body)
  // Only the code is compared; the answer may carry a message and details besides.
  expect((await answer.json()) as object).toMatchObject({ code })
  // Still two studios: none of the bodies left a row with id 9.
  expect((await db.from('studios').select('id')).data).toHaveLength(2)
  // These two counts also look back at the refused deletes above, which would have taken the
  // poster and two of the three roles.
  expect((await db.from('posters').select('film_id')).data).toHaveLength(1)
  expect((await db.from('roles').select('film_id')).data).toHaveLength(3)
})
