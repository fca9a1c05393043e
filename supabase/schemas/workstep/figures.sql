-- Somebody's own tasks of all active projects: the open ones by their day, then what was finished last. Of a long list
-- each part has its share of the thousand rows that an answer may have, so that what was left lying for years never
-- hides today's. Empty fields are left out.
create or replace function public.workstep_my_tasks() returns setof jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v_me constant uuid := auth.uid();
  -- It may still be yesterday where the reader is.
  v_day constant date := (now() at time zone 'UTC')::date - 1;
  -- Not joined: only so are the tasks read in the order of their index, and no more of them than are listed.
  v_projects constant uuid[] := array(
    select id from public.workstep_projects where status = 'active' and workspace_id = any ((select app.my_workspaces())::uuid[]));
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

-- What the reports show: top-level tasks that are open, or were finished within so many days; null for all time. The
-- weeks count whole, also the one in which those days begin. Days and weeks are those of the workspace.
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

-- Open work of a week by person and day. What is overdue waits on the first day that is left; a task's own hours are
-- those that its subtasks don't take, done already or on a day of their own, so that nothing counts twice.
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
        and (is_completed or due_date is not null)
      group by parent_task_id) s using (id)
  )
  select assignee_id, case when due_date < p_today and p_today between p_start and p_start + 6 then p_today else due_date end,
    sum(n)::int, sum(hours), coalesce(sum(n) filter (where due_date < p_today), 0)::int,
    coalesce(sum(n) filter (where priority in ('urgent', 'high')), 0)::int
  from due
  where (p_project_id is null or project_id = p_project_id) and project_id = any (
    array(select id from public.workstep_projects where workspace_id = p_workspace_id and status = 'active'))
  group by 1, 2 order by 1, 2
$$;
select app.offer('public.workstep_workload(uuid,uuid,date,date)', 'authenticated');

-- Tasks by their title, for the search of all projects: open ones first, the newest on top. It walks along an index
-- that has the titles in this order, until it has found enough, and only those are read.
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
