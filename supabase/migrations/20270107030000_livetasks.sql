-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function workstep_read_tasks(uuid,uuid[],integer);

create or replace function public.workstep_my_tasks() returns setof jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v_me constant uuid := auth.uid();
  -- Not joined: only so are the tasks read in the order of their index, and no more of them than are listed.
  v_projects constant uuid[] := array(
    select id from public.workstep_projects where status = 'active' and workspace_id = any (app.my_workspaces()));
begin
  return query with own as (
    (select t.id, t.due_date, false as is_done, null::timestamptz as done_at from public.workstep_tasks t
      where t.assignee_id = v_me and t.project_id = any (v_projects) and not t.is_completed and t.deleted_at is null order by t.due_date, t.id limit 1000)
    union
    (select t.id, t.due_date, false, null from public.workstep_tasks t
      where t.created_by = v_me and t.project_id = any (v_projects) and not t.is_completed and t.deleted_at is null order by t.due_date, t.id limit 1000)
    union
    (select t.id, t.due_date, true, t.completed_at from public.workstep_tasks t
      where t.assignee_id = v_me and t.project_id = any (v_projects) and t.is_completed and t.deleted_at is null order by t.completed_at desc, t.id limit 50)
    union
    (select t.id, t.due_date, true, t.completed_at from public.workstep_tasks t
      where t.created_by = v_me and t.project_id = any (v_projects) and t.is_completed and t.deleted_at is null order by t.completed_at desc, t.id limit 50)
  ), listed as (select * from own order by is_done, due_date, done_at desc, id limit 1100)
  select jsonb_strip_nulls(jsonb_build_object('id', t.id, 'project_id', t.project_id, 'title', t.title, 'status', t.status, 'priority', t.priority,
    'is_completed', t.is_completed, 'completed_at', t.completed_at, 'due_date', t.due_date, 'is_recurring', t.is_recurring,
    'project_name', p.name, 'project_icon', p.icon, 'parent_title', u.title))
  from listed l join public.workstep_tasks t on t.id = l.id join public.workstep_projects p on p.id = t.project_id
  left join public.workstep_tasks u on u.id = t.parent_task_id
  order by l.is_done, l.due_date, l.done_at desc, l.id;
end $$;

select app.offer('public.workstep_my_tasks()', 'authenticated');

create or replace function public.workstep_report(p_workspace_id uuid, p_project_id uuid, p_days int, p_today date) returns jsonb
language sql stable set search_path = '' as $$
  with task as (
    select t.status, t.priority, t.assignee_id, coalesce(not t.is_completed and t.due_date < p_today, false) as is_late,
      -- Counted from the week's Monday.
      case when t.created_at >= w.first then ((t.created_at at time zone 'UTC')::date - w.first) / 7 end as made,
      case when t.completed_at >= w.first then ((t.completed_at at time zone 'UTC')::date - w.first) / 7 end as finished,
      extract(epoch from t.completed_at - t.created_at) as seconds,
      p_days is null or not t.is_completed or t.completed_at >= p_today - p_days + 1 as is_shown
    from (select (date_trunc('week', p_today::timestamp))::date
      - 7 * (case when p_days is null then 12 else greatest(ceil(p_days / 7.0)::int, 1) end - 1) as first) w, public.workstep_tasks t
    where t.workspace_id = p_workspace_id and t.deleted_at is null and t.parent_task_id is null
      and (t.project_id = p_project_id or p_project_id is null and t.project_id in (
        select id from public.workstep_projects where workspace_id = p_workspace_id and status = 'active'))
      and (p_days is null or not t.is_completed or t.completed_at >= least(w.first, p_today - p_days + 1))
  ), counted as materialized (
    -- One pass over the tasks, however many there are; the rest adds up what is left.
    select status, priority, assignee_id, is_late, made, finished, is_shown, count(*) as n, sum(seconds) as seconds
    from task group by status, priority, assignee_id, is_late, made, finished, is_shown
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
    'weeks', (select jsonb_agg(jsonb_build_object('start', date_trunc('week', p_today::timestamp)::date - 7 * (weeks - 1 - i),
        'created', (select coalesce(sum(n), 0) from counted where made = i), 'completed', (select coalesce(sum(n), 0) from counted where finished = i)) order by i)
      from (select case when p_days is null then 12 else greatest(ceil(p_days / 7.0)::int, 1) end as weeks) w, generate_series(0, weeks - 1) i))
  from shown
$$;

select app.offer('public.workstep_report(uuid,uuid,integer,date)', 'authenticated');

create or replace function app.workstep_complete_task() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_is_new constant boolean := tg_op = 'INSERT';
  v_was_done constant boolean := not v_is_new and old.is_completed;
  v_section text;
begin
  if v_is_new then
    select workspace_id into new.workspace_id from public.workstep_projects where id = new.project_id;
    if new.workspace_id is null then raise exception 'This project is no longer there.' using errcode = 'PT404'; end if;
    new.actual_hours := null;
  elsif new.project_id <> old.project_id then
    raise exception 'This task stays in its project.' using errcode = '42501';
  elsif pg_trigger_depth() = 1 then
    new.label_ids := old.label_ids;
    new.actual_hours := old.actual_hours;
  end if;
  if new.parent_task_id is not null and (v_is_new or new.parent_task_id is distinct from old.parent_task_id) and not exists (
    select from public.workstep_tasks where id = new.parent_task_id and project_id = new.project_id and parent_task_id is null and id <> new.id)
  then
    raise exception 'A subtask belongs to a task of the same project.' using errcode = 'PT422';
  end if;
  if new.assignee_id is not null and (v_is_new or new.assignee_id is distinct from old.assignee_id) and not exists (
    select from public.workspace_members where workspace_id = new.workspace_id and user_id = new.assignee_id)
  then
    if not v_is_new then raise exception 'This person isn’t in the workspace.' using errcode = 'PT422'; end if;
    -- Whoever has left gets no copy and no next one of their tasks, but these are made.
    new.assignee_id := null;
  end if;
  -- What was ended meanwhile lets go of the task.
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
    new.status := case when new.is_completed then 'done' when old.status = 'done' then 'todo' else old.status end;
  elsif new.section_id is distinct from old.section_id and new.parent_task_id is null then
    select status into v_section from public.workstep_sections where id = new.section_id and project_id = new.project_id;
    new.status := coalesce(v_section, new.status);
  end if;
  new.is_completed := new.status = 'done';
  new.completed_at := case when not new.is_completed then null when v_was_done then old.completed_at else now() end;

  if new.recurrence_rule is null or jsonb_typeof(new.recurrence_rule) = 'null' then
    new.recurrence_rule := null;
    new.is_recurring := false;
  elsif not new.is_recurring then
    new.recurrence_rule := null;
  end if;
  -- The rule moves along to the next task. So reopening this one doubles nothing.
  if new.is_completed and not v_was_done and new.is_recurring and not v_is_new and new.deleted_at is null then
    if app.workstep_repeat(new, old) then
      new.is_recurring := false;
      new.recurrence_rule := null;
    end if;
  end if;
  return new;
end $$;

create or replace function app.workstep_tell(p_task public.workstep_tasks, p_event text, p_more jsonb default '{}') returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_data constant jsonb := jsonb_build_object('task', jsonb_build_object(
    'id', p_task.id, 'project_id', p_task.project_id, 'title', p_task.title, 'status', p_task.status, 'priority', p_task.priority,
    'assignee_id', p_task.assignee_id, 'due_date', p_task.due_date, 'is_completed', p_task.is_completed)) || p_more;
  v_project uuid;
begin
  -- Most have none, and thousands of tasks may change at once.
  if not exists (select from public.workstep_webhooks where workspace_id = p_task.workspace_id and direction = 'outgoing') then return; end if;
  foreach v_project in array array[p_task.project_id, null] loop
    perform app.tell_webhooks('workstep', p_task.workspace_id, p_event, v_data,
      jsonb_build_object('workspace_id', p_task.workspace_id, 'project_id', v_project, 'direction', 'outgoing'));
  end loop;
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

  if new.assignee_id is distinct from old.assignee_id then
    perform app.workstep_notify(new.assignee_id, new.workspace_id, 'assigned', 'A task is yours now', new.title, new.project_id, auth.uid(), new.id);
  end if;
  if new.status <> old.status or new.due_date is distinct from old.due_date then
    perform app.workstep_notify(w.user_id, new.workspace_id, 'watched',
      case when v_is_done then 'A task that you watch is done' when new.status <> old.status then 'A task that you watch moved on'
        else 'A task that you watch has another due date' end,
      new.title, new.project_id, auth.uid(), new.id)
    from public.workstep_task_watchers w where w.task_id = new.id;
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

create or replace function public.workstep_read_tasks(p_project_id uuid, p_ids uuid[] default null) returns json
language sql stable set search_path = '' as $$
  select coalesce(json_agg(json_strip_nulls(json_build_object(
    'id', id, 'title', title, 'section_id', section_id, 'parent_task_id', parent_task_id, 'position', position,
    'status', nullif(status, 'todo'), 'priority', nullif(priority, 'none'), 'is_completed', nullif(is_completed, false), 'completed_at', completed_at,
    'due_date', due_date, 'start_date', start_date, 'assignee_id', assignee_id, 'estimated_hours', estimated_hours, 'actual_hours', actual_hours,
    'is_recurring', nullif(is_recurring, false), 'recurrence_rule', recurrence_rule, 'sprint_id', sprint_id, 'milestone_id', milestone_id,
    'field_values', nullif(field_values, '{}'), 'label_ids', nullif(label_ids, '{}'), 'deleted_at', deleted_at,
    'created_by', created_by, 'created_at', created_at, 'updated_at', updated_at))), '[]')
  from public.workstep_tasks where project_id = p_project_id and (p_ids is null or id = any (p_ids))
$$;

select app.offer('public.workstep_read_tasks(uuid,uuid[])', 'authenticated');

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
  if p_change #> '{along,is_import}' = 'true' then perform set_config('app.is_quiet', 'on', true); end if;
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
      select v.id, l.id, l.workspace_id from public.workstep_labels l where l.id::text = substr(v.field, 7)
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

create or replace function app.workstep_today() returns date language sql stable set search_path = '' as $$
  select case when abs(said.day - utc.day) <= 2 then said.day else utc.day end
  from (select (now() at time zone 'UTC')::date as day) utc,
    (select (app.read_moment(nullif(current_setting('app.today', true), '')) at time zone 'UTC')::date as day) said
$$;

create or replace function app.workstep_repeat(p_task public.workstep_tasks, p_before public.workstep_tasks) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  v_today constant date := app.workstep_today();
  v_from constant date := coalesce(p_task.due_date, v_today);
  v_next constant date := app.workstep_next_date(p_task.recurrence_rule, v_from, v_today);
  v_rule jsonb := p_task.recurrence_rule;
  -- Dragged to "Done", it goes on where it came from.
  v_section uuid := p_before.section_id;
  v_id uuid;
begin
  if v_next is null then return false; end if;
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
