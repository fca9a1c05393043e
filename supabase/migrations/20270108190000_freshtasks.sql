-- The hours that a subtask takes from its task: those of one that is done, or due on a day of its own.
drop index public.workstep_tasks_parts;
create index workstep_tasks_parts on public.workstep_tasks (workspace_id, parent_task_id) include (estimated_hours)
  where parent_task_id is not null and estimated_hours > 0 and deleted_at is null and (is_completed or due_date is not null);

-- Notices tell what tasks are called and what comments say. Whoever has left reads them no more.
create policy in_own_workspaces on public.workstep_notifications as restrictive to authenticated
  using (workspace_id = any ((select app.my_workspaces())::uuid[]));
-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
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
    select from public.workspace_members where workspace_id = new.workspace_id and user_id = new.assignee_id and role <> 'guest')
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

create or replace function app.workstep_notify(
  p_user_id uuid, p_workspace_id uuid, p_type text, p_title text, p_message text, p_project_id uuid, p_author uuid, p_task_id uuid
) returns void language sql security definer set search_path = '' as $$
  insert into public.workstep_notifications (user_id, workspace_id, type, title, message, project_id, task_id)
  select m.user_id, m.workspace_id, p_type, p_title, coalesce(p_message, ''),
    coalesce(p_project_id, (select project_id from public.workstep_tasks where id = p_task_id)), p_task_id
  from public.workspace_members m
  where m.user_id = p_user_id and m.workspace_id = p_workspace_id and m.role <> 'guest' and m.user_id is distinct from p_author
$$;
set check_function_bodies = on;
-- End of the functions.
