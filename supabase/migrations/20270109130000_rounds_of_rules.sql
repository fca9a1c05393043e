-- A rule's log tells nothing of records that its author may not read, and what is taken back sets off no rules.

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.change_kept_rows(
  p_list text, p_scope uuid, p_change_id uuid, p_change jsonb, p_author uuid, p_writer text default ''
) returns jsonb language plpgsql set search_path = '' as $$
declare
  v_list constant app.kept_lists := app.kept_list(p_list);
  v_outcome jsonb := app.begin_change(p_change_id, p_author);
  v_table constant text := format('public.%I', p_list);
  v_names constant text[] := array(
    select attname::text from pg_attribute
    where attrelid = v_table::regclass and attnum > 0 and not attisdropped and attname not in ('id', v_list.scope));
  v record;
  v_settled jsonb;
  v_count bigint;
begin
  if v_outcome is not null then return v_outcome; end if;
  perform app.require_kept_list(v_list, p_scope);
  perform set_config('app.writer', coalesce(p_writer, ''), true), set_config('app.is_undo', coalesce(p_change ->> 'is_undo', ''), true);

  -- Rows with the same columns are written together.
  for v in
    select columns, jsonb_agg(row) as rows from jsonb_array_elements(coalesce(p_change -> 'added', '[]')) row
    cross join lateral (select coalesce(string_agg(', ' || quote_ident(name), ''), '') as columns from unnest(v_names) name where row ? name) c
    group by columns
  loop
    execute format('insert into %1$s (id, %2$I%3$s) select id, $1%3$s from jsonb_populate_recordset(null::%1$s, $2) on conflict (id) do nothing',
      v_table, v_list.scope, v.columns) using p_scope, v.rows;
  end loop;

  select coalesce(jsonb_agg(to_jsonb(s)), '[]') into v_settled from app.settle_kept_rows(v_list, p_scope, v_names, p_change) s;
  select jsonb_build_object(
    'disputed', coalesce(jsonb_object_agg(s.id, s.disputed) filter (where s.disputed <> '{}' and not s.is_removed), '{}'),
    'gone', coalesce(jsonb_agg(s.id) filter (where s.is_gone and not s.is_removed), '[]'),
    'stayed', coalesce(jsonb_agg(s.id) filter (where s.disputed <> '{}' and s.is_removed), '[]')
  ) into v_outcome
  from jsonb_to_recordset(v_settled) s (id uuid, is_removed boolean, is_gone boolean, disputed jsonb);

  for v in
    select is_removed, columns, jsonb_agg(jsonb_build_object('id', s.id, 'fields', s.fields)) as rows, count(*)
    from jsonb_to_recordset(v_settled) s (id uuid, is_removed boolean, is_gone boolean, fields jsonb, disputed jsonb)
    cross join lateral (select string_agg(quote_ident(name), ', ') as columns from unnest(v_names) name where s.fields ? name) c
    where not is_gone and (columns is not null or is_removed and disputed is null)
    group by is_removed, columns
  loop
    if v.is_removed then
      execute format('delete from %s t using jsonb_to_recordset($1) s (id uuid) where t.id = s.id and t.%I = $2', v_table, v_list.scope)
      using v.rows, p_scope;
    else
      execute format('update %1$s t set (%2$s) = (select %2$s from jsonb_populate_record(null::%1$s, s.fields))
        from jsonb_to_recordset($1) s (id uuid, fields jsonb) where t.id = s.id and t.%3$I = $2', v_table, v.columns, v_list.scope)
      using v.rows, p_scope;
    end if;
    get diagnostics v_count = row_count;
    if v_count < v.count then raise exception 'You may not change this.' using errcode = '42501'; end if;
  end loop;
  perform set_config('app.writer', '', true), set_config('app.is_undo', '', true);
  return app.end_change(p_change_id, v_outcome);
end $$;

select app.offer('public.change_kept_rows(text,uuid,uuid,jsonb,uuid,text)', 'authenticated');

create or replace function app.rule_round() returns int language sql stable set search_path = '' as $$
  select case when coalesce(before, 0) < 5 and coalesce(current_setting('app.is_undo', true), '') <> 'true' then coalesce(before + 1, 0) end
  from (select nullif(current_setting('app.round', true), '')::int as before) r
$$;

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
      -- Somebody else answers for the rule by now, but not for what it was when this began.
      update public.rule_runs set status = 'ended', error = 'Whoever wrote the rule has left.' where id = v_run.id;
    else
      update public.rules set is_active = false,
        problem = 'Whoever wrote this rule has left. Look at it and switch it on: it then acts in your name.' where id = v_rule.id;
      perform app.tell_of_rule(v_rule.id);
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

create or replace function public.workstep_change_tasks(
  p_project_id uuid, p_change_id uuid, p_change jsonb, p_author uuid, p_writer text default ''
) returns jsonb language plpgsql set search_path = '' as $$
declare
  v_outcome jsonb := app.begin_change(p_change_id, p_author);
  v_changed jsonb := coalesce(p_change -> 'changed', '{}');
  v_before jsonb := coalesce(p_change -> 'before', '{}');
  v_places constant jsonb := coalesce(p_change #> '{along,places}', '{}');
  v_task public.workstep_tasks;
  v_list uuid;
  v record;
begin
  if v_outcome is not null then return v_outcome; end if;
  if p_change #> '{along,is_import}' = 'true' and v_changed = '{}' then perform set_config('app.is_quiet', 'on', true); end if;
  perform set_config('app.today', coalesce(p_change #>> '{along,today}', ''), true), set_config('app.is_undo', coalesce(p_change ->> 'is_undo', ''), true);
  -- In one order for everyone, or two people would wait for each other.
  perform from public.workstep_tasks
  where project_id = p_project_id and id = any (array(select key::uuid from jsonb_object_keys(v_changed) key)) order by id for update;

  for v in
    select c.key::uuid as id, c.value as fields, n from jsonb_each(v_changed) c
    left join lateral (select (v_places #>> array[c.key, 'n'])::int as n) p on true
    where c.value ? 'position' order by n nulls first, c.key
  loop
    select * into v_task from public.workstep_tasks where id = v.id and project_id = p_project_id;
    continue when v_task.id is null;
    v_list := coalesce(v_task.parent_task_id,
      case when v.fields ? 'section_id' then (v.fields ->> 'section_id')::uuid else v_task.section_id end, p_project_id);
    update public.workstep_tasks set
      section_id = case when v.fields ? 'section_id' then (v.fields ->> 'section_id')::uuid else section_id end,
      position = app.workstep_room(v.id, p_project_id, v_list, (v.fields ->> 'position')::double precision,
        app.as_id(v_places #>> array[v.id::text, 'above']), app.as_id(v_places #>> array[v.id::text, 'below']))
    where id = v.id;
    v_changed := jsonb_set(v_changed, array[v.id::text], v.fields - 'position' - 'section_id');
    -- Or its own move would look like somebody else's.
    if v_before ? v.id::text then
      v_before := jsonb_set(v_before, array[v.id::text], (v_before -> v.id::text) - 'position' - 'section_id');
    end if;
  end loop;

  for v in
    select c.key::uuid as id, f.key as field, f.value from jsonb_each(v_changed) c, jsonb_each(c.value) f
    where f.key like 'label.%' or f.key like 'field.%'
  loop
    continue when not exists (select from public.workstep_tasks where id = v.id and project_id = p_project_id);
    if v.field like 'field.%' then
      update public.workstep_tasks set field_values = jsonb_strip_nulls(field_values || jsonb_build_object(substr(v.field, 7), v.value)) where id = v.id;
    elsif v.value = 'true' then
      insert into public.workstep_task_labels (task_id, label_id, workspace_id)
      select t.id, l.id, l.workspace_id from public.workstep_tasks t join public.workstep_labels l using (workspace_id)
      where t.id = v.id and l.id::text = substr(v.field, 7)
      on conflict do nothing;
    else
      delete from public.workstep_task_labels where task_id = v.id and label_id::text = substr(v.field, 7);
    end if;
  end loop;

  v_outcome := public.change_kept_rows('workstep_tasks', p_project_id, null, p_change || jsonb_build_object('changed', v_changed, 'before', v_before), p_author, p_writer);
  perform set_config('app.is_quiet', '', true);
  perform set_config('app.today', '', true);
  return app.end_change(p_change_id, v_outcome);
end $$;

select app.offer('public.workstep_change_tasks(uuid,uuid,jsonb,uuid,text)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

-- Until the first step is done, nobody has looked whether its author may know of the record.
drop policy read on public.rule_runs;
create policy read on public.rule_runs for select to authenticated
  using ((step is not null or status <> 'active') and rule_id in (select id from public.rules));
