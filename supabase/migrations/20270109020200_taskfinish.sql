-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.workstep_today();

create or replace function app.require_kept_list(p_list app.kept_lists, p_scope uuid) returns void
language plpgsql stable set search_path = '' as $$
declare v_is_open boolean;
begin
  execute format('select exists (select from public.%I where id = $1)', p_list.parent) into v_is_open using p_scope;
  v_is_open := v_is_open and (p_list.parent <> 'workspaces' or p_scope = any (app.my_workspaces()));
  if not v_is_open then
    raise exception 'This isn''t shared with you any more, or it no longer exists.' using errcode = '42501';
  end if;
end $$;

create or replace function public.read_kept_changes(p_list text, p_scope uuid, p_since text default null, p_writer text default '')
returns jsonb language plpgsql stable set search_path = '' as $$
begin
  perform app.require_kept_list(app.kept_list(p_list), p_scope);
  return app.changed_since(p_list, p_scope, p_since, p_writer);
end $$;

select app.offer('public.read_kept_changes(text,uuid,text,text)', 'authenticated');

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
  perform set_config('app.writer', coalesce(p_writer, ''), true);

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
  perform set_config('app.writer', '', true);
  return app.end_change(p_change_id, v_outcome);
end $$;

select app.offer('public.change_kept_rows(text,uuid,uuid,jsonb,uuid,text)', 'authenticated');

create or replace function public.workstep_report(p_workspace_id uuid, p_project_id uuid, p_days int, p_today date) returns jsonb
language sql stable set search_path = '' as $$
  with span as materialized (
    -- Each week from its Monday on, whenever clocks change, and where the last one ends.
    select weeks, first, array(select (first + 7 * i)::timestamp at time zone zone from generate_series(0, weeks) i order by i) as borders,
      (p_today - p_days + 1)::timestamp at time zone zone as since
    from (select case when p_days is null then 12 else least(greatest(ceil(p_days / 7.0)::int, 1), 520) end as weeks) w
    cross join lateral (select date_trunc('week', p_today::timestamp)::date - 7 * (weeks - 1) as first) f
    cross join app.workspace_zone(p_workspace_id) zone
  ), wanted as not materialized (
    select id from public.workstep_projects where id = p_project_id or p_project_id is null and workspace_id = p_workspace_id and status = 'active'
  ), counted as materialized (
    -- One pass over the open tasks and one over the finished ones, each along an index that has all of this, so that no
    -- task itself is read. The rest adds up what is left.
    select status, priority, assignee_id, coalesce(due_date < p_today, false) as is_late,
      width_bucket(created_at, borders) as made, null::int as finished, true as is_shown, count(*) as n, null::double precision as seconds
    from public.workstep_tasks, span
    where workspace_id = p_workspace_id and parent_task_id is null and not is_completed and deleted_at is null
      and (project_id in (select id from wanted)) is true
    group by 1, 2, 3, 4, 5
    union all
    select 'done', priority, assignee_id, false,
      width_bucket(created_at, borders), width_bucket(completed_at, borders), p_days is null or completed_at >= since, count(*), sum(date_part('epoch', completed_at - created_at))
    from public.workstep_tasks, span
    where workspace_id = p_workspace_id and parent_task_id is null and is_completed and deleted_at is null
      and completed_at >= case when p_days is null then '-infinity' else (select least(borders[1], since) from span) end
      and (project_id in (select id from wanted)) is true
    group by 2, 3, 5, 6, 7
  ), shown as (select * from counted where is_shown)
  select jsonb_build_object(
    'total', coalesce(sum(n), 0), 'completed', coalesce(sum(n) filter (where status = 'done'), 0),
    'in_progress', coalesce(sum(n) filter (where status = 'in_progress'), 0), 'overdue', coalesce(sum(n) filter (where is_late), 0),
    'avg_days', coalesce(round((sum(seconds) filter (where status = 'done') / 86400 / sum(n) filter (where status = 'done'))::numeric, 1), 0),
    'status', (select coalesce(jsonb_object_agg(status, n), '{}') from (select status, sum(n) as n from shown group by status) s),
    'priority', (select coalesce(jsonb_object_agg(priority, n), '{}') from (select priority, sum(n) as n from shown group by priority) s),
    'members', (select coalesce(jsonb_agg(m order by m.completed desc, m.in_progress desc, m.user_id), '[]') from (
      select assignee_id as user_id, coalesce(sum(n) filter (where status = 'done'), 0) as completed,
        coalesce(sum(n) filter (where status <> 'done' and not is_late), 0) as in_progress, coalesce(sum(n) filter (where is_late), 0) as overdue
      from shown where assignee_id is not null group by assignee_id) m),
    'weeks', (select jsonb_agg(jsonb_build_object('start', first + 7 * (i - 1),
        'created', (select coalesce(sum(n), 0) from counted where made = i), 'completed', (select coalesce(sum(n), 0) from counted where finished = i)) order by i)
      from span, generate_series(1, weeks) i))
  from shown
$$;

select app.offer('public.workstep_report(uuid,uuid,integer,date)', 'authenticated');

create or replace function app.workstep_plan_day(p_workspace_id uuid) returns void language sql set search_path = '' as $$
  select public.schedule_work('workstep-morning', jsonb_build_object('workspace_id', id), at, id || ' ' || extract(epoch from at)::bigint)
  from public.workspaces cross join app.workspace_zone(id) zone
  cross join lateral (select (date_trunc('day', now() at time zone zone) + interval '1 day 5 hours') at time zone zone as at) morning
  where id = p_workspace_id
$$;

create or replace function public.workstep_morning(p_workspace_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_today constant date := app.workstep_today(p_workspace_id);
begin
  if not exists (select from public.workspaces where id = p_workspace_id) then return; end if;
  perform app.workstep_end_timer(r.user_id, r.workspace_id)
  from public.workstep_timers r join public.workstep_tasks t on t.id = r.task_id
  where t.workspace_id = p_workspace_id and t.deleted_at < now() - interval '1 day';
  delete from public.workstep_tasks where workspace_id = p_workspace_id and deleted_at < now() - interval '1 day';
  delete from public.workstep_notifications where workspace_id = p_workspace_id and created_at < now() - interval '90 days';

  perform app.workstep_notify(assignee_id, p_workspace_id, 'due',
    case when today = 0 then format('%s overdue', case late when 1 then '1 task is' else late || ' tasks are' end)
      else format('%s due today', case today when 1 then '1 task is' else today || ' tasks are' end) end,
    left(titles, 300), null, null, case when today + late = 1 then only_id end)
  from (
    select t.assignee_id, count(*) filter (where t.due_date = v_today) as today, count(*) filter (where t.due_date < v_today) as late,
      string_agg(t.title, ', ' order by t.due_date desc, t.id) as titles, (array_agg(t.id))[1] as only_id
    from public.workstep_tasks t join public.workstep_projects p on p.id = t.project_id and p.status = 'active'
    where t.workspace_id = p_workspace_id and not t.is_completed and t.deleted_at is null and t.due_date <= v_today and t.assignee_id is not null
    group by t.assignee_id
  ) due;

  perform app.workstep_start_rule(a, t)
  from public.workstep_automations a join public.workstep_projects p on p.id = a.project_id and p.status = 'active'
  join public.workstep_tasks t on t.project_id = a.project_id and not t.is_completed and t.deleted_at is null
    and t.due_date = v_today + coalesce(app.workstep_days(a.trigger_config ->> 'days_before'), 1)
  where a.workspace_id = p_workspace_id and a.trigger_type = 'due_date_approaching' and a.is_active;
end $$;

select app.offer('public.workstep_morning(uuid)', 'service_role');

create or replace function public.workstep_settle_rule(p_run_id uuid, p_stood_at text, p_acts boolean, p_move jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_run public.workstep_automation_logs;
  v_rule public.workstep_automations;
  v_task public.workstep_tasks;
  v_config jsonb;
  v_error text := p_move ->> 'error';
begin
  select * into v_run from public.workstep_automation_logs where id = p_run_id and status = 'active' and coalesce(step, '') = p_stood_at for update;
  if v_run.id is null then return; end if;
  select * into v_rule from public.workstep_automations where id = v_run.automation_id;
  v_config := v_rule.action_config;
  select * into v_task from public.workstep_tasks where id = v_run.task_id and deleted_at is null;
  perform set_config('app.round', v_run.round::text, true);
  -- A rule may be called like a colleague.
  perform set_config('app.actor', format('Rule “%s”', v_rule.name), true);
  if p_acts then
    begin
      if v_task.id is null then raise exception 'The task is no longer there.'; end if;
      case v_rule.action_type
        when 'set_status' then
          update public.workstep_tasks set status = coalesce(v_config ->> 'status', status) where id = v_task.id;
        when 'set_priority' then
          update public.workstep_tasks set priority = coalesce(v_config ->> 'priority', priority) where id = v_task.id;
        when 'set_assignee' then
          if nullif(v_config ->> 'assignee_id', '') is null then raise exception 'The rule doesn’t say who gets the task.'; end if;
          update public.workstep_tasks set assignee_id = (v_config ->> 'assignee_id')::uuid where id = v_task.id;
        when 'move_to_section' then
          if not exists (select from public.workstep_sections where id::text = v_config ->> 'section_id' and project_id = v_task.project_id) then
            raise exception 'The rule’s section is no longer there.';
          end if;
          update public.workstep_tasks set section_id = (v_config ->> 'section_id')::uuid, position = coalesce((
            select max(position) + 1000 from public.workstep_tasks
            where coalesce(parent_task_id, section_id, project_id)::text = v_config ->> 'section_id'), 1000)
          where id = v_task.id and section_id::text is distinct from v_config ->> 'section_id';
        when 'add_label' then
          insert into public.workstep_task_labels (task_id, label_id, workspace_id)
          select v_task.id, id, workspace_id from public.workstep_labels where id::text = v_config ->> 'label_id' and workspace_id = v_task.workspace_id
          on conflict do nothing;
        when 'add_comment' then
          insert into public.workstep_comments (workspace_id, task_id, user_id, rule_name, content)
          values (v_task.workspace_id, v_task.id, null, v_rule.name, v_config ->> 'content');
        when 'mark_complete' then
          if v_config ->> 'target' = 'parent' then
            update public.workstep_tasks t set status = 'done' where id = v_task.parent_task_id and not is_completed and not exists (
              select from public.workstep_tasks s where s.parent_task_id = t.id and not s.is_completed and s.deleted_at is null);
          else
            update public.workstep_tasks set status = 'done' where id = v_task.id and not is_completed;
          end if;
        when 'set_due_date' then
          update public.workstep_tasks set due_date = app.workstep_today(workspace_id) + coalesce(app.workstep_days(v_config ->> 'days'), 0)
          where id = v_task.id;
      end case;
    exception when others then
      v_error := sqlerrm;
    end;
  end if;
  perform set_config('app.round', '', true);
  perform set_config('app.actor', '', true);

  update public.workstep_automation_logs set
    step = p_move ->> 'next', message = v_error, executed_at = now(), due_at = coalesce((p_move ->> 'due_at')::timestamptz, now()),
    status = case when v_error is not null then 'failed' when p_move ->> 'next' is null then 'completed' else status end
  where id = p_run_id;
  if v_error is not null and not exists (
    select from public.workstep_notifications where user_id = v_rule.created_by and type = 'failed' and not is_read and title = format('“%s” failed', v_rule.name))
  then
    perform app.workstep_notify(v_rule.created_by, v_rule.workspace_id, 'failed', format('“%s” failed', v_rule.name), v_error, v_rule.project_id, null, v_task.id);
  end if;
end $$;

select app.offer('public.workstep_settle_rule(uuid,text,boolean,jsonb)', 'service_role');

create or replace function app.workstep_follow_new_task() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if new.label_ids <> '{}' then
    insert into public.workstep_task_labels (task_id, label_id, workspace_id)
    select new.id, id, new.workspace_id from public.workstep_labels where id = any (new.label_ids) and workspace_id = new.workspace_id
    on conflict do nothing;
  end if;
  if app.workstep_is_quiet() then return null; end if;
  if new.parent_task_id is null then
    perform app.workstep_log(new.workspace_id, new.project_id, new.id, 'task_created', null, null, new.title, new.title);
  end if;
  perform app.workstep_tell(new, 'task.created');
  perform app.workstep_start_rules(new, 'task_created');
  return null;
end $$;

create or replace function app.workstep_follow_task() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_old constant jsonb := to_jsonb(old);
  v_new constant jsonb := to_jsonb(new);
  v_changed text[];
  v_field text;
  v_is_done constant boolean := new.is_completed and not old.is_completed;
  -- Whether somebody goes on writing in the description, which is saved at each pause.
  v_goes_on boolean;
begin
  if (new.deleted_at is null) <> (old.deleted_at is null) then
    update public.workstep_tasks set deleted_at = new.deleted_at
    where parent_task_id = new.id and deleted_at is not distinct from old.deleted_at;
    if new.deleted_at is not null and new.parent_task_id is null then
      perform app.workstep_log(new.workspace_id, new.project_id, new.id, 'task_deleted', null, null, new.title, new.title);
    end if;
    if new.deleted_at is not null then perform app.workstep_tell(new, 'task.deleted'); end if;
    return null;
  end if;

  v_changed := array(
    select f from unnest('{title,status,priority,assignee_id,section_id,due_date,start_date,estimated_hours,is_completed,description}'::text[]) f
    where v_old -> f is distinct from v_new -> f);
  if v_changed = '{}' then return null; end if;
  v_goes_on := 'description' = any (v_changed) and exists (
    select from public.workstep_task_history where task_id = new.id and field = 'description'
      and changed_by = auth.uid() and changed_at > now() - interval '10 minutes');
  insert into public.workstep_task_history (workspace_id, task_id, field, old_value, new_value, changed_by)
  select new.workspace_id, new.id, f, left(v_old ->> f, 500), left(v_new ->> f, 500), auth.uid() from unnest(v_changed) f
  where f <> 'description' or not v_goes_on;
  if app.workstep_is_quiet() then return null; end if;

  foreach v_field in array v_changed loop
    continue when v_field = 'is_completed' or v_field = 'status' and v_is_done or v_field = 'description' and v_goes_on;
    perform app.workstep_log(new.workspace_id, new.project_id, new.id,
      case v_field when 'status' then 'status_changed' when 'priority' then 'priority_changed' when 'assignee_id' then 'assignee_changed' else 'task_updated' end,
      case v_field when 'assignee_id' then 'assignee' else v_field end,
      case v_field when 'assignee_id' then coalesce(app.workstep_name_of(old.assignee_id), 'Unassigned') when 'description' then null
        when 'section_id' then (select name from public.workstep_sections where id = old.section_id) else v_old ->> v_field end,
      case v_field when 'assignee_id' then coalesce(app.workstep_name_of(new.assignee_id), 'Unassigned') when 'description' then null
        when 'section_id' then (select name from public.workstep_sections where id = new.section_id) else v_new ->> v_field end, new.title);
  end loop;
  if v_is_done then
    perform app.workstep_log(new.workspace_id, new.project_id, new.id, 'task_completed', null, null, new.title, new.title);
  end if;

  perform app.workstep_tell(new, 'task.updated', jsonb_build_object('changed', to_jsonb(v_changed)));
  if v_is_done then perform app.workstep_tell(new, 'task.completed'); end if;
  if new.status <> old.status then
    perform app.workstep_tell(new, 'status.changed', jsonb_build_object('from', old.status));
    perform app.workstep_start_rules(new, 'status_changed', old.status, new.status);
  end if;
  if v_is_done then perform app.workstep_start_rules(new, 'task_completed'); end if;
  if new.priority <> old.priority then perform app.workstep_start_rules(new, 'priority_changed', old.priority, new.priority); end if;
  if new.assignee_id is distinct from old.assignee_id then
    perform app.workstep_start_rules(new, 'assignee_changed', old.assignee_id::text, new.assignee_id::text);
  end if;
  if new.section_id is distinct from old.section_id and new.section_id is not null then
    perform app.workstep_start_rules(new, 'task_moved_to_section', old.section_id::text, new.section_id::text);
  end if;
  return null;
end $$;

create or replace function app.workstep_notify_of(
  p_user_id uuid, p_workspace_id uuid, p_project_id uuid, p_type text, p_one text, p_many text, p_ids uuid[], p_titles text[]
) returns void language sql security definer set search_path = '' as $$
  select app.workstep_notify(p_user_id, p_workspace_id, p_type, case n when 1 then p_one else n || ' ' || p_many end,
    left(array_to_string(p_titles, ', '), 1000), p_project_id, auth.uid(), case n when 1 then p_ids[1] end)
  from cardinality(p_ids) n
$$;

create or replace function app.workstep_tell_people() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if app.workstep_is_quiet() then return null; end if;
  if tg_op = 'INSERT' then
    perform app.workstep_notify_of(assignee_id, workspace_id, project_id, 'assigned', 'A task is yours now', 'tasks are yours now',
      array_agg(id order by position, id), array_agg(title order by position, id))
    from changed where assignee_id is not null group by assignee_id, workspace_id, project_id;
    return null;
  end if;
  -- Never joined with what was there before: a plan that was made for one task would take long for a thousand.
  perform app.workstep_notify_of(assignee_id, workspace_id, project_id, 'assigned', 'A task is yours now', 'tasks are yours now',
    array_agg(id order by position, id), array_agg(title order by position, id))
  from changed
  where deleted_at is null and assignee_id is not null
    and (id, assignee_id) not in (select id, assignee_id from former where assignee_id is not null)
  group by assignee_id, workspace_id, project_id;
  perform app.workstep_notify_of(w.user_id, c.workspace_id, project_id, 'watched', 'A task that you watch ' || one, 'tasks that you watch ' || many,
    array_agg(c.id order by position, c.id), array_agg(title order by position, c.id))
  from (
    select *, status = 'done' as is_done, (id, status) not in (select id, status from former) as is_moved from changed
    where deleted_at is null and id in (select id from former where deleted_at is null)
      and (id, status, coalesce(due_date, 'infinity')) not in (select id, status, coalesce(due_date, 'infinity') from former)
  ) c
  join public.workstep_task_watchers w on w.task_id = c.id
  cross join lateral (
    select case when not is_moved then 'has another due date' when is_done then 'is done' else 'moved on' end as one,
      case when not is_moved then 'have another due date' when is_done then 'are done' else 'moved on' end as many) said
  group by w.user_id, c.workspace_id, project_id, one, many;
  return null;
end $$;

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
  perform set_config('app.today', coalesce(p_change #>> '{along,today}', ''), true);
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

create or replace function app.workstep_today(p_workspace_id uuid) returns date language sql stable set search_path = '' as $$
  select case when abs(said.day - shared.day) <= 2 then said.day else shared.day end
  from (select (now() at time zone app.workspace_zone(p_workspace_id))::date as day) shared,
    (select (app.read_moment(nullif(current_setting('app.today', true), '')) at time zone 'UTC')::date as day) said
$$;

create or replace function app.workstep_repeat(p_task public.workstep_tasks, p_before public.workstep_tasks) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  v_today constant date := app.workstep_today(p_task.workspace_id);
  v_from constant date := coalesce(p_task.due_date, v_today);
  v_next constant date := app.workstep_next_date(p_task.recurrence_rule, v_from, v_today);
  v_rule jsonb := p_task.recurrence_rule;
  -- Dragged to "Done", it goes on where it came from.
  v_section uuid := p_before.section_id;
  v_id uuid;
begin
  if v_next is null or v_next > '2999-12-31' then return false; end if;
  -- From the 31st on, a short month would shorten all that follow.
  if v_rule ->> 'frequency' in ('monthly', 'quarterly', 'yearly') and extract(day from v_from) > 28 and not v_rule ? 'day_of_month' then
    v_rule := v_rule || jsonb_build_object('day_of_month', extract(day from v_from)::int);
  end if;
  if exists (select from public.workstep_sections where id = v_section and status = 'done') then
    select id into v_section from public.workstep_sections
    where project_id = p_task.project_id and status is distinct from 'done' order by position, id limit 1;
  end if;
  insert into public.workstep_tasks (workspace_id, project_id, section_id, parent_task_id, title, description, priority, due_date, start_date,
    assignee_id, estimated_hours, position, is_recurring, recurrence_rule, field_values, label_ids, created_by)
  values (p_task.workspace_id, p_task.project_id, v_section, p_task.parent_task_id, p_task.title, p_task.description, p_task.priority, v_next,
    v_next - (v_from - p_task.start_date), p_task.assignee_id, p_task.estimated_hours,
    coalesce((select max(position) from public.workstep_tasks
      where coalesce(parent_task_id, section_id, project_id) = coalesce(p_task.parent_task_id, v_section, p_task.project_id)), 0) + 1000,
    true, v_rule, p_task.field_values, p_task.label_ids, p_before.created_by)
  returning id into v_id;
  insert into public.workstep_tasks (workspace_id, project_id, section_id, parent_task_id, title, description, priority,
    assignee_id, estimated_hours, position, field_values, label_ids, created_by)
  select workspace_id, project_id, v_section, v_id, title, description, priority, assignee_id, estimated_hours, position, field_values, label_ids, created_by
  from public.workstep_tasks where parent_task_id = p_task.id and deleted_at is null;
  insert into public.workstep_task_watchers (workspace_id, task_id, user_id)
  select workspace_id, v_id, user_id from public.workstep_task_watchers where task_id = p_task.id;
  return true;
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger tell_of_new after insert on public.workstep_tasks referencing new table as changed
  for each statement execute function app.workstep_tell_people();
create trigger tell_of_changed after update on public.workstep_tasks referencing old table as former new table as changed
  for each statement execute function app.workstep_tell_people();
