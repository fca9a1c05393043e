-- Titles as they are searched for. Worked out here for the tasks that exist, and for others by their trigger: people
-- and programs may write back whole rows as they read them, which a generated column refuses.
alter table public.workstep_tasks add title_key text collate "C" generated always as (left(lower(title), 600)) stored;
alter table public.workstep_tasks alter title_key drop expression;

-- Search, reports and workload look at every task of a workspace. Each index has all that one of them asks for, so
-- that the tasks themselves, with their descriptions, need not be read.
create index workstep_tasks_titles on public.workstep_tasks (workspace_id, is_completed, created_at desc, id)
  include (project_id, title_key) where deleted_at is null;
create index workstep_tasks_open on public.workstep_tasks (workspace_id, due_date)
  include (id, project_id, parent_task_id, assignee_id, status, priority, estimated_hours, created_at)
  where not is_completed and deleted_at is null;
create index workstep_tasks_finished on public.workstep_tasks (workspace_id, completed_at)
  include (project_id, parent_task_id, assignee_id, priority, created_at)
  where is_completed and deleted_at is null;
create index workstep_tasks_parts on public.workstep_tasks (workspace_id, parent_task_id) include (estimated_hours)
  where parent_task_id is not null and estimated_hours > 0 and deleted_at is null;
drop index public.workstep_tasks_workspace_id_due_date_idx, public.workstep_tasks_workspace_id_completed_at_idx;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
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
    'project_name', p.name, 'project_icon', p.icon, 'parent_title', u.title))
  from listed l join public.workstep_tasks t on t.id = l.id join public.workstep_projects p on p.id = t.project_id
  left join public.workstep_tasks u on u.id = t.parent_task_id
  order by t.is_completed, case when not t.is_completed then t.due_date end, t.completed_at desc, t.id;
end $$;

select app.offer('public.workstep_my_tasks()', 'authenticated');

create or replace function public.workstep_report(p_workspace_id uuid, p_project_id uuid, p_days int, p_today date) returns jsonb
language sql stable set search_path = '' as $$
  with span as (
    -- From the first week's Monday on.
    select weeks, first, date_part('epoch', first::timestamptz) as since
    from (select case when p_days is null then 12 else least(greatest(ceil(p_days / 7.0)::int, 1), 520) end as weeks) w
    cross join lateral (select date_trunc('week', p_today::timestamp)::date - 7 * (weeks - 1) as first) f offset 0
  ), wanted as not materialized (
    select id from public.workstep_projects where id = p_project_id or p_project_id is null and workspace_id = p_workspace_id and status = 'active'
  ), counted as materialized (
    -- One pass over the open tasks and one over the finished ones, each along an index that has all of this, so that no
    -- task itself is read. The rest adds up what is left.
    select status, priority, assignee_id, coalesce(due_date < p_today, false) as is_late,
      case when created_at >= first then floor((date_part('epoch', created_at) - since) / 604800) end as made,
      null::double precision as finished, true as is_shown, count(*) as n, null::double precision as seconds
    from public.workstep_tasks, span
    where workspace_id = p_workspace_id and parent_task_id is null and not is_completed and deleted_at is null
      and (project_id in (select id from wanted)) is true
    group by 1, 2, 3, 4, 5
    union all
    select 'done', priority, assignee_id, false,
      case when created_at >= first then floor((date_part('epoch', created_at) - since) / 604800) end,
      case when completed_at >= first then floor((date_part('epoch', completed_at) - since) / 604800) end,
      p_days is null or completed_at >= p_today - p_days + 1, count(*), sum(date_part('epoch', completed_at - created_at))
    from public.workstep_tasks, span
    where workspace_id = p_workspace_id and parent_task_id is null and is_completed and deleted_at is null
      and completed_at >= case when p_days is null then '-infinity' else (select least(first, p_today - p_days + 1) from span) end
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
    'weeks', (select jsonb_agg(jsonb_build_object('start', first + 7 * i,
        'created', (select coalesce(sum(n), 0) from counted where made = i), 'completed', (select coalesce(sum(n), 0) from counted where finished = i)) order by i)
      from span, generate_series(0, weeks - 1) i))
  from shown
$$;

select app.offer('public.workstep_report(uuid,uuid,integer,date)', 'authenticated');

create or replace function public.workstep_workload(p_workspace_id uuid, p_project_id uuid, p_start date, p_today date)
returns table (user_id uuid, day date, tasks int, hours numeric, late int, urgent int) language sql stable set search_path = '' as $$
  with task as not materialized (
    -- An index has all of this, so that no task itself is read.
    select id, project_id, assignee_id, due_date, priority, coalesce(estimated_hours, 0) as hours from public.workstep_tasks
    where workspace_id = p_workspace_id and not is_completed and deleted_at is null and due_date <= p_start + 6
      and due_date >= case when p_today between p_start and p_start + 6 then '-infinity' else p_start end
  ), due as (
    select project_id, assignee_id, due_date, priority, 1 as n, hours from task
    union all
    select project_id, assignee_id, due_date, priority, 0, -least(t.hours, s.hours) from task t join (
      select parent_task_id as id, sum(estimated_hours) as hours from public.workstep_tasks
      where workspace_id = p_workspace_id and parent_task_id is not null and estimated_hours > 0 and deleted_at is null
      group by parent_task_id) s using (id)
  )
  select assignee_id, case when due_date < p_today and p_today between p_start and p_start + 6 then p_today else due_date end,
    sum(n)::int, sum(hours), coalesce(sum(n) filter (where due_date < p_today), 0)::int,
    coalesce(sum(n) filter (where priority in ('urgent', 'high')), 0)::int
  from due
  where (p_project_id is null or project_id = p_project_id) and project_id = any (
    array(select id from public.workstep_projects where workspace_id = p_workspace_id and status = 'active'))
  group by 1, 2
$$;

select app.offer('public.workstep_workload(uuid,uuid,date,date)', 'authenticated');

create or replace function public.workstep_find_tasks(p_workspace_id uuid, p_words text[]) returns table (id uuid, project_id uuid, title text, project_name text, is_completed boolean)
language sql stable set search_path = '' as $$
  select t.id, t.project_id, t.title, p.name, t.is_completed
  from (
    select id from (
      select id, project_id, title_key, is_completed, created_at from public.workstep_tasks
      where workspace_id = p_workspace_id and deleted_at is null
      order by is_completed, created_at desc, id offset 0
    ) walked
    where title_key like all (array(
        select '%' || regexp_replace(lower(w), '([\\%_])', '\\\1', 'g') || '%' from unnest(p_words[:20]) w))
      and (project_id in (select id from public.workstep_projects where workspace_id = p_workspace_id and status = 'active')) is true
    order by is_completed, created_at desc, id limit 20
  ) found join public.workstep_tasks t using (id) join public.workstep_projects p on p.id = t.project_id
  order by t.is_completed, t.created_at desc, t.id
$$;

select app.offer('public.workstep_find_tasks(uuid,text[])', 'authenticated');

create or replace function app.workstep_end_timer(p_user_id uuid, p_workspace_id uuid) returns void
language sql security definer set search_path = '' as $$
  insert into public.workstep_time_entries (task_id, user_id, workspace_id, duration_minutes, started_at, ended_at, description)
  select t.task_id, t.user_id, t.workspace_id, least(greatest(floor(minutes + 0.5), 1), 1440), t.started_at, clock_timestamp(),
    case when minutes > 1440 then format('The timer ran for %s hours.', floor(minutes / 60)) end
  from public.workstep_timers t
  cross join lateral (select extract(epoch from clock_timestamp() - t.started_at) / 60 as minutes) ran
  -- Their account or the whole workspace may be what goes.
  where t.user_id = p_user_id and t.workspace_id = p_workspace_id
    and exists (select from auth.users where id = p_user_id) and exists (select from public.workspaces where id = p_workspace_id);
  delete from public.workstep_timers where user_id = p_user_id and workspace_id = p_workspace_id;
$$;

create or replace function app.workstep_follow_member() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'DELETE' or app.role_rank(new.role) < app.role_rank('editor') then
    perform app.workstep_end_timer(old.user_id, old.workspace_id);
  end if;
  return null;
end $$;

create or replace function public.workstep_morning(p_workspace_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_today constant date := (now() at time zone 'UTC')::date;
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
  elsif new.project_id <> old.project_id or new.id <> old.id then
    raise exception 'This task stays in its project.' using errcode = '42501';
  elsif pg_trigger_depth() = 1 then
    new.label_ids := old.label_ids;
    new.actual_hours := old.actual_hours;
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

create or replace function app.workstep_make_room(p_task_id uuid, p_project_id uuid, p_list uuid, p_above public.workstep_tasks) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_most int := 50;
  v_count int;
  v_step double precision;
begin
  while p_above.id is not null and abs(p_above.position) < 1e13 loop
    select count(*), (max(position) - p_above.position) / v_most into v_count, v_step
    from (
      select position from public.workstep_tasks
      where project_id = p_project_id and coalesce(parent_task_id, section_id, project_id) = p_list
        and (position, id) > (p_above.position, p_above.id) and id <> p_task_id
      order by position, id limit v_most) behind;
    -- At the end of the list there is all the room one wants.
    if v_count < v_most then v_step := 1000; end if;
    -- Enough for some twenty more in the same place.
    if v_step > greatest(abs(p_above.position), 1) * 1e-9 then
      update public.workstep_tasks t set position = p_above.position + v_step * n.n
      from (
        select id, row_number() over (order by position, id) as n from public.workstep_tasks
        where project_id = p_project_id and coalesce(parent_task_id, section_id, project_id) = p_list
          and (position, id) > (p_above.position, p_above.id) and id <> p_task_id
        order by position, id limit v_most - 1) n
      where t.id = n.id;
      return;
    end if;
    v_most := v_most * 5;
  end loop;
  update public.workstep_tasks t set position = n.n * 1000
  from (select id, row_number() over (order by position, id) as n from public.workstep_tasks
    where project_id = p_project_id and coalesce(parent_task_id, section_id, project_id) = p_list and id <> p_task_id) n
  where t.id = n.id;
end $$;

create or replace function app.workstep_room(
  p_task_id uuid, p_project_id uuid, p_list uuid, p_wanted double precision, p_above uuid, p_below uuid
) returns double precision language plpgsql security definer set search_path = '' as $$
declare
  v_above public.workstep_tasks;
  v_below public.workstep_tasks;
  v_room double precision;
begin
  perform pg_advisory_xact_lock(hashtextextended('workstep ' || p_list, 0));
  for v_try in 1..2 loop
    select * into v_above from public.workstep_tasks
    where id = p_above and id <> p_task_id and project_id = p_project_id and coalesce(parent_task_id, section_id, project_id) = p_list;
    if v_above.id is null then
      select * into v_below from public.workstep_tasks
      where id = p_below and id <> p_task_id and project_id = p_project_id and coalesce(parent_task_id, section_id, project_id) = p_list;
    end if;
    if v_above.id is null and v_below.id is null then
      -- Its neighbours have left, or nobody named them: then it only mustn't stand in another's place.
      select * into v_above from public.workstep_tasks
      where project_id = p_project_id and coalesce(parent_task_id, section_id, project_id) = p_list and position = p_wanted and id <> p_task_id
      order by id desc limit 1;
      if v_above.id is null then return p_wanted; end if;
    end if;
    if v_above.id is not null then
      select * into v_below from public.workstep_tasks
      where project_id = p_project_id and coalesce(parent_task_id, section_id, project_id) = p_list and (position, id) > (v_above.position, v_above.id)
        and id <> p_task_id
      order by position, id limit 1;
    else
      select * into v_above from public.workstep_tasks
      where project_id = p_project_id and coalesce(parent_task_id, section_id, project_id) = p_list and (position, id) < (v_below.position, v_below.id)
        and id <> p_task_id
      order by position desc, id desc limit 1;
    end if;
    v_room := case
      when coalesce(p_wanted > v_above.position, true) and coalesce(p_wanted < v_below.position, true) and abs(p_wanted) < 1e14 then p_wanted
      when v_below.id is null then v_above.position + 1000
      when v_above.id is null then v_below.position - 500
      else (v_above.position + v_below.position) / 2 end;
    if coalesce(v_room > v_above.position, true) and coalesce(v_room < v_below.position, true) and abs(v_room) < 1e14 then return v_room; end if;
    perform app.workstep_make_room(p_task_id, p_project_id, p_list, v_above);
  end loop;
  return v_room;
end $$;

create or replace function public.workstep_read_tasks(p_project_id uuid, p_ids uuid[] default null) returns json
language sql stable set search_path = '' as $$
  select json_build_object(
    'fields', array['id', 'title', 'section_id', 'parent_task_id', 'position',
      'status', 'priority', 'is_completed', 'completed_at', 'due_date', 'start_date',
      'assignee_id', 'estimated_hours', 'actual_hours', 'is_recurring', 'recurrence_rule',
      'sprint_id', 'milestone_id', 'field_values', 'label_ids', 'deleted_at', 'created_by', 'created_at', 'updated_at'],
    'tasks', coalesce(json_agg(json_build_array(id, title, section_id, parent_task_id, position,
      status, priority, is_completed, completed_at, due_date, start_date,
      assignee_id, estimated_hours, actual_hours, is_recurring, recurrence_rule,
      sprint_id, milestone_id, field_values, label_ids, deleted_at, created_by, created_at, updated_at)), '[]'))
  from public.workstep_tasks where project_id = p_project_id and (p_ids is null or id = any (p_ids))
$$;

select app.offer('public.workstep_read_tasks(uuid,uuid[])', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

create trigger end_timer after delete or update of role on public.workspace_members
  for each row execute function app.workstep_follow_member();
select app.workstep_end_timer(user_id, workspace_id) from public.workstep_timers t
where not exists (
  select from public.workspace_members m
  where m.user_id = t.user_id and m.workspace_id = t.workspace_id and app.role_rank(m.role) >= app.role_rank('editor'));
