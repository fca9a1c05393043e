-- Somebody's own tasks of all active projects: the open ones first, by their day, then what was finished last.
create or replace function public.workstep_my_tasks() returns setof jsonb
language sql stable set search_path = '' as $$
  with own as (
    select t.*, p.name as project_name, p.icon as project_icon, p.color as project_color, u.title as parent_title
    from public.workstep_tasks t join public.workstep_projects p on p.id = t.project_id and p.status = 'active'
    left join public.workstep_tasks u on u.id = t.parent_task_id
    where (t.assignee_id = auth.uid() or t.created_by = auth.uid()) and t.deleted_at is null
  )
  (select to_jsonb(o) - 'description' from own o where not is_completed order by due_date nulls last, id limit 1000)
  union all
  (select to_jsonb(o) - 'description' from own o where is_completed order by completed_at desc, id limit 100)
$$;
select app.offer('public.workstep_my_tasks()', 'authenticated');

-- What the reports show: top-level tasks that were open, made or finished within so many days; null for all time.
create or replace function public.workstep_report(p_workspace_id uuid, p_project_id uuid, p_days int, p_today date) returns jsonb
language sql stable set search_path = '' as $$
  with task as materialized (
    select t.status, t.priority, t.is_completed, t.assignee_id, t.created_at, t.completed_at,
      not t.is_completed and t.due_date < p_today as is_late
    from public.workstep_tasks t join public.workstep_projects p on p.id = t.project_id
    where t.workspace_id = p_workspace_id and t.deleted_at is null and t.parent_task_id is null
      and (p_project_id is null and p.status = 'active' or t.project_id = p_project_id)
      and (p_days is null or not t.is_completed or t.completed_at >= p_today - p_days + 1)
  ), week as (
    select d::date as start from generate_series(date_trunc('week', p_today::timestamp) - interval '1 week' *
      (case when p_days is null then 12 else greatest(ceil(p_days / 7.0)::int, 1) end - 1), date_trunc('week', p_today::timestamp), interval '1 week') d
  )
  select jsonb_build_object(
    'total', count(*), 'completed', count(*) filter (where is_completed), 'in_progress', count(*) filter (where status = 'in_progress'),
    'overdue', count(*) filter (where is_late),
    'avg_days', round(coalesce(avg(extract(epoch from completed_at - created_at) / 86400) filter (where is_completed), 0)::numeric, 1),
    'status', (select coalesce(jsonb_object_agg(status, n), '{}') from (select status, count(*) as n from task group by status) s),
    'priority', (select coalesce(jsonb_object_agg(priority, n), '{}') from (select priority, count(*) as n from task group by priority) s),
    'members', (select coalesce(jsonb_agg(m order by m.completed desc, m.in_progress desc, m.user_id), '[]') from (
      select assignee_id as user_id, count(*) filter (where is_completed) as completed,
        count(*) filter (where not is_completed and not is_late) as in_progress, count(*) filter (where is_late) as overdue
      from task where assignee_id is not null group by assignee_id) m),
    'weeks', (select coalesce(jsonb_agg(w order by w.start), '[]') from (
      select week.start, (select count(*) from task where created_at >= week.start and created_at < week.start + 7) as created,
        (select count(*) from task where completed_at >= week.start and completed_at < week.start + 7) as completed
      from week) w))
  from task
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
  from public.workstep_tasks t join public.workstep_projects p on p.id = t.project_id and p.status = 'active'
  where t.workspace_id = p_workspace_id and t.deleted_at is null
    and not exists (select from unnest(p_words) w where strpos(lower(t.title), lower(w)) = 0)
  order by t.is_completed, t.updated_at desc, t.id limit 20
$$;
select app.offer('public.workstep_find_tasks(uuid,text[])', 'authenticated');

-- Where a task that somebody was sent a link to stands.
create or replace function public.workstep_task_project(p_task_id uuid) returns uuid language sql stable set search_path = '' as $$
  select project_id from public.workstep_tasks where id = p_task_id and deleted_at is null
$$;
select app.offer('public.workstep_task_project(uuid)', 'authenticated');
