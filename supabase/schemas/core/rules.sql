-- What apps do by themselves: when something happens to a record, if it meets some conditions, then these steps. The
-- page's side is src/core/rules/, the way through the steps supabase/functions/_shared/rules/runRule.ts.

-- Gives an app rules about the records of a table or view, which has an id. p_act is the app's function that does one
-- action to a record: (its id, the action, its settings, what is known of the event). It is called in the name of
-- whoever wrote the rule, so row rules refuse what they may not do by hand; a function that acts as its owner asks
-- for their rights itself. A second kind of record has rules of its own: 'examora/candidates'.
-- p_place is where in the app they are listed, p_writers the role from which people may write them. With p_scope, a column
-- of the records, a rule may be for one project or mailbox alone. Nobody but its author sees a personal one.
create or replace function app.open_rules(
  p_app text, p_table regclass, p_act text, p_place text, p_writers text default 'editor', p_scope text default null,
  p_is_personal boolean default false
) returns void language plpgsql set search_path = '' as $$
begin
  perform format('%s(uuid,text,jsonb,jsonb)', p_act)::regprocedure;
  insert into app.rule_kinds (app, record_table, act, place, writers, scope, is_personal)
  values (p_app, p_table::text, p_act, p_place, p_writers, p_scope, p_is_personal);
end $$;

-- Where the caller may write rules.
create or replace function app.my_rule_places() returns table (workspace_id uuid, app text)
language sql stable security definer set search_path = '' as $$
  select m.workspace_id, k.app from public.workspace_members m cross join app.rule_kinds k
  where m.user_id = auth.uid() and app.role_rank(m.role) >= app.role_rank(k.writers)
$$;

create or replace function app.personal_rules() returns text[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(app), '{}') from app.rule_kinds where is_personal
$$;

-- All conditions of some steps, those of their branches too.
create or replace function app.step_conditions(p_steps jsonb) returns jsonb language sql immutable set search_path = '' as $$
  select coalesce(jsonb_agg(c), '[]') from jsonb_path_query(p_steps, 'lax $.**.conditions[*]') c
$$;

-- Whoever writes a rule, or changes what it does, answers for it: from then on it acts with their rights.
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

-- A rule that is switched off or deleted ends what it began. Given the table of its runs, and the column that names it.
create or replace function app.end_rule_runs() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  execute format('update %s set status = ''ended'' where %I::text = $1 and status = ''active''',
    coalesce(tg_argv[0], 'public.rule_runs'), coalesce(tg_argv[1], 'rule_id')) using old.id::text;
  return coalesce(new, old);
end $$;

-- Whether what happened is what a rule waits for. It may ask for one value or several, and "null" asks that there was
-- none; what it leaves open may be anything.
create or replace function app.fits_event(p_settings jsonb, p_details jsonb) returns boolean language sql immutable set search_path = '' as $$
  select coalesce(bool_and(case jsonb_typeof(value)
    when 'null' then p_details ->> key is null
    when 'array' then value = '[]' or value ? coalesce(p_details ->> key, '')
    else value #>> '{}' in ('', coalesce(p_details ->> key, '')) end), true)
  from jsonb_each(p_settings)
$$;

-- What follows from one act of a person, whatever number of rules it passes through. Each rule acts once on a record in
-- it, so two that move it to and fro come to rest.
create or replace function app.rule_chain() returns uuid language plpgsql set search_path = '' as $$
declare v_chain uuid := nullif(current_setting('app.rule_chain', true), '');
begin
  if v_chain is null then
    v_chain := gen_random_uuid();
    perform set_config('app.rule_chain', v_chain::text, true);
  end if;
  return v_chain;
end $$;

-- What is written from here on follows from a rule's run, until this is called without one.
create or replace function app.follow_rule(p_chain_id uuid default null, p_round int default null, p_name text default null) returns void
language plpgsql set search_path = '' as $$
begin
  perform set_config('app.rule_chain', coalesce(p_chain_id::text, ''), true), set_config('app.round', coalesce(p_round::text, ''), true),
    -- A rule may be called like a colleague.
    set_config('app.actor', case when p_name is null then '' else format('Rule “%s”', p_name) end, true);
end $$;

-- How many rules came before what happens now, or null where none shall follow: once these are enough, since those that make
-- new records could go on for ever, and where somebody takes something back.
create or replace function app.rule_round() returns int language sql stable set search_path = '' as $$
  select case when coalesce(before, 0) < 5 and coalesce(current_setting('app.is_undo', true), '') <> 'true' then coalesce(before + 1, 0) end
  from (select nullif(current_setting('app.round', true), '')::int as before) r
$$;

-- Has a workspace's rules act on a record to which something happened, each where its conditions hold at this moment.
-- Imports, samples and what is undone set off nothing: they run with app.is_quiet set to "on".
create or replace function app.start_rules(p_app text, p_workspace_id uuid, p_record jsonb, p_event text, p_details jsonb default '{}') returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.rules;
  v_kind app.rule_kinds;
  v_holds boolean;
  v_id uuid;
  v_record_id constant uuid := p_record ->> 'id';
  v_details constant jsonb := coalesce(p_details, '{}');
  v_round constant int := app.rule_round();
begin
  if v_round is null or app.is_quiet() then return; end if;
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

-- For an app's daily work: has rules act on the records of which a day is as many days ahead as the rule says
-- ("days_before"), or as many ago ("days_after"). Each day after p_since is looked at once, today included.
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

-- "{{title}}" in the words of a rule: what the record, or the event, has under that name.
create or replace function app.filled(p_text text, p_values jsonb) returns text language sql stable set search_path = '' as $$
  select coalesce(string_agg(part || case when name is null then '' else left(app.json_words(p_values -> name[1]), 500) end, '' order by n), '')
  from regexp_split_to_table(p_text, '\{\{\s*[\w.]+\s*\}\}') with ordinality s (part, n)
  left join regexp_matches(p_text, '\{\{\s*([\w.]+)\s*\}\}', 'g') with ordinality m (name, n) using (n)
$$;

-- Tells whoever answers for a rule why it stopped: its author, or who runs the workspace once they have left.
create or replace function app.tell_of_rule(p_rule_id uuid) returns void language plpgsql security definer set search_path = '' as $$
begin
  insert into public.notices (user_id, workspace_id, app, event, title, message, severity, place, record_table, record_ids)
  select app.first_here(r.workspace_id, r.written_by), r.workspace_id, split_part(r.app, '/', 1), 'rule_stopped',
    format('“%s” stopped', r.name), left(r.problem, 1000), 'warning', k.place, 'rules', array[r.id]
  from public.rules r join app.rule_kinds k on k.app = r.app where r.id = p_rule_id;
end $$;

-- Nobody's rights are left for a rule to act with, until somebody here answers for it.
create or replace function app.stop_rule_of_former(p_rule_id uuid) returns void language plpgsql security definer set search_path = '' as $$
begin
  update public.rules set is_active = false,
    problem = 'Whoever wrote this rule has left. Look at it and switch it on: it then acts in your name.' where id = p_rule_id;
  perform app.tell_of_rule(p_rule_id);
end $$;

-- Ends a run that the backend has given up: while it is active, its rule does nothing more for the record.
create or replace function app.fail_rule_run(p_run_id uuid, p_reason text) returns void language plpgsql security definer set search_path = '' as $$
declare v_rule_id uuid;
begin
  update public.rule_runs set status = 'failed', error = p_reason where id = p_run_id and status = 'active' returning rule_id into v_rule_id;
  if v_rule_id is null then return; end if;
  update public.rules set problem = p_reason where id = v_rule_id;
  perform app.tell_of_rule(v_rule_id);
end $$;

-- Changes a record as a rule's action, and says so where its author may not.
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

-- From here on, to the end of the transaction or the next call, everything is done by this person, with the rights they
-- have now. For functions that only the server calls; without a person the server is itself again.
create or replace function app.act_as(p_user_id uuid) returns void language plpgsql set search_path = '' as $$
begin
  perform set_config('request.jwt.claims', case when p_user_id is null then '{"role": "service_role"}' else
    jsonb_build_object('sub', p_user_id, 'role', 'authenticated')::text end, true);
  perform set_config('role', case when p_user_id is null then 'service_role' else 'authenticated' end, true);
end $$;

-- Whether the record of a run meets these conditions, as the rule's author sees it.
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

-- Does what a step says in its author's name, and writes down what became of it and where the run stands, together.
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
  -- The rule first, as whoever switches it off has it first and then its runs.
  select * into v_rule from public.rules where id = (select rule_id from public.rule_runs where id = p_run_id) for no key update;
  select * into v_run from public.rule_runs where id = p_run_id and status = 'active' and coalesce(step, '') = p_stood_at for update;
  if v_run.id is null then return; end if;
  select * into strict v_kind from app.rule_kinds where app = v_rule.app;
  if not exists (
    select from public.workspace_members where workspace_id = v_run.workspace_id and user_id = v_run.author_id and role <> 'guest')
  then
    if v_rule.written_by is distinct from v_run.author_id then
      -- Somebody else answers for the rule, but not for what was begun in another's name.
      update public.rule_runs set status = 'ended', error = 'Whoever this was done for has left.' where id = v_run.id;
    else
      perform app.stop_rule_of_former(v_rule.id);
    end if;
    return;
  end if;

  perform app.act_as(v_run.author_id);
  execute format('select exists (select from %s where id = $1)', v_kind.record_table) into v_is_here using v_run.record_id;
  if v_is_here and v_error is null and p_act ? 'action' then
    begin
      perform app.follow_rule(v_run.chain_id, v_run.round, v_rule.name);
      execute format('select %s($1, $2, $3, $4)', v_kind.act)
      using v_run.record_id, p_act ->> 'action', coalesce(p_act -> 'settings', '{}'), v_run.details;
    exception
      when sqlstate 'PT429' then
        -- Too many letters for now: this step is done later.
        p_move := jsonb_build_object('next', p_act ->> 'id', 'state', 'paused');
        v_status := 'active';
        v_due := now() + interval '1 hour';
      when others then v_error := sqlerrm;
    end;
    perform app.follow_rule();
  end if;
  perform app.act_as(null);
  if not v_is_here then
    -- Deleted meanwhile, or never for its author's eyes. Then nothing of it may stay: that it met the conditions tells what it holds.
    update public.rule_runs set status = 'ended' where id = v_run.id and step is not null;
    delete from public.rule_runs where id = v_run.id and step is null;
    return;
  end if;
  if v_error is not null and p_move ->> 'state' <> 'retrying' then v_status := 'failed'; end if;

  update public.rule_runs set step = p_move ->> 'next', woken = case p_move ->> 'state' when 'paused' then 'time' end,
    tries = case p_move ->> 'state' when 'retrying' then tries + 1 else 0 end, due_at = v_due, error = v_error, status = v_status
  where id = v_run.id and status = 'active';
  update public.rules set run_count = run_count + (v_run.step is null)::int, last_run_at = now(),
    problem = case v_status when 'failed' then v_error when 'completed' then null else problem end
  where id = v_rule.id;
  if v_status = 'active' and v_due > now() then
    perform public.schedule_work('rule', jsonb_build_object('run_id', v_run.id, 'lane', v_run.record_id), v_due);
  elsif v_status = 'failed' and v_rule.problem is distinct from v_error then
    perform app.tell_of_rule(v_rule.id);
  end if;
  delete from public.rule_runs where rule_id = v_rule.id and created_at < now() - interval '90 days' and status <> 'active';
end $$;
select app.offer('public.settle_rule_run(uuid,text,jsonb,jsonb)', 'service_role');

-- For steps that people begin for records of their choice, such as a series of letters. The caller sees to who may; a record
-- that is on its way through them already goes on where it is. All is done in the name of whoever begins them, not of whoever wrote
-- them. Answers with how many began.
create or replace function app.begin_rule(p_rule_id uuid, p_record_ids uuid[]) returns int
language plpgsql security definer set search_path = '' as $$
declare v_count int;
begin
  if not exists (select from public.rules where id = p_rule_id and is_active) then
    raise exception 'Switch it on first.' using errcode = 'PT422';
  end if;
  with begun as (
    insert into public.rule_runs (workspace_id, rule_id, record_id, steps, author_id, chain_id, round)
    select r.workspace_id, r.id, record, r.steps, auth.uid(), app.rule_chain(), 1
    from public.rules r cross join (select distinct unnest(p_record_ids) as record) chosen
    where r.id = p_rule_id
      and not exists (select from public.rule_runs where rule_id = r.id and record_id = record and status = 'active')
    on conflict (chain_id, rule_id, record_id) do nothing
    returning id, record_id
  )
  select count(public.schedule_work('rule', jsonb_build_object('run_id', id, 'lane', record_id))) into v_count from begun;
  return v_count;
end $$;
