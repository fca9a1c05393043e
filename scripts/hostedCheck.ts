/**
 * Proves the migrations on a real PostgreSQL server, as a hosted project would run them: a temporary
 * cluster with what such a project has from the start, the migrations as a role without special
 * powers, then a few rights. Needs Debian's postgresql package, and installs it where root may.
 */
import { type SpawnSyncOptions, spawnSync } from 'node:child_process'
import { existsSync, globSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import postgres from 'postgres'
import { hostedBase, hostSchema } from '../backend/engine/hostSchema.ts'
import { checkMove } from './move/checkMove.ts'

const migrations = join(import.meta.dirname, '../supabase/migrations')
const isRoot = process.getuid?.() === 0

function install(...packages: string[]) {
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  const quiet: SpawnSyncOptions = { env, stdio: ['ignore', 'ignore', 'inherit'] }
  spawnSync('apt-get', ['update', '-qq'], quiet)
  spawnSync('apt-get', ['install', '-y', '-qq', ...packages], quiet)
}

/** The server's programs, and whether it can check functions that no test calls. */
function programs(): { bin: string; canCheckFunctions: boolean } {
  const found = () => globSync('/usr/lib/postgresql/*/bin').sort().at(-1)
  const version = () => found()?.split('/').at(-2)
  const hasChecker = () => existsSync(`/usr/lib/postgresql/${version()}/lib/plpgsql_check.so`)
  if (!found() && isRoot) {
    console.log('Installing PostgreSQL')
    install('postgresql')
  }
  if (found() && !hasChecker() && isRoot) install(`postgresql-${version()}-plpgsql-check`)
  const bin = found()
  if (!bin)
    throw new Error('PostgreSQL is missing. Install the package "postgresql" and try again.')
  return { bin, canCheckFunctions: hasChecker() }
}

/** PostgreSQL refuses to run as root, so root hands over to the account that the package made. */
function run(program: string, args: string[], input?: string): string {
  const [command, all] = isRoot
    ? ['runuser', ['-u', 'postgres', '--', program, ...args]]
    : [program, args]
  const { status, stdout, stderr, error } = spawnSync(command, all, {
    input,
    encoding: 'utf8',
    cwd: tmpdir(),
    // The server keeps running and would hold pipes open.
    ...(program.endsWith('pg_ctl') && { stdio: 'ignore' }),
  })
  if (status !== 0) throw new Error(stderr?.trim() || error?.message || `${program} failed`)
  return stdout
}

/** What the sign-in of a hosted project keeps, as far as the migrations and a move go by it. */
const ownSignIn = `
  alter table auth.users add confirmation_token text, add recovery_token text, add instance_id uuid;
  create table auth.identities (id uuid primary key default gen_random_uuid(), provider_id text not null, provider text not null,
    user_id uuid not null references auth.users on delete cascade, identity_data jsonb not null, created_at timestamptz, updated_at timestamptz,
    unique (provider_id, provider));
`

/** Who sees what: an owner, a viewer, someone from elsewhere and a visitor. */
const rights = `
  insert into auth.users (id, email) values ('00000000-0000-4000-8000-000000000001', 'owner@example.com');
  insert into auth.users (id, email) values
    ('00000000-0000-4000-8000-000000000002', 'viewer@example.com'),
    ('00000000-0000-4000-8000-000000000003', 'stranger@example.com');
  insert into public.workspaces (id, name, created_by) values
    ('00000000-0000-4000-8000-00000000000a', 'Acme', '00000000-0000-4000-8000-000000000001');
  insert into public.workspace_members (workspace_id, user_id, role) values
    ('00000000-0000-4000-8000-00000000000a', '00000000-0000-4000-8000-000000000002', 'viewer');

  create function pg_temp.become(p_user int) returns void language sql as $$
    select set_config('request.jwt.claims', json_build_object(
      'role', 'authenticated', 'sub', format('00000000-0000-4000-8000-00000000000%s', p_user))::text, false)
  $$;
  create function pg_temp.expect(p_what text, p_right boolean) returns void language plpgsql as $$
  begin
    if p_right is not true then raise exception 'Wrong: %', p_what; end if;
  end $$;
  create function pg_temp.refused(p_what text, p_statement text) returns void language plpgsql as $$
  begin
    execute p_statement;
    raise exception 'Wrong: % was allowed', p_what;
  exception when insufficient_privilege then
  end $$;

  select pg_temp.expect('whoever comes first looks after the system', (
    select array_agg(user_id::text) = '{00000000-0000-4000-8000-000000000001}' from public.user_roles where role = 'super_admin'));
  update public.app_settings set value = '{"enabled": false}' where key = 'registration';
  select pg_temp.refused('an account while they are switched off', $$ insert into auth.users (email) values ('late@example.com') $$);

  set role authenticated;
  select pg_temp.become(1);
  insert into public.sharewick_companies (workspace_id, name) values ('00000000-0000-4000-8000-00000000000a', 'Acme Inc.');
  insert into storage.objects (bucket_id, name, version, metadata)
    values ('inkseal-documents', '00000000-0000-4000-8000-00000000000a/plan.pdf', '1', '{}');
  select pg_temp.expect('the owner sees the company', (select count(*) = 1 from public.sharewick_companies));

  select pg_temp.become(2);
  select pg_temp.expect('a viewer sees the company', (select count(*) = 1 from public.sharewick_companies));
  select pg_temp.expect('a viewer sees no file of an agreement', (select count(*) = 0 from storage.objects));
  select pg_temp.refused('a viewer adding a company', $$
    insert into public.sharewick_companies (workspace_id, name) values ('00000000-0000-4000-8000-00000000000a', 'Mine') $$);

  select pg_temp.become(3);
  select pg_temp.expect('a stranger sees nothing', (select count(*) = 0 from public.sharewick_companies));
  select pg_temp.expect('a stranger sees no file', (select count(*) = 0 from storage.objects));
  select pg_temp.refused('a stranger storing a file', $$
    insert into storage.objects (bucket_id, name, version, metadata)
    values ('inkseal-documents', '00000000-0000-4000-8000-00000000000a/x.pdf', '1', '{}') $$);
  select pg_temp.expect('a stranger stays out of a private channel', (
    select count(*) = 0 from realtime.messages, set_config('realtime.topic', 'room-00000000-0000-4000-8000-00000000000a', false)));

  set role anon;
  select pg_temp.refused('a visitor reading companies', 'select from public.sharewick_companies');
`

const holdings = `
  insert into public.sharewick_share_classes (company_id, name) select id, 'Common' from public.sharewick_companies;
  insert into public.sharewick_shareholders (company_id, name, shares, share_class_id)
    select company_id, person, 100, id from public.sharewick_share_classes, unnest(array['Ada', 'Bo']) person;
  update public.workspace_members set role = 'owner';
`

const books = `
  insert into public.ledgra_companies (id, workspace_id, name) select id, id, 'Acme' from public.workspaces;
  insert into public.ledgra_accounts (company_id, code, name, account_type)
  select id, code, code, 'asset' from public.ledgra_companies, unnest(array['1000', '1200']) code;
  create function public.post_one(p_source uuid default null) returns uuid language sql as $$
    select app.post_entry(c.id, jsonb_build_object('date', '2026-01-31', 'source_type', 'test', 'source_id', p_source),
      jsonb_build_array(
        jsonb_build_object('account_id', app.account_by_code(c.id, '1000'), 'debit', 5),
        jsonb_build_object('account_id', app.account_by_code(c.id, '1200'), 'credit', 5)))
    from public.ledgra_companies c
  $$;
`

/** A server has many connections, unlike the embedded host: two people change the same at once. */
const twoPeople = (folder: string) => `
  create extension if not exists dblink;
  create function pg_temp.at_once(p_first text, p_second text) returns void language plpgsql as $$
  begin
    perform dblink_connect(name, 'host=${folder} dbname=postgres user=admin') from unnest(array['a', 'b']) name;
    perform dblink_exec('a', 'begin'), dblink_exec('a', p_first);
    perform dblink_send_query('b', p_second), pg_sleep(0.3);
    perform dblink_exec('a', 'commit');
    perform from dblink_get_result('b', false) as t (status text);
    perform dblink_disconnect(name) from unnest(array['a', 'b']) name;
  end $$;
`

const atOnce = `
  select pg_temp.at_once(
    $$ update public.sharewick_shareholders set shares = 200 where name = 'Ada' $$,
    $$ update public.sharewick_shareholders set shares = 200 where name = 'Bo' $$);
  do $$ begin
    if (select issued_shares from public.sharewick_share_classes) <> 400 then
      raise exception 'Wrong: a class lost count of holdings that changed at once'; end if;
  end $$;

  select pg_temp.at_once(
    $$ delete from public.workspace_members where user_id::text like '%1' $$,
    $$ delete from public.workspace_members where user_id::text like '%2' $$);
  do $$ begin
    if not exists (select from public.workspace_members) then
      raise exception 'Wrong: both owners left at once'; end if;
  end $$;

  select pg_temp.at_once('do $x$ begin perform public.post_one(); end $x$', 'do $x$ begin perform public.post_one(); end $x$');
  select pg_temp.at_once(
    format('do $x$ begin perform public.post_one(%L); end $x$', source),
    format('do $x$ begin perform public.post_one(%L); end $x$', source)
  ) from gen_random_uuid() source;
  select pg_temp.at_once('do $x$ begin perform public.post_one(); end $x$',
    $$ insert into public.ledgra_period_locks (company_id, lock_through_date) select id, '2026-01-31' from public.ledgra_companies $$);
  select pg_temp.at_once(
    $$ update public.ledgra_period_locks set is_active = false;
       insert into public.ledgra_period_locks (company_id, lock_through_date) select id, '2026-02-28' from public.ledgra_companies $$,
    'do $x$ begin perform public.post_one(); end $x$');
  do $$ begin
    if (select array_agg(entry_number order by entry_number) from public.ledgra_journal_entries)
      is distinct from '{JE-1001,JE-1002,JE-1003,JE-1004}' then
      raise exception 'Wrong: entries posted at once are numbered %',
        (select array_agg(entry_number) from public.ledgra_journal_entries); end if;
  end $$;
`

/** A form with one place left, and a contract that is about to go out. */
const lastPlaces = `
  insert into public.workspaces (id, name, created_by) values
    ('00000000-0000-4000-8000-00000000000b', 'Bell', '00000000-0000-4000-8000-000000000001');
  insert into public.inquira_forms (workspace_id, user_id, title, slug, status, settings)
    values ('00000000-0000-4000-8000-00000000000b', '00000000-0000-4000-8000-000000000001', 'Seats', 'seats', 'published', '{"mostResponses": "1"}');
  insert into public.inquira_versions (form_id, version_number, form_snapshot) select id, 1, '{}' from public.inquira_forms;
  insert into public.pactora_contracts (workspace_id, title) values ('00000000-0000-4000-8000-00000000000b', 'Lease');
`

const takenAtOnce = `
  select pg_temp.at_once(min(answer), max(answer)) from (
    select format('do $x$ begin perform public.inquira_take_answers(%L, %L, %2$L, 1, true, $j$ {"answers": {}, "respondent": "Ida"} $j$); end $x$', id, visit) as answer
    from public.inquira_versions, unnest(array['first', 'second']) visit) two;
  do $$ begin
    if (select count(*) from public.inquira_responses) <> 1 then
      raise exception 'Wrong: the last place of a form went to %', (select count(*) from public.inquira_responses); end if;
  end $$;

  select pg_temp.at_once(
    $$ update public.pactora_contracts set status = 'pending_signature' $$,
    format($$ set request.jwt.claims = '{"role": "authenticated", "sub": "00000000-0000-4000-8000-000000000001"}'; set role authenticated;
      insert into public.pactora_parties (contract_id, name) values (%L, 'Late') $$, id)) from public.pactora_contracts;
  do $$ begin
    if exists (select from public.pactora_parties) then
      raise exception 'Wrong: a party came in while its contract went out'; end if;
  end $$;
`

/** Finds faults in functions that no test calls: columns that aren't there, names with two meanings. */
const faults = `
  create extension plpgsql_check;
  -- Those in plain SQL are checked as they are made, which a migration puts off.
  do $$ declare v record; begin
    for v in select pg_get_functiondef(p.oid) as text from pg_proc p join pg_language l on l.oid = p.prolang and l.lanname = 'sql'
      where p.pronamespace in ('app'::regnamespace, 'public'::regnamespace)
    loop execute v.text; end loop;
  end $$;
  select format('%s, line %s: %s', p.oid::regprocedure, f.lineno, f.message)
  from pg_proc p join pg_language l on l.oid = p.prolang and l.lanname = 'plpgsql'
  left join lateral (select distinct tgrelid, max(tgoldtable) over (), max(tgnewtable) over ()
    from pg_trigger where tgfoid = p.oid) t (tgrelid, before, after) on true
  cross join lateral plpgsql_check_function_tb(p.oid, coalesce(t.tgrelid, 0), oldtable => t.before, newtable => t.after,
    fatal_errors => false, other_warnings => false, extra_warnings => false, performance_warnings => false) f
  where p.pronamespace in ('app'::regnamespace, 'public'::regnamespace) and f.level = 'error'
    and (p.prorettype <> 'trigger'::regtype or t.tgrelid is not null)
    -- One trigger for several tables looks at its table before it reads a column. What a statement that was put
    -- together at run time gives, and temporary tables, come later.
    and f.message !~ '^record "(new|old)" has no field|is not assigned yet$|^relation "(pg_temp|vault)\\.|^schema "net"'
    and not exists (select from pg_trigger g where g.tgfoid = p.oid
      and f.message in (format('relation "%s" does not exist', g.tgoldtable), format('relation "%s" does not exist', g.tgnewtable)))
  group by p.oid, f.lineno, f.message
  -- Nor does it read one from the rows of a statement where its table has none: a fault shows in all tables.
  having f.message !~ '^column ' or p.prorettype <> 'trigger'::regtype
    or count(distinct t.tgrelid) = (select count(distinct g.tgrelid) from pg_trigger g where g.tgfoid = p.oid)
  union all
  select format('%s: a hosted project would call it again without end, as it does after 40001', oid::regprocedure)
  from pg_proc where pronamespace in ('app'::regnamespace, 'public'::regnamespace) and prosrc ~ '40001|serialization_failure';
`

const connect = (folder: string, database: string, username: string, max: number) =>
  postgres({ host: folder, database, username, max, onnotice: () => {} })

/** Fifty people post, number and sell the last pieces at the same moment. */
async function checkCrowd(folder: string) {
  const sql = connect(folder, 'postgres', 'admin', 50)
  const company = '(select id from public.ledgra_companies)'
  const move = (
    count: number,
  ) => `select app.move_stock(${company}, 'adjustment', '{"date": "2026-05-01"}',
    jsonb_build_array(jsonb_build_object('item_id', i.id, 'warehouse_id', w.id, 'quantity_delta', ${count}, 'unit_cost', 3, 'account_id', app.account_by_code(i.company_id, '6000'))))
    from public.ledgra_items i, public.ledgra_warehouses w where i.name = 'Bolt' and w.name = 'Hall'`
  const crowd = <T>(work: () => Promise<T>) =>
    Promise.allSettled(Array.from({ length: 50 }, work)).then(
      (all) => all.filter(({ status }) => status === 'fulfilled').length,
    )
  try {
    await sql.unsafe(`update public.ledgra_period_locks set is_active = false;
      insert into public.ledgra_accounts (company_id, code, name, account_type) select id, '6000', 'Used', 'expense' from public.ledgra_companies;
      insert into public.ledgra_items (company_id, name, track_inventory, inventory_account_id, cogs_account_id)
      select c.id, 'Bolt', true, app.account_by_code(c.id, '1000'), app.account_by_code(c.id, '6000') from public.ledgra_companies c;
      insert into public.ledgra_warehouses (company_id, name) select id, 'Hall' from public.ledgra_companies;
      ${move(40)}`)
    const before = await sql.unsafe('select count(*)::int as n from public.ledgra_journal_entries')
    const drawn = new Set<string>()
    const [posted, sold] = await Promise.all([
      crowd(() => sql.unsafe('select public.post_one()')),
      crowd(() => sql.unsafe(move(-1))),
      crowd(async () => {
        const [next] = await sql.unsafe(`select app.next_number(${company}, 'invoice', 'INV')`)
        drawn.add(next!.next_number)
      }),
    ])
    const [found] = await sql.unsafe(`select
      (select count(distinct entry_number) = count(*) and max(substr(entry_number, 4)::int) - 1000 = count(*) from public.ledgra_journal_entries) as numbered,
      (select sum(base_debit) = sum(base_credit) from public.ledgra_journal_lines) as balanced,
      (select sum(quantity_on_hand)::int from public.ledgra_stock_locations) as left`)
    const outcome = { posted, sold, drawn: [...drawn].sort(), ...found }
    const right =
      posted === 50 &&
      sold === 40 &&
      drawn.size === 50 &&
      drawn.has('INV-1050') &&
      found!.numbered &&
      found!.balanced &&
      found!.left === 0
    if (!right)
      throw new Error(`Fifty at once: ${JSON.stringify(outcome)}, after ${before[0]!.n} entries`)
  } finally {
    await sql.end()
  }
}

/** Fifty people join at the same moment, and come into each of five automations. */
async function checkReaders(folder: string) {
  const sql = connect(folder, 'postgres', 'admin', 50)
  try {
    await sql.unsafe(`insert into public.heraldo_automations (workspace_id, name, status, trigger_type)
      select id, n::text, 'active', 'subscriber_added' from public.workspaces, generate_series(1, 5) n`)
    const join = (i: number) =>
      sql.unsafe(
        `select public.heraldo_add_reader(id, '{"email": "reader${i}@example.com"}') from public.workspaces`,
      )
    await Promise.all(Array.from({ length: 50 }, (_, i) => join(i)))
    await sql.unsafe('select public.heraldo_plan_automation(id) from public.heraldo_automations')
    const counted = await sql.unsafe(
      `select stats ->> 'total_entries' as count from public.heraldo_automations`,
    )
    if (counted.length !== 5 || counted.some(({ count }) => count !== '50'))
      throw new Error(`Fifty who joined at once are counted as ${JSON.stringify(counted)}`)
  } finally {
    await sql.end()
  }
}

let stop = () => {}
try {
  const { bin, canCheckFunctions } = programs()
  const folder = run('mktemp', ['-d', '-t', 'hosted-check-XXXXXX']).trim()
  const [data, log] = [join(folder, 'data'), join(folder, 'log')]
  const control = (...args: string[]) => run(join(bin, 'pg_ctl'), ['-D', data, '-l', log, ...args])
  stop = () => rmSync(folder, { recursive: true, force: true })

  run(join(bin, 'initdb'), ['-D', data, '-U', 'admin', '-A', 'trust', '-E', 'UTF8', '--no-sync'])
  try {
    control('-w', '-o', `-k ${folder} -c listen_addresses= -c fsync=off`, 'start')
  } catch {
    throw new Error(`The server does not start: ${readFileSync(log, 'utf8')}`)
  }
  stop = () => {
    control('-m', 'immediate', 'stop')
    rmSync(folder, { recursive: true, force: true })
  }
  const psql = (sql: string, user = 'postgres') =>
    run(
      join(bin, 'psql'),
      ['-h', folder, '-U', user, '-d', 'postgres', '-qAtX1', '-v', 'ON_ERROR_STOP=1'],
      sql,
    )

  // A hosted project's "postgres" owns everything without being a superuser.
  psql('create role postgres superuser login; alter database postgres owner to postgres', 'admin')
  psql((await hostedBase()) + ownSignIn)
  psql(await hostSchema(['storage', 'realtime']))
  psql(
    `alter role postgres nosuperuser createrole createdb replication bypassrls;
     grant anon, authenticated, service_role to postgres;
     grant set on parameter session_replication_role to postgres`,
    'admin',
  )
  const files = readdirSync(migrations)
    .filter((name) => name.endsWith('.sql'))
    .sort()
  for (const file of files) {
    try {
      psql(readFileSync(join(migrations, file), 'utf8'))
    } catch (error) {
      throw new Error(`${file}: ${(error as Error).message}`)
    }
  }
  const found = canCheckFunctions ? psql(faults, 'admin').trim() : ''
  if (found) throw new Error(`functions have faults:\n${found}`)
  run(join(bin, 'createdb'), ['-h', folder, '-U', 'admin', '-T', 'postgres', 'moved'])
  const moved = connect(folder, 'moved', 'postgres', 1)
  await checkMove(moved).finally(() => moved.end())
  psql(rights)
  psql(holdings)
  psql(books)
  psql(twoPeople(folder) + atOnce, 'admin')
  await checkCrowd(folder)
  await checkReaders(folder)
  psql(lastPlaces)
  psql(twoPeople(folder) + takenAtOnce, 'admin')
  const version = psql('show server_version').trim()
  console.log(`Hosted check passed: ${files.length} migrations on PostgreSQL ${version}`)
} catch (error) {
  console.error(`Hosted check failed: ${(error as Error).message}`)
  process.exitCode = 1
} finally {
  stop()
}
