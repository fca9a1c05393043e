-- Rules of any app: when something happens to a record, if it meets some conditions, then these steps.
create table app.rule_kinds (
  app text primary key,
  record_table text not null,
  act text not null,
  place text not null,
  writers text not null,
  scope text,
  is_personal boolean not null
);
grant select on app.rule_kinds to service_role;

create table public.rules (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  app text not null references app.rule_kinds (app),
  -- The project, mailbox or form it is for; none where it is for all.
  scope_id uuid,
  name text not null check (length(trim(name)) between 1 and 300),
  description text not null default '' check (length(description) <= 2000),
  event text not null,
  -- What it asks of the event: {"to": "expired"}, {"days_before": 30}.
  event_settings jsonb not null default '{}' check (jsonb_typeof(event_settings) = 'object'),
  -- Conditions on the record, as app.filter_sql reads them.
  filter jsonb not null default '{}' check (jsonb_typeof(filter) = 'object'),
  -- As src/lib/rules/ruleSteps.ts describes them.
  steps jsonb not null default '[]' check (jsonb_typeof(steps) = 'array'),
  is_active boolean not null default false,
  position int not null default 0,
  run_count int not null default 0,
  last_run_at timestamptz,
  -- Why it stopped when it ran last.
  problem text,
  written_by uuid references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.rules (workspace_id, app, event);
create index on public.rules (written_by);

create table public.rule_runs (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  rule_id uuid not null references public.rules (id) on delete cascade,
  record_id uuid not null,
  -- The rule as it was when this began: a change holds for what happens later.
  steps jsonb not null,
  details jsonb not null default '{}',
  author_id uuid references auth.users (id) on delete set null,
  status text not null default 'active' check (status in ('active', 'completed', 'failed', 'ended')),
  step text,
  tries int not null default 0,
  woken text,
  due_at timestamptz not null default now(),
  error text,
  chain_id uuid not null,
  round int not null default 0,
  created_at timestamptz not null default now(),
  unique (chain_id, rule_id, record_id)
);
create index on public.rule_runs (rule_id, created_at desc);
create index on public.rule_runs (workspace_id);
create index on public.rule_runs (author_id);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.happened(
  p_record anyelement, p_event text, p_people uuid[] default '{}', p_details jsonb default '{}'
) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_records constant jsonb[] := app.records_in(p_record);
  v_workspace_id constant uuid := v_records[1] ->> 'workspace_id';
  v_actor constant text := nullif(current_setting('app.actor', true), '');
  v_actor_id constant uuid := case when v_actor is null then auth.uid() end;
  v_details constant jsonb := coalesce(p_details, '{}') - '{notice,notices,place,severity}'::text[];
  v_kind app.histories;
  v_present uuid[];
begin
  -- An update that left these columns as they were.
  if v_records = '{}' or v_details -> 'changes' = '{}' then return; end if;
  v_kind := app.history_kind(pg_typeof(p_record)::text);

  execute format('select array(select id from public.%I where id = any ($1))', v_kind.record_table)
  into v_present using array(select (r ->> 'id')::uuid from unnest(v_records) r);
  insert into public.history
    (workspace_id, app, scope_id, record_table, record_id, record_title, event, actor_id, actor_name, details, is_gone)
  select v_workspace_id, split_part(v_kind.app, '/', 1), (r ->> v_kind.scope_column)::uuid, v_kind.record_table, (r ->> 'id')::uuid,
    left(r ->> v_kind.title_column, 500), p_event, v_actor_id,
    coalesce(v_actor, case when v_actor_id is not null then app.person_label(v_actor_id) end), v_details,
    (r ->> 'id')::uuid not in (select unnest(v_present))
  from unnest(v_records) with ordinality e (r, n) order by n;
  if app.is_quiet() then return; end if;

  perform app.add_notices(v_kind, v_records, p_event, p_people, p_details);
  if v_kind.tells is not null then
    perform app.tell_webhooks_of_each(split_part(v_kind.app, '/', 1), v_workspace_id, v_kind.called || '.' || p_event, array(
      select v_details || jsonb_build_object(v_kind.called, (
        select jsonb_object_agg(name, r -> name) from unnest(array['id', v_kind.title_column] || v_kind.tells) name))
      from unnest(v_records) r));
  end if;
  perform app.start_rules(v_kind.app, v_workspace_id, r, p_event, v_details) from unnest(v_records) r;
end $$;

create or replace function app.open_rules(
  p_app text, p_table regclass, p_act text, p_place text, p_writers text default 'editor', p_scope text default null,
  p_is_personal boolean default false
) returns void language plpgsql set search_path = '' as $$
begin
  perform format('%s(uuid,text,jsonb,jsonb)', p_act)::regprocedure;
  insert into app.rule_kinds (app, record_table, act, place, writers, scope, is_personal)
  values (p_app, p_table::text, p_act, p_place, p_writers, p_scope, p_is_personal);
end $$;

create or replace function app.my_rule_places() returns table (workspace_id uuid, app text)
language sql stable security definer set search_path = '' as $$
  select m.workspace_id, k.app from public.workspace_members m cross join app.rule_kinds k
  where m.user_id = auth.uid() and app.role_rank(m.role) >= app.role_rank(k.writers)
$$;

create or replace function app.personal_rules() returns text[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(app), '{}') from app.rule_kinds where is_personal
$$;

create or replace function app.step_conditions(p_steps jsonb) returns jsonb language sql immutable set search_path = '' as $$
  select coalesce(jsonb_agg(c), '[]') from jsonb_path_query(p_steps, 'lax $.**.conditions[*]') c
$$;

create or replace function app.sign_rule() returns trigger language plpgsql set search_path = '' as $$
declare
  v_conditions constant jsonb := app.step_conditions(jsonb_build_array(new.filter, new.steps));
  v_former public.rules;
begin
  if tg_op = 'UPDATE' then
    v_former := old;
    new.app := old.app;
  end if;
  new.run_count := coalesce(v_former.run_count, 0);
  new.last_run_at := v_former.last_run_at;
  new.written_by := v_former.written_by;
  new.problem := v_former.problem;
  if (new.event, new.event_settings, new.filter, new.steps, new.scope_id)
    is distinct from (v_former.event, v_former.event_settings, v_former.filter, v_former.steps, v_former.scope_id)
    or new.is_active and v_former.is_active is distinct from true
  then
    new.written_by := auth.uid();
    new.problem := null;
  end if;
  if not app.knows_conditions(v_conditions) then
    raise exception 'A condition compares in a way that is not known here.' using errcode = 'PT422';
  elsif jsonb_array_length(v_conditions) > 100 or pg_column_size(new.steps) > 100000 or pg_column_size(new.filter) > 20000 then
    raise exception 'This rule is too long. Make two of it.' using errcode = 'PT422';
  elsif tg_op = 'INSERT' and (select count(*) from public.rules where workspace_id = new.workspace_id and app = new.app) >= 500 then
    -- Each of them is looked at whenever something happens.
    raise exception 'There are 500 rules already. Delete one that is no longer needed.' using errcode = 'PT422';
  end if;
  return new;
end $$;

create or replace function app.end_rule_runs() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.rule_runs set status = 'ended' where rule_id = new.id and status = 'active';
  return null;
end $$;

create or replace function app.fits_event(p_settings jsonb, p_details jsonb) returns boolean language sql immutable set search_path = '' as $$
  select coalesce(bool_and(case jsonb_typeof(value)
    when 'null' then p_details ->> key is null
    when 'array' then value = '[]' or value ? coalesce(p_details ->> key, '')
    else value #>> '{}' in ('', coalesce(p_details ->> key, '')) end), true)
  from jsonb_each(p_settings)
$$;

create or replace function app.rule_chain() returns uuid language plpgsql set search_path = '' as $$
declare v_chain uuid := nullif(current_setting('app.rule_chain', true), '');
begin
  if v_chain is null then
    v_chain := gen_random_uuid();
    perform set_config('app.rule_chain', v_chain::text, true);
  end if;
  return v_chain;
end $$;

create or replace function app.start_rules(p_app text, p_workspace_id uuid, p_record jsonb, p_event text, p_details jsonb default '{}') returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.rules;
  v_kind app.rule_kinds;
  v_holds boolean;
  v_id uuid;
  v_record_id constant uuid := p_record ->> 'id';
  v_details constant jsonb := coalesce(p_details, '{}');
  -- Rules that make new records could otherwise go on for ever.
  v_round constant int := coalesce(nullif(current_setting('app.round', true), '')::int + 1, 0);
begin
  if v_round > 5 or coalesce(current_setting('app.is_quiet', true), '') = 'on' then return; end if;
  for v in
    select * from public.rules
    where workspace_id = p_workspace_id and app = p_app and event = p_event and is_active order by position, created_at, id
  loop
    if v_kind.app is null then select * into v_kind from app.rule_kinds where app = p_app; end if;
    continue when v.scope_id is not null and v.scope_id::text is distinct from p_record ->> v_kind.scope;
    continue when not app.fits_event(v.event_settings, v_details) or not app.knows_conditions(app.step_conditions(v.filter));
    begin
      execute format('select exists (select from %s r where id = $1 and %s)', v_kind.record_table,
        app.filter_sql(v_kind.record_table::regclass, v.filter)) into v_holds using v_record_id;
    exception when others then
      -- A rule's fault must not keep people from their work.
      raise warning 'The conditions of the rule % can''t be asked: %', v.id, sqlerrm;
      v_holds := false;
    end;
    continue when not v_holds;
    insert into public.rule_runs (workspace_id, rule_id, record_id, steps, details, author_id, chain_id, round)
    values (p_workspace_id, v.id, v_record_id, v.steps, v_details, v.written_by, app.rule_chain(), v_round)
    on conflict (chain_id, rule_id, record_id) do nothing returning id into v_id;
    if v_id is not null then
      perform public.schedule_work('rule', jsonb_build_object('run_id', v_id, 'lane', v_record_id));
    end if;
    v_id := null;
  end loop;
end $$;

create or replace function app.start_day_rules(
  p_app text, p_workspace_id uuid, p_event text, p_column text, p_since date, p_today date
) returns void language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_record jsonb;
  v_table constant text := (select record_table from app.rule_kinds where app = p_app);
begin
  for v in
    select distinct key, value #>> '{}' as days, (value #>> '{}')::int * case key when 'days_before' then 1 else -1 end as ahead
    from public.rules, jsonb_each(event_settings)
    where workspace_id = p_workspace_id and app = p_app and event = p_event and is_active
      and key in ('days_before', 'days_after') and value #>> '{}' ~ '^\d{1,4}$'
  loop
    for v_record in execute format('select to_jsonb(r) from %s r where workspace_id = $1 and %I::date between $2 and $3', v_table, p_column)
      using p_workspace_id, greatest(p_since, p_today - 31) + 1 + v.ahead, p_today + v.ahead
    loop
      perform app.start_rules(p_app, p_workspace_id, v_record, p_event, jsonb_build_object(v.key, v.days));
    end loop;
  end loop;
end $$;

create or replace function app.filled(p_text text, p_values jsonb) returns text language sql stable set search_path = '' as $$
  select coalesce(string_agg(part || case when name is null then '' else left(app.json_words(p_values -> name), 500) end, '' order by n), '')
  from (
    select n, part, (select m[1] from regexp_matches(p_text, '\{\{\s*([\w.]+)\s*\}\}', 'g') with ordinality x (m, at) where at = n) as name
    from regexp_split_to_table(p_text, '\{\{\s*[\w.]+\s*\}\}') with ordinality s (part, n)
  ) parts
$$;

create or replace function app.tell_of_rule(p_rule_id uuid) returns void language plpgsql security definer set search_path = '' as $$
begin
  insert into public.notices (user_id, workspace_id, app, event, title, message, severity, place, record_table, record_ids)
  select app.first_here(r.workspace_id, r.written_by), r.workspace_id, split_part(r.app, '/', 1), 'rule_stopped',
    format('“%s” stopped', r.name), left(r.problem, 1000), 'warning', k.place, 'rules', array[r.id]
  from public.rules r join app.rule_kinds k on k.app = r.app where r.id = p_rule_id;
end $$;

create or replace function app.change_by_rule(p_table regclass, p_id uuid, p_values jsonb) returns void
language plpgsql set search_path = '' as $$
declare
  v_found int;
  v_columns constant text := (select string_agg(quote_ident(key), ', ') from jsonb_object_keys(p_values) key);
begin
  execute format('update %1$s t set (%2$s) = row(%3$s) from jsonb_populate_record(null::%1$s, $2) v where t.id = $1', p_table, v_columns,
    (select string_agg('v.' || quote_ident(key), ', ') from jsonb_object_keys(p_values) key)) using p_id, p_values;
  get diagnostics v_found = row_count;
  if v_found = 0 then raise exception 'Whoever wrote this rule may not change this.' using errcode = '42501'; end if;
end $$;

create or replace function app.act_as(p_user_id uuid) returns void language plpgsql set search_path = '' as $$
begin
  perform set_config('request.jwt.claims', case when p_user_id is null then '{"role": "service_role"}' else
    jsonb_build_object('sub', p_user_id, 'role', 'authenticated')::text end, true);
  perform set_config('role', case when p_user_id is null then 'service_role' else 'authenticated' end, true);
end $$;

create or replace function public.ask_rule_run(p_run_id uuid, p_filter jsonb) returns boolean
language plpgsql set search_path = '' as $$
declare
  v record;
  v_holds boolean;
begin
  select r.author_id, r.record_id, k.record_table into strict v
  from public.rule_runs r join public.rules on rules.id = r.rule_id join app.rule_kinds k on k.app = rules.app where r.id = p_run_id;
  if v.author_id is null or not app.knows_conditions(app.step_conditions(p_filter)) then return false; end if;
  perform app.act_as(v.author_id);
  execute format('select exists (select from %s r where id = $1 and %s)', v.record_table, app.filter_sql(v.record_table::regclass, p_filter))
  into v_holds using v.record_id;
  perform app.act_as(null);
  return v_holds;
end $$;

select app.offer('public.ask_rule_run(uuid,jsonb)', 'service_role');

create or replace function public.settle_rule_run(p_run_id uuid, p_stood_at text, p_act jsonb, p_move jsonb) returns void
language plpgsql set search_path = '' as $$
declare
  v_run public.rule_runs;
  v_rule public.rules;
  v_kind app.rule_kinds;
  v_status text := case when p_move ->> 'next' is null then 'completed' else 'active' end;
  v_error text := p_move ->> 'error';
  v_due timestamptz := coalesce((p_move ->> 'due_at')::timestamptz, now());
  v_is_here boolean;
begin
  select * into v_run from public.rule_runs where id = p_run_id and status = 'active' and coalesce(step, '') = p_stood_at for update;
  if v_run.id is null then return; end if;
  select * into strict v_rule from public.rules where id = v_run.rule_id;
  select * into strict v_kind from app.rule_kinds where app = v_rule.app;
  if not exists (
    select from public.workspace_members where workspace_id = v_run.workspace_id and user_id = v_run.author_id and role <> 'guest')
  then
    update public.rules set is_active = false,
      problem = 'Whoever wrote this rule has left. Look at it and switch it on: it then acts in your name.' where id = v_rule.id;
    perform app.tell_of_rule(v_rule.id);
    return;
  end if;

  if v_error is null and p_act ? 'action' then
    begin
      perform set_config('app.rule_chain', v_run.chain_id::text, true), set_config('app.round', v_run.round::text, true),
        -- A rule may be called like a colleague.
        set_config('app.actor', format('Rule “%s”', v_rule.name), true);
      perform app.act_as(v_run.author_id);
      execute format('select exists (select from %s where id = $1)', v_kind.record_table) into v_is_here using v_run.record_id;
      if v_is_here then
        execute format('select %s($1, $2, $3, $4)', v_kind.act)
        using v_run.record_id, p_act ->> 'action', coalesce(p_act -> 'settings', '{}'), v_run.details;
      else
        -- Deleted meanwhile, or never for this author's eyes.
        v_status := 'ended';
      end if;
    exception
      when sqlstate 'PT429' then
        -- Too many letters for now: this step is done later.
        p_move := jsonb_build_object('next', p_act ->> 'id', 'state', 'paused');
        v_status := 'active';
        v_due := now() + interval '1 hour';
      when others then v_error := sqlerrm;
    end;
    perform app.act_as(null);
    perform set_config('app.rule_chain', '', true), set_config('app.round', '', true), set_config('app.actor', '', true);
  end if;
  if v_error is not null and p_move ->> 'state' <> 'retrying' then v_status := 'failed'; end if;

  update public.rule_runs set step = p_move ->> 'next', woken = case p_move ->> 'state' when 'paused' then 'time' end,
    tries = case p_move ->> 'state' when 'retrying' then tries + 1 else 0 end, due_at = v_due, error = v_error, status = v_status
  where id = v_run.id and status = 'active';
  update public.rules set run_count = run_count + (v_run.step is null)::int, last_run_at = now(),
    problem = case when v_status = 'failed' then v_error when v_status = 'completed' then null else problem end
  where id = v_rule.id and v_status <> 'ended';
  if v_status = 'active' and v_due > now() then
    perform public.schedule_work('rule', jsonb_build_object('run_id', v_run.id, 'lane', v_run.record_id), v_due);
  elsif v_status = 'failed' and v_rule.problem is distinct from v_error then
    perform app.tell_of_rule(v_rule.id);
  end if;
  delete from public.rule_runs where rule_id = v_rule.id and created_at < now() - interval '90 days' and status <> 'active';
end $$;

select app.offer('public.settle_rule_run(uuid,text,jsonb,jsonb)', 'service_role');
set check_function_bodies = on;
-- End of the functions.

select app.lock_table('public.rules'), app.lock_table('public.rule_runs');
select app.keep_in_workspace('public.rules'), app.touches('public.rules');
create policy read on public.rules for select to authenticated using (workspace_id = any ((select app.my_workspaces())::uuid[]));
create policy add on public.rules for insert to authenticated
  with check ((workspace_id, app) in (select p.workspace_id, p.app from app.my_rule_places() p));
create policy change on public.rules for update to authenticated
  using ((workspace_id, app) in (select p.workspace_id, p.app from app.my_rule_places() p));
create policy remove on public.rules for delete to authenticated
  using ((workspace_id, app) in (select p.workspace_id, p.app from app.my_rule_places() p));
-- A person's own mailbox is nobody else's business.
create policy personal on public.rules as restrictive to authenticated
  using (written_by = (select auth.uid()) or app <> all ((select app.personal_rules())::text[]));
-- Only the server writes what rules did.
revoke insert, update, delete on public.rule_runs from authenticated;
create policy read on public.rule_runs for select to authenticated using (rule_id in (select id from public.rules));

create trigger sign_rule before insert or update on public.rules for each row
  when (current_user in ('anon', 'authenticated')) execute function app.sign_rule();
create trigger end_runs after update of is_active on public.rules for each row
  when (old.is_active and not new.is_active) execute function app.end_rule_runs();

-- Beside the policy of notices that lets everybody read their own alone.
create policy rules on public.notices to authenticated using (record_table = 'rules');
