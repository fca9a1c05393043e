-- Somebody's own tasks of all active projects: the open ones first, by their day, then what was finished last. Empty
-- fields are left out.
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

-- What the reports show: top-level tasks that are open, or were finished within so many days; null for all time. The
-- weeks count whole, also the one in which those days begin.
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
      - 7 * (case when p_days is null then 12 else least(greatest(ceil(p_days / 7.0)::int, 1), 520) end - 1) as first) w, public.workstep_tasks t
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
      from (select case when p_days is null then 12 else least(greatest(ceil(p_days / 7.0)::int, 1), 520) end as weeks) w, generate_series(0, weeks - 1) i))
  from shown
$$;
select app.offer('public.workstep_report(uuid,uuid,integer,date)', 'authenticated');

-- Open work of a week by person and day. What is overdue waits on the first day that is left; a task's own hours are
-- those that its subtasks don't take, so that nothing counts twice.
create or replace function public.workstep_workload(p_workspace_id uuid, p_project_id uuid, p_start date, p_today date)
returns table (user_id uuid, day date, tasks int, hours numeric, late int, urgent int) language sql stable set search_path = '' as $$
  select t.assignee_id, d.day, count(*)::int, coalesce(sum(greatest(t.estimated_hours - coalesce(s.hours, 0), 0)), 0),
    count(*) filter (where t.due_date < p_today)::int, count(*) filter (where t.priority in ('urgent', 'high'))::int
  from public.workstep_tasks t join public.workstep_projects p on p.id = t.project_id and p.status = 'active'
  left join lateral (
    select sum(estimated_hours) as hours from public.workstep_tasks where parent_task_id = t.id and deleted_at is null) s on true
  cross join lateral (select case when t.due_date < p_today and p_today between p_start and p_start + 6 then p_today else t.due_date end as day) d
  where t.workspace_id = p_workspace_id and (p_project_id is null or t.project_id = p_project_id) and not t.is_completed and t.deleted_at is null
    and t.due_date <= p_start + 6 and d.day between p_start and p_start + 6
  group by t.assignee_id, d.day
$$;
select app.offer('public.workstep_workload(uuid,uuid,date,date)', 'authenticated');

-- Tasks by their title, for the search of all projects.
create or replace function public.workstep_find_tasks(p_workspace_id uuid, p_words text[]) returns table (id uuid, project_id uuid, title text, project_name text, is_completed boolean)
language sql stable set search_path = '' as $$
  select t.id, t.project_id, t.title, p.name, t.is_completed
  from (select array(
      select '%' || regexp_replace(lower(w), '([\\%_])', '\\\1', 'g') || '%' from unnest(p_words[:20]) w) offset 0) sought (words),
    public.workstep_tasks t join public.workstep_projects p on p.id = t.project_id and p.status = 'active'
  where t.workspace_id = p_workspace_id and t.deleted_at is null and lower(t.title) like all (words)
  order by t.is_completed, t.updated_at desc, t.id limit 20
$$;
select app.offer('public.workstep_find_tasks(uuid,text[])', 'authenticated');
