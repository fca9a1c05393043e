-- Tasks: what was finished on a day stays so, and taking a step back brings back what stood there.

-- What stands in a task again when its last tick, or its reopening, is taken back.
alter table public.workstep_tasks add column returns_to jsonb not null default '{}' check (jsonb_typeof(returns_to) = 'object');
alter table public.workstep_sprints add column ended_with jsonb check (jsonb_typeof(ended_with) = 'object');
alter table public.workstep_sections add check (status in ('todo', 'in_progress', 'in_review', 'blocked', 'done'));

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.workstep_repeat(workstep_tasks,workstep_tasks);

drop function workstep_begin_project(uuid,jsonb,text[],jsonb);

create or replace function public.workstep_my_tasks() returns setof jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v_me constant uuid := auth.uid();
  -- It may still be yesterday where the reader is.
  v_day constant date := (now() at time zone 'UTC')::date - 1;
  -- Not joined: only so are the tasks read in the order of their index, and no more of them than are listed.
  v_projects constant uuid[] := array(
    select id from public.workstep_projects where status = 'active' and workspace_id = any (app.my_workspaces()));
begin
  return query with open as not materialized (
    select t.id, t.due_date, t.assignee_id, t.created_by from public.workstep_tasks t
    where t.project_id = any (v_projects) and not t.is_completed and t.deleted_at is null
  ), finished as not materialized (
    select t.id, t.completed_at, t.assignee_id, t.created_by from public.workstep_tasks t
    where t.project_id = any (v_projects) and t.is_completed and t.deleted_at is null
      -- Of what a file brought, nobody may know the day.
      and t.completed_at is not null
  ), listed as (
    (select o.id from open o where o.assignee_id = v_me and o.due_date >= v_day order by o.due_date, o.id limit 250)
    union (select o.id from open o where o.created_by = v_me and o.due_date >= v_day order by o.due_date, o.id limit 250)
    union (select o.id from open o where o.assignee_id = v_me and o.due_date < v_day order by o.due_date desc, o.id desc limit 100)
    union (select o.id from open o where o.created_by = v_me and o.due_date < v_day order by o.due_date desc, o.id desc limit 100)
    union (select o.id from open o where o.assignee_id = v_me and o.due_date is null order by o.id limit 100)
    union (select o.id from open o where o.created_by = v_me and o.due_date is null order by o.id limit 100)
    union (select f.id from finished f where f.assignee_id = v_me order by f.completed_at desc, f.id limit 50)
    union (select f.id from finished f where f.created_by = v_me order by f.completed_at desc, f.id limit 50)
  )
  select jsonb_strip_nulls(jsonb_build_object('id', t.id, 'project_id', t.project_id, 'title', t.title, 'status', t.status, 'priority', t.priority,
    'is_completed', t.is_completed, 'completed_at', t.completed_at, 'due_date', t.due_date, 'is_recurring', t.is_recurring,
    'is_for_others', nullif(t.assignee_id <> v_me, false), 'project_name', p.name, 'project_icon', p.icon, 'parent_title', u.title))
  from listed l join public.workstep_tasks t on t.id = l.id join public.workstep_projects p on p.id = t.project_id
  left join public.workstep_tasks u on u.id = t.parent_task_id
  order by t.is_completed, case when not t.is_completed then t.due_date end, t.completed_at desc, t.id;
end $$;

select app.offer('public.workstep_my_tasks()', 'authenticated');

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
      width_bucket(created_at, borders) as made, null::int as finished, true as is_shown, count(*) as n, null::bigint as timed, null::double precision as seconds
    from public.workstep_tasks, span
    where workspace_id = p_workspace_id and parent_task_id is null and not is_completed and deleted_at is null
      and (project_id in (select id from wanted)) is true
    group by 1, 2, 3, 4, 5
    union all
    select 'done', priority, assignee_id, false,
      width_bucket(created_at, borders), width_bucket(completed_at, borders), p_days is null or completed_at >= since, count(*),
      -- What was finished before it came here took nobody knows how long.
      count(*) filter (where completed_at >= created_at), sum(date_part('epoch', completed_at - created_at)) filter (where completed_at >= created_at)
    from public.workstep_tasks, span
    where workspace_id = p_workspace_id and parent_task_id is null and is_completed and deleted_at is null
      and (completed_at >= case when p_days is null then '-infinity' else (select least(borders[1], since) from span) end
        or p_days is null and completed_at is null)
      and (project_id in (select id from wanted)) is true
    group by 2, 3, 5, 6, 7
  ), shown as (select * from counted where is_shown)
  select jsonb_build_object(
    'total', coalesce(sum(n), 0), 'completed', coalesce(sum(n) filter (where status = 'done'), 0),
    'in_progress', coalesce(sum(n) filter (where status = 'in_progress'), 0), 'overdue', coalesce(sum(n) filter (where is_late), 0),
    'avg_days', coalesce(round((sum(seconds) filter (where status = 'done') / 86400 / nullif(sum(timed), 0))::numeric, 1), 0),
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

create or replace function app.workstep_complete_section() returns trigger language plpgsql set search_path = '' as $$
begin
  if tg_op = 'INSERT' then new.status := coalesce(new.status, app.workstep_status_named(new.name)); end if;
  new.position := greatest(least(new.position, 1e14), -1e14);
  return new;
end $$;

create or replace function app.workstep_end_sprint() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if new.status <> 'completed' then new.ended_with := null;
  elsif old.status = 'completed' then new.ended_with := old.ended_with;
  else
    new.ended_with := (
      select jsonb_build_object('total', count(*), 'completed', count(*) filter (where is_completed),
        'left', coalesce(jsonb_agg(jsonb_build_object('id', id, 'title', title) order by position, id) filter (where not is_completed), '[]'))
      from public.workstep_tasks where sprint_id = new.id and parent_task_id is null and deleted_at is null);
  end if;
  return new;
end $$;

create or replace function public.workstep_begin_project(
  p_workspace_id uuid, p_project jsonb, p_sections text[] default null, p_tasks jsonb default '[]', p_statuses text[] default null
) returns public.workstep_projects language plpgsql set search_path = '' as $$
declare v_project public.workstep_projects;
begin
  perform app.workstep_require(p_workspace_id, 'editor');
  if cardinality(p_sections) > 200 or jsonb_array_length(app.list(p_tasks)) > 10000 then
    raise exception 'A project begins with 200 sections and 10,000 tasks at most.' using errcode = 'PT422';
  end if;
  perform set_config('app.is_quiet', 'on', true);
  insert into public.workstep_projects (workspace_id, name, description, icon, color)
  values (p_workspace_id, p_project ->> 'name', p_project ->> 'description',
    coalesce(nullif(p_project ->> 'icon', ''), '📋'), coalesce(nullif(p_project ->> 'color', ''), '#d946ef'))
  returning * into v_project;
  insert into public.workstep_sections (workspace_id, project_id, name, position, status)
  select p_workspace_id, v_project.id, name, n - 1, nullif(p_statuses[n], '')
  from unnest(coalesce(p_sections, '{"To Do","In Progress",Done}')) with ordinality s (name, n);
  insert into public.workstep_tasks (workspace_id, project_id, section_id, title, priority, position)
  select p_workspace_id, v_project.id, s.id, t ->> 'title', coalesce(nullif(t ->> 'priority', ''), 'none'), n * 1000
  from jsonb_array_elements(app.list(p_tasks)) with ordinality e (t, n)
  left join (
    select distinct on (name) id, name from public.workstep_sections where project_id = v_project.id order by name, position) s on s.name = t ->> 'section';
  perform set_config('app.is_quiet', '', true);
  return v_project;
end $$;

select app.offer('public.workstep_begin_project(uuid,jsonb,text[],jsonb,text[])', 'authenticated');

create or replace function app.workstep_complete_task() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_is_new constant boolean := tg_op = 'INSERT';
  v_was_done constant boolean := not v_is_new and old.is_completed;
  -- Ticked again at once, or by an undo, it was never open.
  v_is_taken_back boolean;
  v_section text;
  v_next uuid;
begin
  if v_is_new then
    new.returns_to := '{}';
    select workspace_id into new.workspace_id from public.workstep_projects where id = new.project_id;
    if new.workspace_id is null then raise exception 'This project is no longer there.' using errcode = 'PT404'; end if;
    new.actual_hours := null;
  elsif new.project_id <> old.project_id or new.id <> old.id then
    raise exception 'This task stays in its project.' using errcode = '42501';
  elsif pg_trigger_depth() = 1 then
    new.label_ids := old.label_ids;
    new.actual_hours := old.actual_hours;
    new.returns_to := old.returns_to;
  end if;
  if v_is_new and new.label_ids <> '{}' then
    new.label_ids := array(
      select id from public.workstep_labels where id = any (new.label_ids) and workspace_id = new.workspace_id order by id);
  end if;
  -- As it is searched for. A longer one fits into no index.
  new.title_key := left(lower(new.title), 600);
  -- Beyond this, numbers soon have no room below them. Those that stand at the end are parted by the next move.
  new.position := greatest(least(new.position, 1e14), -1e14);
  if new.parent_task_id is not null and (v_is_new or new.parent_task_id is distinct from old.parent_task_id) then
    -- Locked, or two that are put below each other at the same moment would both vanish from every view.
    perform from public.workstep_tasks
    where id = new.parent_task_id and project_id = new.project_id and parent_task_id is null and id <> new.id for share;
    if not found then raise exception 'A subtask belongs to a task of the same project.' using errcode = 'PT422'; end if;
    if not v_is_new and exists (select from public.workstep_tasks where parent_task_id = new.id and deleted_at is null) then
      raise exception 'This task has subtasks of its own, so it can’t become one.' using errcode = 'PT422';
    end if;
  end if;
  if new.assignee_id is not null and (v_is_new or new.assignee_id is distinct from old.assignee_id) and not exists (
    select from public.workspace_members where workspace_id = new.workspace_id and user_id = new.assignee_id and role <> 'guest')
  then
    if not v_is_new then raise exception 'This person isn’t in the workspace.' using errcode = 'PT422'; end if;
    -- Whoever has left gets no copy and no next one of their tasks, but these are made.
    new.assignee_id := null;
  end if;
  -- What was ended or deleted meanwhile lets go of the task.
  if new.section_id is not null and (v_is_new or new.section_id is distinct from old.section_id) then
    new.section_id := (select id from public.workstep_sections where id = new.section_id and project_id = new.project_id);
  end if;
  if new.sprint_id is not null and (v_is_new or new.sprint_id is distinct from old.sprint_id) then
    new.sprint_id := (select id from public.workstep_sprints where id = new.sprint_id and project_id = new.project_id);
  end if;
  if new.milestone_id is not null and (v_is_new or new.milestone_id is distinct from old.milestone_id) then
    new.milestone_id := (select id from public.workstep_milestones where id = new.milestone_id and project_id = new.project_id);
  end if;

  if v_is_new then
    if new.is_completed then new.status := 'done'; end if;
    if new.status = 'todo' and new.section_id is not null and new.parent_task_id is null then
      select status into v_section from public.workstep_sections where id = new.section_id and project_id = new.project_id;
      new.status := coalesce(v_section, new.status);
    end if;
  elsif new.status <> old.status then
    null;
  elsif new.is_completed <> old.is_completed then
    new.status := case when new.is_completed then 'done'
      when old.status = 'done' then coalesce(old.returns_to ->> 'status', 'todo') else old.status end;
  elsif new.section_id is distinct from old.section_id and new.parent_task_id is null then
    select status into v_section from public.workstep_sections where id = new.section_id and project_id = new.project_id;
    new.status := coalesce(v_section, new.status);
  end if;
  new.is_completed := new.status = 'done';
  if not new.is_completed then
    if v_was_done then new.returns_to := jsonb_build_object('completed_at', old.completed_at, 'reopened_at', now()); end if;
    new.completed_at := null;
  elsif v_was_done then
    new.completed_at := old.completed_at;
  elsif v_is_new then
    -- A file knows when that was, or nobody does.
    new.completed_at := case when not app.is_quiet() or new.completed_at > now() then now() else new.completed_at end;
  else
    v_is_taken_back := old.returns_to ? 'completed_at' and (current_setting('app.is_undo', true) = 'true'
      or (old.returns_to ->> 'reopened_at')::timestamptz > now() - interval '10 minutes');
    new.completed_at := case when v_is_taken_back then (old.returns_to ->> 'completed_at')::timestamptz else now() end;
    new.returns_to := jsonb_build_object('status', old.status);
  end if;

  if new.recurrence_rule is null or jsonb_typeof(new.recurrence_rule) = 'null' then
    new.recurrence_rule := null;
    new.is_recurring := false;
  elsif not new.is_recurring then
    new.recurrence_rule := null;
  end if;
  -- The rule moves along to the next task. So reopening this one doubles nothing: the rule comes back while the next
  -- one is as it was made, which then goes (app.workstep_follow_task).
  if new.is_completed and not v_was_done and new.is_recurring and not v_is_new and new.deleted_at is null then
    v_next := app.workstep_repeat(new, old);
    if v_next is not null then
      new.returns_to := new.returns_to || jsonb_build_object('rule', new.recurrence_rule, 'next', v_next);
      new.is_recurring := false;
      new.recurrence_rule := null;
    end if;
  elsif v_was_done and not new.is_completed and not new.is_recurring and app.workstep_is_untouched((old.returns_to ->> 'next')::uuid) then
    new.is_recurring := true;
    new.recurrence_rule := old.returns_to -> 'rule';
  end if;
  return new;
end $$;

create or replace function app.workstep_follow_task() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_old constant jsonb := to_jsonb(old);
  v_new constant jsonb := to_jsonb(new);
  v_changed text[];
  v_is_done constant boolean := new.is_completed and not old.is_completed;
begin
  if (new.deleted_at is null) <> (old.deleted_at is null) then
    update public.workstep_tasks set deleted_at = new.deleted_at
    where parent_task_id = new.id and deleted_at is not distinct from old.deleted_at;
    if new.deleted_at is not null then perform app.workstep_tell(new, 'task.deleted'); end if;
    return null;
  end if;

  -- Reopened with its rule, it needs no next one.
  if old.is_completed and not new.is_completed and new.is_recurring and not old.is_recurring then
    update public.workstep_tasks set deleted_at = now() where id = (old.returns_to ->> 'next')::uuid and deleted_at is null;
  end if;

  v_changed := array(
    select f from unnest('{title,status,priority,assignee_id,section_id,due_date,start_date,estimated_hours,is_completed,description}'::text[]) f
    where v_old -> f is distinct from v_new -> f);
  if v_changed = '{}' or app.is_quiet() then return null; end if;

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
    -- Its section may have been deleted while this waited.
    v_list := coalesce(v_task.parent_task_id, (select id from public.workstep_sections
      where project_id = p_project_id and id = case when v.fields ? 'section_id' then (v.fields ->> 'section_id')::uuid else v_task.section_id end), p_project_id);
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

create or replace function app.workstep_is_untouched(p_id uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from public.workstep_tasks where id = p_id and deleted_at is null and updated_at = created_at)
    and not exists (select from public.workstep_tasks where parent_task_id = p_id and (updated_at <> created_at or created_at <> (
      select created_at from public.workstep_tasks where id = p_id)))
    and not exists (select from public.workstep_comments where task_id = p_id)
    and not exists (select from public.workstep_attachments where task_id = p_id)
    and not exists (select from public.workstep_time_entries where task_id = p_id)
    and not exists (select from public.workstep_timers where task_id = p_id)
$$;

create or replace function app.workstep_repeat(p_task public.workstep_tasks, p_before public.workstep_tasks) returns uuid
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
  if v_next is null or v_next > '2999-12-31' then return null; end if;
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
  -- Each step keeps its distance from the day of the whole.
  insert into public.workstep_tasks (workspace_id, project_id, section_id, parent_task_id, title, description, priority,
    assignee_id, estimated_hours, position, field_values, label_ids, created_by, start_date, due_date)
  select workspace_id, project_id, v_section, v_id, title, description, priority, assignee_id, estimated_hours, position, field_values, label_ids, created_by,
    least(start_date + (v_next - v_from), '2999-12-31'), least(due_date + (v_next - v_from), '2999-12-31')
  from public.workstep_tasks where parent_task_id = p_task.id and deleted_at is null;
  insert into public.workstep_task_watchers (workspace_id, task_id, user_id)
  select workspace_id, v_id, user_id from public.workstep_task_watchers where task_id = p_task.id;
  return v_id;
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger ended before update on public.workstep_sprints for each row execute function app.workstep_end_sprint();

-- Tasks that went into a section after it was deleted.
select set_config('app.is_quiet', 'on', true);
update public.workstep_tasks t set section_id = null
where section_id is not null and not exists (select from public.workstep_sections where id = t.section_id and project_id = t.project_id);
select set_config('app.is_quiet', '', true);
